import { dayMs } from '../../model/times'

export const invitationsLastMs = 30 * dayMs

/** The node refuses with this when the community of an invitation no longer exists. */
export const communityDeleted = 'the owner deleted this community'
