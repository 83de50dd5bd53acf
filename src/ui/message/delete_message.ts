/** Asks before a message is deleted. */
import { tr } from '../../l10n/locales'
import { confirm } from '../confirmation'

export const confirmDeleteMessage = ({ mine }: { readonly mine: boolean }) =>
  confirm({
    title: tr.messageDeleteAsk,
    explanation: mine ? tr.messageDeleteOwnExplain : tr.messageDeleteOthersExplain,
    yes: tr.messageDelete,
    danger: true,
  })
