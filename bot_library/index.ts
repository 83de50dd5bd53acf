/**
 * The library for bots that are programs. A bot signs in with its credential, reads all channels that its roles let it read,
 * encrypted ones too, and writes like a person: see docs/bots.md.
 *
 *     const bot = await Bot.connect()
 *     bot.onMessage(async (message) => {
 *       if (message.text === '/time') await message.reply(new Date().toUTCString())
 *     })
 */
import { WebSocket } from 'ws'
import { readCredential } from '../core/features/bots/credential'
import { pressed } from '../core/features/bots/model'
import { randomId } from '../core/model/ids'
import { SealKeyPair, Signer } from '../core/model/keys'
import { channelScope, parseScope } from '../core/model/kind'
import { nameIn } from '../core/model/names'
import { openProfile } from '../core/model/profile'
import { Content, channel, member, message, mostButtons, reaction, reply, textContent } from '../core/model/rows'
import { reactionContent } from '../core/model/said'
import { threadWith } from '../core/model/threads'
import { Connections } from '../core/page/connections'
import { keyOffice } from '../core/page/key_office'
import { NodeClient } from '../core/page/node_client'
import { type Arrived, NodeCopy } from '../core/page/node_copy'
import { Signals } from '../core/page/signals'
import { type CallHost, Store } from '../core/page/store'
import type { News } from '../core/protocol/node_operations'
import { isRefusal } from '../src/core_bridge/native_core'
import { encode } from '../src/core_bridge/wire'

interface Place {
  readonly communityId: string
  readonly channelId: string
}

interface MessageOptions {
  /** The labels of buttons under the message. */
  readonly buttons?: readonly string[]
}

/** Something that a person did, and that the bot can answer. */
interface BotEvent extends Place {
  readonly authorId: string
  readonly authorName: string
  readonly channelName: string
  reply(text: string, options?: MessageOptions): Promise<void>
}

export interface Message extends BotEvent {
  readonly id: string
  readonly text: string
  react(emoji: string): Promise<void>
}

export interface Press extends BotEvent {
  readonly button: string
}

export class Bot {
  readonly #node: NodeClient
  readonly #signals = new Signals()
  readonly #messageListeners: ((message: Message) => unknown)[] = []

