/** The dialog that lists a community's roles with their permissions, highest first. */
import AddIcon from '@mui/icons-material/AddRounded'
import EveryoneIcon from '@mui/icons-material/GroupOutlined'
import LockIcon from '@mui/icons-material/LockOutlined'
import RoleIcon from '@mui/icons-material/ShieldOutlined'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { tonedRoleColor } from '../palette'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import { permissionSummary } from './permissions'
import { showRoleEditor } from './role_editor'
import { everyone, roleName } from './role_name'
import style from './roles_dialog.module.css'

/**
 * A whole community view fits too, as the action for roles passes one.
 */
interface RolesDialogProps {
  readonly communityId: string
  readonly name: string
}

/**
 * Holds the fetched roles together with the person's own rights, since both come in one answer.
 * Editing goes through here so that the list is fetched again after a role was saved.
 */
class RolesDialogState extends ViewState {
  /**
   * The function reads `communityId` when it is called, not while this field is initialized, when
   * the constructor's parameter may not be assigned to it yet.
   */
  readonly moderation = new Fetched(() => core.moderation({ communityId: this.communityId }))

  constructor(private readonly communityId: string) {
    super()
  }

  override start() {
    this.moderation.load()
  }

  /** Edits a role, or creates one if `role` is undefined. */
  async edit(own: core.ModerationView, role?: core.RoleView) {
    // The editor's result is true only after saving, so closing it without saving causes no new
    // request. The refreshed answer also brings the current `own`, from which the next editor
    // works out what may be changed.
    if (await showRoleEditor({ communityId: this.communityId, own, role })) await this.moderation.refresh()
  }
}

interface RoleRowProps {
  /**
   * Passed on to the editor, which compares it with the role to find the permissions that can't be
   * given.
   */
  readonly state: RolesDialogState
  /** The person's own permissions. */
  readonly own: core.ModerationView
  readonly role: core.RoleView
}

/**
 * Needs no observer: it reads nothing from `state` and only calls `edit`. New roles reach it as
 * props when the dialog is drawn again.
 */
const RoleRow = ({ state, own, role }: RoleRowProps) => {
  const l = useL()
  // The core decides through `editable` whether the row ends with a button or with a lock; no
  // ranks are compared here.
  const { roleId, perms, color, editable } = role
  // The translated name for role 0, otherwise the stored one. It is also part of the button's
  // label, because the visible text is the same in each row.
  const name = roleName(l, role)
  return (
    <li data-key={`role-${roleId}`} className={style.role}>
      {roleId === everyone ? (
        <EveryoneIcon className={style.everyone} />
      ) : (
        <RoleIcon className={style.icon} style={{ color: tonedRoleColor(color) }} />
      )}
      <div className={style.words}>
        <span className={style.name} style={{ color: tonedRoleColor(color) }}>
          {name}
        </span>
        <span className={dialog.note}>{permissionSummary(l, perms)}</span>
      </div>
      {editable ? (
        <Button data-key="role-edit" aria-label={l.roleEdit(name)} onClick={() => state.edit(own, role)}>
          {l.messageEdit}
        </Button>
      ) : (
        <span role="img" aria-label={l.roleRankedAbove} data-tip={l.roleRankedAbove} className={style.locked}>
          <LockIcon />
        </span>
      )}
    </li>
  )
}

/**
 * The two rights are separate: `manageRoles` shows the button for a new role, while each row
 * follows its own `editable`. Rows keep the order in which the core returns the roles, and are
 * keyed by role id, since names needn't differ.
 */
const RolesDialog = observer(({ communityId, name }: RolesDialogProps) => {
  const state = useViewState(() => new RolesDialogState(communityId))
  const l = useL()
  return (
    <AppDialog title={l.rolesTitle(name)} width={560}>
      <p className={dialog.text}>{l.rolesExplain}</p>
      <WhenFetched fetched={state.moderation}>
        {(moderation) => (
          <>
            {moderation.perms.manageRoles && (
              <div className={style.new}>
                <Button
                  data-key="role-new"
                  variant="outlined"
                  startIcon={<AddIcon />}
                  onClick={() => state.edit(moderation)}
                >
                  {l.roleNew}
                </Button>
                <span className={dialog.note}>{l.rolesNewBelow}</span>
              </div>
            )}
            <ul className={style.roles}>
              {moderation.roles.map((role) => (
                <RoleRow key={role.roleId} state={state} own={moderation} role={role} />
              ))}
            </ul>
          </>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/**
 * Picks the two fields that the dialog needs. The result can be awaited, which the action for
 * roles does before it reloads the home data.
 */
export const showRolesDialog = (community: RolesDialogProps) =>
  showDialog(() => <RolesDialog communityId={community.communityId} name={community.name} />)
