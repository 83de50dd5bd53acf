/** An open account at work: the nodes it deals with, what it has of them, and what it tells the application. */

import { setIdle } from '../../src/core_bridge/core'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { decode, encode } from '../../src/core_bridge/wire'
import { Owner } from '../../src/platform/owner'
import { isOnThisMachine } from '../../src/platform/this_machine'
import { type Community, theTwo } from '../model/community'
import { channelScope, type Kind, kindOf, parseScope } from '../model/kind'
import { nameIn } from '../model/names'
import {
  blocked,
  channel,
  chosenStatus,
  enteredAt,
  keyOfRow,
  member,
  otherNode,
  profile,
  type SealedKey,
  sealedKey,
} from '../model/rows'
import { findKeeper, hasMoved } from '../protocol/moving_operations'
import { bringProfile, type News, offerKey } from '../protocol/node_operations'
import { typing } from '../protocol/signals'
import type { Account } from './account'
import { Arrivals } from './arrivals'
import type { ChannelCopy } from './channel_copy'
import { type Asked, nodeAddress } from './connections'
import type { Events } from './events'
import { Following } from './following'
import { KeptFiles } from './kept_files'
import { keyOffice } from './key_office'
import { NodeClient } from './node_client'
import { type Arrived, type ChangedRow, NodeCopy } from './node_copy'
import { Outbox } from './outbox'
import { Portraits } from './portraits'
import { PeopleOnline } from './presence'
import { SealedFiles } from './sealed_files'
import { Signals } from './signals'
import type { Store } from './store'
import { Unread } from './unread'
import { Verdicts } from './verdicts'

export interface CommunityPlace {
  readonly node: NodeClient
  readonly community: Community
}

export interface ChannelPlace extends CommunityPlace {
  readonly channel: ChannelCopy
}

/** A row that is another now than it was; without a value it was deleted. */
export interface Changed<T> {
  readonly node: NodeClient
  readonly scope: string
  readonly id: string
  readonly value: T | undefined
}

const briefMs = 1000
/** A community is on its way for a moment. */
const retryForMs = 10_000
const retryMs = 300

export class Session extends Owner {
  readonly nodes = new Map<string, NodeClient>()
  readonly #onReturned: ((node: NodeClient) => void)[] = []
  readonly outbox: Outbox
  readonly presence: PeopleOnline
  readonly signals = new Signals()
  readonly unread = new Unread(this)
  readonly kept: KeptFiles
  readonly files: SealedFiles
  readonly portraits = new Portraits(this)
  readonly following = new Following(this)
  readonly verdicts = new Verdicts(this)
  readonly arrived = new Arrivals(this)
  /** The person does something else. */
  #isIdle = false
  /** Communities of which an event told that everything has come. */
  readonly #upToDate = new Set<string>()
  /** Where what the account's devices decide is kept for all of them. */
  #home: NodeClient | undefined
  readonly #openNodes = new Map<string, Promise<NodeClient>>()
  readonly #listeners = new Map<number, ((node: NodeClient, row: ChangedRow) => void)[]>()

