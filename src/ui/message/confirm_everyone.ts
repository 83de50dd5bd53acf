/** Asks before a message notifies everyone who can read the channel. */
import { tr } from '../../l10n/locales'
import { confirm } from '../confirmation'

export const confirmEveryone = (memberCount: number) =>
  confirm({
    title: tr.mentionEveryoneAsk,
    explanation: tr.mentionEveryoneExplain(memberCount),
    yes: tr.mentionEveryoneConfirm,
  })
