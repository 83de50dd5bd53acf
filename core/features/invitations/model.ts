/** Whoever hasn't answered by then has other things to do. */
export const invitationsLastMs = 30 * 24 * 60 * 60_000
