/** Sets a community's AFK channel, to which people are moved who are away from their computer. */
import * as core from '../../../src/core_bridge/core'
import { awayChannel } from '../../model/rows'
import { whoManagesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { minuteChoices } from './model'

export const serveAway = (node: HomeNode) => {
  node.change(core.setAfk, whoManagesChannel, ({ idleMinutes: minutes }, { community, channelId, row }, who) => {
    demand(community.about?.kind === 'community', 'Direct messages and group chats have no AFK channel.')
    demand(row.isVoice, 'The AFK channel must be a voice channel.')
    // 0 passes as well, since it is among the choices, and means that nobody is moved.
    demand(minuteChoices.includes(minutes), 'The AFK time must be 1, 5, 15, 30 or 60 minutes.')
    // The key is fixed, the same that `afkSettings` reads, so a community has one AFK channel and
    // a new choice replaces the earlier one.
    node.rows.put(community.id, awayChannel, '', { channelId, minutes })
    // The log gets seconds: 15 minutes become 900.
    node.log(community.id, who.accountId, { action: 'afk', channelId, number: minutes * 60 })
  })
}
