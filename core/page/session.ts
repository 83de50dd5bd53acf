/**
 * An open account: its connections to nodes, its copies of their rows, and the events that it sends to the application.
 *
 * An account has one home node, which keeps the rows that all its devices share, and any number of other nodes with its
 * communities. `keepers.ts` says which node has which community.
 */

import { setIdle } from '../../src/core_bridge/core'
import { CoreError } from '../../src/core_bridge/native_core'
import { decode, encode, type Value } from '../../src/core_bridge/wire'
import { Owner } from '../../src/platform/owner'
import { isOnThisMachine } from '../../src/platform/this_machine'
import type { Community } from '../model/community'
import { channelScope, type Kind, kindOf, parseScope } from '../model/kind'
import { nameIn } from '../model/names'
import {
  blocked,
  channel,
  chosenStatus,
  communityKeeper,
  keyOfRow,
  member,
  otherNode,
  profile,
  type SealedKey,
  sealedKey,
} from '../model/rows'
import { comeAfter, communityMoved, findKeeper } from '../protocol/moving_operations'
import { type News, offerKey } from '../protocol/node_operations'
import { typing } from '../protocol/signals'
import type { Account } from './account'
import { Arrivals } from './arrivals'
import type { ChannelCopy } from './channel_copy'
import { type Asked, nodeAddress } from './connections'
import type { Events } from './events'
import { FileCache } from './file_cache'
import { giveHandovers } from './handovers'
import { Keepers } from './keepers'
import { keyOffice } from './key_office'
import { LostProfiles } from './lost_profiles'
import { MovedCommunities } from './moved_communities'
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

/** A community together with the node that keeps it. */
export interface CommunityPlace {
  readonly node: NodeClient
  readonly community: Community
}

/** A channel together with its community and the node that keeps both. */
export interface ChannelPlace extends CommunityPlace {
  readonly channel: ChannelCopy
}

/** A changed row; `value` is undefined if the row was deleted. */
export interface Changed<T> {
  readonly node: NodeClient
  readonly scope: string
  readonly id: string
  readonly value: T | undefined
}

/** How long a read waits for missing data before it answers with what there is. */
const briefMs = 1000
/** The event after which the application asks for everything again. */
const anythingChanged = ''

