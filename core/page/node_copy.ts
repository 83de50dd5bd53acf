/**
 * The page's copy of what one node keeps for this account: its own rows, its communities and their channels. Memory has all
 * of it but old messages; the device's store has everything, for the next start and for when the node is away.
 */

import { bytes, decode, emptyOf, encode, i64, text, u64 } from '../../src/core_bridge/wire'
import type { KeyRange, StoredChange } from '../../src/platform/host_operations'
import { Community } from '../model/community'
import { sameBytes } from '../model/keys'
import { channelScope, decidedKinds, isHistory, type Kind, kindOf, parseScope, RowSet } from '../model/kind'
import { Past, type Start, Starts } from '../model/past'
import { KnownProfile } from '../model/profile'
import { channel, member, membership, otherNode, profile, readMark, SealedKey, threadMark } from '../model/rows'
import type { Said } from '../model/said'
import { type Device, type KeyOffice, Sealing } from '../model/sealing'
import { minuteMs } from '../model/times'
import { type Copied, Decision, type NewRow, type News } from '../protocol/node_operations'
import { ChannelCopy, CopiedRange } from './channel_copy'
import { put, remove, type Store, under } from './store'

/** What a page takes from a node, whoever runs it. */
const isGenuine = ({ kind, id, value }: Decision, community?: Community) => {
  const known = kindOf(kind)
  return known?.isGenuine?.(id, value && decode(known.codec, value), community) ?? true
}

const emptyRun: CopiedRange = { from: 0, newest: 0, ahead: false, newestAt: 0 }

const noMarks: ReadonlyMap<string, number> = new Map<string, number>()

export interface Arrived {
  readonly channel: ChannelCopy
  readonly said: Said
}

/** A row that is another now than it was; without a value it was deleted. */
export interface ChangedRow {
  readonly scope: string
  readonly kind: number
  readonly id: string
  readonly value: Uint8Array | undefined
}

/** What an answer of the node changed. */
interface Effect {
  /** All rows but those of channels' histories. */
  readonly changed: readonly ChangedRow[]
  readonly communities: ReadonlySet<string>
  readonly arrived: readonly Arrived[]
  /** Those and what was there before this page followed the node. */
  readonly newer: readonly Arrived[]
  /** Communities that the account has left since the backup from which the node came back with them. */
  readonly left: readonly string[]
  /** People of whom the node, back from a backup, told an older profile than they have. */
  readonly forgotten: readonly KnownProfile[]
}

export class NodeCopy {
  readonly accountRows = new RowSet()
  readonly communities = new Map<string, Community>()
  /** By scope. */
  readonly channels = new Map<string, ChannelCopy>()
  /** What was decided on this device and the node doesn't know yet, by the names of the rows. */
  readonly #unsent = new Map<string, Decision>()
  readonly sealing: Sealing
  /** The number of the latest change that the copy has. */
  latest = 0
  /** How much later it is on the node's clock than on this page's. */
  clockAhead = 0
  /** When the node last told something, by its clock and by one that always goes on. */
  #lastTold = { now: 0, at: 0 }
  /** It keeps its former past until it was made anew to the end: broken off in between, it begins anew again. */
  #past: Past = emptyOf(Past)
  #needsAll = true
  /** The starts that the node named on the present connection. */
  #starts: readonly Start[] = []
  /** Scopes of which something wasn't taken, since their community was another node's. */
  readonly #skipped = new Set<string>()
  /** Large communities of which members are still to come, with how many there are. */
  readonly #membersPending = new Map<string, number>()
  /** People who removed a device: no node has this page forget that by having it leave their community for a moment. */
  readonly #people = new Community('')
  /** Communities of which profiles have come since the copy had everything. */
  readonly #withProfiles = new Set<string>()
  readonly #folder: string
  /** After a write that failed the store's number stays: the next start asks for everything since. */
  #storeIsWhole = true

  constructor(
    readonly address: string,
    private readonly device: Device,
    private readonly store: Store,
    office: KeyOffice,
    /** Whether a community is this node's; what it tells of others isn't taken. */
    private readonly isKeeper: (communityId: string) => boolean = () => true,
  ) {
    this.#folder = `node/${encodeURIComponent(address)}/`
    this.sealing = new Sealing(device, this.accountRows, office)
  }

