/** The dialog that creates a channel: asks for its name, kind, readers, and whether it is encrypted. */
import CheckIcon from '@mui/icons-material/CheckRounded'
import LockIcon from '@mui/icons-material/LockRounded'
import GlobeIcon from '@mui/icons-material/PublicRounded'
import TextIcon from '@mui/icons-material/TagRounded'
import VoiceIcon from '@mui/icons-material/VolumeUpOutlined'
import Chip from '@mui/material/Chip'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import type { CategoryView, RoleView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { Choices } from '../parts/choices'
import { serverName } from '../parts/server_name'
import { ChannelKindPicker } from './channel_kind_picker'
import style from './create_channel_dialog.module.css'
import { CreateChannelState, type NewChannel } from './create_channel_state'

/**
 * Plain values instead of the home screen's state, so the dialog can be shown with nothing else
 * set up. `roles` and `ownRoleIds` must use the same ids, because they are compared to find out
 * whether the person will see the new channel.
 */
interface TargetCommunity {
  readonly communityId: string
  readonly communityName: string
  readonly serverAddress: string
  readonly categories: readonly CategoryView[]
  /** Roles that can get access to a private channel. */
  readonly roles: readonly RoleView[]
  /** The person's own roles; undefined for the owner, who sees all channels. */
  readonly ownRoleIds: readonly number[] | undefined
}

interface CreateChannelDialogProps extends TargetCommunity {
  /**
   * Takes the created channel, which becomes the result of the dialog's promise.
   */
  readonly close: (channel: NewChannel) => void
}

/**
 * Stands for "no category" in the select, whose options need a defined value. No real category may
 * have this id, since choosing it would be read as none.
 */
const noCategory = -1

/**
 * The label tells what the button would do now, or what is still to be chosen.
 */
const createLabel = (l: L, { isVoice, encrypted }: CreateChannelState) => {
  // Comes first because the encryption choice isn't shown for voice channels. Otherwise the button
  // could ask for a choice that the dialog doesn't offer.
  if (isVoice) return l.channelCreateVoice
  // Undefined has to be told apart from `false`: the first means nothing is chosen yet, the second
  // an open channel. Testing for falsy alone would announce an open channel before any choice.
  if (encrypted === undefined) return l.channelCreateChooseFirst
  return encrypted ? l.channelCreateEncrypted : l.channelCreateOpen
}

/**
 * The dialog holds no input of its own. Each control writes to `CreateChannelState`, and this
 * observer draws again from what the state makes of it: which sections are shown, the button's
 * label and whether it is enabled. Sections that don't apply are left out instead of disabled,
 * except for the open choice of a private channel.
 */
const CreateChannelDialog = observer(
  ({ communityId, communityName, serverAddress, categories, roles, ownRoleIds, close }: CreateChannelDialogProps) => {
    // The state receives `close`, so finishing the dialog is left to it and no handler here calls
    // `close`.
    const state = useViewState(() => new CreateChannelState(communityId, close))
    const l = useL()
    const { isVoice, isPrivate, channel, busy, error } = state
    // Whether the person could read the channel if it were private. With own roles 1 and 2 and
    // role 2 chosen this is true; with no role chosen `some` gives false, and the note below asks
    // them to include one of their own. For the owner `ownRoleIds` is undefined and the result
    // true.
    const willHaveAccess = ownRoleIds?.some((id) => state.roleIds.includes(id)) ?? true
    return (
      <AppDialog
        title={l.channelCreateTitle(communityName)}
        width={600}
        action={{
          key: 'channel-create',
          label: createLabel(l, state),
          // `channel` is missing until the input is complete, which keeps the button disabled. A
          // filled-in name isn't enough for a text channel: the encryption has to be chosen too. A
          // failure appears through `error` in the same dialog, where the person can try again.
          run: () => state.create(),
          disabled: !channel,
        }}
        busy={busy}
        error={error}
      >
        <TextField
          data-key="channel-name"
          label={l.thingNameLabel}
          {...bindText(state, 'name')}
          autoFocus
          autoComplete="off"
        />
        {categories.length > 0 && (
          <TextField
            select
            data-key="channel-category"
            label={l.channelCreateCategoryLabel}
            value={state.categoryId ?? noCategory}
            onChange={({ target }) => {
              // Converted to a number, so that the comparison with `noCategory` and the stored id
              // don't depend on the type that the select passes.
              const chosen = Number(target.value)
              state.categoryId = chosen === noCategory ? undefined : chosen
            }}
          >
            <MenuItem value={noCategory}>{l.categoryNone}</MenuItem>
            {categories.map(({ categoryId, name }) => (
              <MenuItem key={categoryId} value={categoryId}>
                {name}
              </MenuItem>
            ))}
          </TextField>
        )}
        <Choices
          heading={l.channelKindLabel}
          hideHeading
          choices={[
            {
              key: 'channel-text',
              selected: !isVoice,
              title: l.channelCreateTextChoice,
              subtitle: l.channelCreateTextExplain,
              icon: <TextIcon />,
              onTap: () => {
                // Brings back the sections for the kind and the encryption, which are shown for
                // text channels only.
                state.isVoice = false
              },
            },
            {
              key: 'channel-voice',
              selected: isVoice,
              title: l.channelCreateVoiceChoice,
              subtitle: l.channelCreateVoiceExplain,
              icon: <VoiceIcon />,
              onTap: () => {
                // Removes those two sections from the dialog; from then on the button's label no
                // longer depends on the encryption.
                state.isVoice = true
              },
            },
          ]}
        />
        {!isVoice && (
          <div className={style.section}>
            <h3 className={dialog.heading}>{l.channelKindTitle}</h3>
            <ChannelKindPicker
              value={state.kind}
              onChanged={(kind) => {
                // The picker gets its value from the state, so the new kind is shown as chosen
                // only because it is stored here.
                state.kind = kind
              }}
            />
          </div>
        )}
        <Choices
          heading={l.channelCreateWhoReads}
          choices={[
            {
              key: 'channel-public',
              selected: !isPrivate,
              title: l.channelCreateEveryone,
              onTap: () => {
                // Hides the role picker and enables the open choice again. Roles chosen before
                // don't end up in the created channel.
                state.isPrivate = false
              },
            },
            {
              key: 'channel-private',
              selected: isPrivate,
              title: l.channelCreateSomeRoles,
              onTap: () => {
                // Shows the role picker and disables the open choice, so that a private channel
                // can't be set to open here.
                state.isPrivate = true
              },
            },
          ]}
        />
        {isPrivate && <RolePicker state={state} roles={roles} />}
        {isPrivate && !willHaveAccess && <p className={dialog.note}>{l.channelCreateYouToo}</p>}
        {!isVoice && <EncryptionChoice state={state} serverAddress={serverAddress} />}
        <p className={dialog.note}>{l.channelCreateAlwaysEncrypted}</p>
      </AppDialog>
    )
  },
)

interface EncryptionChoiceProps {
  readonly state: CreateChannelState
  readonly serverAddress: string
}

/**
 * Starts with neither choice selected, so the person has to decide. For this, `encrypted` is
 * compared with `true` and `false` exactly: `!encrypted` would show the open choice as selected
 * while it is still undefined.
 */
const EncryptionChoice = observer(({ state, serverAddress }: EncryptionChoiceProps) => {
  const l = useL()
  // `encrypted` is what applies, while the handlers below write `choseEncrypted`, what the person
  // picked. The two can differ: after choosing open and then private, the channel counts as
  // encrypted. Going back to public brings the open choice back.
  const { isPrivate, encrypted } = state
  return (
    <Choices
      heading={l.channelCreateChoiceLabel}
      choices={[
        {
          key: 'channel-encrypted',
          selected: encrypted === true,
          title: l.channelCreateEncryptedChoice,
          subtitle: l.channelCreateEncryptedExplain,
          icon: <LockIcon className={style.accent} />,
          onTap: () => {
            // Writes the person's choice, not the result, which also depends on who can read the
            // channel.
            state.choseEncrypted = true
          },
        },
        {
          key: 'channel-open',
          selected: encrypted === false,
          title: l.channelCreateOpenChoice,
          subtitle: l.channelCreateOpenExplain(serverName(serverAddress)),
          icon: <GlobeIcon className={style.warning} />,
          enabled: !isPrivate,
          onTap: () => {
            // Can't be chosen for a private channel, because `enabled` is false then.
            state.choseEncrypted = false
          },
        },
      ]}
    />
  )
})

interface RolePickerProps {
  readonly state: CreateChannelState
  readonly roles: readonly RoleView[]
}

/**
 * Each chip is a switch, and several can be on at once. Whether one is on is shown by its icon,
 * colour and variant, and told to screen readers by `aria-pressed`.
 */
const RolePicker = observer(({ state, roles }: RolePickerProps) => {
  const l = useL()
  // A community without roles gets an explanation here instead of an empty box.
  if (roles.length === 0) return <p className={dialog.note}>{l.channelCreateNoRoles}</p>
  return (
    <div className={style.roles}>
      {roles.map(({ roleId, name }) => {
        // Read from the state on each render, so `toggleRole` is enough to update the chip.
        const chosen = state.roleIds.includes(roleId)
        return (
          <Chip
            key={roleId}
            data-key={`channel-role-${roleId}`}
            label={name}
            aria-pressed={chosen}
            icon={chosen ? <CheckIcon /> : undefined}
            color={chosen ? 'primary' : 'default'}
            variant={chosen ? 'filled' : 'outlined'}
            onClick={() => state.toggleRole(roleId)}
          />
        )
      })}
    </div>
  )
})

/**
 * The result is the channel passed to `close`. The caller waits for this promise to learn the new
 * channel's id and settings.
 */
export const showCreateChannelDialog = (community: TargetCommunity) =>
  showDialog<NewChannel>((close) => <CreateChannelDialog {...community} close={close} />)