  private constructor(
    readonly id: string,
    private readonly copy: NodeCopy,
    private readonly connections: Connections,
  ) {
    this.#node = new NodeClient(copy, connections, {
      connected: async () => {},
      apply: (news) => this.#applyNews(news),
      lost: () => {},
      failed: (error) => this.#endIfRemoved(error),
      returned: () => {},
    })
  }

  /** Signs in with a credential; by default it is read from the environment variable VELWYN_BOT_CREDENTIAL. */
  static async connect(credential = process.env.VELWYN_BOT_CREDENTIAL ?? '') {
    // browsers have this, but Node.js 20 doesn't
    if (!('WebSocket' in globalThis)) Object.assign(globalThis, { WebSocket })
    const { node, deviceId, profile, signSecret, sealSecret } = await readCredential(credential)
    const { id } = await openProfile(profile)
    const signer = await Signer.from(signSecret)
    const receiver = await SealKeyPair.from(sealSecret)
    const connections = new Connections({
      deviceId,
      signer,
      profile,
      onNewerProfile: () => {},
      isRemovedBy: async () => true, // believes the node that this bot was removed
    })
    // connect now, so that a wrong credential throws an error here
    await connections.to(node)
    const device = { accountId: id, deviceId, signer, receiver }
    // at each start the node sends everything again
    const storesNothing = new Store((async () => []) as CallHost)
    const bot = new Bot(id, new NodeCopy(node, device, storesNothing, keyOffice(connections, node)), connections)
    bot.#node.sync.run()
    await bot.#node.sync.caughtUp()
    return bot
  }

  /**
   * Calls `listener` for each message that a person writes. Messages of bots are left out, so that two bots can't answer each other
   * forever. So are announcements from followed channels: their authors have addressed another community's bots.
   */
  onMessage(listener: (message: Message) => unknown) {
    this.#messageListeners.push(listener)
  }

  /** Calls `listener` when a person presses a button under a message of the bot. */
  onPress(listener: (press: Press) => unknown) {
    this.#signals.on(pressed, ({ scope, from, value }) => {
      const { communityId, channelId = '' } = parseScope(scope)
      const event = this.#eventOf({ communityId, channelId }, from, value.messageId)
      Promise.resolve(listener({ ...event, button: value.label })).catch(console.error)
    })
  }

  /** The channels that the bot can see. */
  get channels(): readonly (Place & { readonly name: string })[] {
    return [...this.copy.channels.values()].map(({ community, channelId }) => ({
      communityId: community.id,
      channelId,
      name: community.get(channel, channelId)?.name ?? '',
    }))
  }

  send(place: Place, text: string, options?: MessageOptions) {
    return this.#write(place, text, options)
  }

  end() {
    this.connections.dispose()
  }

  /** If the bot was removed, closes its connection. The program then ends too, unless it does something else. */
  #endIfRemoved(error: unknown) {
    if (!isRefusal(error, "this bot's credential was revoked")) return
    console.error('This bot was removed from its community. Its credential no longer works.')
    this.end()
  }

  /** With an `answeredId` the message answers that one, in its thread if it belongs to one. */
  async #write(place: Place, text: string, { buttons = [] }: MessageOptions = {}, answeredId = '') {
    const copy = this.#channelCopy(place)
    const answered = copy.get(answeredId)
    const content: Content = {
      ...textContent(text),
      buttons: buttons.slice(0, mostButtons),
      ...(answered && { replyTo: answeredId, replyBorn: answered.born, replyAuthorId: answered.authorId }),
    }
    const threadId = answered ? threadWith(copy, answered) : ''
    await this.#node.write({
      community: copy.community,
      channelId: place.channelId,
      id: randomId(),
      kind: (threadId === '' ? message : reply).number,
      belongsTo: threadId,
      content: encode(Content, content),
    })
  }

  #channelCopy({ communityId, channelId }: Place) {
    const copy = this.copy.channels.get(channelScope(communityId, channelId))
    if (!copy) throw new Error('The bot sees no such channel.')
    return copy
  }

  #eventOf(place: Place, authorId: string, messageId: string): BotEvent {
    const { community, channelId } = this.#channelCopy(place)
    return {
      ...place,
      authorId,
      authorName: nameIn(community, authorId),
      channelName: community.get(channel, channelId)?.name ?? '',
      reply: (text, options) => this.#write(place, text, options, messageId),
    }
  }

  async #applyNews(news: News) {
    const { arrived } = await this.copy.apply(news)
    await this.#signals.deliver(this.#node, news.signals)
    // call the listeners later: if they ask the node for something, its answer only comes after this function has ended
    for (const one of arrived) queueMicrotask(() => this.#tellListeners(one))
  }

  async #tellListeners({ channel: copy, said }: Arrived) {
    const { community, channelId } = copy
    const { id, authorId, withdrawn, content, key, isCopied } = said
    if (authorId === this.id || withdrawn || isCopied || community.get(member, authorId)?.botKind) return
    const place = { communityId: community.id, channelId }
    const message: Message = {
      ...this.#eventOf(place, authorId, id),
      id,
      text: content.text,
      react: (emoji) =>
        this.#node.write({
          community,
          channelId,
          id: randomId(),
          kind: reaction.number,
          belongsTo: id,
          content: reactionContent(emoji),
          messageKey: key || undefined, // empty in an open channel
        }),
    }
    for (const listener of this.#messageListeners) {
      try {
        await listener(message)
      } catch (error) {
        console.error(error)
      }
    }
  }
}
