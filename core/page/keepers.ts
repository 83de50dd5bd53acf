/**
 * Which node keeps each community: its keeper. Nodes aren't believed about that, since anybody can work out the id of a
 * conversation of two. What counts is the row `communityKeeper`, which all devices of the account share. It is written by
 *
 * - `join`, after the node has let the account in. If the page ends before that, or no answer comes, nothing is noted: the
 *   person still has the invitation or link.
 * - `begin`, before the node has answered, because others may write in a conversation as soon as it is there. If the node has
 *   refused it after the page ended, `missingAt` finds the row at the next start.
 * - `moveTo`, before the account is in at the new node. Until then the row leads to the former keeper too, and
 *   `moved_communities.ts` tries again from there.
 * - `forget` and `features/members/leaving.ts`, when the account is out of the community.
 * - `expectBack` and `noteDeleted`, for the case that a node is restored from a backup.
 */
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import type { Value } from '../../src/core_bridge/wire'
import { type Community, directPair } from '../model/community'
import { isSigned } from '../model/keys'
import { channelScope } from '../model/kind'
import { communityKeeper, mostFormerKeepers, profile } from '../model/rows'
import { communityMoved } from '../protocol/moving_operations'
import type { NodeClient } from './node_client'
import type { ChannelPlace, Session } from './session'

/** How long an action is retried while its community moves. */
const retryForMs = 10_000
const retryMs = 300

const purpose = 'velwyn keeper'

type Known = Value<typeof communityKeeper.codec>

const statement = (communityId: string, { node, former, stays }: Known) =>
  new TextEncoder().encode(JSON.stringify([communityId, node, ...former, ...(stays ? [stays] : [])]))

export class Keepers {
  /** Communities that this page is joining or creating at the moment. */
  readonly #entering = new Map<string, { readonly address: string; readonly ended: Promise<void> }>()

  constructor(private readonly session: Session) {}

  /** The address of the keeper. Empty if the person left while it was offline, undefined if the account never entered. */
  addressOf(communityId: string) {
    return this.#noted(communityId)?.node
  }

