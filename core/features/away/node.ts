/** Who manages a community's channels says where those go who went away. */
import * as core from '../../../src/core_bridge/core'
import { away, channel } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { demand, managed } from '../../node/rules'
import { minuteChoices } from './model'

export const serveAway = (node: HomeNode) => {
  node.change(core.setAfk, ({ communityId, channelId, idleMinutes: minutes }, who) => {
    const community = managed(node.communities, communityId, who, 'manageChannels')
    demand(community.about?.kind === 'community', 'Direct messages and group chats have no AFK channel.')
    demand(community.get(channel, channelId)?.isVoice === true, 'The AFK channel must be a voice channel.')
    demand(minuteChoices.includes(minutes), 'The AFK time must be 1, 5, 15, 30 or 60 minutes.')
    node.rows.put(communityId, away, '', { channelId, minutes })
    node.log(communityId, who.accountId, { action: 'afk', channelId, number: minutes * 60 })
  })
}
