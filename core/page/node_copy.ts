/**
 * The page's copy of one node's rows, as far as the account may read them: the account's own, its communities' and their
 * channels'. Memory holds all of them but old messages. The device's store holds everything, so that the application starts
 * without the node.
 *
 * A node numbers its changes. The copy asks for all changes after `latest`. That number is worthless if the node was restored
 * from a backup and has lost some of them (`model/past.ts`): then the copy resyncs, which means that the node sends every scope
 * in full once more.
 *
 * A decision is a row that the account's devices write themselves, such as a setting or a read mark. It counts here at once,
 * and is queued until the node has it.
 */

import { bytes, decode, emptyOf, encode, i64, text, u64 } from '../../src/core_bridge/wire'
import type { KeyRange, StoredChange } from '../../src/platform/host_operations'
import { Community } from '../model/community'
import { sameBytes } from '../model/keys'
import { channelScope, decidedAt, decidedKinds, isHistory, type Kind, kindOf, parseScope, RowSet } from '../model/kind'
import { Past, type Start, Starts } from '../model/past'
import { KnownProfile } from '../model/profile'
import { channel, member, membership, otherNode, profile, readMark, SealedKey, threadMark } from '../model/rows'
import type { Said } from '../model/said'
import { type Device, type KeyOffice, type NamedKey, Sealing } from '../model/sealing'
import { minuteMs } from '../model/times'
import { type Copied, Decision, type NewRow, type News, type ScopeNews } from '../protocol/node_operations'
import { ChannelCopy, CopiedRange } from './channel_copy'
import { put, remove, type Store, under } from './store'

/**
 * Whether a row can have come from its owner: a node may be altered. Only kinds whose rows are signed or can only grow have a
 * check for this.
 */
const isGenuine = ({ kind, id, value }: Decision, community?: Community) => {
  const declared = kindOf(kind)
  return declared?.isGenuine?.(id, value && decode(declared.codec, value), community) ?? true
}

/** What an account decides that isn't about a single community, whose node has that. */
const settingKinds = () => decidedKinds().filter((kind) => !kind.communityOf)

const emptyRange: CopiedRange = { from: 0, newest: 0, ahead: false, newestAt: 0 }

const noMarks: ReadonlyMap<string, number> = new Map<string, number>()

export interface Arrived {
  readonly channel: ChannelCopy
  readonly said: Said
}

/** A changed row; `value` is undefined if the row was deleted. */
export interface ChangedRow {
  readonly scope: string
  readonly kind: number
  readonly id: string
  readonly value: Uint8Array | undefined
}

/** Collects what one answer of the node changes: in the store, and for the session, which acts on it afterwards. */
class Applied {
  readonly stored: StoredChange[] = []
  readonly erased: KeyRange[] = []
  /** Changed rows, without messages and reactions. */
  readonly changed: ChangedRow[] = []
  /** Communities in which anything changed. */
  readonly communities = new Set<string>()
  /** Messages that were written since the copy was last complete: people are notified of them. */
  readonly arrived: Arrived[] = []
  /** `arrived` and the messages that a first copy begins with: they count as unread. */
  readonly toCount: Arrived[] = []
  /** Communities that the account had left, and has again since the node was restored from a backup: to be left once more. */
  readonly toLeaveAgain: string[] = []
  /** Profiles of which the restored node has an older version: to be sent to it. */
  readonly outdatedAtNode: KnownProfile[] = []
}

export class NodeCopy {
  /** The account's own rows: settings, memberships, read marks, keys. */
  readonly accountRows = new RowSet()
  readonly communities = new Map<string, Community>()
  /** By scope. */
  readonly channels = new Map<string, ChannelCopy>()
  /** The account's rows that the node has deleted, by kind and id. */
  readonly #deleted = new Set<string>()
  /** Decisions of this device that the node hasn't confirmed yet, by kind and id. */
  readonly #unsent = new Map<string, Decision>()
  readonly sealing: Sealing
  /** The copy has every change up to this number. */
  latest = 0
  /** The node's clock minus this page's clock, in milliseconds. */
  clockAhead = 0
  /** The node's time when it last answered, and this page's `performance.now()` then: that one ignores a changed clock. */
  #nodeTime = { now: 0, at: 0 }
  /**
   * From which starts of the node the copy's change numbers are. During a resync it stays as it was: if that breaks off, the
   * next connection resyncs again.
   */
  #past: Past = emptyOf(Past)
  /** The node has to send every scope in full. */
  #needsAll = true
  /** The node's latest starts, as it named them on the present connection. */
  #starts: readonly Start[] = []
  /** Scopes whose news wasn't applied because another node is the community's keeper. */
  readonly #skipped = new Set<string>()
  /** Large communities whose members aren't all loaded yet, with the number of members, and channels that lack other rows. */
  readonly #membersPending = new Map<string, number>()
  /**
   * The newest profiles of people who have removed a device. They stay when a community is closed, so that a node can't bring
   * an earlier list of devices back by closing the community for a moment.
   */
  readonly #people = new Community('')
  /** Communities that got profiles since the copy was last complete. */
  readonly #withProfiles = new Set<string>()
  /**
   * Where the copy is in the device's store. Some folders in it have names of earlier versions: `untold` has unsent decisions,
   * `missed` skipped scopes, `run` copied ranges, and `heard` is the highest change number seen.
   */
  readonly #folder: string
  /** False after a failed write. `latest` is no longer stored then, so the next start fetches everything since. */
  #storeIsWhole = true

