/** What moderators can do with people in voice channels: mute, deafen, move and disconnect them. */
import DeafenIcon from '@mui/icons-material/HeadsetOffOutlined'
import HeadsetIcon from '@mui/icons-material/HeadsetOutlined'
import MicrophoneIcon from '@mui/icons-material/MicNoneRounded'
import MuteIcon from '@mui/icons-material/MicOffOutlined'
import MoveIcon from '@mui/icons-material/MoveDownRounded'
import DisconnectIcon from '@mui/icons-material/PhoneDisabledOutlined'
import VoiceIcon from '@mui/icons-material/VolumeUpOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showDialog } from '../../toolkit/launchers'
import { ActionList } from '../../toolkit/menu'
import type { HomeScreenState } from '../home/home_screen_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

/** A member, or somebody in a voice channel. */
type Target = Pick<
  core.MemberView & core.VoicePersonView,
  'userId' | 'name' | 'canMove' | 'canMute' | 'canDeafen' | 'serverMuted' | 'serverDeafened'
>

/**
 * Builds the part of a person's menu that is for moderators. The flags of `target` decide which
 * actions are present, and they are read once, when the menu is built. Nobody gets these actions
 * for themselves.
 */
export const moderationActions = (
  home: HomeScreenState,
  community: core.CommunityView,
  target: Target,
): readonly Action[] => {
  const { userId, name: member, canMove, canMute, canDeafen, serverMuted, serverDeafened } = target
  if (userId === home.me) return []
  // Permission to move isn't enough: `target` can be a member who is in no voice channel of this
  // community, and then there is nobody to move or disconnect.
  const mayMove = canMove && home.voiceRooms.channelOf(community, userId) !== undefined
  const { communityId } = community
  const ids = { communityId, userId }
  // Every action here ends in this function, which hands `home.change` the texts for failure and
  // success. Afterwards the user's own status and the lists of people in voice channels are both
  // fetched again, because the person may be shown in either.
  const change = async (work: () => Promise<unknown>, done: string) => {
    await home.change(work, (error) => tr.voiceModFailed({ member, error }), done)
    await Promise.all([home.voice.updateStatus(), home.voiceRooms.refresh()])
  }
  // The parameter hides the outer `serverMuted`: here it is the wanted state, not the present one.
  // Only this flag is sent with the ids, and `deafen` likewise sends only its own.
  const mute = (serverMuted: boolean) =>
    change(
      () => core.voiceSetServerState({ ...ids, serverMuted }),
      serverMuted ? tr.voiceModMuted(member) : tr.voiceModUnmuted(member),
    )
  const deafen = (serverDeafened: boolean) =>
    change(
      () => core.voiceSetServerState({ ...ids, serverDeafened }),
      serverDeafened ? tr.voiceModDeafened(member) : tr.voiceModUndeafened(member),
    )
  const move = async () => {
    // The channels are worked out when the action is run, not when the menu is built, so a person
    // who has changed channel in between isn't offered the one they are in now.
    const channel = await pickVoiceChannel(otherChannels(home, community, userId), member)
    // Nothing is moved if the dialog ends without a choice.
    if (!channel) return
    const { channelId, name } = channel
    await change(() => core.voiceMoveMember({ ...ids, channelId }), tr.voiceModMoved({ member, channel: name }))
  }
  const actions = actionsOf(
    canMute && {
      key: serverMuted ? 'voice-mod-vm_unmute' : 'voice-mod-vm_mute',
      label: serverMuted ? tr.voiceModRemoveMute : tr.voiceModServerMute,
      icon: serverMuted ? <MicrophoneIcon /> : <MuteIcon />,
      // For a person who is already muted, the label offers to remove the mute and this calls
      // `mute(false)`.
      run: () => mute(!serverMuted),
    },
    canDeafen && {
      key: serverDeafened ? 'voice-mod-vm_undeafen' : 'voice-mod-vm_deafen',
      label: serverDeafened ? tr.voiceModRemoveDeafen : tr.voiceModServerDeafen,
      icon: serverDeafened ? <HeadsetIcon /> : <DeafenIcon />,
      run: () => deafen(!serverDeafened),
    },
    mayMove && { key: 'voice-mod-vm_move', label: tr.voiceModMove, icon: <MoveIcon />, run: move },
    mayMove && {
      key: 'voice-mod-vm_disconnect',
      label: tr.voiceModDisconnect,
      icon: <DisconnectIcon />,
      run: () => change(() => core.voiceDisconnectMember(ids), tr.voiceModDisconnected(member)),
      danger: true,
    },
  )
  // Which action comes first depends on the permissions, so the group's start is marked only after
  // the list is complete. If the person can only be moved, it is the move action.
  return actions.map((action, i) => (i === 0 ? { ...action, startsGroup: true } : action))
}

const otherChannels = (home: HomeScreenState, community: core.CommunityView, userId: string) => {
  const current = home.voiceRooms.channelOf(community, userId)
  // The current channel is left out by comparing objects, not ids, so `channelOf` has to return an
  // object from this same `community.channels`. If the person is in no channel, `current` is
  // undefined and excludes nothing.
  return community.channels.filter(
    (channel) => channel.isVoice && channel !== current && channel.canView && channel.canConnect,
  )
}

/**
 * Resolves with the channel that the dialog passes to `close`.
 */
const pickVoiceChannel = (channels: readonly core.ChannelView[], member: string) =>
  showDialog<core.ChannelView>((close) => <PickChannelDialog channels={channels} member={member} close={close} />, {
    floating: true,
  })

interface PickProps {
  readonly channels: readonly core.ChannelView[]
  readonly member: string
  readonly close: (channel: core.ChannelView) => void
}

const PickChannelDialog = ({ channels, member, close }: PickProps) => {
  const l = useL()
  const actions = channels.map((channel) => ({
    key: `voice-mod-to-${channel.channelId}`,
    label: channel.name,
    icon: <VoiceIcon />,
    // Closing with the channel is what hands the choice back to `move`, which is waiting for it.
    run: () => close(channel),
  }))
  // Without another channel there is no list to focus, so a sentence takes its place and the
  // dialog can only be cancelled.
  return (
    <AppDialog title={l.voiceModMoveTitle(member)} width={360} closeLabel={l.actionCancel}>
      {actions.length === 0 ? (
        <p className={dialog.text}>{l.voiceModNoOtherChannel}</p>
      ) : (
        <ActionList autoFocusItem actions={actions} choose={(action) => action.run()} />
      )}
    </AppDialog>
  )
}
