/**
 * Verdicts: what the person has taken from others, for example by a ban. A node that was restored from an older backup has lost
 * the latest ones. This page then repeats them, with the rights that the person has there by now. What gives somebody a right is
 * never repeated.
 */
import { isRefusal } from '../../src/core_bridge/native_core'
import type { Operation } from '../../src/core_bridge/operations'
import type { OperationTable } from '../../src/core_bridge/serve'
import { bool, bytes, decode, text, u32, u64, type Value } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import type { Community } from '../model/community'
import { field, growing } from '../model/growing'
import { dayMs, minuteMs } from '../model/times'
import { communityMoved } from '../protocol/moving_operations'
import { betweenVersions } from '../protocol/node_operation'
import { type Asked, questionOf } from './connections'
import { isTemporary } from './delivery_queue'
import type { NodeClient } from './node_client'
import type { Session } from './session'
import { put, remove, under } from './store'

/** How long verdicts are stored: nobody restores a node from an older backup. */
const keptMs = 60 * dayMs
/** The refusal of a node to which this account has just sent too many changes. */
const tooOften = 'too many changes; wait a moment'

const Verdict = growing({
  communityId: field(1, text),
  /** What was decided about, such as a member. A later verdict about the same replaces this one. */
  about: field(2, text),
  operation: field(3, u32),
  question: field(4, bytes),
  passedAt: field(5, u64),
  /** The node's latest change at that time. */
  by: field(6, u64),
  /** The node has lost the verdict: it has to be repeated. */
  isDue: field(7, bool),
})
type Verdict = Value<typeof Verdict>

interface Rules<A> {
  about(args: A): string
  /**
   * The arguments for repeating the verdict, by what the copy knew before the restore. Undefined if it was undone or has
   * expired.
   */
  repeatAfterRestore(args: A, community: Community, now: number): A | undefined
  /**
   * Asks the node which verdicts still hold, and returns what they are `about`. Needed where others can undo a verdict without
   * a trace in the copy, as with bans.
   */
  askWhichHold?(node: NodeClient, communityId: string): Promise<readonly string[]>
}

interface Repeated extends Pick<Rules<never>, 'askWhichHold'> {
  /** The encoded arguments for repeating the verdict; undefined if it needn't be repeated. */
  renew(question: Uint8Array, community: Community, now: number): Uint8Array | undefined
  repeat(node: NodeClient, question: Uint8Array): Promise<unknown>
}
const repeated = new Map<number, Repeated>()

/** Makes a function that calls an operation and stores the verdict, so that it can be repeated. */
export const verdict = <A extends { readonly communityId: string }, R>(
  operation: Asked<A, R>,
  rules: Rules<NoInfer<A>>,
) => {
  const read = (question: Uint8Array) => decode(betweenVersions(operation).args, question)
  repeated.set(operation.number, {
    renew: (question, community, now) => {
      const args = rules.repeatAfterRestore(read(question), community, now)
      return args && questionOf(operation, args)
    },
    repeat: (node, question) => node.change(operation, read(question)),
    askWhichHold: rules.askWhichHold,
  })
  return async (args: A, session: Session) => {
    const { communityId } = args
    const node = session.keeper(communityId)
    const result = await node.change(operation, args)
    const about = rules.about(args)
    const passed = { communityId, about, operation: operation.number, question: questionOf(operation, args) }
    // if the disk is full, the verdict isn't stored, but the node has it
    await session.verdicts.keep(node, passed).catch(() => {})
    return result
  }
}

export const serveVerdict = <A extends { readonly communityId: string }, R>(
  table: OperationTable<Session>,
  operation: Operation<A, R>,
  rules: Rules<NoInfer<A>>,
) => table.serve(operation, verdict(operation, rules))

const folderOf = ({ copy }: NodeClient, communityId = '') =>
  `verdict/${encodeURIComponent(copy.address)}/${communityId && `${communityId}/`}`

export class Verdicts {
  /** How often a node was found to be restored. */
  #restores = 0

