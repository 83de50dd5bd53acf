/** Adds many members to a community by writing the node's rows directly, as if they had joined. */
import { randomBytes, Signer } from '../../../core/model/keys'
import { accountIdOf, Profile, signProfile, toKnownProfile } from '../../../core/model/profile'
import { Member, member, membership, profile } from '../../../core/model/rows'
import { make } from '../../../src/core_bridge/wire'
import type { TestNode } from '../../../tests/core_people'
import { newDevice } from '../../../tests/stranger'

/**
 * One random key ties the parts together: it signs the profile, its public half is the profile's
 * `accountKey`, and the id is derived from that half.
 */
const newMember = async (homeServer: string) => {
  const owner = await Signer.from(randomBytes(32))
  const { listed } = await newDevice()
  const content = { accountKey: owner.publicKey, number: 1, name: 'Member', homeServer, devices: [listed] }
  return {
    id: await accountIdOf(owner.publicKey),
    profileRow: toKnownProfile(await signProfile(owner, make(Profile, content))),
  }
}
type Crowd = readonly Awaited<ReturnType<typeof newMember>>[]

/**
 * Makes the people all at once, but writes no rows: that is left to `addMembers`, which needs the
 * finished crowd.
 */
export const crowdOf = (count: number, node: TestNode): Promise<Crowd> =>
  Promise.all(Array.from({ length: count }, () => newMember(node.address)))

/**
 * One row object serves the whole crowd, since nothing in it differs between members.
 */
const memberRow = make(Member, { since: 1, joinedAt: 1 })

export const addMembers = (crowd: Crowd, communityId: string, node: TestNode) =>
  node.alter((rows) => {
    for (const { id, profileRow } of crowd) {
      rows.put(communityId, profile, id, profileRow)
      rows.put(communityId, member, id, memberRow)
      // Here scope and key are swapped: the person's own id comes first, and the community is the
      // key.
      rows.put(id, membership, communityId, { code: '' })
    }
  })
