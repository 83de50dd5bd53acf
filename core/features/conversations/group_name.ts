/**
 * The name of a group is for its people alone, those who are asked in included: it is sealed to each of their devices. Whoever
 * can read it gives it to devices that came later.
 */
import { bytes, decode, encode, text } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import type { Community } from '../../model/community'
import { field, growing } from '../../model/growing'
import { isSigned } from '../../model/keys'
import { founderOf, invited, member, profile } from '../../model/rows'
import { openSealedTo, sealTo } from '../../model/sealed_to'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { type GroupName, groupName, lackingName, shareGroupName } from './model'

const purpose = 'velwyn group name'
/** Others may be about to do the same. */
const longestWaitMs = 3000

const SignedName = growing({ name: field(1, text), device: field(2, text), signature: field(3, bytes) })

const statement = (conversationId: string, name: string) => new TextEncoder().encode(`${conversationId} ${name}`)

class GroupNames {
  /** As they were opened, with what others are given. */
  readonly #names = new Map<string, { readonly name: string; readonly signed: Uint8Array }>()
  readonly #sharing = new Set<string>()

  /** What was tried to open, by groups. */
  readonly #tried = new Map<string, GroupName>()

  constructor(private readonly session: Session) {
    const care = ({ node, scope }: { readonly node: NodeClient; readonly scope: string }) =>
      this.#careLater(node, scope)
    session.onChanged(groupName, ({ node, scope }) => {
      const community = node.copy.communities.get(scope)
      // ready before the first notice tells it
      if (community) this.of(community)
    })
    session.onChanged(member, care)
    session.onChanged(invited, care)
    session.onChanged(profile, care)
  }

  /** Empty until it is opened; an event follows. */
  of(community: Community) {
    const sealed = community.get(groupName, this.session.me)
    if (sealed && this.#tried.get(community.id) !== sealed) {
      this.#tried.set(community.id, sealed)
      this.#open(community, sealed)
    }
    return this.#names.get(community.id)?.name ?? ''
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
    const node = this.session.nodeOf(conversationId)
    if (node) this.#careLater(node, conversationId)
  }

  /** Devices that came later have no name yet. */
  #careLater(node: NodeClient, conversationId: string) {
    if (!this.#names.has(conversationId) || this.#sharing.has(conversationId)) return
    this.#sharing.add(conversationId)
    this.session.after(Math.random() * longestWaitMs, () => {
      this.#sharing.delete(conversationId)
      this.#share(node, conversationId).catch(() => {})
    })
  }

  async #share(node: NodeClient, conversationId: string) {
    const community = node.copy.communities.get(conversationId)
    const own = this.#names.get(conversationId)
    if (!community || !own) return
    const people = new Set([...community.all(member).keys(), ...community.all(invited).keys()])
    const lacking = [...people].flatMap((accountId) => {
      const devices = lackingName(community, accountId)
      return devices.length > 0 ? { accountId, devices } : []
    })
    if (lacking.length === 0) return
    const names = await Promise.all(
      lacking.map(async ({ accountId, devices }) => ({
        accountId,
        name: await sealTo(devices, own.signed, purpose),
      })),
    )
    await node.change(shareGroupName, { conversationId, names })
  }
}

export const groupNames = part((session: Session) => new GroupNames(session))
