/** Whoever hasn't answered by then has other things to do. */
export const invitationsLastMs = 30 * 24 * 60 * 60_000

/** What whoever accepts an invitation too late is told. */
export const isGone = 'the owner deleted this community'
