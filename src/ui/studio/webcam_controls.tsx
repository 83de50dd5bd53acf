/** Which webcam is in the picture, and how it shows there. */
import { observer } from 'mobx-react-lite'
import type { StudioState } from './studio_state'

export const WebcamControls = observer((_props: { readonly state: StudioState }) => null)
