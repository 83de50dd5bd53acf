/**
 * The permissions of one channel: allows and denies things for roles and single members, and shows what a member may do there.
 */
import AllowIcon from '@mui/icons-material/CheckRounded'
import DenyIcon from '@mui/icons-material/CloseRounded'
import PersonIcon from '@mui/icons-material/PersonOutlined'
import InheritIcon from '@mui/icons-material/RemoveRounded'
import RoleIcon from '@mui/icons-material/ShieldOutlined'
import Autocomplete, { createFilterOptions } from '@mui/material/Autocomplete'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { useId, useState } from 'react'
import type { ChannelOverwritesView, ChannelPermView, MemberNameView, OverwriteView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { bringIntoView } from '../../toolkit/bring_into_view'
import { tonedRoleColor } from '../palette'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import style from './channel_permissions.module.css'
import { type ChannelPermissionsState, type Choice, choices, targetKey } from './channel_permissions_state'
import { roleName } from './role_name'

/**
 * By the name that the core gives to a permission. The `satisfies` makes the compiler check that
 * each text exists in the translations, while `as const` keeps the exact keys, which `labelOf`
 * needs to look them up.
 */
const labels = {
  view: 'channelPermSeeChannel',
  send: 'channelPermSendMessages',
  react: 'channelPermAddReactions',
  attach: 'channelPermPostPictures',
  mention_everyone: 'channelPermMentionEveryone',
  manage_messages: 'channelPermManageMessages',
  connect: 'channelPermJoinVoice',
  speak: 'channelPermTalkInVoice',
  share: 'screenShareStart',
  soundboard: 'useSoundboardPermission',
} as const satisfies Readonly<Record<string, keyof L>>

/** The name of a permission; for one that only a newer core knows, its id. */
const labelOf = (l: L, { name }: ChannelPermView) => (name in labels ? l[labels[name as keyof typeof labels]] : name)

/**
 * Target ids are strings for roles and members alike, but `roleName` takes a role's id as a
 * number.
 */
const nameOf = (l: L, { kind, targetId, name }: OverwriteView) =>
  kind === 'role' ? roleName(l, { roleId: Number(targetId), name }) : name

/** How many are offered at most. Communities can have thousands of members; the others are found by typing. */
const mostOffered = 50
/**
 * Both filters are made once here rather than on each render. The limit is applied after matching:
 * if 80 names match what was typed, the first 50 are offered, and typing more narrows them down.
 */
const filterTargets = createFilterOptions<OverwriteView>({ limit: mostOffered })
const filterMembers = createFilterOptions<MemberNameView>({ limit: mostOffered })

interface StateProps {
  readonly state: ChannelPermissionsState
}

interface TargetProps extends StateProps {
  readonly target: OverwriteView
}

interface RowProps extends TargetProps {
  readonly permission: ChannelPermView
  /** The bits of the permissions that the person may give and take. */
  readonly editableMask: number
}

/**
 * A choice that is added to `choices` must get an icon and a label here, or the code doesn't
 * compile.
 */
const choiceLooks = {
  deny: { Icon: DenyIcon, label: 'permsDeny' },
  inherit: { Icon: InheritIcon, label: 'permsInherit' },
  allow: { Icon: AllowIcon, label: 'permsAllow' },
} as const satisfies Record<Choice, { readonly Icon: typeof DenyIcon; readonly label: keyof L }>

/**
 * One permission as three radio buttons. The row keeps no choice of its own: `choiceOf` prefers an
 * unsaved choice to the saved one, and a click goes to `choose`, after which the observer draws
 * the row again.
 */
const PermissionRow = observer(({ state, target, permission, editableMask }: RowProps) => {
  const l = useL()
  // Gives each row its own radio group. With a shared name, the browser would treat the buttons of
  // all rows as one group.
  const group = useId()
  const { bit } = permission
  const chosen = state.choiceOf(target, bit)
  // With an `editableMask` of 6, the permission with bit 4 can be changed (6 & 4 is 4), but the
  // one with bit 1 can't (6 & 1 is 0). The comparison is with zero and not "greater than", because
  // `&` gives a signed number, which is negative if bit 31 is set.
  const canChange = target.editable && (editableMask & bit) !== 0
  // whoever denies it to this role would lose it themselves
  const isReliedOn = (target.reliedOn & bit) !== 0
  return (
    <fieldset data-key={`permission-${permission.name}`} className={style.permission}>
      <legend className="visually-hidden">{labelOf(l, permission)}</legend>
      <span aria-hidden="true" className={style.label}>
        {labelOf(l, permission)}
      </span>
      <div className={style.choices}>
        {choices.map((choice) => {
          const { Icon, label } = choiceLooks[choice]
          return (
            <label key={choice} data-key={choice} className={`${style.choice} ${style[choice]}`}>
              <input
                type="radio"
                name={group}
                className="visually-hidden"
                checked={choice === chosen}
                disabled={!canChange || (isReliedOn && choice === 'deny')}
                onChange={() => state.choose(target, bit, choice)}
              />
              <Icon />
              {l[label]}
            </label>
          )
        })}
      </div>
    </fieldset>
  )
})

/**
 * Edits one target. A target that isn't editable still shows its rows, but they are disabled and
 * the button that resets them is missing.
 */
const Editor = observer(({ state, target, editableMask }: Omit<RowProps, 'permission'>) => {
  const l = useL()
  const { permissions } = state
  // Looks only at permissions that the person may change, since `inheritAll` leaves the others
  // alone. Otherwise the button could stay visible with nothing left for it to do.
  const canInheritMore = permissions.some(
    ({ bit }) => (editableMask & bit) !== 0 && state.choiceOf(target, bit) !== 'inherit',
  )
  const inheritAll = () => {
    // Changes only the unsaved choices; nothing is sent yet. With 3 allowed and an `editableMask`
    // of 1, bit 1 goes back to inherit and bit 2 stays allowed. For a target that has nothing
    // saved, `choose` drops the entries altogether, so it no longer counts as changed.
    for (const { bit } of permissions) if (editableMask & bit) state.choose(target, bit, 'inherit')
  }
  return (
    <section aria-label={nameOf(l, target)} className={style.editor}>
      <div className={style.head}>
        <h3 className={dialog.heading}>{nameOf(l, target)}</h3>
        {canInheritMore && target.editable && (
          <Button data-key="permissions-remove" onClick={inheritAll}>
            {l.botRemoveAction}
          </Button>
        )}
      </div>
      {!target.editable && <p className={dialog.error}>{l.permsRankTooHigh}</p>}
      {permissions.map((permission) => (
        <PermissionRow
          key={permission.bit}
          state={state}
          target={target}
          permission={permission}
          editableMask={editableMask}
        />
      ))}
      {permissions.some(({ bit }) => (editableMask & bit) === 0) && (
        <p className={dialog.note}>{l.permsOnlyOwnRights}</p>
      )}
      {target.editable && target.reliedOn !== 0 && <p className={dialog.note}>{l.errWouldLoseRight}</p>}
    </section>
  )
})

const TargetRow = observer(({ state, target }: TargetProps) => {
  const l = useL()
  const Icon = target.kind === 'role' ? RoleIcon : PersonIcon
  // Contains the kind as well as the id, so a role and a member with the same id don't get mixed
  // up.
  const key = targetKey(target)
  return (
    <button
      type="button"
      data-key={`target-${key}`}
      aria-pressed={target === state.selected}
      className={style.target}
      onClick={() => {
        // The key is stored and not the target, because a refresh can bring new objects.
        // `state.selected` looks up the current one by this key.
        state.selectedKey = key
      }}
    >
      <Icon style={{ color: tonedRoleColor(target.color) }} />
      <span className={style.name}>{nameOf(l, target)}</span>
      {state.isChanged(target) && <span aria-hidden="true" className={style.unsaved} />}
    </button>
  )
})

/**
 * Offers the roles and members that have no permissions of their own here. Choosing one only
 * selects it, which is enough for `state.targets` to include it and for its editor to open. If
 * another target is selected before anything was changed, it leaves the list again and is offered
 * here once more.
 */
const AddTarget = observer(({ state, loaded }: StateProps & { readonly loaded: ChannelOverwritesView }) => {
  const l = useL()
  const [typed, setTyped] = useState('')
  // Roles come before members because Autocomplete starts a new heading whenever the group changes
  // from one option to the next; a mixed order would repeat the headings. `includes` compares
  // objects, so it relies on `state.targets` holding the same ones as these lists.
  const others = [...loaded.otherRoles, ...loaded.otherMembers].filter(
    (other) => other.editable && !state.targets.includes(other),
  )
  return (
    <Autocomplete
      data-key="permissions-add"
      options={others}
      value={null}
      // the field is emptied after a choice, because the list below shows what was chosen
      inputValue={typed}
      onInputChange={(_event, text, reason) => setTyped(reason === 'input' ? text : '')}
      filterOptions={filterTargets}
      groupBy={({ kind }) => (kind === 'role' ? l.profileRoles : l.membersTitle)}
      getOptionLabel={(target) => nameOf(l, target)}
      getOptionKey={targetKey}
      onChange={(_event, target) => {
        // The target is null when the field is cleared; the selection then stays as it was.
        if (target) state.selectedKey = targetKey(target)
      }}
      renderInput={(field) => (
        <TextField
          {...field}
          label={l.permsAddRoleMember}
          size="small"
          // above the field, the label has enough space in every language
          slotProps={{ ...field.slotProps, inputLabel: { ...field.slotProps.inputLabel, shrink: true } }}
        />
      )}
    />
  )
})

/**
 * Shows what the core answers for the chosen member. The question contains only the channel and
 * the member, so unsaved choices from the editor above don't count here until `save` has stored
 * them and refreshed the answer.
 */
const EffectivePermissions = observer(({ state }: StateProps) => {
  const l = useL()
  const { members, member, permissions, effective } = state
  return (
    <section className={style.effective}>
      <h3 className={dialog.heading}>{l.permCheckTitle}</h3>
      <Autocomplete
        data-key="permissions-member"
        options={members.value ?? []}
        loading={members.waiting}
        value={member ?? null}
        filterOptions={filterMembers}
        getOptionLabel={({ name }) => name}
        getOptionKey={({ id }) => id}
        isOptionEqualToValue={(one, other) => one.id === other.id}
        onChange={(_event, chosen) => state.showMember(chosen ?? undefined)}
        renderInput={(field) => (
          <TextField
            {...field}
            label={l.permCheckChooseMember}
            size="small"
            // marks a search field: its text doesn't count as unsaved
            slotProps={{ ...field.slotProps, htmlInput: { ...field.slotProps.htmlInput, enterKeyHint: 'search' } }}
          />
        )}
      />
      {member && (
        <WhenFetched fetched={effective}>
          {(rights) =>
            rights?.isOwner ? (
              <p ref={bringIntoView} className={dialog.text}>
                {l.permCheckOwner(rights.ownerName)}
              </p>
            ) : (
              <ul ref={bringIntoView} className={style.rights}>
                {permissions.map((permission) => {
                  // Without an answer, the bits count as 0 and everything is shown as not
                  // permitted. With bits of 5, the permission with bit 4 is shown as permitted and
                  // the one with bit 2 isn't.
                  const can = ((rights?.bits ?? 0) & permission.bit) !== 0
                  return (
                    <li key={permission.bit}>
                      {can ? <AllowIcon className={style.can} /> : <DenyIcon className={style.cannot} />}
                      {labelOf(l, permission)}
                      <span className={style.word}>{can ? l.permCheckCan : l.permCheckCant}</span>
                    </li>
                  )
                })}
              </ul>
            )
          }
        </WhenFetched>
      )}
    </section>
  )
})

/**
 * Only displays and edits the state: loading begins in `state.start`, and choices stay unsaved
 * until `state.save` is called. An editor is shown whenever there is a target, because `selected`
 * falls back to the first one when no key matches.
 */
export const ChannelPermissions = observer(({ state }: StateProps) => {
  const l = useL()
  const { overwrites, targets, selected } = state
  return (
    <>
      <p className={dialog.text}>{l.permsExplain}</p>
      <WhenFetched fetched={overwrites}>
        {(loaded) => (
          <>
            {loaded.waitsForUpdates && <p className={dialog.note}>{l.permsOldAppNotice}</p>}
            <div className={style.panes}>
              <div className={style.targets}>
                <AddTarget state={state} loaded={loaded} />
                {targets.map((target) => (
                  <TargetRow key={targetKey(target)} state={state} target={target} />
                ))}
              </div>
              {targets.length === 0 && (
                <p className={dialog.note}>
                  {state.channelKind === 'announcement' ? l.announcementOnlyManagers : l.permsNothingChanged}
                </p>
              )}
              {selected && <Editor state={state} target={selected} editableMask={loaded.editableMask} />}
            </div>
            <EffectivePermissions state={state} />
          </>
        )}
      </WhenFetched>
    </>
  )
})
