import { dayMs } from '../../model/times'

export const invitationsLastMs = 30 * dayMs
/** Of a node, in characters. */
export const longestAddress = 200

/** The node refuses with this when the community of an invitation no longer exists. */
export const communityDeleted = 'the owner deleted this community'
