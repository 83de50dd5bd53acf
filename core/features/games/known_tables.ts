/** All tables of a channel, wherever they are run. */
import type { Session } from '../../page/session'
import { tableGuestOf } from './table_guest'
import { tableHostOf } from './table_host'

export const tablesKnownIn = (session: Session, scope: string) => [
  ...tableHostOf(session)
    .in(scope)
    .map(({ notice }) => ({ ...notice, starter: session.me })),
  ...tableGuestOf(session)
    .in(scope)
    .map(({ notice, id, account }) => ({ ...notice, id, starter: account })),
]

/** At how many of them somebody sits or watches. */
export const tablesOf = (session: Session, scope: string, accountId: string) =>
  tablesKnownIn(session, scope).filter(({ sitting, watching }) => [...sitting, ...watching].includes(accountId)).length
