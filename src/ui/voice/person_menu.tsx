/** The menu of a person in a voice channel: how loud the user hears them, and what moderators can do. */
import SoundboardIcon from '@mui/icons-material/MusicNoteOutlined'
import ResetIcon from '@mui/icons-material/RestartAltRounded'
import SilentIcon from '@mui/icons-material/VolumeOffRounded'
import LoudIcon from '@mui/icons-material/VolumeUpRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { actionsOf } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { profileAction } from '../people/open_profile'
import { watchAction } from '../streams/watch_person'
import { moderationActions } from './moderation'
import { VolumeItem } from './volume_item'

/** A person whose volume is lower counts as muted by the user. */
export const leastHeardVolume = 0.01

/**
 * The volume and the flags in `person` are those from when the menu was opened; the actions work
 * from these values.
 */
export const showPersonMenu = async (home: HomeScreenState, person: core.VoicePersonView, at: Point | Element) => {
  const { userId, name, volume } = person
  // Shared by muting, resetting and the volume control. The status and the lists are fetched again
  // afterwards, since both can show this person's volume.
  const setVolume = async (volume: number) => {
    await attempt(() => core.setUserVolume({ userId, volume }), tr.personVolumeFailed)
    await Promise.all([home.voice.updateStatus(), home.voiceRooms.refresh()])
  }
  // The earlier volume isn't remembered. Somebody at 0.4 is set to 0 by muting, and the next menu
  // offers to unmute them, which sets 1.
  const isHeard = volume >= leastHeardVolume
  const community = communityOf(home, userId)
  const stream = home.share.liveStreamOf(userId)
  // The check for undefined matters: if the person has no stream and nothing is being watched,
  // both ids could be undefined and would count as equal.
  const isWatched = stream !== undefined && stream.id === home.share.watching
  const actions = actionsOf(
    !isWatched && watchAction(home, person),
    {
      key: 'mute',
      label: isHeard ? tr.personVolumeMute : tr.personVolumeUnmute,
      icon: isHeard ? <SilentIcon /> : <LoudIcon />,
      run: () => setVolume(isHeard ? 0 : 1),
    },
    { key: 'reset', label: tr.personVolumeReset, icon: <ResetIcon />, run: () => setVolume(1) },
    community?.kind === 'community' && {
      key: 'soundboard',
      label: tr.soundboardVolumeLabel,
      icon: <SoundboardIcon />,
      run: async () => {
        // Loaded only when the action is chosen.
        const { showSoundboardUserVolume } = await import('../sounds/soundboard_user_volume')
        await showSoundboardUserVolume(userId, name)
      },
    },
    profileAction(home, userId, name),
    ...(community ? moderationActions(home, community, person) : []),
  )
  await showMenu(at, actions, name, <VolumeItem volume={volume} onChange={setVolume} />)
}

/** The community in whose voice channel the person is: that of the user's own call, or else the open one. */
const communityOf = ({ voice, data, place }: HomeScreenState, userId: string) => {
  // The user's own call comes first because they can have another community open while they are in
  // it. Without a call, `isInOwnCall` is undefined and the open community is used. If no community
  // is found, the menu has no actions for moderators.
  const { status } = voice
  const isInOwnCall = status?.people.some((person) => person.userId === userId)
  return isInOwnCall
    ? data.communities.find(({ communityId }) => communityId === status?.communityId)
    : place.currentCommunity
}