  /** What the node has to know to go on from here; all scopes but channels are always copied whole. */
  get copied(): Copied {
    const whole = [this.device.accountId, ...this.communities.keys()].map((scope) => ({ scope, from: 0 }))
    const channels = [...this.channels].map(([scope, { copiedRange }]) => ({ scope, from: copiedRange.from }))
    return {
      after: this.latest,
      copies: [...whole, ...channels],
      past: this.#past,
      needsAll: this.#needsAll,
      skipped: [...this.#skipped, ...this.#membersPending.keys()],
      membersLater: true,
    }
  }

  /** Whether everybody is known who is in a community. Of one that is another node's by now nobody more is told. */
  hasAllMembers({ id }: Community) {
    return !this.isKeeper(id) || !(this.#membersPending.has(id) || this.#skipped.has(id))
  }

  memberCount(community: Community) {
    return this.#membersPending.get(community.id) ?? community.all(member).size
  }

  /** Whether the copy of a community lacks what wasn't taken. */
  hasSkipped(communityId: string) {
    return [...this.#skipped].some((scope) => parseScope(scope).communityId === communityId)
  }

  /** Has everything told as to a page that has nothing; `sharedUpTo` is the last number that still means the same to the node. */
  resync(sharedUpTo = this.latest) {
    this.#needsAll = true
    this.latest = Math.min(this.latest, sharedUpTo)
  }

  /** This device, as keys are given to it. */
  get deviceKeys() {
    return { id: this.device.deviceId, sealKey: this.device.receiver.publicKey }
  }

  /** The birth up to which the person has read a channel; what was said before they came counts as read. */
  readUpTo({ community, channelId }: ChannelCopy) {
    const { since = 0 } = community.get(member, this.device.accountId) ?? {}
    return Math.max(since, this.accountRows.get(readMark, channelScope(community.id, channelId))?.upTo ?? 0)
  }

  /** How far threads were seen in which something waits, by their first messages. */
  threadMarks({ community, channelId }: ChannelCopy): ReadonlyMap<string, number> {
    const marks = this.accountRows.all(threadMark)
    if (marks.size === 0) return noMarks
    const start = `${channelScope(community.id, channelId)}/`
    return new Map(
      [...marks].flatMap(([id, { upTo }]) => (id.startsWith(start) ? [[id.slice(start.length), upTo]] : [])),
    )
  }

  /** Nothing said before is unread, in threads neither. */
  unreadFrom(channel: ChannelCopy) {
    return Math.min(this.readUpTo(channel), ...this.threadMarks(channel).values())
  }

  /** What the person decides holds at once. It is kept until the node has taken it. */
  async decide<T>(kind: Kind<T>, id: string, value: T | undefined) {
    const decision = { kind: kind.number, id, value: value && encode(kind.codec, value) }
    this.accountRows.put(kind, id, value)
    await this.store.write([this.#queueUnsent(decision)])
  }

  /** What was decided about a community, such as how far it was read. */
  decidedIn(communityId: string): readonly Decision[] {
    return decidedKinds().flatMap((kind) =>
      [...this.accountRows.all(kind)].flatMap(([id, value]) =>
        kind.communityOf?.(id, value) === communityId
          ? { kind: kind.number, id, value: encode(kind.codec, value) }
          : [],
      ),
    )
  }

  /** Takes over what was decided about the account as a whole, and goes on dealing with its former home node. */
  async copyDecisions(former: NodeCopy) {
    const rows = decidedKinds()
      .filter((kind) => !kind.communityOf)
      .flatMap((kind) => [...former.accountRows.all(kind)].map(([id, value]) => ({ kind, id, value })))
    const missing = rows.filter(({ kind, id }) => this.accountRows.get(kind, id) === undefined)
    await Promise.all(missing.map(({ kind, id, value }) => this.decide(kind, id, value)))
    await this.decide(otherNode, former.address, { wasHome: true })
  }

  get unsent(): readonly Decision[] {
    return [...this.#unsent.values()]
  }

  /** The node has heard of decisions; those that it refused are as it says. */
  async confirmSent(told: readonly Decision[], refused: readonly Decision[]) {
    // another may have been made meanwhile
    const over = told.filter((decision) => this.#unsent.get(nameOfRow(decision)) === decision)
    for (const decision of over) this.#unsent.delete(nameOfRow(decision))
    const genuine = await Promise.all(refused.map((row) => isGenuine(row)))
    for (const [i, { kind, id, value }] of refused.entries()) {
      if (genuine[i] && !this.#unsent.has(nameOfRow({ kind, id }))) this.accountRows.apply(kind, id, value)
    }
    await this.store.write(over.map((decision) => remove(`${this.#folder}untold/${nameOfRow(decision)}`)))
  }

  #queueUnsent(decision: Decision) {
    const name = nameOfRow(decision)
    this.#unsent.set(name, decision)
    return put(`${this.#folder}untold/${name}`, Decision, decision)
  }

  /**
   * A node that was restored has forgotten what devices decided since. They say it again, unless it was changed there after the
   * last number that means the same to both.
   */
  #decideAgain(former: readonly Decision[], told: readonly NewRow[]) {
    const mine = new Map(former.map((decision) => [nameOfRow(decision), decision]))
    const again: Decision[] = []
    for (const row of told) {
      const known = kindOf(row.kind)
      if (!known?.isDecided) continue
      const name = nameOfRow(row)
      const { value } = mine.get(name) ?? {}
      mine.delete(name)
      const isSame = row.value ? value && sameBytes(value, encode(known.codec, decode(known.codec, row.value))) : !value
      if (!isSame && row.changed <= this.latest) again.push({ kind: row.kind, id: row.id, value })
    }
    return [...again, ...mine.values()].map((decision) => {
      this.accountRows.apply(decision.kind, decision.id, decision.value)
      return this.#queueUnsent(decision)
    })
  }

  /** What was told before the last number that means the same to both, and isn't there any more, was over since. */
  #leftSince(told: readonly NewRow[]) {
    const isOver = ({ kind, id, value, changed }: NewRow) =>
      kind === membership.number && value && changed <= this.latest && !this.accountRows.get(membership, id)
    return told.filter(isOver).map(({ id }) => id)
  }

  /** All that devices decided, as far as it holds for a node whose numbers mean the same up to that of the copy. */
  get #decisions(): readonly Decision[] {
    return decidedKinds().flatMap((kind) =>
      [...this.accountRows.all(kind)].map(([id, value]) => {
        const shared = kind.sharedPart?.(value, this.latest) ?? value
        return { kind: kind.number, id, value: encode(kind.codec, shared) }
      }),
    )
  }

  /** The time at the node, also after somebody has put this computer's clock right, or wrong. */
  get now() {
    const { now, at } = this.#lastTold
    return now === 0 ? Date.now() + this.clockAhead : now + performance.now() - at
  }

  /** Small differences don't matter to anybody, and by whole minutes times stay as people chose them. */
  setClock(now: number) {
    this.#lastTold = { now, at: performance.now() }
    const ahead = now - Date.now()
    if (Math.abs(ahead - this.clockAhead) <= minuteMs) return
    this.clockAhead = Math.round(ahead / minuteMs) * minuteMs
    this.store.write([put(`${this.#folder}clock`, i64, this.clockAhead)]).catch(() => {})
  }

  async load() {
    const [people, rows, keys, runs, untold, missed, latest] = await Promise.all([
      this.store.range(under(`${this.#folder}person/`), KnownProfile),
      this.store.range(under(`${this.#folder}row/`), bytes),
      this.store.range(under(`${this.#folder}key/`), SealedKey),
      this.store.range(under(`${this.#folder}run/`), CopiedRange),
      this.store.range(under(`${this.#folder}untold/`), Decision),
      this.store.range(under(`${this.#folder}missed/`), text),
      this.store.read(`${this.#folder}latest`, u64),
    ])
    const starts = (await this.store.read(`${this.#folder}starts`, Starts)) ?? []
    this.clockAhead = (await this.store.read(`${this.#folder}clock`, i64)) ?? 0
    const heard = (await this.store.read(`${this.#folder}heard`, u64)) ?? 0
    this.#past = { starts, highestSeen: heard }
    for (const { key, value } of people) this.#people.put(profile, key.slice(key.lastIndexOf('/') + 1), value)
    const runOf = new Map(runs.map(({ key, value }) => [key.slice(`${this.#folder}run/`.length), value]))
    for (const { key, value } of rows) {
      const [name = '', kind, ...id] = key.slice(`${this.#folder}row/`.length).split('/')
      const scope = name.replace('.', '/')
      this.#applyRow(scope, Number(kind), id.join('/'), value, runOf.get(name) ?? emptyRun)
    }
    this.sealing.addKeys(keys.map(({ key, value }) => ({ id: key.slice(key.lastIndexOf('/') + 1), key: value })))
    for (const { value: scope } of missed) this.#skipped.add(scope)
    for (const { value: decision } of untold) {
      this.#unsent.set(nameOfRow(decision), decision)
      this.accountRows.apply(decision.kind, decision.id, decision.value)
    }
    this.latest = latest ?? 0
    this.#needsAll = this.latest === 0
    // what was told of a profile before the rest had come says nothing about that
    if (heard === latest) for (const community of this.communities.values()) community.endRemoved(latest)
  }

  async apply({ closed, scopes, latest, complete, keys, starts }: News): Promise<Effect> {
    const stored: StoredChange[] = keys.map(({ id, key }) =>
      put(`${this.#folder}key/${key.communityId}/${id}`, SealedKey, key),
    )
    this.sealing.addKeys(keys)
    const erased: KeyRange[] = []
    const changed: ChangedRow[] = []
    const communities = new Set<string>()
    const arrived: Arrived[] = []
    const newer: Arrived[] = []
    const left: string[] = []
    const forgotten: KnownProfile[] = []
    for (const scope of closed) {
      erased.push(...this.#clearScope(scope))
      this.#membersPending.delete(scope)
      this.#skipped.delete(scope)
      stored.push(remove(this.#skippedKey(scope)))
      this.communities.delete(scope)
      communities.add(parseScope(scope).communityId)
    }
    for (const { scope, isFull, from, rows, members } of scopes) {
      const { communityId, channelId } = parseScope(scope)
      if (scope !== this.device.accountId && !this.isKeeper(communityId)) {
        if (!this.#skipped.has(scope)) stored.push(put(this.#skippedKey(scope), text, scope))
        this.#skipped.add(scope)
        continue
      }
      const community = this.communities.get(communityId)
      const settings = rows.filter(({ kind }) => !isHistory(kind))
      const genuine = await Promise.all(settings.map((row) => isGenuine(row, this.#knowing(row, community))))
      const decisions = isFull && scope === this.device.accountId ? this.#decisions : undefined
      if (decisions) left.push(...this.#leftSince(settings))
      const former = isFull ? this.channels.get(scope) : undefined
      if (isFull) erased.push(...this.#clearScope(scope))
      for (const [i, { kind, id, value: told }] of settings.entries()) {
        // without their present profile nothing opens that somebody wrote
        const isProfile = kind === profile.number
        const present = !genuine[i] && isProfile ? this.#knowing({ kind, id }, community)?.get(profile, id) : undefined
        if (!genuine[i] && !present) continue
        if (present) forgotten.push(present)
        const value = present ? encode(profile.codec, present) : told
        const key = `${this.#rowsOf(scope)}${kind}/${id}`
        stored.push(value ? put(key, bytes, value) : remove(key))
        if (this.#applyRow(scope, kind, id, value, { ...emptyRun, from })) changed.push({ scope, kind, id, value })
        if (!isProfile) continue
        this.#withProfiles.add(scope)
        stored.push(...this.#remember(id, this.communities.get(scope)?.get(profile, id)))
      }
      stored.push(...this.#noteIncomplete(scope, isFull, members))
      if (decisions) stored.push(...this.#decideAgain(decisions, settings))
      const copy = this.channels.get(scope)
      if (copy && channelId !== undefined) {
        const before = this.latest
        if (former) await copy.goOnFrom(former)
        const taken = await copy.apply(
          rows.filter(({ kind }) => isHistory(kind)),
          from,
        )
        stored.push(...taken.stored, put(`${this.#folder}run/${nameOf(scope)}`, CopiedRange, copy.copiedRange))
        if (taken.arrived.length > 0) copy.unloadRead(this.unreadFrom(copy))
        for (const said of taken.arrived) {
          newer.push({ channel: copy, said })
          if (before > 0 && said.born > before) arrived.push({ channel: copy, said })
        }
      }
      // of thousands who come in many parts the application hears at the end
      const isPart = channelId === undefined && members > 0 && !isFull
      if (scope !== this.device.accountId && !isPart) communities.add(communityId)
    }
    if (complete) {
      this.latest = latest
      this.#needsAll = false
      for (const scope of this.#withProfiles) {
        if (this.#membersPending.has(scope)) continue
        this.communities.get(scope)?.endRemoved(latest)
        this.#withProfiles.delete(scope)
      }
    }
    if (starts.length > 0) this.#starts = starts
    if (!this.#needsAll) stored.push(...this.#notePast(latest))
    this.#store(stored, erased, complete)
    return { changed, communities, arrived, newer, left, forgotten }
  }

  /** Where the newest is found that this page has heard of somebody. */
  #knowing({ kind, id }: Pick<NewRow, 'kind' | 'id'>, community: Community | undefined) {
    const former = kind === profile.number ? this.#people.get(profile, id) : undefined
    const here = community?.get(profile, id)
    return former && !(here && here.profile.number >= former.profile.number) ? this.#people : community
  }

  #remember(id: string, known: KnownProfile | undefined): readonly StoredChange[] {
    if (!known?.profile.devices.some(({ removedAt }) => removedAt !== undefined)) return []
    this.#people.put(profile, id, known)
    return [put(`${this.#folder}person/${id}`, KnownProfile, known)]
  }

  /** A copy that is broken off before all members have come begins anew, like one of which something wasn't taken. */
  #noteIncomplete(scope: string, anew: boolean, members: number): readonly StoredChange[] {
    const isLacking = () => this.#skipped.has(scope) || this.#membersPending.has(scope)
    const before = isLacking()
    if (anew) this.#skipped.delete(scope)
    if (members > 0) this.#membersPending.set(scope, members)
    else this.#membersPending.delete(scope)
    if (isLacking() === before) return []
    return [before ? remove(this.#skippedKey(scope)) : put(this.#skippedKey(scope), text, scope)]
  }

  /** The copy's numbers are those of the present connection. */
  #notePast(heard: number): readonly StoredChange[] {
    const starts = this.#starts
    const isKnown = starts === this.#past.starts
    this.#past = { starts, highestSeen: heard }
    return [put(`${this.#folder}heard`, u64, heard), ...(isKnown ? [] : [put(`${this.#folder}starts`, Starts, starts)])]
  }

  /** Nobody waits for the disk: the node has everything that is lost with it. */
  #store(stored: StoredChange[], erased: KeyRange[], complete: boolean) {
    if (complete && this.#storeIsWhole) stored.push(put(`${this.#folder}latest`, u64, this.latest))
    this.store.write(stored, erased).catch(() => {
      this.#storeIsWhole = false
    })
  }

  /** Holds a row in memory; false when nothing is different with it. */
  #applyRow(scope: string, kind: number, id: string, value: Uint8Array | undefined, run: CopiedRange) {
    const { communityId, channelId } = parseScope(scope)
    if (scope === this.device.accountId) {
      const isDecided = this.#unsent.has(nameOfRow({ kind, id }))
      if (!isDecided) this.accountRows.apply(kind, id, value)
      return !isDecided
    }
    let community = this.communities.get(communityId)
    if (!community) {
      community = new Community(communityId)
      this.communities.set(communityId, community)
    }
    if (channelId === undefined) {
      community.apply(kind, id, value)
      return true
    }
    let copy = this.channels.get(scope)
    if (!copy) {
      copy = new ChannelCopy(community, channelId, this.sealing, this.store, this.#historyOf(scope), run)
      this.channels.set(scope, copy)
    }
    if (kind === channel.number) community.apply(kind, id, value)
    else copy.rows.apply(kind, id, value)
    return true
  }

  #clearScope(scope: string): readonly KeyRange[] {
    const { communityId, channelId } = parseScope(scope)
    if (scope === this.device.accountId) this.accountRows.clear()
    // the rows of its channels are in the channels' own scopes, and of somebody's profiles the newest counts, whoever told it
    else if (channelId === undefined) this.communities.get(scope)?.clear(channel, profile)
    else {
      this.channels.delete(scope)
      this.communities.get(communityId)?.put(channel, channelId, undefined)
    }
    const run = `${this.#folder}run/${nameOf(scope)}`
    return [under(this.#rowsOf(scope)), under(this.#historyOf(scope)), { from: run, to: `${run}\0` }]
  }

  #skippedKey(scope: string) {
    return `${this.#folder}missed/${nameOf(scope)}`
  }

  #rowsOf(scope: string) {
    return `${this.#folder}row/${nameOf(scope)}/`
  }

  #historyOf(scope: string) {
    return `${this.#folder}history/${nameOf(scope)}/`
  }
}

const nameOfRow = ({ kind, id }: Pick<Decision, 'kind' | 'id'>) => `${kind}/${id}`

/** A scope within a key, where "/" stands between the parts. */
const nameOf = (scope: string) => scope.replace('/', '.')
