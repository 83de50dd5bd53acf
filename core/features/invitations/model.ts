import { dayMs } from '../../model/times'

/** Whoever hasn't answered by then has other things to do. */
export const invitationsLastMs = 30 * dayMs

/** What whoever accepts an invitation too late is told. */
export const isGone = 'the owner deleted this community'
