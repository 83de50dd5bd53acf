/**
 * The names of groups. Whoever creates a group names it, and signs the name. Only members and invited people can read it: it is
 * sealed for each of their devices. Pages that can read it also seal it for devices that were added later.
 */
import { bytes, decode, encode, text } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import type { Community } from '../../model/community'
import { field, growing } from '../../model/growing'
import { isSigned } from '../../model/keys'
import { chosenStatus, founderOf, invited, member, profile } from '../../model/rows'
import { openSealedTo, sealTo } from '../../model/sealed_to'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { devicesLackingName, type GroupName, groupName, shareGroupName } from './model'

const purpose = 'velwyn group name'
/** Each page waits for a random time up to this before it shares a name, since another one may do it first. */
const longestWaitMs = 3000

const SignedName = growing({ name: field(1, text), device: field(2, text), signature: field(3, bytes) })

const statement = (conversationId: string, name: string) => new TextEncoder().encode(`${conversationId} ${name}`)

class GroupNames {
  /** The opened names by group, and the signed form in which they are shared. */
  readonly #names = new Map<string, { readonly name: string; readonly signed: Uint8Array }>()
  readonly #sharing = new Set<string>()

  /** The sealed name that this page last tried to open, by group. */
  readonly #tried = new Map<string, GroupName>()

  constructor(private readonly session: Session) {
    const shareLater = ({ scope }: { readonly scope: string }) => this.#shareLater(scope)
    session.onChanged(groupName, ({ node, scope }) => {
      const community = node.copy.communities.get(scope)
      // open the name early, so that the first notification can show it
      if (community) this.of(community)
    })
    session.onChanged(member, shareLater)
    session.onChanged(invited, shareLater)
    session.onChanged(profile, shareLater)
    // the person may have stopped being invisible
    session.onChanged(chosenStatus, () => {
      for (const { community } of session.communities) this.#shareLater(community.id)
    })
  }

  /** Empty until the name was opened; then an event is sent. */
  of(community: Community) {
    const sealed = community.get(groupName, this.session.me)
    if (sealed && this.#tried.get(community.id) !== sealed) {
      this.#tried.set(community.id, sealed)
      this.#open(community, sealed)
    }
    return this.#names.get(community.id)?.name ?? ''
  }

  /** The same, but waits until the name was opened. */
  async opened(community: Community) {
    const sealed = community.get(groupName, this.session.me)
    if (sealed && !this.#names.has(community.id)) await this.#open(community, sealed)
    return this.of(community)
  }

  /** Names a new group. */
  async begin(node: NodeClient, conversationId: string, name: string) {
    const { deviceId, signer } = this.session.account.device
    const signature = await signer.sign(purpose, statement(conversationId, name))
    this.#names.set(conversationId, { name, signed: encode(SignedName, { name, device: deviceId, signature }) })
    await this.#share(node, conversationId)
  }

  async #open(community: Community, sealed: GroupName) {
    const { id: conversationId, about } = community
    const { deviceId, receiver } = this.session.account.device
    const signed = await openSealedTo({ id: deviceId, receiver }, sealed, purpose)
    if (!signed || !about) return
    const { name, device, signature } = decode(SignedName, signed)
    const founder = community.get(profile, founderOf(about))?.profile
    const key = founder?.devices.find(({ id }) => id === device)?.signKey
    if (!key || !(await isSigned(key, purpose, statement(conversationId, name), signature))) return
    this.#names.set(conversationId, { name, signed })
    this.session.events.emit(conversationId)
    this.#shareLater(conversationId)
  }

  /** Shares the name with people whose devices don't all have it, after a random time. */
  #shareLater(conversationId: string) {
    if (!this.#names.has(conversationId) || this.#sharing.has(conversationId)) return
    this.#sharing.add(conversationId)
    this.session.after(Math.random() * longestWaitMs, () => {
      this.#sharing.delete(conversationId)
      // looked up only now, because the group may have moved during the wait
      const node = this.session.nodeOf(conversationId)
      // an invisible person's page gives the name only to their own devices: others would notice that it is there
      const people = this.session.isInvisible ? [this.session.me] : undefined
      if (node) this.#share(node, conversationId, people).catch(() => {})
    })
  }

  /** Shares the name with the devices that lack it: those of `people`, or of everybody in the group. */
  async #share(node: NodeClient, conversationId: string, people?: readonly string[]) {
    const community = node.copy.communities.get(conversationId)
    const opened = this.#names.get(conversationId)
    if (!community || !opened) return
    const everybody = new Set([...community.all(member).keys(), ...community.all(invited).keys()])
    const lacking = [...(people ?? everybody)].flatMap((accountId) => {
      const devices = devicesLackingName(community, accountId)
      return devices.length > 0 ? { accountId, devices } : []
    })
    if (lacking.length === 0) return
    const names = await Promise.all(
      lacking.map(async ({ accountId, devices }) => ({
        accountId,
        name: await sealTo(devices, opened.signed, purpose),
      })),
    )
    await node.change(shareGroupName, { conversationId, names })
  }
}

export const groupNames = part((session: Session) => new GroupNames(session))