export class Session extends Owner {
  readonly nodes = new Map<string, NodeClient>()
  readonly #onReturned: ((node: NodeClient) => void)[] = []
  readonly #listeners = new Map<number, ((node: NodeClient, row: ChangedRow) => void)[]>()
  readonly outbox: Outbox
  readonly presence: PeopleOnline
  readonly signals = new Signals(() => this.isInvisible)
  readonly unread = new Unread(this)
  readonly fileCache: FileCache
  readonly files: SealedFiles
  readonly portraits = new Portraits(this)
  readonly keepers = new Keepers(this)
  readonly movedCommunities = new MovedCommunities(this)
  readonly verdicts = new Verdicts(this)
  readonly arrivals = new Arrivals(this)
  readonly #lostProfiles = new LostProfiles(this)
  /** Nobody uses the application at the moment; other people then see this account as idle. */
  #isIdle = false
  /**
   * Communities whose copies are complete, and whose event the application hasn't answered yet: its next sync can skip the
   * node.
   */
  readonly #upToDate = new Set<string>()
  /** Nodes at which somebody has left a community since `presence.forgetStrangers` was last called. */
  readonly #partedAt = new Set<NodeClient>()
  /** Keeps the settings that all devices of the account share. */
  #home: NodeClient | undefined
  #resolveLoaded = () => {}
  /** Resolves when the stored copies are in memory. Features start before that. */
  readonly loaded = new Promise<void>((resolve) => {
    this.#resolveLoaded = resolve
  })
  /** By address. The promise is there from the first attempt on, so that no node is opened twice. */
  readonly #openNodes = new Map<string, Promise<NodeClient>>()
  /** The addresses of nodes that were restored from a backup while this page was open. */
  readonly #restored = new Set<string>()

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
    this.fileCache = new FileCache(store)
    this.files = new SealedFiles(store, this.fileCache)
    this.outbox = new Outbox(this)
    this.presence = new PeopleOnline(account.device.accountId)
    this.onChanged(sealedKey, ({ node, id, value }) => this.#replaceBrokenKey(node, keyOfRow(id), value))
    // Messages in a conversation wait until somebody can read them: a new member is a reason to retry. Messages in communities
    // never wait for that, and thousands of members may join at once.
    this.onChanged(member, ({ node, scope }) => {
      if (node.copy.communities.get(scope)?.about?.kind === 'community') return
      if (this.outbox.queued.some(({ communityId }) => communityId === scope)) this.sendWaiting().catch(() => {})
    })
    // another device has followed the community to its new node: fetch what this device skipped there
    this.onChanged(communityKeeper, ({ id }) => this.#fetchSkipped(id))
    this.onReturned((node) => {
      for (const id of this.keepers.missingAt(node)) this.#followOrDiscard(node, id).catch(() => {})
    })
    // the account's list of devices or its home node may have changed
    this.onChanged(profile, (changed) => {
      if (changed.id === this.me && changed.value) account.takeProfile(changed.value).catch(() => {})
    })
    this.signals.on(typing, ({ node, scope, from }) => {
      if (from === this.me || this.nodeOf(parseScope(scope).communityId) !== node) return
      this.presence.types(scope, from)
      events.emit(`typing:${scope}`)
    })
  }

  /**
   * Opens the stored copies and connects in the background: this works offline. `startFeatures` registers the features'
   * listeners before the first news is applied.
   */
  static async start(
    account: Account,
    store: Store,
    events: Events,
    ownNode: string,
    startFeatures: (session: Session) => void,
  ) {
    const session = new Session(account, store, events, ownNode)
    startFeatures(session)
    session.onReturned(() => session.#connectHome())
    await session.#connectHome()
    await Promise.all(session.#neededAddresses.map((address) => session.#openNode(address)))
    // only the copies of the present keepers tell which former ones are needed
    await Promise.all(session.#neededAddresses.map((address) => session.#openNode(address)))
    session.#resolveLoaded()
    account.onProfileChanged = () => {
      events.emit('profile')
      // the application then syncs and finds out: this page may have been offline when its device was removed
      if (account.isRemoved) events.emit('')
      session.#connectHome().catch(console.error)
    }
    account.onWordsNeeded = () => events.emit('words')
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

  get isInvisible() {
    return this.#home?.copy.accountRows.get(chosenStatus, '')?.status === 'invisible'
  }

  /** The home node, then the account's former home nodes. */
  get homes(): readonly NodeClient[] {
    const former = [...this.home.copy.accountRows.all(otherNode)].flatMap(([address, { wasHome }]) =>
      wasHome ? (this.nodes.get(address) ?? []) : [],
    )
    return [this.home, ...former.filter((node) => node !== this.home)]
  }

  /**
   * Whether a node runs on another computer of the person, where the account began. Its address is a loopback address, which
   * means this computer here. While the home node has one too, the account is used on this computer only.
   */
  #isOutOfReach(address: string) {
    const { serverAddress } = this.account.view
    return isOnThisMachine(address) && address !== this.ownNode && !isOnThisMachine(serverAddress)
  }

  /**
   * The nodes at which this page signs in: those where the account has something. Others where it once had something don't
   * learn when the person is there.
   */
  get #neededAddresses() {
    const former = [...this.home.copy.accountRows.all(otherNode)].flatMap(([address, { wasHome }]) =>
      wasHome ? address : [],
    )
    return [...new Set([...this.keepers.addresses, ...former])].filter((address) => !this.#isOutOfReach(address))
  }

  /** All nodes that have had something of the account: they have to learn when it is deleted, or a device removed. */
  get usedNodes(): readonly string[] {
    const others = [...this.home.copy.accountRows.all(otherNode).keys()].filter(
      (address) => !this.#isOutOfReach(address),
    )
    return [...new Set([...this.nodes.keys(), ...others])]
  }

  /**
   * Connects to the home node that the profile names. If that is a new one, copies the account's settings to it. Another device
   * may have done that and changed them since: until the new node has told this one, the former one stays the home.
   */
  async #connectHome() {
    const { account } = this
    const { formerHome } = account
    const former = formerHome && !this.#isOutOfReach(formerHome) ? await this.#openNode(formerHome) : undefined
    const home = await this.#openNode(account.view.serverAddress)
    // a new device has no copy of the former home node yet: it comes back here when that copy is complete
    if (former && former.copy.latest > 0) {
      if (!home.sync.isCurrent) return
      await home.copyDecisions(former.copy)
      await this.portraits.bringTo(home.copy.address)
      await account.noteSettingsCopied()
      account.sealRecoveryWords().catch(() => {})
    }
    if (this.#home === home) return
    this.#home = home
    // its settings may name other keepers than those of the former home node
    this.#openNeededNodes()
    for (const communityId of home.copy.accountRows.all(communityKeeper).keys()) this.#fetchSkipped(communityId)
    this.events.emit(anythingChanged)
    // when this node returned, the former one was still the home
    if (home.sync.isCurrent) for (const act of this.#onReturned) act(home)
  }

  #openNeededNodes() {
    for (const address of this.#neededAddresses)
      if (!this.nodes.has(address)) this.#openNode(address).catch(() => this.#dropNode(address))
  }

  /** Fetches what this device has skipped of a community before its keeper was noted. */
  #fetchSkipped(communityId: string) {
    for (const node of this.nodes.values())
      if (this.keepers.isKeeper(node.copy.address, communityId)) node.fetchSkipped(communityId).catch(() => {})
  }

  get communities(): readonly CommunityPlace[] {
    return [...this.nodes.values()].flatMap((node) =>
      [...node.copy.communities.values()].flatMap((community) =>
        community.about && this.nodeOf(community.id) === node ? { node, community } : [],
      ),
    )
  }

  /** The keeper of a community; undefined if the account isn't in it. */
  nodeOf(communityId: string) {
    return this.keepers.of(communityId)
  }

  community(communityId: string): CommunityPlace {
    const node = this.nodeOf(communityId)
    const community = node?.copy.communities.get(communityId)
    if (!node || !community) throw new CoreError('unknown community')
    return { node, community }
  }

  /**
   * The node at which a community can be changed. Refuses while its new keeper can't be reached: a former one that was restored
   * from a backup would accept the change, and nobody would see it.
   */
  keeper(communityId: string) {
    const { node } = this.community(communityId)
    if (!this.keepers.isKeeper(node.copy.address, communityId)) throw new CoreError(communityMoved)
    return node
  }

  channel(communityId: string, channelId: string): ChannelPlace {
    const place = this.community(communityId)
    const channel = place.node.copy.channels.get(channelScope(communityId, channelId))
    if (!channel) throw new CoreError('That channel no longer exists.')
    return { ...place, channel }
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

  /** Converts a time from the clock of the community's node to the clock of this page. */
  toPageTime(communityId: string, time: number) {
    return time === 0 ? 0 : time - (this.nodeOf(communityId)?.copy.clockAhead ?? 0)
  }

  /** Converts a time from the clock of this page to the clock of the community's node. */
  toNodeTime(communityId: string, time: number) {
    return time === 0 ? 0 : time + (this.nodeOf(communityId)?.copy.clockAhead ?? 0)
  }

  /** The current time on the clock of the community's node: timeouts and slow mode are measured with it. */
  now(communityId: string) {
    return this.toNodeTime(communityId, Date.now())
  }

  /**
   * Waits for `work`, but no longer than a second: then the caller answers with what there is, and an event makes the
   * application ask again when `work` has ended.
   */
  async waitBriefly(communityId: string, work: Promise<void>) {
    const late = new Promise<'late'>((resolve) => setTimeout(resolve, briefMs, 'late'))
    if ((await Promise.race([work.catch(() => {}), late])) !== 'late') return
    work.then(() => this.events.emit(communityId)).catch(() => {})
  }

  /** Connects to a node and adds it to the account's nodes, so that all devices connect to it. */
  async addNode(named: string) {
    const address = nodeAddress(named)
    const existing = this.nodes.get(address)
    if (existing === this.home) return existing
    const { connections } = this.account
    // Signing in at home brings the newest profile, and the next node gets it from here: without it, a device that was just
    // added couldn't read there.
    if (this.home.sync.isCurrent) await connections.syncProfile(this.home.copy.address).catch(() => {})
    if (existing) {
      await connections.syncProfile(address).catch(() => {})
      return existing
    }
    // connect first: an address where no node answers must not be stored
    await connections.to(address)
    await this.decide(otherNode, address, { wasHome: false })
    const status = this.home.copy.accountRows.get(chosenStatus, '')
    const node = await this.#openNode(address, status)
    await this.portraits.bringTo(address)
    return node
  }

  /**
   * Asks a node that needn't be one of the account's, and closes the connection afterwards if it isn't. A change with an `id`
   * is made once, however often it is sent.
   */
  async askAnyNode<A, R>(address: string, operation: Asked<A, R>, args: A, id?: string) {
    try {
      return await this.account.connections.ask(address, operation, args, id)
    } finally {
      if (!this.nodes.has(address)) await this.account.connections.disconnect(address)
    }
  }

  /** Signs in at a node anew, which brings it the account's newest profile. Signs out again if it isn't one of the account's. */
  async visit(address: string) {
    const { connections } = this.account
    await connections.disconnect(address)
    await connections.to(address)
    if (!this.nodes.has(address)) await connections.disconnect(address)
  }

  /** `status` is what the node has to know before it shows the account as online there. */
  #openNode(address: string, status?: Value<typeof chosenStatus.codec>) {
    const opening = this.#openNodes.get(address) ?? this.#createNode(address, status)
    this.#openNodes.set(address, opening)
    return opening
  }

  async #createNode(address: string, status?: Value<typeof chosenStatus.codec>) {
    const copy = new NodeCopy(
      address,
      this.account.device,
      this.store,
      keyOffice(this.account.connections, address),
      (communityId) => this.keepers.isKeeper(address, communityId),
    )
    // a node that is new to the account, or was restored from a backup, would show an invisible person as online
    const keepInvisible = async () => {
      if (this.isInvisible) await copy.decide(chosenStatus, '', { status: 'invisible' })
    }
    const node = new NodeClient(copy, this.account.connections, {
      connected: async () => {
        // a node assumes that a device isn't idle when it connects
        if (this.#isIdle) await this.#sendIdle(address)
        const isFirstTime = copy.latest === 0
        if (isFirstTime) await keepInvisible()
        await node.sendDecisions().catch(() => {})
      },
      apply: (news) => this.#applyNews(node, news),
      restored: async () => {
        this.#restored.add(address)
        await keepInvisible()
        await node.sendDecisions().catch(() => {})
        for (const community of copy.communities.values())
          await giveHandovers(this.account.connections, address, community).catch(() => {})
        this.portraits.bringTo(address).catch(() => {})
        await this.verdicts.restored(node).catch(() => {})
      },
      // the application syncs after this event, and shows that the node is offline
      lost: () => {
        this.#upToDate.clear()
        this.presence.lost(address)
        this.events.emit('status')
        this.events.emit(anythingChanged)
      },
      returned: () => {
        this.events.emit(anythingChanged)
        for (const channel of copy.channels.values()) channel.forgetRequestedMessages()
        // If the node was restored from a backup, it has lost settings of this account. Applying its news has queued them
        // again.
        node.sendDecisions().catch(() => {})
        this.sendWaiting()
        for (const act of this.#onReturned) act(node)
      },
    })
    await copy.load()
    if (status) await copy.decide(chosenStatus, '', status)
    this.nodes.set(address, node)
    // the home node is opened first, and applying news needs it
    this.#home ??= node
    await this.unread.load(node)
    node.sync.run()
    return node
  }

  #dropNode(address: string) {
    this.nodes.delete(address)
    this.#openNodes.delete(address)
  }

  /** Sends the queued messages. Every community that had some gets an event, also if its messages were refused. */
  async sendWaiting() {
    const waiting = new Set(this.outbox.queued.map(({ communityId }) => communityId))
    await this.outbox.flush()
    for (const communityId of waiting) this.events.emit(communityId)
  }

  /** Applies one answer of a node to the copy, then updates everything that depends on it. */
  async #applyNews(node: NodeClient, news: News) {
    const { copy } = node
    copy.setClock(news.now)
    const { changed, communities, arrived, toCount, toLeaveAgain, outdatedAtNode } = await copy.apply(news)
    this.#lostProfiles.bring(node, outdatedAtNode)
    this.unread.count(node, toCount)
    this.arrivals.add(arrived.filter((one) => !this.#wasCopiedElsewhere(one, copy)))
    if (this.presence.apply(copy.address, news.statuses)) this.events.emit('status')
    if (news.closed.length > 0 || changed.some(({ kind, value }) => kind === member.number && !value))
      this.#partedAt.add(node)
    // not earlier: people in communities that the copy still lacks would be taken for strangers
    if (news.complete && this.#partedAt.delete(node) && this.presence.forgetStrangers(copy)) this.events.emit('status')
    await this.signals.deliver(node, news.signals)
    for (const { id, key } of news.keys) this.#replaceBrokenKey(node, id, key)
    for (const { channel, said } of arrived) {
      const scope = channelScope(channel.community.id, channel.channelId)
      if (this.presence.wrote(scope, said.authorId)) this.events.emit(`typing:${scope}`)
    }
    this.#openNeededNodes()
    for (const communityId of communities) {
      if (news.complete) this.#upToDate.add(communityId)
      else this.#upToDate.delete(communityId)
      this.events.emit(communityId)
      if (this.keepers.hasClosed(copy.address, communityId)) this.#followOrDiscard(node, communityId).catch(() => {})
    }
    this.#notifyChanged(node, changed)
    this.keepers.noteBegunByBots(node, communities).catch(() => {})
    this.movedCommunities.followMoved(node)
    for (const communityId of toLeaveAgain) this.movedCommunities.leaveAgain(node, communityId).catch(() => {})
  }

  /**
   * The node has closed a community for this account. Either another device has followed it to a new node, then this device
   * follows too; or the account is out of it, then its queued messages are discarded.
   */
  async #followOrDiscard(node: NodeClient, communityId: string) {
    // an altered node could name any community: only those that the account has entered are followed
    const entered = this.keepers.addressOf(communityId)
    const keeper = entered ? await node.ask(findKeeper, { communityId }) : { address: '', isHere: false }
    if (keeper.address !== '') await this.movedCommunities.follow(node, communityId)
    // A node that was restored from a backup may have the account as a member who hasn't followed the community to it yet. It lets
    // in nobody who has left or was removed.
    if (keeper.isHere) await node.change(comeAfter, { communityId, marks: node.copy.decidedIn(communityId), code: '' })
    // the person may be joining again
    await this.keepers.settled(communityId)
    if (this.nodeOf(communityId)) return this.verdicts.repeat(node)
    // it may run with too old a backup, or an empty folder, until somebody notices
    if (entered && !keeper.isHere && this.#restored.has(node.copy.address))
      return this.keepers.expectBack(node.copy.address, communityId)
    await this.outbox.discardAll(communityId)
    await this.keepers.forget(node.copy.address, communityId, keeper.isHere)
  }

  #notifyChanged(node: NodeClient, changed: readonly ChangedRow[]) {
    if (changed.some(({ kind }) => kindOf(kind)?.concernsAll)) this.events.emit(anythingChanged)
    for (const row of changed) for (const listener of this.#listeners.get(row.kind) ?? []) listener(node, row)
  }

  /** Changes a setting of the account: on this device at once, at the node when it can be reached. */
  async decide<T>(kind: Kind<T>, id: string, value: T | undefined, node = this.home) {
    await node.decide(kind, id, value)
    this.#notifyChanged(node, [{ scope: this.me, kind: kind.number, id, value: value && encode(kind.codec, value) }])
  }

  setIdle(isIdle: boolean) {
    this.#isIdle = isIdle
    for (const address of this.nodes.keys()) this.#sendIdle(address)
  }

  /** Errors are ignored: `#createNode` sends the state again with each new connection. */
  async #sendIdle(address: string) {
    await this.account.connections.ask(address, setIdle, { idle: this.#isIdle }).catch(() => {})
  }

  /** Calls `act` for every changed row of a kind, whichever node it comes from. */
  onChanged<T>(kind: Kind<T>, act: (changed: Changed<T>) => void) {
    const listener = (node: NodeClient, { scope, id, value }: ChangedRow) =>
      act({
        node,
        scope,
        id,
        // decoded on demand: thousands of rows may come at once, and most listeners read none of them
        get value() {
          return value && decode(kind.codec, value)
        },
      })
    this.#listeners.set(kind.number, [...(this.#listeners.get(kind.number) ?? []), listener])
  }

  /** Calls `act` whenever a node's copy is complete after a new connection, the first one included. */
  onReturned(act: (node: NodeClient) => void) {
    this.#onReturned.push(act)
  }

  onHomeReturned(act: () => void) {
    this.onReturned((node) => node === this.home && act())
  }

  /** Resolves when the copy of a community is up to date; rejects if the node can't be reached. */
  async sync(communityId: string) {
    const { sync } = this.nodeOf(communityId) ?? this.home
    // An event has just announced that the copy is complete, or the rest is on its way and ends with another event: in both
    // cases the node needn't be asked.
    if (!this.#upToDate.delete(communityId) && !sync.isBehind) await sync.caughtUp()
  }

  /**
   * Checks whether this device can open a new channel key. If its maker sealed something else for this device, a new key is
   * made for the channel at once, so that the next messages can be read here too.
   */
  async #replaceBrokenKey(node: NodeClient, keyId: string, key: SealedKey | undefined) {
    const { copy } = node
    // The profile of the key's maker may come with the next news: without it no key can be checked. Many keys may have come at
    // once, so they share the question to the node.
    await node.sync.caughtUpTogether().catch(() => {})
    const community = copy.communities.get(key?.communityId ?? '')
    if (community) await node.sync.allMembers(community).catch(() => {})
    if (!community || !(await copy.sealing.isBroken(community, keyId))) return
    // channels with the same readers have the same key, so it is replaced for all of them with the first that uses it
    for (const channelId of community.all(channel).keys()) {
      const key = await copy.sealing.replaceBroken(community, channelId, keyId).catch(() => undefined)
      if (!key) continue
      await node.change(offerKey, { communityId: community.id, channelId, key }).catch(() => {})
      return
    }
  }

  /** Whether another node's copy has the message already: a moved community brings its old messages along. */
  #wasCopiedElsewhere({ channel: { community, channelId }, said }: Arrived, copy: NodeCopy) {
    const scope = channelScope(community.id, channelId)
    return [...this.nodes.values()].some(
      (other) => other.copy !== copy && (other.copy.channels.get(scope)?.copiedRange.newest ?? 0) >= said.born,
    )
  }
}
