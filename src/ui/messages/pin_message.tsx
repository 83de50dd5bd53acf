/** The menu entry that pins or unpins a message. */
import PinIcon from '@mui/icons-material/PushPinOutlined'
import UnpinIcon from '@mui/icons-material/PushPinRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { changeMessage, idsOf, type MessageContext } from './message_context'

/**
 * Gives false instead of an entry if the line can't be pinned by this person.
 */
export const pinAction = (line: core.LineView, context: MessageContext): Action | false => {
  const { canPin, pinned } = line
  return (
    canPin && {
      key: pinned ? 'unpin' : 'pin',
      label: pinned ? tr.pinsUnpin : tr.pinAction,
      icon: pinned ? <UnpinIcon fontSize="small" /> : <PinIcon fontSize="small" />,
      // `pinned` was read when the entry was made, so the request fits the label that was clicked:
      // an entry with the key `unpin` sends `pinned: false`, even if the line has changed since.
      run: () =>
        changeMessage(context, () => core.pinMessage({ ...idsOf(line, context), pinned: !pinned }), tr.pinChangeFailed),
    }
  )
}