  constructor(
    readonly address: string,
    private readonly device: Device,
    private readonly store: Store,
    office: KeyOffice,
    /** Whether this node is a community's keeper: its news of other communities is skipped. */
    readonly isKeeper: (communityId: string) => boolean = () => true,
  ) {
    this.#folder = `node/${encodeURIComponent(address)}/`
    this.sealing = new Sealing(device, this.accountRows, office)
  }

  /** Tells the node where to continue. Only channels are copied in part, from a message on. */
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

  /** Whether the list of members is complete. Also true if another node is the keeper: this one won't send any more. */
  hasAllMembers({ id }: Community) {
    return !this.isKeeper(id) || !(this.#membersPending.has(id) || this.#skipped.has(id))
  }

  /** Whether the account shares no community or conversation at this node with somebody. */
  isStranger(userId: string) {
    return [...this.communities.values()].every((one) => !one.get(member, userId) && this.hasAllMembers(one))
  }

  memberCount(community: Community) {
    return this.#membersPending.get(community.id) ?? community.all(member).size
  }

  /** Whether news of a community or its channels was skipped. */
  hasSkipped(communityId: string) {
    return [...this.#skipped].some((scope) => parseScope(scope).communityId === communityId)
  }

  /**
   * Makes the next connection fetch everything. Changes up to `sharedUpTo` have the same numbers in the copy and at the node.
   */
  resync(sharedUpTo = this.latest) {
    this.#needsAll = true
    this.latest = Math.min(this.latest, sharedUpTo)
  }

  /** The id and public key of this device, for whoever seals keys for it. */
  get deviceKeys() {
    return { id: this.device.deviceId, sealKey: this.device.receiver.publicKey }
  }

  /** The newest message that the person has read, by its birth. Messages from before they joined count as read. */
  readUpTo({ community, channelId }: ChannelCopy) {
    const { since = 0 } = community.get(member, this.device.accountId) ?? {}
    return Math.max(since, this.accountRows.get(readMark, channelScope(community.id, channelId))?.upTo ?? 0)
  }

  /** How far a thread was read that has a mark of its own. */
  threadMark({ community, channelId }: ChannelCopy, threadId: string) {
    return this.accountRows.get(threadMark, `${channelScope(community.id, channelId)}/${threadId}`)?.upTo
  }

  /** How far each thread with unread replies was read, by the id of its first message. */
  threadMarks({ community, channelId }: ChannelCopy): ReadonlyMap<string, number> {
    const marks = this.accountRows.all(threadMark)
    if (marks.size === 0) return noMarks
    const start = `${channelScope(community.id, channelId)}/`
    return new Map(
      [...marks].flatMap(([id, { upTo }]) => (id.startsWith(start) ? [[id.slice(start.length), upTo]] : [])),
    )
  }

  /** Everything up to this birth is read, in the channel and in all of its threads: the lowest of their marks. */
  lowestReadMark(channel: ChannelCopy) {
    return Math.min(this.readUpTo(channel), ...this.threadMarks(channel).values())
  }

  /** Changes a setting in the copy at once, and queues it until the node has confirmed it. */
  async decide<T>(kind: Kind<T>, id: string, value: T | undefined) {
    const decision = { kind: kind.number, id, value: value && encode(kind.codec, value), at: this.now }
    this.accountRows.put(kind, id, value)
    await this.store.write([this.#queueUnsent(decision)])
  }

  /** The account's decisions about one community, such as read marks. They move to its new node with it. */
  decidedIn(communityId: string): readonly Decision[] {
    return decidedKinds().flatMap((kind) =>
      [...this.accountRows.all(kind)].flatMap(([id, value]) =>
        kind.communityOf?.(id, value) === communityId
          ? { kind: kind.number, id, value: encode(kind.codec, value) }
          : [],
      ),
    )
  }

  /**
   * The account has moved here: copies the settings from the former home node that this one has never had, or only older, and
   * stays connected to that one.
   */
  async copyDecisions(former: NodeCopy) {
    const rows = settingKinds().flatMap((kind) =>
      [...former.accountRows.all(kind)].map(([id, value]) => ({ kind, id, value })),
    )
    const missing = rows.filter(({ kind, id, value }) => {
      const present = this.accountRows.get(kind, id)
      if (present !== undefined) return (kind.decidedAt?.(value) ?? 0) > (kind.decidedAt?.(present) ?? 0)
      return !this.#deleted.has(nameOfRow({ kind: kind.number, id }))
    })
    await Promise.all(missing.map(({ kind, id, value }) => this.decide(kind, id, value)))
    await this.decide(otherNode, former.address, { wasHome: true })
  }

  async replaceDecisions({ accountRows }: NodeCopy) {
    const names = settingKinds().flatMap((kind) => {
      const ids = new Set([...this.accountRows.all(kind).keys(), ...accountRows.all(kind).keys()])
      return [...ids].map((id) => ({ kind, id }))
    })
    await Promise.all(names.map(({ kind, id }) => this.decide(kind, id, accountRows.get(kind, id))))
  }

  get unsent(): readonly Decision[] {
    return [...this.#unsent.values()]
  }

  /** The node has answered: decisions leave the queue, and refused ones get the node's value. */
  async confirmSent(sent: readonly Decision[], refused: readonly Decision[]) {
    // race: the person may have changed the same setting again since it was sent
    const confirmed = sent.filter((decision) => this.#unsent.get(nameOfRow(decision)) === decision)
    for (const decision of confirmed) this.#unsent.delete(nameOfRow(decision))
    const genuine = await Promise.all(refused.map((row) => isGenuine(row)))
    for (const [i, { kind, id, value }] of refused.entries()) {
      if (genuine[i] && !this.#unsent.has(nameOfRow({ kind, id }))) this.accountRows.apply(kind, id, value)
    }
    await this.store.write(confirmed.map((decision) => remove(`${this.#folder}untold/${nameOfRow(decision)}`)))
  }

  #queueUnsent(decision: Decision) {
    const name = nameOfRow(decision)
    this.#unsent.set(name, decision)
    return put(`${this.#folder}untold/${name}`, Decision, decision)
  }

  /** Drops a decision of this device if another one has decided about the same later, while this one was offline. */
  #dropOutdated(row: Pick<NewRow, 'kind' | 'id' | 'value'>): readonly StoredChange[] {
    const name = nameOfRow(row)
    const { at } = this.#unsent.get(name) ?? {}
    if (at === undefined || decidedAt(row) <= at) return []
    this.#unsent.delete(name)
    return [remove(`${this.#folder}untold/${name}`)]
  }

  /**
   * Merges the account's decisions after the node was restored from a backup. A decision that the node lost is queued again.
   * One that another device has changed at the node since the restore stays as it is there, unless it tells that it is older.
   */
  #mergeDecisions(former: readonly Decision[], received: readonly NewRow[]) {
    const formerByName = new Map(former.map((decision) => [nameOfRow(decision), decision]))
    const toSendAgain: Decision[] = []
    for (const row of received) {
      const declared = kindOf(row.kind)
      if (!declared?.isDecided) continue
      const name = nameOfRow(row)
      const { value } = formerByName.get(name) ?? {}
      formerByName.delete(name)
      const isSame = row.value
        ? value && sameBytes(value, encode(declared.codec, decode(declared.codec, row.value)))
        : !value
      const isNewer = row.value && decidedAt({ kind: row.kind, value }) > decidedAt(row)
      if (!isSame && (isNewer || this.#isFromBackup(row))) toSendAgain.push({ kind: row.kind, id: row.id, value })
    }
    return [...toSendAgain, ...formerByName.values()].map((decision) => {
      this.accountRows.apply(decision.kind, decision.id, decision.value)
      return this.#queueUnsent(decision)
    })
  }

  /** Communities that are back at a restored node, though this account left them after the backup was made. */
  #rejoinedByRestore(received: readonly NewRow[]) {
    const isBackByRestore = (row: NewRow) =>
      row.kind === membership.number &&
      row.value &&
      this.#isFromBackup(row) &&
      !this.accountRows.get(membership, row.id)
    return received.filter(isBackByRestore).map(({ id }) => id)
  }

  /** Whether a restored node has a row from its backup: `resync` has set `latest` to the last change that both have. */
  #isFromBackup({ changed }: NewRow) {
    return changed <= this.latest
  }

  /** All decisions of the account. Numbers of messages in them, as in read marks, are cut to those that the node still has. */
  get #decisions(): readonly Decision[] {
    return decidedKinds().flatMap((kind) =>
      [...this.accountRows.all(kind)].map(([id, value]) => {
        const shared = kind.sharedPart?.(value, this.latest) ?? value
        return { kind: kind.number, id, value: encode(kind.codec, shared) }
      }),
    )
  }

  /** The node's time. Changing this computer's clock doesn't change it. */
  get now() {
    const { now, at } = this.#nodeTime
    return now === 0 ? Date.now() + this.clockAhead : now + performance.now() - at
  }

  /**
   * Notes how far the node's clock is ahead, in whole minutes, so that times which people chose aren't shown a few seconds off.
   */
  setClock(now: number) {
    this.#nodeTime = { now, at: performance.now() }
    const ahead = now - Date.now()
    if (Math.abs(ahead - this.clockAhead) <= minuteMs) return
    this.clockAhead = Math.round(ahead / minuteMs) * minuteMs
    this.store.write([put(`${this.#folder}clock`, i64, this.clockAhead)]).catch(() => {})
  }

  async load() {
    const [people, rows, keys, ranges, unsent, skipped, latest] = await Promise.all([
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
    const highestSeen = (await this.store.read(`${this.#folder}heard`, u64)) ?? 0
    this.#past = { starts, highestSeen }
    for (const { key, value } of people) this.#people.put(profile, key.slice(key.lastIndexOf('/') + 1), value)
    const rangeOf = new Map(ranges.map(({ key, value }) => [key.slice(`${this.#folder}run/`.length), value]))
    for (const { key, value } of rows) {
      const [name = '', kind, ...id] = key.slice(`${this.#folder}row/`.length).split('/')
      const scope = name.replace('.', '/')
      this.#applyRow(scope, Number(kind), id.join('/'), value, rangeOf.get(name) ?? emptyRange)
    }
    this.sealing.addKeys(keys.map(({ key, value }) => ({ id: key.slice(key.lastIndexOf('/') + 1), key: value })))
    for (const { value: scope } of skipped) this.#skipped.add(scope)
    for (const { value: decision } of unsent) {
      this.#unsent.set(nameOfRow(decision), decision)
      this.accountRows.apply(decision.kind, decision.id, decision.value)
    }
    this.latest = latest ?? 0
    this.#needsAll = this.latest === 0
    // What removed devices write after `latest` is ignored. If the last answer wasn't complete, messages from before the removal
    // may still be missing, so wait for the rest.
    if (highestSeen === latest) for (const community of this.communities.values()) community.noteRemovedDevices(latest)
  }

  /**
   * Applies one answer of the node to memory and to the device's store. In this order, since each step needs the one before:
   * keys, closed scopes, the rows of each open scope, and the number up to which the copy is complete.
   */
  async apply({ closed, scopes, latest, complete, keys, starts }: News) {
    const applied = new Applied()
    this.#applyKeys(keys, applied)
    for (const scope of closed) this.#closeScope(scope, applied)
    for (const news of scopes) {
      if (this.#isKeptElsewhere(news.scope)) this.#skip(news.scope, applied)
      else await this.#applyScope(news, applied)
    }
    if (complete) this.#noteComplete(latest)
    if (starts.length > 0) this.#starts = starts
    if (!this.#needsAll) applied.stored.push(...this.#notePast(latest))
    this.#store(applied, complete)
    return applied
  }

  #applyKeys(keys: readonly NamedKey[], { stored }: Applied) {
    this.sealing.addKeys(keys)
    for (const { id, key } of keys) stored.push(put(`${this.#folder}key/${key.communityId}/${id}`, SealedKey, key))
  }

  /** The account may no longer read this scope. */
  #closeScope(scope: string, { stored, erased, communities }: Applied) {
    erased.push(...this.#clearScope(scope))
    this.#membersPending.delete(scope)
    this.#skipped.delete(scope)
    stored.push(remove(this.#skippedKey(scope)))
    this.communities.delete(scope)
    communities.add(parseScope(scope).communityId)
  }

  /** Whether a scope belongs to a community that this account reads at another node. */
  #isKeptElsewhere(scope: string) {
    return scope !== this.device.accountId && !this.isKeeper(parseScope(scope).communityId)
  }

  /** Remembers that the copy lacks news of a scope. If this node becomes the keeper, the whole scope is fetched again. */
  #skip(scope: string, { stored }: Applied) {
    if (!this.#skipped.has(scope)) stored.push(put(this.#skippedKey(scope), text, scope))
    this.#skipped.add(scope)
  }

  /** Applies the news of one scope: first all rows but the history, then, in a channel, the history: what was written there. */
  async #applyScope({ scope, isFull, from, rows, members }: ScopeNews, applied: Applied) {
    const { communityId, channelId } = parseScope(scope)
    const isAccount = scope === this.device.accountId
    const stateRows = rows.filter(({ kind }) => !isHistory(kind))
    const genuine = await this.#keepGenuine(stateRows, this.communities.get(communityId), applied)
    // Clearing the scope clears the account's decisions too. A restored node has lost some: they are merged below.
    const decisions = isFull && isAccount ? this.#decisions : undefined
    if (decisions) applied.toLeaveAgain.push(...this.#rejoinedByRestore(stateRows))
    const former = isFull ? this.channels.get(scope) : undefined
    if (isFull) applied.erased.push(...this.#clearScope(scope))
    for (const { kind, id, value } of genuine) {
      const key = `${this.#rowsOf(scope)}${kind}/${id}`
      applied.stored.push(value ? put(key, bytes, value) : remove(key))
      if (isAccount) applied.stored.push(...this.#dropOutdated({ kind, id, value }))
      if (this.#applyRow(scope, kind, id, value, { ...emptyRange, from }))
        applied.changed.push({ scope, kind, id, value })
      if (kind !== profile.number) continue
      this.#withProfiles.add(scope)
      applied.stored.push(...this.#remember(id, this.communities.get(scope)?.get(profile, id)))
    }
    applied.stored.push(...this.#noteIncomplete(scope, isFull, members))
    if (decisions) applied.stored.push(...this.#mergeDecisions(decisions, stateRows))
    const channelCopy = channelId === undefined ? undefined : this.channels.get(scope)
    if (channelCopy && former) await channelCopy.keepDeletionsOf(former)
    if (channelCopy) await this.#applyHistory(scope, channelCopy, rows, from, applied)
    // thousands of members come in many parts: the application hears of them with the last one
    const isPart = channelId === undefined && this.#membersPending.has(scope) && !isFull
    if (!isAccount && !isPart) applied.communities.add(communityId)
  }

  /**
   * Leaves out rows that the node can't have from their owners. A restored node sends profiles that are older than the known
   * ones: then the known one stays, since without it the person's newest messages can't be opened.
   */
  async #keepGenuine(rows: readonly NewRow[], community: Community | undefined, { outdatedAtNode }: Applied) {
    const genuine = await Promise.all(rows.map((row) => isGenuine(row, this.#rowsToCompare(row, community))))
    return rows.flatMap((row, i): readonly Pick<NewRow, 'kind' | 'id' | 'value'>[] => {
      if (genuine[i]) return [row]
      const known = row.kind === profile.number ? this.#rowsToCompare(row, community)?.get(profile, row.id) : undefined
      if (!known) return []
      outdatedAtNode.push(known)
      return [{ kind: row.kind, id: row.id, value: encode(profile.codec, known) }]
    })
  }

  /** Applies what was written in a channel. Messages that are newer than the copy was before count as arrived. */
  async #applyHistory(scope: string, copy: ChannelCopy, rows: readonly NewRow[], from: number, applied: Applied) {
    const before = this.latest
    const { stored, arrived } = await copy.apply(
      rows.filter(({ kind }) => isHistory(kind)),
      from,
    )
    applied.stored.push(...stored, put(`${this.#folder}run/${nameOf(scope)}`, CopiedRange, copy.copiedRange))
    if (arrived.length > 0) copy.unloadRead(this.lowestReadMark(copy))
    for (const said of arrived) {
      applied.toCount.push({ channel: copy, said })
      if (before > 0 && said.born > before) applied.arrived.push({ channel: copy, said })
    }
  }

  /** The copy now has everything up to a change. */
  #noteComplete(latest: number) {
    this.latest = latest
    this.#needsAll = false
    for (const scope of this.#withProfiles) {
      if (this.#membersPending.has(scope)) continue
      this.communities.get(scope)?.noteRemovedDevices(latest)
      this.#withProfiles.delete(scope)
    }
  }

  /**
   * The set of rows with which a row from the node is compared: the community's, or `#people` if that has a newer profile of
   * the same person.
   */
  #rowsToCompare({ kind, id }: Pick<NewRow, 'kind' | 'id'>, community: Community | undefined) {
    const former = kind === profile.number ? this.#people.get(profile, id) : undefined
    const here = community?.get(profile, id)
    return former && !(here && here.profile.number >= former.profile.number) ? this.#people : community
  }

  /** Keeps a profile with removed devices in `#people`, also for the next start. */
  #remember(id: string, known: KnownProfile | undefined): readonly StoredChange[] {
    if (!known?.profile.devices.some(({ removedAt }) => removedAt !== undefined)) return []
    this.#people.put(profile, id, known)
    return [put(`${this.#folder}person/${id}`, KnownProfile, known)]
  }

  /** Stores whether a scope is incomplete, so that the next start fetches it in full. */
  #noteIncomplete(scope: string, isFull: boolean, members: number): readonly StoredChange[] {
    const isLacking = () => this.#skipped.has(scope) || this.#membersPending.has(scope)
    const before = isLacking()
    if (isFull) this.#skipped.delete(scope)
    if (members > 0) this.#membersPending.set(scope, members)
    else this.#membersPending.delete(scope)
    if (isLacking() === before) return []
    return [before ? remove(this.#skippedKey(scope)) : put(this.#skippedKey(scope), text, scope)]
  }

  /** Stores which starts of the node the copy's numbers come from (`model/past.ts`). Call this when no resync is under way. */
  #notePast(highestSeen: number): readonly StoredChange[] {
    const starts = this.#starts
    const isKnown = starts === this.#past.starts
    this.#past = { starts, highestSeen }
    return [
      put(`${this.#folder}heard`, u64, highestSeen),
      ...(isKnown ? [] : [put(`${this.#folder}starts`, Starts, starts)]),
    ]
  }

  /** Writes in the background. If that fails nothing is lost: the next start fetches it again. */
  #store({ stored, erased }: Applied, complete: boolean) {
    if (complete && this.#storeIsWhole) stored.push(put(`${this.#folder}latest`, u64, this.latest))
    this.store.write(stored, erased).catch(() => {
      this.#storeIsWhole = false
    })
  }

  /** Puts a row into memory. False if a newer decision of this device is still on its way to the node: that one stays. */
  #applyRow(scope: string, kind: number, id: string, value: Uint8Array | undefined, copiedRange: CopiedRange) {
    const { communityId, channelId } = parseScope(scope)
    if (scope === this.device.accountId) {
      const isDecided = this.#unsent.has(nameOfRow({ kind, id }))
      if (!value) this.#deleted.add(nameOfRow({ kind, id }))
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
      copy = new ChannelCopy(community, channelId, this.sealing, this.store, this.#historyOf(scope), copiedRange)
      this.channels.set(scope, copy)
    }
    if (kind === channel.number) community.apply(kind, id, value)
    else copy.rows.apply(kind, id, value)
    return true
  }

  /** Clears a scope in memory; the result is what to erase in the store. */
  #clearScope(scope: string): readonly KeyRange[] {
    const { communityId, channelId } = parseScope(scope)
    if (scope === this.device.accountId) {
      this.accountRows.clear()
      // the node may have them already: then it sends them as they are, and `#applyRow` leaves them out
      for (const { kind, id, value } of this.#unsent.values()) this.accountRows.apply(kind, id, value)
    } else if (channelId === undefined) {
      // All but channels, whose rows are in scopes of their own, and profiles: a known one may be newer than the one that the
      // node sends next.
      this.communities.get(scope)?.clear(channel, profile)
    } else {
      this.channels.delete(scope)
      this.communities.get(communityId)?.put(channel, channelId, undefined)
    }
    return [under(this.#rowsOf(scope)), under(this.#historyOf(scope)), only(`${this.#folder}run/${nameOf(scope)}`)]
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

/** The range with one key alone. */
const only = (key: string): KeyRange => ({ from: key, to: `${key}\0` })

const nameOfRow = ({ kind, id }: Pick<Decision, 'kind' | 'id'>) => `${kind}/${id}`

/** A scope as part of a key in the store, where "/" separates the parts. */
const nameOf = (scope: string) => scope.replace('/', '.')
