/**
 * Sets up follows. The page gives the follower's node a secret, and the source's node the secret's digest: whoever has the
 * secret gets the posts of that one channel.
 */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { channelsInOrder, mayManageChannel } from '../../model/community'
import { idFromBytes, randomId } from '../../model/ids'
import { digest } from '../../model/keys'
import { channelScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { channel, followPurpose, followText } from '../../model/rows'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { countFollowers, endLending, follow, lendChannel, longestTitle, receive } from './model'

/**
 * The result has to be an id, since `lendChannel` refuses a digest for which `isId` fails. It also
 * has to equal what `digestId` makes of the same secret at the source, because `findFollowed`
 * compares the two on each request.
 */
const digestOf = async (secret: string) => idFromBytes(await digest(new TextEncoder().encode(secret)))

export const serveFollows = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.unfollow)

  table.serve(core.followTargets, ({ communityId }, session) =>
    session.communities
      .filter(({ community }) => community.id !== communityId && community.about?.kind === 'community')
      .flatMap(({ community }) =>
        channelsInOrder(community).flatMap(([channelId, { name, kind, isVoice }]) => {
          // These are the conditions that `receive` sets for the receiving channel as well, so the
          // list leaves out channels that would be refused for their kind or for missing rights.
          const receives = kind !== 'forum' && !isVoice && mayManageChannel(community, channelId, session.me)
          const communityName = community.about?.name ?? ''
          return receives ? { communityId: community.id, communityName, channelId, channelName: name } : []
        }),
      ),
  )

  table.serve(core.followChannel, async (args, session) => {
    const { communityId, channelId, targetCommunityId, targetChannelId } = args
    const from = session.channel(communityId, channelId)
    const [node, targetNode] = [session.keeper(communityId), session.keeper(targetCommunityId)]
    const { accountId, deviceId, signer } = session.account.device
    const followId = randomId()
    const secret = randomId()
    // The source comes first and the target second. `receive` builds this text again from `origin`
    // and its own channel's scope, so the signature holds for this pair of channels only.
    const text = followText(channelScope(communityId, channelId), channelScope(targetCommunityId, targetChannelId))
    const signature = await signer.sign(followPurpose, text)
    const secretDigest = await digestOf(secret)
    // This has to come before `receive`, which needs the returned number as `after`. If the
    // source's latest change is 70, the follower asks for changes after 70, and the source also
    // leaves out posts that were born at 70 or before.
    const after = await node.change(lendChannel, { communityId, channelId, followId, secretDigest })
    const name = from.community.get(channel, channelId)?.name
    if (name === undefined) throw new CoreError('That channel no longer exists.')
    // many communities have a channel of the same name
    const title = `${name} · ${from.community.about?.name ?? ''}`.slice(0, longestTitle)
    // `starts` is empty because nothing has been copied yet; `copiedIn` reads that as an empty
    // list. `receive` keeps only the origin of `address`.
    const receiving = targetNode.change(receive, {
      followId,
      title,
      source: {
        communityId: targetCommunityId,
        channelId: targetChannelId,
        address: node.copy.address,
        origin: { communityId, channelId, messageId: '', followedBy: accountId, device: deviceId, signature },
        secret,
        after,
        starts: [],
      },
    })
    await receiving.catch(async (error) => {
      // The follower's node has refused: take the follow back at the source, which would count it. If only the connection was
      // lost, the follow may be in place.
      const isRefused = error instanceof CoreError && !(error instanceof ConnectionLost)
      // If taking it back fails too, that error is dropped, so that the person sees why the follow
      // was refused.
      if (isRefused) await node.change(endLending, { communityId, followId }).catch(() => {})
      throw error
    })
  })

  table.serve(core.follows, async ({ communityId }, session) => {
    const { node, community } = session.community(communityId)
    const following = channelsInOrder(community).flatMap(([channelId, { name }]) => {
      // The names and states of follows come from the page's own copy, and a channel without a
      // copy adds none. Only the counts of followers have to be asked from the node, which leaves
      // out channels that this person can't see.
      const copy = node.copy.channels.get(channelScope(communityId, channelId))
      return [...(copy?.rows.all(follow) ?? [])].map(([id, { title, by, hasEnded }]) => ({
        id,
        channelId,
        channelName: name,
        title,
        followedBy: nameIn(community, by),
        hasEnded,
      }))
    })
    return { following, followers: await node.ask(countFollowers, { communityId }) }
  })
}
