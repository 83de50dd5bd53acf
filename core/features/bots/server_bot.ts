/** A bot whose keys the node has. It reads and writes as a member, through the same functions as pages do. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { encode } from '../../../src/core_bridge/wire'
import { ChannelRight, type Community, mayInChannel } from '../../model/community'
import { randomId } from '../../model/ids'
import { SealKeyPair, Signer } from '../../model/keys'
import { RowSet } from '../../model/kind'
import { Content, channel, type Message, member, message, profile, reaction, reply, sealedKey } from '../../model/rows'
import { reactionContent } from '../../model/said'
import { type KeyOffice, locked, type RowIdentity, Sealing } from '../../model/sealing'
import type { SignedIn } from '../../node/connection'
import { whoSeesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { writings } from '../messages/writing'
import type { Bot } from './model'

/** An attempt to write fails if the channel's readers have changed since the message was sealed. */
const mostAttempts = 20

/** The parts of a row that are needed to open it. Reactions have no origin. */
type Sealed = Pick<Message, 'authorId' | 'device' | 'keys' | 'box' | 'signature' | 'edition'> &
  Partial<Pick<Message, 'origin'>>

/** Names a row, whatever its edition. */
type RowName = Omit<RowIdentity, 'edition'>

export class ServerBot {
  readonly #keys = new RowSet()
  /** The bot has read its keys up to this change. There may be thousands. */
  #keysUpTo = 0
  #sealing: Promise<Sealing> | undefined

  constructor(
    readonly node: HomeNode,
    readonly id: string,
    readonly stored: Bot,
  ) {}

  get who(): SignedIn {
    // limits that hold for an address count all bots of a holder together
    return { from: `bots of ${this.stored.holderId}`, accountId: this.id, deviceId: this.stored.deviceId }
  }

  get community() {
    return this.node.communities.find(this.stored.communityId)
  }

  /** A member's name in the bot's community. */
  nameOf(memberId: string) {
    const { community } = this
    return community?.get(member, memberId)?.nickname || (community?.get(profile, memberId)?.profile.name ?? '')
  }

  /** Opens what somebody has written. Undefined if the bot can't or may not read it. */
  async open(identity: RowName, { authorId, device, edition, origin, ...sealed }: Sealed) {
    const { community, channelId } = identity
    // the node hasn't checked who wrote a copied announcement: its source can name anybody, even this community's owner
    if (origin) return undefined
    if (!mayInChannel(community, channelId, this.id, ChannelRight.view)) return undefined
    if (!community.get(channel, channelId)?.encrypted) return sealed.box
    const sealing = await this.#currentSealing()
    const hasKey = (keyId: string) => this.#keys.get(sealedKey, keyId) !== undefined
    sealing.addKeys(sealed.keys.flatMap((id) => this.node.groupedKeys.find(community.id, id, hasKey) ?? []))
    const content = await sealing.open({ ...identity, edition }, authorId, device, sealed)
    return content === locked ? undefined : content
  }

  /** Writes a message, in a thread or in the main list. */
  say(community: Community, channelId: string, content: Content, { threadId = '', id = randomId() } = {}) {
    const { number } = threadId === '' ? message : reply
    const identity = { community, channelId, kind: number, id, belongsTo: threadId }
    return this.#write(identity, encode(Content, content))
  }

  /** A reaction is sealed with the first key of its message. */
  react(community: Community, channelId: string, messageId: string, messageKey: string | undefined, emoji: string) {
    const identity = { community, channelId, kind: reaction.number, id: randomId(), belongsTo: messageId }
    return this.#write(identity, reactionContent(emoji), messageKey)
  }

  /**
   * Seals a row for exactly those who can read the channel now, and writes it. Seals it again if they have changed meanwhile.
   */
  async #write(row: RowName, content: Uint8Array, messageKey?: string) {
    const identity = { ...row, edition: 0 }
    const refusedKeys = new Set<string>()
    for (let i = 0; i < mostAttempts; i++) {
      const sealed = await (await this.#currentSealing()).seal(identity, content, messageKey, refusedKeys)
      const { community, ...about } = identity
      const writing = { ...about, ...sealed, communityId: community.id, edits: false, files: [] }
      if (await this.node.changes.make(() => writings(this.node).put(writing, this.who))) return
      // the last key is that of the channel's former readers: the next attempt replaces it
      refusedKeys.add(sealed.keys.at(-1) ?? '')
    }
    throw new CoreError('roster kept changing; gave up')
  }

  /** The sealing, with all keys that the bot has been given so far. */
  async #currentSealing() {
    const { rows, upTo } = this.node.rows.changedAfter(this.id, this.#keysUpTo, Number.POSITIVE_INFINITY)
    for (const { id, kind, value } of rows) {
      if (kind === sealedKey.number && value && !this.#keys.get(sealedKey, id)) this.#keys.apply(kind, id, value)
    }
    this.#keysUpTo = upTo
    this.#sealing ??= this.#createSealing()
    return this.#sealing
  }

  async #createSealing() {
    const { signSecret, sealSecret } = this.stored
    const signer = await Signer.from(signSecret)
    const receiver = await SealKeyPair.from(sealSecret)
    const { changes } = this.node
    const messages = writings(this.node)
    const channelOf = (communityId: string, channelId: string) =>
      whoSeesChannel(this.node, { communityId, channelId }, this.who)
    const office: KeyOffice = {
      find: async (communityId, channelId) => messages.findKeys(channelOf(communityId, channelId), this.who),
      offer: (communityId, channelId, key) =>
        changes.make(() => messages.offerKey(channelOf(communityId, channelId), key, this.who)),
    }
    return new Sealing({ ...this.who, signer, receiver }, this.#keys, office)
  }
}
