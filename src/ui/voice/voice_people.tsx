/** The people in a voice channel, with marks for who is speaking, muted or sharing something. */
import TablesIcon from '@mui/icons-material/CasinoOutlined'
import DeafenedIcon from '@mui/icons-material/HeadsetOffOutlined'
import MutedIcon from '@mui/icons-material/MicOffOutlined'
import CameraIcon from '@mui/icons-material/VideocamOutlined'
import QuietIcon from '@mui/icons-material/VolumeDownRounded'
import SilentIcon from '@mui/icons-material/VolumeOffRounded'
import { when } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { ChannelView, VoicePersonView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { atPointer } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { Avatar } from '../parts/avatar'
import { RowMark } from '../parts/row_mark'
import { watchAction } from '../streams/watch_person'
import { leastHeardVolume, showPersonMenu } from './person_menu'
import { Ring } from './speaking_ring'
import style from './voice_people.module.css'

interface PeopleProps {
  readonly home: HomeScreenState
  readonly people: readonly VoicePersonView[]
  /** The user is in the channel too. */
  readonly isOwn: boolean
}

export const VoicePeople = ({ home, people, isOwn }: PeopleProps) => (
  <div role="none" className={style.people}>
    {people.map((person) => (
      <PersonRow key={person.userId} home={home} person={person} isOwn={isOwn} />
    ))}
  </div>
)

interface ChannelPeopleProps {
  readonly home: HomeScreenState
  /** A voice channel of the open community. */
  readonly channel: ChannelView
}

/**
 * Renders nothing for an empty channel, so no empty group is left in the list. The same pair of
 * ids is used to find the people and to tell whether the user is among them.
 */
export const ChannelPeople = observer(({ home, channel: { channelId } }: ChannelPeopleProps) => {
  const channel = { communityId: home.place.communityId ?? '', channelId }
  const people = home.voiceRooms.peopleIn(channel)
  if (people.length === 0) return null
  return <VoicePeople home={home} people={people} isOwn={home.voice.inVoiceChannel(channel)} />
})

interface PersonProps {
  readonly person: VoicePersonView
}

/** How long to wait for a person's stream. The user may have just joined, and then the list of streams comes a little later. */
const waitForStreamMs = 5000

/**
 * Opens a person's stream as soon as there is one to watch. The wait never fails: a timeout is
 * swallowed, and the check at the end then finds no action and does nothing.
 */
const watchWhenLive = async (home: HomeScreenState, person: VoicePersonView) => {
  // A function and not a value, because when has to evaluate it again whenever the observable
  // state behind it changes.
  const findAction = () => watchAction(home, person)
  // if the time runs out, the person isn't streaming any more
  const streamListed = when(() => findAction() !== false, { timeout: waitForStreamMs }).catch(() => {})
  // Nothing is opened if the user didn't stay during the wait, since a stream that pops up
  // somewhere else would be a surprise.
  const stayed = await home.place.staysDuring(streamListed)
  // Looked up again, because the list of streams may have changed since the wait ended.
  const action = findAction()
  if (stayed && action) action.run()
}

/**
 * A click is tested against the marks first and opens the person's menu only if none applies. The
 * own row is marked with aria-disabled and not disabled, because a disabled button would get no
 * clicks, and the user's own live and camera marks have to keep working.
 */
const PersonRow = observer(({ home, person, isOwn }: PersonProps & Omit<PeopleProps, 'people'>) => {
  const l = useL()
  const { userId, name, speaking, isSelf } = person
  // The suffix is for the visible name and its tip. The avatar and the label for screen readers
  // get the plain name.
  const shownName = isSelf ? l.memberYouSuffix(name) : name
  return (
    <button
      type="button"
      role="treeitem"
      data-row
      data-key={`voice-person-${userId}`}
      tabIndex={-1}
      aria-disabled={isSelf}
      className={`${style.person} ${isSelf ? style.self : ''}`}
      onClick={({ currentTarget, target }) => {
        // The target is the innermost element, such as the icon inside a mark, so the search goes
        // upwards from there. Testing for Element also covers SVG icons, which aren't HTML
        // elements.
        const isClickOn = (selector: string) => target instanceof Element && target.closest(selector) !== null
        // people in the same channel can watch the stream or camera by a click on its mark
        if (isOwn && isClickOn(`.${style.live}`)) watchWhenLive(home, person)
        else if (isOwn && isClickOn('[data-key^=voice-camera]')) home.share.setCallViewOpen(true)
        else if (!isSelf) showPersonMenu(home, person, currentTarget)
      }}
      onContextMenu={atPointer((at) => isSelf || showPersonMenu(home, person, at))}
    >
      <Ring
        userId={userId}
        speaking={speaking}
        levels={isOwn ? home.voice.levels : undefined}
        label={isSelf ? l.callTalking(name) : undefined}
      >
        <Avatar id={userId} name={name} size={22} />
      </Ring>
      <span className={`${style.name} ${speaking ? style.speaking : ''}`} data-tip={shownName}>
        {shownName}
      </span>
      <Marks person={person} isOwn={isOwn} />
    </button>
  )
})

/**
 * A volume of 1 is normal and gets no mark, and neither does a difference of up to 0.01. For
 * example, 0.995 shows nothing, while 0.5 shows a mark with 50 percent.
 */
const Marks = ({ person, isOwn }: PersonProps & Pick<PeopleProps, 'isOwn'>) => {
  const l = useL()
  const { userId, volume, live, camera, games, isSelf } = person
  // Matches what a click does: in the user's own channel it opens the stream, elsewhere it opens
  // the menu, so the tip says that one has to join first.
  const watchLabel = isOwn ? l.streamSharingWatch : l.streamJoinToWatch
  return (
    <>
      {live && (
        <span className={style.live} data-tip={isSelf ? undefined : watchLabel}>
          {l.liveBadge}
        </span>
      )}
      {camera && <RowMark Icon={CameraIcon} label={l.cameraStateOn} dataKey={`voice-camera-${userId}`} />}
      {games > 0 && <RowMark Icon={TablesIcon} label={l.gameTablesCount(games)} dataKey={`voice-games-${userId}`} />}
      {Math.abs(volume - 1) > 0.01 && (
        <RowMark
          Icon={volume < leastHeardVolume ? SilentIcon : QuietIcon}
          label={l.voicePersonVolumePercent(Math.round(volume * 100))}
        />
      )}
      <SilenceMark person={person} />
    </>
  )
}

/** The most important reason why the person can't be heard or can't hear. */
const SilenceMark = ({ person }: PersonProps) => {
  const l = useL()
  // Exactly one mark is shown at most. What a moderator did comes before what the person chose,
  // and within each, deafened comes before muted. Someone who muted themselves and was deafened by
  // a moderator therefore shows just the moderator's mark.
  const { userId, muted, deafened, serverMuted, serverDeafened } = person
  if (serverDeafened) {
    const dataKey = `server-deafened-${userId}`
    return (
      <RowMark Icon={DeafenedIcon} label={l.voiceDeafenedByModerator} dataKey={dataKey} className={style.byModerator} />
    )
  }
  if (serverMuted) {
    const dataKey = `server-muted-${userId}`
    return <RowMark Icon={MutedIcon} label={l.voiceMutedByModerator} dataKey={dataKey} className={style.byModerator} />
  }
  if (deafened) return <RowMark Icon={DeafenedIcon} label={l.voicePersonDeafened} dataKey={`deafened-${userId}`} />
  // Gives false for a person who isn't muted, which React renders as nothing.
  return muted && <RowMark Icon={MutedIcon} label={l.voicePersonMuted} dataKey={`muted-${userId}`} />
}
