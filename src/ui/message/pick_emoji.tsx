/** Asks for one emoji in a dialog. */
import { showDialog } from '../../toolkit/launchers'
import { EmojiPicker } from './emoji_picker'

/** Nothing when the person chose none. */
export const showEmojiPicker = () => showDialog<string>((close) => <EmojiPicker onPick={close} />, { floating: true })