  #noted(communityId: string) {
    return this.session.home.copy.accountRows.get(communityKeeper, communityId)
  }

  /**
   * The node from which a community is read; undefined if the account isn't in it. Until the copy of a new keeper has the
   * community, that is the former one.
   */
  of(communityId: string) {
    const nodes = [...this.session.nodes.values()]
    const noted = this.#noted(communityId)
    if (!noted)
      return nodes.find(({ copy }) => this.#isWithSomebodyFrom(copy.address, copy.communities.get(communityId)))
    if (noted.node === '') return undefined
    return [noted.node, ...noted.former]
      .flatMap((address) => this.session.nodes.get(address) ?? [])
      .find(({ copy }) => copy.communities.has(communityId))
  }

  /**
   * Whether this is the conversation of two with somebody whose home is the given node. A bot's node creates one by itself when
   * the account uses the bot.
   */
  #isWithSomebodyFrom(address: string, community: Community | undefined) {
    const pair = community ? directPair(community) : []
    if (!pair.includes(this.session.me)) return false
    const other = pair.find((userId) => userId !== this.session.me) ?? ''
    // their former home node may still show the profile from when they lived there
    const known = [...this.session.nodes.values()].flatMap(({ copy }) =>
      [...copy.communities.values()].flatMap((one) => one.get(profile, other)?.profile ?? []),
    )
    const newest = Math.max(...known.map(({ number }) => number))
    return known.some(({ number, homeServer }) => number === newest && homeServer === address)
  }

  /**
   * Joins a community or conversation that somebody else has named. `join` also checks what the node claims. Until it has, the
   * node isn't the keeper: by not answering it could otherwise keep two people's conversation from them.
   */
  async join(node: NodeClient, communityId: string, join: () => Promise<unknown>) {
    if (this.#isIn(node, communityId)) return join()
    await this.#enter(node, communityId, async () => {
      // the node's news of the community count from now on, and `join` checks them
      await node.fetchSkipped(communityId)
      await join()
      // fails if the account has joined at another node since, because the answer came late
      if (!this.#isIn(node, communityId)) await this.#noteKeeper(node, communityId, [])
    })
  }

  /** Creates or opens a community or conversation of this person's own. The node is its keeper unless it refuses. */
  async begin(node: NodeClient, communityId: string, create: () => Promise<unknown> = async () => {}) {
    if (this.#isIn(node, communityId)) return create()
    await this.#enter(node, communityId, async () => {
      const before = this.#noted(communityId)
      await this.#noteKeeper(node, communityId, [])
      try {
        await create()
      } catch (error) {
        if (!(error instanceof ConnectionLost)) await this.session.decide(communityKeeper, communityId, before)
        throw error
      }
      // race: another device may have deleted the note, because the node didn't have the community yet
      if (!this.#noted(communityId)) await this.#noteKeeper(node, communityId, [])
    })
  }

  /** Whether the account is in a community at this node. Fails if it is in it at another one. */
  #isIn(node: NodeClient, communityId: string) {
    const present = this.of(communityId)
    if (present && present !== node) throw new CoreError('community exists')
    return present !== undefined && this.#noted(communityId) !== undefined
  }

  async #enter(node: NodeClient, communityId: string, enter: () => Promise<void>) {
    const entering = { address: node.copy.address, ended: enter() }
    this.#entering.set(communityId, entering)
    try {
      await entering.ended
    } finally {
      if (this.#entering.get(communityId) === entering) this.#entering.delete(communityId)
    }
  }

  /** Resolves when this page is no longer joining or creating the community, whether that has succeeded or not. */
  async settled(communityId: string) {
    await this.#entering.get(communityId)?.ended.catch(() => {})
  }

  /** Notes conversations that a bot has begun, so that their node stays the only one that is believed about them. */
  async noteBegunByBots(node: NodeClient, communityIds: Iterable<string>) {
    for (const communityId of communityIds) {
      if (!this.#noted(communityId) && this.of(communityId) === node) await this.#noteKeeper(node, communityId, [])
    }
  }

  /**
   * The community has moved: from now on all devices read it from this node only. `left` are the nodes that no longer keep it,
   * the latest first. The present note doesn't tell: the home node can change it at any moment, and an owner's page closes the
   * community at former keepers.
   */
  async moveTo(node: NodeClient, communityId: string, left: readonly string[]) {
    const { former = [], stays = [] } = this.#noted(communityId) ?? {}
    const earlier = (await this.#isSigned(communityId)) ? former : []
    const endedStays = new Map(earlier.map((address, i) => [address, stays[i] ?? '']))
    for (const address of left) {
      const copy = this.session.nodes.get(address)?.copy
      const known = copy?.communities.get(communityId)?.about
      // a node that has lost the community may have it again from a better backup: that stay has ended too
      const lostStay = copy && !known ? String(Math.round(copy.now)) : ''
      endedStays.set(address, known?.stay ?? endedStays.get(address) ?? lostStay)
    }
    const others = [...new Set([...left, ...earlier])]
      .filter((one) => one !== node.copy.address)
      .slice(0, mostFormerKeepers)
    const othersStays = others.map((address) => endedStays.get(address) ?? '')
    await this.#noteKeeper(node, communityId, others, othersStays)
  }

  /**
   * Deletes the note about a community that a node has closed for this account. The note stays if the community had moved there
   * and the node doesn't have it: then the node may have been restored from a backup that is older than the move.
   */
  async forget(address: string, communityId: string, nodeHasIt: boolean) {
    const { node, former = [] } = this.#noted(communityId) ?? {}
    if (node === address && (nodeHasIt || former.length === 0))
      await this.session.decide(communityKeeper, communityId, undefined)
  }

  /** Keeps the note about a community that a restored node lacks: as for one that has moved there, see `forget`. */
  async expectBack(address: string, communityId: string) {
    const { node, former = [] } = this.#noted(communityId) ?? {}
    if (node === address && former.length === 0) await this.note(communityId, { node, former: [node] })
  }

  /** The person has deleted a community: if its node is restored, no page opens it again at the node from which it came. */
  async noteDeleted(communityId: string) {
    const { node = '', former = [], stays = [] } = this.#noted(communityId) ?? {}
    if (former.length === 0) return
    const all = [node, ...former].slice(0, mostFormerKeepers)
    await this.note(communityId, { node, former: all, stays: ['', ...stays].slice(0, mostFormerKeepers) })
  }

  /**
   * Communities that a node should keep, although its complete copy lacks them: it has refused to create them after the page
   * had ended, or the account was removed while this device had no copy. If a community has moved there, the account may still
   * be on its way.
   */
  missingAt({ copy }: NodeClient) {
    return [...this.session.home.copy.accountRows.all(communityKeeper)].flatMap(([id, { node, former }]) =>
      node === copy.address && former.length === 0 && !copy.communities.has(id) && !copy.hasSkipped(id) ? id : [],
    )
  }

  /**
   * Communities that have moved to a node whose complete copy lacks them, with the node from which they came. Without those that
   * the person has deleted there, see `noteDeleted`.
   */
  lostAt({ copy }: NodeClient) {
    return [...this.session.home.copy.accountRows.all(communityKeeper)].flatMap(([communityId, { node, former }]) => {
      const [latest = node] = former
      const isMissing = !copy.communities.has(communityId) && !copy.hasSkipped(communityId)
      return node === copy.address && latest !== node && isMissing ? { communityId, former: latest } : []
    })
  }

  /**
   * Tells all devices where a community is, or that the person has left it. It is signed, because by this a page leaves and
   * closes communities at other nodes, and the home node could write it too.
   */
  async note(communityId: string, known: Pick<Known, 'node' | 'former' | 'stays'>) {
    const { deviceId: device, signer } = this.session.account.device
    const signature = await signer.sign(purpose, statement(communityId, known))
    const at = this.session.home.copy.now
    await this.session.decide(communityKeeper, communityId, { ...known, device, signature, at })
  }

  /**
   * Tells which stay of a community at this node has ended, if a device of the account has noted that it has moved on from there
   * or that the person left it. Else undefined.
   */
  async endedAt(address: string, communityId: string) {
    const { former = [], stays = [] } = this.#noted(communityId) ?? {}
    const at = former.indexOf(address)
    return at >= 0 && (await this.#isSigned(communityId)) ? { stay: stays[at] } : undefined
  }

  async #isSigned(communityId: string) {
    const known = this.#noted(communityId)
    const signer = this.session.account.ownProfile.devices.find(({ id }) => id === known?.device)
    if (!known?.signature || !signer) return false
    return isSigned(signer.signKey, purpose, statement(communityId, known), known.signature)
  }

  /** Also fetches what this device skipped there until now. */
  async #noteKeeper(node: NodeClient, communityId: string, former: readonly string[], stays: readonly string[] = []) {
    const { address } = node.copy
    if (this.addressOf(communityId) !== address) await this.note(communityId, { node: address, former, stays })
    await node.fetchSkipped(communityId)
  }

  /** Whether news of a community counts if it comes from this node. News from any other node is skipped. */
  isKeeper(address: string, communityId: string) {
    const joining = this.#entering.get(communityId)?.address
    return (joining ?? this.addressOf(communityId) ?? this.of(communityId)?.copy.address ?? address) === address
  }

  /** Whether the account is out of a community at this node, and no other node is known as its keeper. */
  hasClosed(address: string, communityId: string) {
    return (this.addressOf(communityId) ?? address) === address && !this.of(communityId)
  }

  /** The nodes at which the account has communities. A page signs in at no others, so their keepers don't learn of it. */
  get addresses(): ReadonlySet<string> {
    const { home, nodes, me } = this.session
    const needed = new Set<string>()
    for (const [communityId, { node, former }] of home.copy.accountRows.all(communityKeeper)) {
      if (node === '') continue
      needed.add(node)
      const community = nodes.get(node)?.copy.communities.get(communityId)
      // If a former keeper comes back from a backup, it has the community again, and only the page of the owner whom it knows can
      // close it there.
      if (nodes.has(node) && (!community || community.mayCountAsOwner(me)))
        for (const address of former) needed.add(address)
    }
    return needed
  }

  /**
   * Runs `act` at the channel's node. If the community is moving, retries until it has arrived at the new node, for 10 seconds
   * at most. `act` may run more than once.
   */
  async retryWhileMoving(communityId: string, channelId: string, act: (place: ChannelPlace) => Promise<unknown>) {
    const until = performance.now() + retryForMs
    const scope = channelScope(communityId, channelId)
    for (;;) {
      const node = this.of(communityId)
      try {
        // another device may have followed the community to this node, whose copy then gets the channel in a moment
        const mayGetChannel = node && !node.copy.channels.has(scope) && !node.sync.isWhole
        if (!node || mayGetChannel) throw new CoreError(communityMoved)
        await act(this.session.channel(communityId, channelId))
        return
      } catch (error) {
        const isElsewhere = this.of(communityId) !== node
        const mayCome = isRefusal(error, communityMoved) && performance.now() < until
        if (!isElsewhere && !mayCome) throw error
        if (!isElsewhere) await this.session.wait(retryMs)
      }
    }
  }
}
