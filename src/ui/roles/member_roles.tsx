/** The dialog that gives roles to a member or takes them away. Each change is saved at once. */
import RolesIcon from '@mui/icons-material/ShieldOutlined'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import { observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { tonedRoleColor } from '../palette'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import { permissionSummary } from './permissions'
import style from './role_editor.module.css'

interface MemberRolesProps {
  readonly communityId: string
  readonly member: core.MemberView
}

/**
 * Keeps its own set of the member's roles, because the `member` it was given doesn't change while
 * the dialog is open. The checkboxes follow this set.
 */
class MemberRolesState extends ViewState {
  /** Roles that the person may give. */
  readonly roles = new Fetched(async () => {
    const { communityId, member } = this.props
    const { roles } = await core.moderation({ communityId, userId: member.userId })
    // A role that the member holds but that the person may not give gets no checkbox. It stays in
    // `held` all the same.
    return roles.filter(({ canGive }) => canGive)
  })
  /**
   * Replaced as a whole at each change: only assigning a new set is noticed, not adding to the
   * present one or deleting from it.
   */
  @observableRef accessor held: ReadonlySet<number>
  @observable accessor error: string | undefined = undefined

  constructor(private readonly props: MemberRolesProps) {
    super()
    this.held = new Set(props.member.roleIds)
  }

  override start() {
    this.roles.load()
  }

  /** Shows the change before it is saved, and undoes it if it is refused. */
  async give(roleId: number, given: boolean) {
    const { communityId, member } = this.props
    // Removes the message of an earlier failure, so that an error on the screen belongs to a
    // recent change.
    this.error = undefined
    this.#show(roleId, given)
    try {
      await core.setMemberRole({ communityId, userId: member.userId, roleId, given })
    } catch (error) {
      // Reverses this one role instead of restoring the earlier set, so a change to another role
      // made during the request survives. Example: with roles 1 and 2 held, giving 3 shows 1, 2
      // and 3; if that is refused while 4 was also given, 1, 2 and 4 remain.
      this.#show(roleId, !given)
      this.error = errorText(error)
    }
  }

  /**
   * Takes the role out first in either case and then adds it if it is given, so repeating the same
   * change has no further effect.
   */
  #show(roleId: number, given: boolean) {
    const others = [...this.held].filter((id) => id !== roleId)
    this.held = new Set(given ? [...others, roleId] : others)
  }
}

const MemberRoles = observer((props: MemberRolesProps) => {
  const state = useViewState(() => new MemberRolesState(props))
  const l = useL()
  const { name, botKind } = props.member
  // Decides whether the note `botRolesShared` appears below the roles. It doesn't for people or
  // for bots of other kinds, such as webhooks.
  const hasLoginKey = botKind === 'api' || botKind === 'external'
  return (
    <AppDialog title={l.memberRolesTitle(name)} width={420} error={state.error}>
      <WhenFetched fetched={state.roles} empty={l.memberRolesNone}>
        {(roles) => (
          <div className={style.permissions}>
            {roles.map(({ roleId, name, perms, color }) => (
              <FormControlLabel
                key={roleId}
                className={style.permission}
                control={
                  <Checkbox
                    data-key={`member-role-${roleId}`}
                    checked={state.held.has(roleId)}
                    onChange={(_event, given) => state.give(roleId, given)}
                  />
                }
                label={
                  <>
                    <span style={{ color: tonedRoleColor(color) }}>{name}</span>
                    <span className={dialog.note}>{permissionSummary(l, perms)}</span>
                  </>
                }
              />
            ))}
            {hasLoginKey && <p className={dialog.note}>{l.botRolesShared}</p>}
          </div>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/**
 * Gives false instead of an action in a conversation, or if the member's roles can't be edited by
 * this person.
 */
export const memberRolesAction = (
  home: HomeScreenState,
  { communityId, kind }: core.CommunityView,
  member: core.MemberView,
): Action | false =>
  kind === 'community' &&
  member.canEditRoles && {
    key: 'roles',
    label: tr.memberRoles,
    icon: <RolesIcon />,
    run: async () => {
      // Waits until the dialog is closed. The changes were saved one by one, but only the dialog's
      // own set followed them, so the home screen's data is loaded again afterwards, even if
      // nothing was changed.
      await showDialog(() => <MemberRoles communityId={communityId} member={member} />)
      await home.data.reload()
    },
    startsGroup: true,
  }