  private constructor(
    readonly account: Account,
    readonly store: Store,
    readonly events: Events,
    /** This computer's home node. */
    private readonly ownNode: string,
  ) {
    super()
    this.own(() => store.end())
    this.own(() => account.connections.dispose())
    this.own(() => this.signals.dispose())
    this.kept = new KeptFiles(store)
    this.files = new SealedFiles(store, this.kept)
    this.outbox = new Outbox(this)
    this.presence = new PeopleOnline(account.device.accountId)
    this.onChanged(sealedKey, ({ node, id, value }) => this.#replaceBrokenKey(node, keyOfRow(id), value))
    // somebody may have come for whom messages wait; in communities, where thousands come at once, none does
    this.onChanged(member, ({ node, scope }) => {
      if (node.copy.communities.get(scope)?.about?.kind === 'community') return
      if (this.outbox.queued.some(({ communityId }) => communityId === scope)) this.sendWaiting().catch(() => {})
    })
    // another device may have entered it elsewhere
    this.onChanged(enteredAt, ({ id }) => {
      for (const node of this.nodes.values())
        if (this.#isKeeper(node.copy.address, id)) node.fetchSkipped(id).catch(() => {})
    })
    // the account's devices and home node may be others by now
    this.onChanged(profile, (changed) => {
      if (changed.id === this.me && changed.value) account.takeProfile(changed.value).catch(() => {})
    })
    this.signals.on(typing, ({ node, scope, from }) => {
      if (from === this.me || this.nodeOf(parseScope(scope).communityId) !== node) return
      this.presence.types(scope, from)
      events.emit(`typing:${scope}`)
    })
  }

  /** Starts with what the device has; the nodes may be away. `startFeatures` is called before anything comes. */
  static async start(
    account: Account,
    store: Store,
    events: Events,
    ownNode: string,
    startFeatures: (session: Session) => void,
  ) {
    const session = new Session(account, store, events, ownNode)
    startFeatures(session)
    await session.#goHome()
    await Promise.all(session.#others.map((address) => session.#openNode(address)))
    account.onNewer = () => {
      events.emit('profile')
      session.#goHome().catch(console.error)
    }
    account.onWordsLost = () => events.emit('words')
    session.onReturned(() => session.#goHome())
    await session.outbox.load()
    return session
  }

  get me() {
    return this.account.device.accountId
  }

  get host() {
    return this.store.host
  }

  get home() {
    if (!this.#home) throw new CoreError('no home node saved')
    return this.#home
  }

  /** The home node and the former ones. */
  get homes(): readonly NodeClient[] {
    const former = [...this.home.copy.accountRows.all(otherNode)].flatMap(([address, { wasHome }]) =>
      wasHome ? (this.nodes.get(address) ?? []) : [],
    )
    return [this.home, ...former.filter((node) => node !== this.home)]
  }

  /** Whether a node runs on another computer of the person, on which the account began: from here nobody reaches it. */
  #isOutOfReach(address: string) {
    const { serverAddress } = this.account.view
    return isOnThisMachine(address) && address !== this.ownNode && !isOnThisMachine(serverAddress)
  }

  get #others() {
    return [...this.home.copy.accountRows.all(otherNode).keys()].filter((address) => !this.#isOutOfReach(address))
  }

  /** Goes where the account lives by now. What its devices decided at the former home node goes along. */
  async #goHome() {
    const { account } = this
    const home = await this.#openNode(account.view.serverAddress)
    const { formerHome } = account
    const former = formerHome && !this.#isOutOfReach(formerHome) ? await this.#openNode(formerHome) : undefined
    // a device that has just come has still to hear what was there
    if (former && former.copy.latest > 0) {
      await home.copyDecisions(former.copy)
      await this.portraits.bringTo(home.copy.address)
      await account.settle()
      account.sealWords().catch(() => {})
    }
    if (this.#home === home) return
    this.#home = home
    this.events.emit('')
  }

  get communities(): readonly CommunityPlace[] {
    return [...this.nodes.values()].flatMap((node) =>
      [...node.copy.communities.values()].flatMap((community) =>
        community.about && this.nodeOf(community.id) === node ? { node, community } : [],
      ),
    )
  }

  /**
   * The node that keeps a community which the account has entered; while one moves, it may be in it on both. Anybody knows what
   * the conversation of two people is called, and a node may have its people in whatever it likes.
   */
  nodeOf(communityId: string) {
    const address = this.home.copy.accountRows.get(enteredAt, communityId)?.node
    // left, though its node hasn't heard of it
    if (address === '') return undefined
    const entered = this.nodes.get(address ?? '')
    if (entered?.copy.communities.has(communityId)) return entered
    return [...this.nodes.values()].find(({ copy }) => {
      const community = copy.communities.get(communityId)
      return community && (address !== undefined || this.#isWithOneOf(copy.address, community))
    })
  }

  /** Whoever has asked a bot for something is in a conversation with it at once, at the node where it is at home. */
  #isWithOneOf(address: string, community: Community) {
    const two = theTwo(community)
    const other = two.find((userId) => userId !== this.me) ?? ''
    return two.includes(this.me) && community.get(profile, other)?.profile.homeServer === address
  }

  /** Remembers that the account enters a community at a node, before it does where its id is known. */
  async enter(node: NodeClient, communityId: string) {
    const before = this.nodeOf(communityId)
    if (before && before !== node) throw new CoreError('community exists')
    await this.setKeeper(node, communityId)
  }

  /** From now on what happens in a community is taken from this node alone. */
  async setKeeper(node: NodeClient, communityId: string) {
    const { address } = node.copy
    if (this.home.copy.accountRows.get(enteredAt, communityId)?.node !== address) {
      await this.decide(enteredAt, communityId, { node: address })
    }
    await node.fetchSkipped(communityId)
  }

  /** Whatever a node tells of a community that was entered elsewhere stays there. */
  #isKeeper(address: string, communityId: string) {
    const entered = this.home.copy.accountRows.get(enteredAt, communityId)?.node
    return (entered ?? this.nodeOf(communityId)?.copy.address ?? address) === address
  }

  /** Whether the account is in a community no more, by the word of the node that keeps it. */
  #hasLeft(address: string, communityId: string) {
    const { node = address } = this.home.copy.accountRows.get(enteredAt, communityId) ?? {}
    return node === address && !this.nodeOf(communityId)
  }

  community(communityId: string): CommunityPlace {
    const node = this.nodeOf(communityId)
    const community = node?.copy.communities.get(communityId)
    if (!node || !community) throw new CoreError('unknown community')
    return { node, community }
  }

  channel(communityId: string, channelId: string): ChannelPlace {
    const place = this.community(communityId)
    const channel = place.node.copy.channels.get(channelScope(communityId, channelId))
    if (!channel) throw new CoreError('That channel no longer exists.')
    return { ...place, channel }
  }

  /** Does something where a channel is: while its community moves that waits a moment, and goes on at the node it has come to. */
  async retryWhileMoving(communityId: string, channelId: string, act: (place: ChannelPlace) => Promise<unknown>) {
    const until = performance.now() + retryForMs
    const scope = channelScope(communityId, channelId)
    for (;;) {
      const node = this.nodeOf(communityId)
      try {
        // another device of the account came after it first, or this one has still to hear what is there
        if (!node || !(node.copy.channels.has(scope) || node.sync.isWhole)) throw new CoreError(hasMoved)
        await act(this.channel(communityId, channelId))
        return
      } catch (error) {
        const isElsewhere = this.nodeOf(communityId) !== node
        const mayCome = isRefusal(error, hasMoved) && performance.now() < until
        if (!isElsewhere && !mayCome) throw error
        if (!isElsewhere) await this.wait(retryMs)
      }
    }
  }

  nameOf(communityId: string, userId: string) {
    const community = this.nodeOf(communityId)?.copy.communities.get(communityId)
    return community ? nameIn(community, userId) : ''
  }

  channelName({ community, channelId }: ChannelCopy) {
    return community.get(channel, channelId)?.name ?? ''
  }

  isBlocked(userId: string) {
    return this.home.copy.accountRows.get(blocked, userId) !== undefined
  }

  /** A time of the node that keeps a community, on this page's clock. */
  shownTime(communityId: string, time: number) {
    return time === 0 ? 0 : time - (this.nodeOf(communityId)?.copy.clockAhead ?? 0)
  }

  /** A time that the person chose, on that node's clock. */
  keptTime(communityId: string, time: number) {
    return time === 0 ? 0 : time + (this.nodeOf(communityId)?.copy.clockAhead ?? 0)
  }

  /** The time on that node's clock, which timeouts and slow mode go by. */
  now(communityId: string) {
    return this.keptTime(communityId, Date.now())
  }

  /**
   * Waits a moment for what a read lacks; the read then answers with what is there, and an event tells when more has come.
   */
  async waitBriefly(communityId: string, work: Promise<void>) {
    const late = new Promise<'late'>((resolve) => setTimeout(resolve, briefMs, 'late'))
    if ((await Promise.race([work.catch(() => {}), late])) !== 'late') return
    work.then(() => this.events.emit(communityId)).catch(() => {})
  }

  /** A node that the account deals with from now on, on all its devices. */
  async addNode(named: string) {
    const address = nodeAddress(named)
    const known = this.nodes.get(address)
    if (known === this.home) return known
    const { connections } = this.account
    // a device that was added a moment ago reads there what the others read
    if (this.home.sync.isCurrent) await connections.renew(this.home.copy.address).catch(() => {})
    if (known) {
      await connections.renew(address).catch(() => {})
      return known
    }
    // asked first, so that no address is kept at which nobody answers
    await connections.to(address)
    await this.decide(otherNode, address, { wasHome: false })
    const node = await this.#openNode(address)
    const status = this.home.copy.accountRows.get(chosenStatus, '')
    if (status) await node.decide(chosenStatus, '', status)
    await this.portraits.bringTo(address)
    return node
  }

  /** Asks a node something in passing. A change is made once for its id. */
  async askAnyNode<A, R>(address: string, operation: Asked<A, R>, args: A, id?: string) {
    try {
      return await this.account.connections.ask(address, operation, args, id)
    } finally {
      if (!this.nodes.has(address)) await this.account.connections.leave(address)
    }
  }

  #openNode(address: string) {
    const meeting = this.#openNodes.get(address) ?? this.#createNode(address)
    this.#openNodes.set(address, meeting)
    return meeting
  }

  async #createNode(address: string) {
    const copy = new NodeCopy(
      address,
      this.account.device,
      this.store,
      keyOffice(this.account.connections, address),
      (communityId) => this.#isKeeper(address, communityId),
    )
    const node = new NodeClient(copy, this.account.connections, {
      arrives: async () => {
        // a node takes whoever comes for awake
        if (this.#isIdle) await this.#tellIdle(address)
        await node.tellDecisions().catch(() => {})
      },
      apply: (news) => this.#applyNews(node, news),
      restored: async () => {
        this.portraits.bringTo(address).catch(() => {})
        await this.verdicts.restored(node).catch(() => {})
      },
      // the application asks for news, and learns that there is none or that it has come
      lost: () => {
        this.#upToDate.clear()
        this.presence.lost(address)
        this.events.emit('status')
        this.events.emit('')
      },
      returned: () => {
        this.events.emit('')
        for (const channel of copy.channels.values()) channel.forgetRequestedSingles()
        // what the copy knew better than a restored node
        node.tellDecisions().catch(() => {})
        this.sendWaiting()
        for (const act of this.#onReturned) act(node)
      },
    })
    this.nodes.set(address, node)
    this.#home ??= node
    await copy.load()
    await this.unread.load(node)
    node.sync.run()
    return node
  }

  #forget(address: string) {
    this.nodes.delete(address)
    this.#openNodes.delete(address)
  }

  /** What was written meanwhile goes now; the application is told, also of what is refused. */
  async sendWaiting() {
    const waiting = new Set(this.outbox.queued.map(({ communityId }) => communityId))
    await this.outbox.flush()
    for (const communityId of waiting) this.events.emit(communityId)
  }

  async #applyNews(node: NodeClient, news: News) {
    const { copy } = node
    copy.setClock(news.now)
    const { changed, communities, arrived, newer, left, forgotten } = await copy.apply(news)
    for (const person of forgotten) node.change(bringProfile, { person }).catch(() => {})
    this.unread.count(node, newer)
    this.arrived.add(arrived.filter((one) => !this.#isKnown(one, copy)))
    if (this.presence.apply(copy.address, news.statuses)) this.events.emit('status')
    await this.signals.deliver(node, news.signals)
    for (const { id, key } of news.keys) this.#replaceBrokenKey(node, id, key)
    for (const { channel, said } of arrived) {
      const scope = channelScope(channel.community.id, channel.channelId)
      if (this.presence.wrote(scope, said.authorId)) this.events.emit(`typing:${scope}`)
    }
    for (const address of this.#others)
      if (!this.nodes.has(address)) this.#openNode(address).catch(() => this.#forget(address))
    for (const communityId of communities) {
      if (news.complete) this.#upToDate.add(communityId)
      else this.#upToDate.delete(communityId)
      this.events.emit(communityId)
      if (this.#hasLeft(copy.address, communityId)) this.#followOrDiscard(node, communityId).catch(() => {})
    }
    this.#tellChanged(node, changed)
    this.following.followMoved(node)
    for (const communityId of left) this.following.leaveAgain(node, communityId).catch(() => {})
  }

  /** Where another device of the account came after a community first, its old node keeps it no longer for this one either. */
  async #followOrDiscard(node: NodeClient, communityId: string) {
    // nobody is led after what they never entered
    const hasEntered = this.home.copy.accountRows.get(enteredAt, communityId) !== undefined
    const { address } = hasEntered ? await node.ask(findKeeper, { communityId }) : { address: '' }
    if (address !== '') await this.following.follow(node, communityId)
    if (!this.nodeOf(communityId)) await this.outbox.end(communityId)
  }

  #tellChanged(node: NodeClient, changed: readonly ChangedRow[]) {
    if (changed.some(({ kind }) => kindOf(kind)?.concernsAll)) this.events.emit('')
    for (const row of changed) for (const listener of this.#listeners.get(row.kind) ?? []) listener(node, row)
  }

  /** What the person decides holds at once on this device, whether the node that keeps it is there or not. */
  async decide<T>(kind: Kind<T>, id: string, value: T | undefined, node = this.home) {
    await node.decide(kind, id, value)
    this.#tellChanged(node, [{ scope: this.me, kind: kind.number, id, value: value && encode(kind.codec, value) }])
  }

  setIdle(isIdle: boolean) {
    this.#isIdle = isIdle
    for (const address of this.nodes.keys()) this.#tellIdle(address)
  }

  /** One that is away now is told when it is back. */
  async #tellIdle(address: string) {
    await this.account.connections.ask(address, setIdle, { idle: this.#isIdle }).catch(() => {})
  }

  /** Acts on every row of a kind that is another now, of all nodes. */
  onChanged<T>(kind: Kind<T>, act: (changed: Changed<T>) => void) {
    const listener = (node: NodeClient, { scope, id, value }: ChangedRow) =>
      act({
        node,
        scope,
        id,
        // of thousands that come at once most aren't looked at
        get value() {
          return value && decode(kind.codec, value)
        },
      })
    this.#listeners.set(kind.number, [...(this.#listeners.get(kind.number) ?? []), listener])
  }

  /** Acts whenever a node can be reached again, the first time too. */
  onReturned(act: (node: NodeClient) => void) {
    this.#onReturned.push(act)
  }

  onHomeReturned(act: () => void) {
    this.onReturned((node) => node === this.home && act())
  }

  /** Ends when the copy of a community has everything up to now; fails without the node. */
  async sync(communityId: string) {
    const { sync } = this.nodeOf(communityId) ?? this.home
    // whoever asks because of an event finds everything here already, or hears of more in a moment
    if (!this.#upToDate.delete(communityId) && !sync.isBehind) await sync.caughtUp()
  }

  /** A key in which somebody sealed rubbish for this device is replaced at once: nobody waits until it writes. */
  async #replaceBrokenKey(node: NodeClient, keyId: string, key: SealedKey | undefined) {
    const { copy } = node
    // who made it may still be on the way
    await node.sync.caughtUp().catch(() => {})
    const community = copy.communities.get(key?.communityId ?? '')
    if (community) await node.sync.allMembers(community).catch(() => {})
    if (!community || !(await copy.sealing.isSpoilt(community, keyId))) return
    for (const channelId of community.all(channel).keys()) {
      const key = await copy.sealing.replaceSpoilt(community, channelId, keyId).catch(() => undefined)
      if (!key) continue
      await node.change(offerKey, { communityId: community.id, channelId, key }).catch(() => {})
      return
    }
  }

  /** What a community brings along when it moves was there before. */
  #isKnown({ channel: { community, channelId }, said }: Arrived, copy: NodeCopy) {
    const scope = channelScope(community.id, channelId)
    return [...this.nodes.values()].some(
      (other) => other.copy !== copy && (other.copy.channels.get(scope)?.copiedRange.newest ?? 0) >= said.born,
    )
  }
}