  constructor(private readonly session: Session) {
    session.onReturned((node) => this.repeat(node))
  }

  async keep(node: NodeClient, passed: Pick<Verdict, 'communityId' | 'about' | 'operation' | 'question'>) {
    const kept = { ...passed, passedAt: Date.now(), by: node.copy.latest, isDue: false }
    await this.session.store.write([this.#put(node, kept)])
  }

  /** What the person has decided about in a community with one operation, such as the ids of deleted messages. */
  async decidedAbout(node: NodeClient, communityId: string, { number }: { readonly number: number }) {
    const all = await this.#all(node, communityId)
    return new Set(all.filter(({ operation }) => operation === number).map(({ about }) => about))
  }

  /** The node was restored from a backup: marks the verdicts that it has lost. The copy still has the rows from before. */
  async restored(node: NodeClient) {
    this.#restores++
    const { latest, communities } = node.copy
    const changes = (await this.#all(node)).flatMap((known) => {
      const { communityId, operation, by, isDue } = known
      const isInBackup = by <= latest
      const community = communities.get(communityId)
      if (isDue || isInBackup || !community) return []
      const now = this.session.now(communityId)
      const question = repeated.get(operation)?.renew(known.question, community, now)
      return question ? this.#put(node, { ...known, question, isDue: true }) : this.#remove(node, known)
    })
    if (changes.length > 0) await this.session.store.write(changes)
  }

  /** Repeats the verdicts that a node has lost, at the community's keeper: it may have moved before this page was back. */
  async repeat(node: NodeClient) {
    const { session } = this
    try {
      for (const stored of await this.#all(node)) {
        const { communityId, operation, question, passedAt, isDue } = stored
        const keeper = session.nodeOf(communityId)
        const noted = session.keepers.addressOf(communityId)
        // while the account follows the community to the noted node, this is still the former one
        const isThere = keeper !== undefined && keeper.copy.address === (noted ?? keeper.copy.address)
        if (isDue && isThere) {
          try {
            await repeated.get(operation)?.repeat(keeper, question)
            await this.keep(keeper, stored)
            if (keeper === node) continue
          } catch (error) {
            if (isTemporary(error) || isRefusal(error, tooOften) || isRefusal(error, communityMoved)) throw error
          }
        } else if ((noted || !isDue) && Date.now() < passedAt + keptMs) continue
        // too old, refused by the node, or about a community that isn't there any more
        await session.store.write([this.#remove(node, stored)])
      }
      await this.#forgetUndone(node)
    } catch {
      if (node.sync.isCurrent) session.after(minuteMs, () => this.repeat(node))
    }
  }

  /** Somebody else, or another device of the person, may have undone a verdict: it mustn't come back. */
  async #forgetUndone(node: NodeClient) {
    const restores = this.#restores
    const asked = new Map<string, Promise<readonly string[] | undefined>>()
    const undone: StoredChange[] = []
    for (const stored of await this.#all(node)) {
      const { communityId, about, operation } = stored
      const askWhichHold = repeated.get(operation)?.askWhichHold
      if (!askWhichHold || this.session.nodeOf(communityId) !== node) continue
      const answer = asked.get(communityId) ?? askWhichHold(node, communityId).catch(() => undefined)
      asked.set(communityId, answer)
      if ((await answer)?.includes(about) === false) undone.push(this.#remove(node, stored))
    }
    if (undone.length === 0) return
    // race: the node may have been restored from a backup before it answered, and has lost the verdicts itself
    await node.sync.caughtUp()
    if (restores === this.#restores) await this.session.store.write(undone)
  }

  async #all(node: NodeClient, communityId?: string) {
    return (await this.session.store.range(under(folderOf(node, communityId)), Verdict)).map(({ value }) => value)
  }

  #put(node: NodeClient, known: Verdict) {
    return put(folderOf(node, known.communityId) + known.about, Verdict, known)
  }

  #remove(node: NodeClient, { communityId, about }: Verdict) {
    return remove(folderOf(node, communityId) + about)
  }
}
