/** Deletes a message for everybody. */
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { confirm } from '../parts/confirmation'
import { changeMessage, idsOf, type MessageContext } from './message_context'

const remove = async (line: core.LineView, context: MessageContext) => {
  const sure = await confirm({
    title: tr.messageDeleteAsk,
    explanation: line.mine ? tr.messageDeleteOwnExplain : tr.messageDeleteOthersExplain,
    yes: tr.messageDelete,
    danger: true,
  })
  if (sure) await changeMessage(context, () => core.deleteMessage(idsOf(line, context)), tr.messageDeleteFailed)
}

export const deleteAction = (line: core.LineView, context: MessageContext): Action | false =>
  line.canDelete && {
    key: 'delete',
    label: tr.messageDelete,
    icon: <DeleteIcon />,
    run: () => remove(line, context),
    danger: true,
  }
