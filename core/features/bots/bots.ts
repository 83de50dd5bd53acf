/**
 * Runs the bots of a node. Each gets the events of the channels that it may read. Only what people do is an event, so bots
 * can't set each other off.
 */
import { decode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { ChannelRight, type Community, mayInChannel } from '../../model/community'
import { type Kind, parseScope } from '../../model/kind'
import {
  about,
  Content,
  invited,
  longestText,
  type Member,
  type Message,
  member,
  message,
  type Reaction,
  reaction,
  reply,
  role,
} from '../../model/rows'
import { emojiIn } from '../../model/said'
import type { Committed, HomeNode } from '../../node/home_node'
import { saidByNode } from '../../protocol/signals'
import { declined } from '../conversations/model'
import { changeMember } from '../members/actions'
import { findMessage } from '../messages/writing'
import { ApiBot } from './api_bot'
import { BlocksBot } from './blocks_bot'
import { deleteBot, expelBot, putBot, storedBots, wasExpelled } from './bot_rows'
import { sendStored } from './direct'
import type { BotEvent } from './language/world'
import { type Bot, bot, botsChanged, botsScope } from './model'
import { mayStillManage } from './secrets'
import { ServerBot } from './server_bot'

const nowhere = { channelId: '', messageId: '', text: '' }
/** How long the program of an external bot has to connect when somebody invites it to a conversation. */
const timeoutMs = 30_000

/**
 * A bot made of blocks, or an API bot; others have nothing to run here. `hear` is called for each event with a function that reads
 * it. That returns undefined if the bot may not read the event.
 */
export interface RunningBot {
  readonly bot: ServerBot
  listensTo(kind: BotEvent['kind']): boolean
  hear(read: () => Promise<BotEvent | undefined>): void
  dispose(): void
}

type StoredBots = readonly (readonly [id: string, stored: Bot])[]

class Bots {
  readonly #running = new Map<string, RunningBot>()
  readonly #index

  constructor(private readonly node: HomeNode) {
    this.#index = storedBots(node)
    if (!node.settings.hasBots) return
    // read them one by one, since all rules of a node together may need too much memory
    for (const id of this.#index.ids) {
      const stored = node.rows.read(botsScope, bot, id)
      if (stored) this.#start(id, stored)
    }
    node.onCommitted(bot, ({ id, value, former }) => {
      this.#restart(id, value)
      const scope = (value ?? former)?.communityId ?? ''
      node.news.signal(saidByNode(botsChanged, scope, undefined))
    })
    for (const kind of [message, reply]) node.onCommitted(kind, (row) => this.#onMessage(kind, row))
    node.onCommitted(reaction, (row) => this.#onReaction(row))
    node.onCommitted(member, (row) => {
      const botsOfMember = this.#index.of(row.id).filter(([, stored]) => stored.communityId === row.scope)
      this.#expelRevoked(botsOfMember)
      this.#shareTimeout(botsOfMember, row)
      this.#onMember(row)
    })
    node.onCommitted(role, ({ scope }) => this.#expelRevoked(this.#index.of(scope)))
    node.onCommitted(about, ({ id, value, former }) => {
      // `keptBy` is empty if this node is the keeper
      const isHere = value?.keptBy === ''
      if (!value || (former && value.keptBy !== former.keptBy)) this.#removeStranded(id, isHere)
      else this.#expelRevoked(this.#index.of(id))
    })
    node.onCommitted(invited, ({ scope, id, value }) => value && this.#answerInvitation(scope, id))
  }

  find(botId: string) {
    return this.#running.get(botId)
  }

  /** The running bots of a community or conversation. */
  in(community: Community): readonly RunningBot[] {
    const ids =
      community.about?.kind === 'community'
        ? this.#index.idsOf(community.id)
        : [...community.all(member)].flatMap(([id, { botKind }]) => (botKind === '' ? [] : id))
    return [...ids].flatMap((id) => this.#running.get(id) ?? [])
  }

  /** The communities that have running bots. */
  get communityIds() {
    return [...new Set([...this.#running.values()].map(({ bot }) => bot.stored.communityId))]
  }

  #start(id: string, stored: Bot, before?: RunningBot) {
    const runningBot = this.#create(new ServerBot(this.node, id, stored), before)
    if (runningBot) this.#running.set(id, runningBot)
  }

  #create(server: ServerBot, before: RunningBot | undefined): RunningBot | undefined {
    const { kind, isOn, error } = server.stored
    if (kind === 'api') return new ApiBot(server, before instanceof ApiBot ? before : undefined)
    if (kind !== 'node' || !isOn || error !== '') return undefined
    return new BlocksBot(server, (reason) => this.#pause(server, reason))
  }

  #restart(id: string, stored: Bot | undefined) {
    const before = this.#running.get(id)
    before?.dispose()
    this.#running.delete(id)
    if (stored) this.#start(id, stored, before)
    // disconnects the program of a bot that was deleted or expelled: none of its devices is valid any more
    const account = stored && !wasExpelled(stored) ? undefined : this.node.accounts.find(id)
    if (account) this.node.dismissRemoved(id, { ...account.profile, devices: [] })
  }

  /** Removes external bots whose holder may no longer have them in this community. */
  #expelRevoked(bots: StoredBots) {
    for (const [id, stored] of bots) {
      if (
        stored.kind !== 'external' ||
        wasExpelled(stored) ||
        mayStillManage(this.node, stored.communityId, stored.holderId)
      )
        continue
      this.node.changes.make(() => expelBot(this.node, id)).catch(console.error)
    }
  }

  /** Gives the bots of a member the same timeout, so that the member can't write through them. */
  #shareTimeout(botsOfMember: StoredBots, { scope: communityId, value, former }: Committed<Member>) {
    if (!value || value.timeoutUntil === (former?.timeoutUntil ?? 0)) return
    const { timeoutUntil, timeoutReason } = value
    for (const [userId, { kind }] of botsOfMember) {
      // nobody can change a bot's rules during a timeout
      if (kind === 'node') continue
      const silence = () => {
        const community = this.node.communities.find(communityId)
        const known = community?.get(member, userId)
        // the bot may have left since
        if (community && known)
          changeMember(this.node, { community, userId, row: known }, { timeoutUntil, timeoutReason })
      }
      this.node.changes.make(silence).catch(console.error)
    }
  }

  /** Pauses a bot by storing the reason, which the list of bots shows. */
  #pause({ id }: ServerBot, error: string) {
    const { rows, changes } = this.node
    changes
      .make(() => {
        const stored = rows.read(botsScope, bot, id)
        if (stored) putBot(this.node, id, { ...stored, error })
      })
      .catch(console.error)
  }

  /** Passes an event to the bots that react to such events, unless a bot caused it. */
  #dispatch(
    communityId: string,
    kind: BotEvent['kind'],
    causedBy: string,
    read: (runningBot: RunningBot, community: Community) => Promise<Omit<BotEvent, 'kind' | 'memberId'> | undefined>,
  ) {
    const community = this.node.communities.find(communityId)
    const interested = community ? this.in(community).filter((one) => one.listensTo(kind)) : []
    if (!community || interested.length === 0 || community.get(member, causedBy)?.botKind) return
    const isConversation = community.about?.kind !== 'community'
    for (const runningBot of interested) {
      runningBot.hear(async () => {
        const found = await read(runningBot, community)
        if (!found) return undefined
        return { ...found, kind, memberId: causedBy, ...(isConversation && { conversationId: communityId }) }
      })
    }
  }

  #onMessage(kind: Kind<Message>, { scope, id, value, former }: Committed<Message>) {
    if (!value || former || value.withdrawn) return
    const { communityId, channelId = '' } = parseScope(scope)
    this.#dispatch(communityId, 'message', value.authorId, async (runningBot, community) => {
      const identity = { community, channelId, kind: kind.number, id, belongsTo: value.threadId }
      const content = await runningBot.bot.open(identity, value)
      if (!content) return undefined
      // a manipulated page may have written a longer text than allowed
      const text = decode(Content, content).text.slice(0, longestText)
      return { channelId, messageId: id, text, ...(text.startsWith('/') && { askedBy: value.authorId }) }
    })
  }

  #onReaction({ scope, id, value, former }: Committed<Reaction>) {
    const row = value ?? former
    if (!row || (value && former)) return
    const { communityId, channelId = '' } = parseScope(scope)
    const { authorId, messageId } = row
    this.#dispatch(communityId, 'reaction', authorId, async (runningBot, community) => {
      // deleting a message removes its reactions: that isn't an event
      if (!value && findMessage(this.node, scope, messageId)?.content.withdrawn) return undefined
      const identity = { community, channelId, kind: reaction.number, id, belongsTo: messageId }
      const content = await runningBot.bot.open(identity, row)
      return content && { channelId, messageId, text: emojiIn(content), removed: !value }
    })
  }

  #onMember({ scope, id, value, former }: Committed<Member>) {
    if (value && former) return
    const community = this.node.communities.find(scope)
    if (value && community && community.about?.kind !== 'community') {
      for (const { bot: server } of this.in(community)) sendStored(server, community).catch(console.error)
      return
    }
    if (former?.botKind) return this.#deleteRemoved(id, scope)
    this.#dispatch(scope, value ? 'join' : 'leave', id, async () => nowhere)
  }

  /** Answers for a bot that was invited to a conversation. The program of an external bot may first have to connect. */
  #answerInvitation(conversationId: string, id: string) {
    const { rows, changes, people, communities } = this.node
    const stored = rows.read(botsScope, bot, id)
    if (!stored || communities.find(conversationId)?.about?.kind === 'community') return
    const answer = (joins: boolean, reason: '' | 'no_dms' = '') =>
      changes
        .make(() => {
          if (!rows.read(conversationId, invited, id)) return
          rows.remove(conversationId, declined, id)
          if (joins) return people.join(conversationId, id)
          rows.remove(conversationId, invited, id)
          rows.put(conversationId, declined, id, { reason })
        })
        .catch(console.error)
    const isConnected = () => [...this.node.signedIn].some(({ signedIn }) => signedIn?.accountId === id)
    if (stored.kind === 'external') setTimeout(() => answer(isConnected()), isConnected() ? 0 : timeoutMs).unref()
    else if (stored.kind === 'api') answer(stored.takesMessages, 'no_dms')
    else answer(this.#running.has(id))
  }

  /**
   * Called when a community was deleted, has moved away, or has come here. Bots don't move: they are deleted at the old node,
   * and their memberships at the new one.
   */
  #removeStranded(communityId: string, isHere: boolean) {
    const { rows, changes, communities } = this.node
    changes
      .make(() => {
        if (!isHere) for (const [id] of this.#index.of(communityId)) deleteBot(this.node, id)
        for (const [id, { botKind }] of [...(communities.find(communityId)?.all(member) ?? [])]) {
          if (botKind !== '' && !rows.read(botsScope, bot, id)) rows.remove(communityId, member, id)
        }
      })
      .catch(console.error)
  }

  /** A scheduled event begins. If it is in a voice channel, only bots that can see the channel get it. */
  eventStarts(communityId: string, voiceChannelId: string) {
    this.#dispatch(communityId, 'event_starts', '', async ({ bot: { id } }, community) => {
      const sees = voiceChannelId === '' || mayInChannel(community, voiceChannelId, id, ChannelRight.view)
      return sees ? nowhere : undefined
    })
  }

  /** Deletes a bot when it was removed from its community. */
  #deleteRemoved(id: string, communityId: string) {
    const stored = this.node.rows.read(botsScope, bot, id)
    if (stored?.communityId !== communityId || wasExpelled(stored)) return
    this.node.changes.make(() => deleteBot(this.node, id)).catch(console.error)
  }
}

export const bots = part((node: HomeNode) => new Bots(node))
