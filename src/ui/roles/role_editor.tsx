/** The dialog that creates or edits a role: its name, the colour of its members' names, and its permissions. */
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import { observer } from 'mobx-react-lite'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { ColorPicker } from '../parts/color_picker'
import { LimitedField } from '../parts/limited_field'
import { type Permission, permissionLabel, permissions } from './permissions'
import style from './role_editor.module.css'
import { RoleEditorState, type RoleToEdit } from './role_editor_state'
import { everyone } from './role_name'

const longestName = 64

interface PermissionBoxProps {
  readonly state: RoleEditorState
  readonly permission: Permission
}

/**
 * The box keeps no state of its own: `checked` comes from `state.perms`, which lays the changes
 * over the role's former permissions, and `toggle` flips that value.
 */
const PermissionBox = observer(({ state, permission }: PermissionBoxProps) => {
  const l = useL()
  // Any obstacle disables the box, but only `ownersOnly` is explained beside it. The other two can
  // concern many boxes, so the editor explains them once below the list.
  const obstacle = state.obstacle(permission)
  return (
    <FormControlLabel
      className={style.permission}
      control={
        <Checkbox
          data-key={`permission-${permission}`}
          checked={state.perms[permission]}
          disabled={obstacle !== undefined}
          onChange={() => state.toggle(permission)}
        />
      }
      label={
        <>
          {permissionLabel(l, permission)}
          {obstacle === 'ownersOnly' && <span className={dialog.note}>{l.botOwnerOnlyGrant}</span>}
        </>
      }
    />
  )
})

/**
 * Uses the role as it was when the editor opened, so the title doesn't change while a new name is
 * typed.
 */
const titleOf = (l: L, { role }: RoleToEdit) => {
  if (!role) return l.roleNew
  return role.roleId === everyone ? l.roleEveryoneExplain : l.roleEdit(role.name)
}

interface RoleEditorProps {
  readonly edited: RoleToEdit
  /**
   * The state calls this with true only after the core has saved the role; if saving fails, that
   * call isn't reached.
   */
  readonly close: (saved: boolean) => void
}

const RoleEditor = observer(({ edited, close }: RoleEditorProps) => {
  const state = useViewState(() => new RoleEditorState(edited, close))
  const l = useL()
  const { role } = edited
  // Also true for a new role, whose id is undefined here. The role of all members gets neither a
  // name field nor a colour picker.
  const isNamed = role?.roleId !== everyone
  // A set, so that each note below appears once, however many permissions are blocked. Obstacles
  // depend on the former role and the person's own rights, not on unsaved changes, so the notes
  // stay put while boxes are toggled.
  const obstacles = new Set(permissions.map((permission) => state.obstacle(permission)))
  return (
    <AppDialog
      title={titleOf(l, edited)}
      width={460}
      action={{
        key: 'role-save',
        label: role ? l.actionSave : l.roleCreate,
        // A name of spaces alone trims to nothing and disables the button. The role of all members
        // is exempt, as its name can't be edited here.
        run: () => state.save(),
        disabled: isNamed && state.name.trim() === '',
      }}
      {...state.progress}
    >
      {isNamed && (
        <>
          <LimitedField
            data-key="role-name"
            label={l.roleNameLabel}
            placeholder={l.roleNameHint}
            autoFocus={!role}
            longest={longestName}
            {...bindText(state, 'name')}
          />
          <ColorPicker
            label={l.roleColourLabel}
            value={state.color}
            onChanged={(color) => {
              // Saving compares this with the former colour, so choosing that one again counts as
              // no change and keeps a colour set by somebody else meanwhile.
              state.color = color
            }}
          />
        </>
      )}
      <div className={style.permissions}>
        {permissions.map((permission) => (
          <PermissionBox key={permission} state={state} permission={permission} />
        ))}
      </div>
      {obstacles.has('lacking') && <p className={dialog.note}>{l.permsOnlyOwnRights}</p>}
      {obstacles.has('reliedOn') && <p className={dialog.note}>{l.errWouldLoseRight}</p>}
    </AppDialog>
  )
})

/** Returns true if the role was saved. */
export const showRoleEditor = (edited: RoleToEdit) =>
  showDialog<boolean>((close) => <RoleEditor edited={edited} close={close} />)
