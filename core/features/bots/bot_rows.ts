/**
 * Adds, changes and removes the bots of a community. All functions that write have to be called within a commit
 * (`node.changes.make`).
 */
import type { BotKind } from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import type { Community } from '../../model/community'
import type { KnownProfile, SignedProfile } from '../../model/profile'
import { botAccount, channel, invitation, invited, member, membership, profile } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand, refuse } from '../../node/rules'
import { isSigned, openProfile } from '../../node/signatures'
import { declined } from '../conversations/model'
import { newBotAccount, renamed } from './bot_account'
import { timersId } from './bot_memory'
import { joinPurpose } from './bot_operations'
import { checkRules } from './language/editing'
import { type Flow, readRules } from './language/flow'
import { withoutSign } from './language/notations'
import {
  Bot,
  bot,
  botsScope,
  botValue,
  isWaitingRun,
  longestName,
  memoryScope,
  mostBots,
  mostBotsOfAccount,
  pending,
} from './model'
import { holderLostRight } from './secrets'

/** Finds bots by their community or by `holderId`. */
export const storedBots = part(({ rows }: HomeNode) =>
  rows.index(botsScope, bot, ({ communityId, holderId }) => [communityId, holderId]),
)

export const findBot = ({ rows }: HomeNode, { id }: Community, botId: string) => {
  const stored = rows.read(botsScope, bot, botId)
  if (stored?.communityId !== id) return refuse("the bot's account isn't on its node (was it removed?)")
  return stored
}

/** Stores a bot. In its community and its conversations, people see whether it is switched off. */
export const putBot = ({ rows }: HomeNode, botId: string, stored: Bot) => {
  rows.put(botsScope, bot, botId, stored)
  const isAsleep = stored.kind === 'node' && (!stored.isOn || stored.error !== '')
  for (const { id } of rows.stored(botId, membership)) {
    const row = rows.read(id, member, botId)
    if (row && row.isAsleep !== isAsleep) rows.put(id, member, botId, { ...row, isAsleep })
  }
}

export const changeBot = (node: HomeNode, community: Community, botId: string, changes: Partial<Bot>) => {
  const stored = findBot(node, community, botId)
  putBot(node, botId, { ...stored, ...changes })
}

type NewBot = Partial<Bot> & Pick<Bot, 'holderId'>

const register = (
  node: HomeNode,
  community: Community,
  kind: BotKind,
  account: { readonly id: string; readonly known: KnownProfile },
  stored: NewBot,
) => {
  const { rows, accounts, people, settings } = node
  const bots = storedBots(node)
  demand(settings.hasBots, "this community's node doesn't have bots yet.")
  const hasRoom = bots.of(community.id).length < mostBots && bots.of(stored.holderId).length < mostBotsOfAccount
  demand(hasRoom, "There can't be any more of these. Remove one first.")
  accounts.put(account.id, account.known)
  rows.put(account.id, botAccount, '', { kind, isRevoked: false })
  people.join(community.id, account.id)
  putBot(node, account.id, make(Bot, { ...stored, communityId: community.id, kind }))
  return account.id
}

/** Adds a bot whose keys the node makes and stores. */
export const addBot = (node: HomeNode, community: Community, kind: BotKind, name: string, stored: NewBot) => {
  const account = newBotAccount(node.address, name)
  return register(node, community, kind, account, { ...account.secrets, ...stored })
}

/** Adds an external bot, whose keys only its program has. */
export const addExternalBot = (
  node: HomeNode,
  community: Community,
  holderId: string,
  profile: SignedProfile,
  consent: Uint8Array,
) => {
  const account = openProfile(profile)
  const [device] = account.known.profile.devices
  const statement = new TextEncoder().encode(community.id)
  demand(device !== undefined && isSigned(device.signKey, joinPurpose, statement, consent), 'bad device key')
  demand(node.accounts.find(account.id) === undefined, 'bad id')
  checkedName(account.known.profile.name, longestName, `A name is 1 to ${longestName} characters.`)
  return register(node, community, 'external', account, { holderId })
}

/** Removes a bot's account from all communities and conversations. Its credential no longer works. */
const revoke = ({ rows, communities, people }: HomeNode, botId: string) => {
  const account = rows.read(botId, botAccount, '')
  if (account) rows.put(botId, botAccount, '', { ...account, isRevoked: true })
  for (const { id } of rows.stored(botId, membership)) {
    const community = communities.find(id)
    if (!community) continue
    if (community.about?.kind === 'direct') {
      // tells the other person in the conversation that the bot can't be invited again
      rows.put(id, declined, botId, { reason: 'deleted' })
      // the person may not have answered the bot's invitation yet: take it back
      for (const { id: userId } of rows.stored(id, invited)) rows.remove(userId, invitation, id)
    }
    people.remove(community, botId)
  }
}

/** Deletes a bot with its secrets, its values, and all runs and messages that wait. */
export const deleteBot = (node: HomeNode, botId: string) => {
  node.rows.remove(botsScope, bot, botId)
  node.rows.erase(memoryScope(botId))
  revoke(node, botId)
}

/** Removes an external bot whose holder may no longer manage bots. It stays in the list of bots, with the reason. */
export const expelBot = (node: HomeNode, botId: string) => {
  const stored = node.rows.read(botsScope, bot, botId)
  if (!stored || wasExpelled(stored)) return
  node.rows.put(botsScope, bot, botId, { ...stored, error: holderLostRight })
  revoke(node, botId)
}

export const wasExpelled = ({ kind, error }: Bot) => kind === 'external' && error !== ''

const namedChannels = ({ lines }: Flow) =>
  lines.flatMap(({ block }) => ('channel' in block && block.channel !== null ? withoutSign(block.channel) : []))

/** Refuses to switch on rules that can't run. They can only be saved. */
const demandRunnable = (community: Community, botId: string, rules: string) => {
  const { problems } = checkRules(rules)
  demand(problems.length === 0, `its definition has problems: ${problems.map(({ message }) => message).join(' ')}`)
  const { flow } = readRules(rules)
  for (const channelId of flow ? namedChannels(flow) : []) {
    const row = community.get(channel, channelId) ?? refuse('That channel no longer exists.')
    const isReadable = !row.encrypted || row.serverReaders.includes(botId)
    demand(isReadable, 'Only the owner can let a bot on the server read an encrypted channel.')
  }
}

export const saveRules = (node: HomeNode, community: Community, botId: string, rules: string, isOn: boolean) => {
  const { rows, accounts } = node
  const stored = findBot(node, community, botId)
  if (isOn) demandRunnable(community, botId, rules)
  const name = readRules(rules).flow?.name.trim() ?? ''
  const account = accounts.find(botId)
  if (account && name !== '' && name !== account.profile.name) {
    const next = renamed(account, stored.accountSecret, name)
    accounts.put(botId, next)
    for (const { id } of rows.stored(botId, membership)) rows.put(id, profile, botId, next)
  }
  // waiting runs can't continue, since their lines may have moved
  for (const [id, later] of rows.list(memoryScope(botId), pending)) {
    if (isWaitingRun(later)) rows.drop(memoryScope(botId), pending, id)
  }
  // the new rules don't catch up on timers that were due before
  rows.put(memoryScope(botId), botValue, timersId, { value: String(Date.now()) })
  changeBot(node, community, botId, { rules, isOn, error: '' })
}
