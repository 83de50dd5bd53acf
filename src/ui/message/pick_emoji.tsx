/** Asks for one emoji in a dialog. */
import { tr } from '../../l10n/locales'
import { showDialog } from '../../toolkit/launchers'
import { EmojiPicker } from '../emoji/emoji_picker'

/** Nothing when the person chose none. */
export const showEmojiPicker = (communityId?: string) =>
  showDialog<string>((close) => <EmojiPicker communityId={communityId} onPick={close} />, {
    floating: true,
    label: tr.composerEmoji,
  })
