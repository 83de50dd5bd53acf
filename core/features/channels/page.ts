/** The page's operations for communities, categories and channels. The community's node carries them out. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { verdict } from '../../page/verdicts'
import { longestCategoryName, longestTopic } from './model'

/**
 * Answers questions about limits from constants of the page and sends the changes to a node. An
 * operation that is added to the node needs an entry here too.
 */
export const serveChannels = (table: OperationTable<Session>) => {
  table.serve(core.maxCategoryName, () => longestCategoryName)
  table.serve(core.maxTopic, () => longestTopic)

  table.serve(core.createCommunity, async (args, session) => {
    // The new community has no node to look up yet, so the request goes to the home node of the
    // session. The id that it returns is needed for the next step.
    const communityId = await session.home.change(core.createCommunity, args)
    await session.keepers.begin(session.home, communityId)
    return communityId
  })
  // `leaveAgain` repeats this: the community isn't in the copy any more
  const deleteNow = verdict(core.deleteCommunity, { about: () => 'community', repeatAfterRestore: () => undefined })
  table.serve(core.deleteCommunity, async (args, session) => {
    // Must succeed first: if it throws, the keepers aren't told of a deletion.
    await deleteNow(args, session)
    await session.keepers.noteDeleted(args.communityId)
  })
  forwardToCommunity(
    table,
    core.createChannel,
    core.createVoiceChannel,
    core.renameChannel,
    core.setChannelTopic,
    core.setChannelKind,
    core.setSlowMode,
    core.moveChannel,
    core.createCategory,
    core.renameCategory,
    core.moveCategory,
    core.deleteCategory,
  )
}
