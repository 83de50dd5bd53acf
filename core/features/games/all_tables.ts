/** All tables of a channel: those that this device runs, and those of other devices. */
import type { Session } from '../../page/session'
import { remoteTablesOf } from './remote_tables'
import { tableHostOf } from './table_host'

export const allTablesIn = (session: Session, scope: string) => [
  ...tableHostOf(session)
    .in(scope)
    .map(({ notice }) => ({ ...notice, starter: session.me })),
  ...remoteTablesOf(session)
    .in(scope)
    .map(({ notice, id, account }) => ({ ...notice, id, starter: account })),
]

/** The number of tables at which somebody sits or watches. */
export const tableCountOf = (session: Session, scope: string, accountId: string) =>
  allTablesIn(session, scope).filter(({ sitting, watching }) => [...sitting, ...watching].includes(accountId)).length
