/** State of a role while it is edited. Only what was changed here is saved, so that changes by others stay. */
import { computed, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { FormState } from '../../toolkit/form_state'
import type { Permission } from './permissions'

export interface RoleToEdit {
  readonly communityId: string
  /** The person's own permissions. */
  readonly own: core.ModerationView
  /** Undefined for a new role. */
  readonly role: core.RoleView | undefined
}

/** A new role may write and invite, if the person may do so: nobody can give permissions that they lack. */
const newRole = ({ send, invite }: core.PermsView) =>
  make(core.RoleView, { perms: make(core.PermsView, { send, invite }) })

export class RoleEditorState extends FormState {
  @observable accessor name: string
  @observable accessor color: number | undefined
  @observableRef private accessor changed: Partial<core.PermsView> = {}
  readonly #before: core.RoleView

  constructor(
    private readonly edited: RoleToEdit,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
    this.#before = edited.role ?? newRole(edited.own.perms)
    this.name = this.#before.name
    this.color = this.#before.color
  }

  @computed get perms(): core.PermsView {
    return { ...this.#before.perms, ...this.changed }
  }

  /**
   * Why a permission can't be changed; undefined if it can. `reliedOn`: the person has it through this role alone, and would
   * lose it themselves.
   */
  obstacle(permission: Permission): 'lacking' | 'ownersOnly' | 'reliedOn' | undefined {
    const { own } = this.edited
    // what the role has can be taken from it, and given back until the change is saved, even by people who lack it
    if (this.#before.perms[permission]) return this.#before.reliedOn[permission] ? 'reliedOn' : undefined
    if (own.isOwner) return undefined
    if (permission === 'manageBots') return 'ownersOnly'
    return own.perms[permission] ? undefined : 'lacking'
  }

  toggle(permission: Permission) {
    this.changed = { ...this.changed, [permission]: !this.perms[permission] }
  }

  save() {
    const { edited, changed, name, color } = this
    const { communityId, role: before } = edited
    return this.run(async () => {
      if (before) {
        const { roles } = await core.moderation({ communityId })
        const current = roles.find(({ roleId }) => roleId === before.roleId) ?? before
        await core.saveRole({
          communityId,
          roleId: before.roleId,
          name: name === before.name ? current.name : name,
          perms: { ...current.perms, ...changed },
          color: color === before.color ? current.color : color,
        })
      } else {
        await core.saveRole({ communityId, name, perms: this.perms, color })
      }
      this.close(true)
    })
  }
}
