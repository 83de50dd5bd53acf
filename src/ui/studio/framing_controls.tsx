/** How the source fills the picture. */
import { observer } from 'mobx-react-lite'
import type { StudioState } from './studio_state'

export const FramingControls = observer((_props: { readonly state: StudioState }) => null)
