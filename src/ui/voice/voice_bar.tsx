/**
 * The bar for the current voice channel or call: its name, whether the person is heard and hears others, what they can do
 * there, and the button for leaving.
 */
import AwayIcon from '@mui/icons-material/BedtimeRounded'
import HangUpIcon from '@mui/icons-material/CallEndRounded'
import ConnectedIcon from '@mui/icons-material/GraphicEqRounded'
import DeafenedIcon from '@mui/icons-material/HeadsetOffOutlined'
import HeadsetIcon from '@mui/icons-material/HeadsetOutlined'
import MicrophoneIcon from '@mui/icons-material/MicNoneRounded'
import MutedIcon from '@mui/icons-material/MicOffOutlined'
import MoreIcon from '@mui/icons-material/MoreHorizRounded'
import AloneIcon from '@mui/icons-material/PersonOutlineRounded'
import ConnectingIcon from '@mui/icons-material/SyncRounded'
import CameraIcon from '@mui/icons-material/VideocamRounded'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { layout } from '../../toolkit/layout'
import { listKeys } from '../../toolkit/list_keys'
import { showMenu } from '../../toolkit/menu'
import { useSize } from '../../toolkit/use_size'
import { ChannelTables } from '../games/table_list'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { RowMark } from '../parts/row_mark'
import { LiveMark } from '../streams/live_mark'
import { CameraStrip, LiveStrip } from '../streams/own_strips'
import { StreamsNow } from '../streams/streams_now'
import { callBarActions } from './call_bar_actions'
import { TalkPad } from './talk_pad'
import style from './voice_bar.module.css'
import { VoicePeople } from './voice_people'
import { openVoicePlace, voicePlace, voicePlaceName } from './voice_place'
import { whyUnheard } from './why_unheard'

interface BarProps {
  readonly home: HomeScreenState
}

/** The bar at the bottom of the channel panel. */
export const VoiceBar = observer(({ home }: BarProps) =>
  home.voice.status && home.panels.channelsShown ? <Bar home={home} status={home.voice.status} /> : null,
)

/** The same bar at the top of the window while the channel panel is hidden, so that the person can always mute themselves. */
export const VoiceStrip = observer(({ home }: BarProps) =>
  home.voice.status && !home.panels.channelsShown ? (
    <div className={style.strip}>
      {/* on phones an open game needs the space, and shows its players itself */}
      <Bar home={home} status={home.voice.status} isSlim={layout.isNarrow && home.games.shownTable !== undefined} />
      <StreamsNow home={home} />
    </div>
  ) : null,
)

/**
 * The bar on pages that cover everything else, such as the settings, so that people always know whether they are heard or seen.
 */
export const VoiceLine = observer(({ home }: BarProps) => {
  const l = useL()
  const { status } = home.voice
  if (!status) return null
  return (
    <section aria-label={l.settingsVoiceVideo} data-key="voice-line" className={`${style.bar} ${style.line}`}>
      <Place home={home} status={status} />
      {home.share.camera?.on && <RowMark Icon={CameraIcon} label={l.callCameraOn} className={style.seen} />}
      {home.share.status?.live && <LiveMark />}
      <Buttons home={home} status={status} actions={[]} />
    </section>
  )
})

interface StatusProps extends BarProps {
  readonly status: core.VoiceStatusView
}

/** The name of the channel or conversation and the state of the connection. A click opens it. */
const Place = observer(({ home, status: { connecting, people } }: StatusProps) => {
  const l = useL()
  const place = voicePlace(home)
  const isAlone = place?.community.kind !== 'community' && people.length > 0 && people.every(({ isSelf }) => isSelf)
  const [state, StateIcon, color] = home.calls.outgoing
    ? [l.callCalling(home.calls.outgoing.title), ConnectingIcon, style.connecting]
    : connecting
      ? [l.voiceConnecting, ConnectingIcon, style.connecting]
      : isAlone
        ? [l.callNobodyElse, AloneIcon, style.alone]
        : [l.voiceConnected, ConnectedIcon, style.connected]
  return (
    <button type="button" data-key="voice-place" className={style.place} onClick={() => openVoicePlace(home)}>
      <StateIcon className={color} />
      <span className={style.words}>
        <span role="status" data-key="voice-state" className={`${style.state} ${color}`}>
          {state}
        </span>
        {place && (
          <span className={style.where} data-tip={voicePlaceName(place)}>
            {voicePlaceName(place)}
          </span>
        )}
      </span>
    </button>
  )
})

interface FullBarProps extends StatusProps {
  /** Leaves out the people and games of a conversation. */
  readonly isSlim?: boolean
}

const Bar = observer(({ home, status, isSlim = false }: FullBarProps) => {
  const l = useL()
  const { communityId, problem, people, pushToTalk, afk, serverMuted, serverDeafened } = status
  const place = voicePlace(home)
  const unheard = whyUnheard(l, home)
  const room = { community: communityId, channel: status.channelId }
  // for a community's channel, the channel list shows them
  const showsPeople =
    !isSlim &&
    place !== undefined &&
    place.community.kind !== 'community' &&
    (people.length > 1 || home.games.tablesIn(room).length > 0)
  return (
    <section aria-label={l.settingsVoiceVideo} data-key="voice-bar" className={style.bar}>
      <Place home={home} status={status} />
      {showsPeople && (
        <div role="tree" aria-label={l.membersTitle} className={style.callers} {...listKeys}>
          <VoicePeople home={home} people={people} isOwn />
          <ChannelTables home={home} channel={room} />
        </div>
      )}
      <Buttons home={home} status={status} actions={callBarActions(home)} />
      {afk && (
        <p role="status" data-key="afk-note" className={style.note}>
          <AwayIcon />
          {home.voice.afkNote ?? l.afkNobodyCanTalk}
        </p>
      )}
      {pushToTalk && !home.voice.isMuted && !home.voice.isSilenced && <TalkPad />}
      {(serverMuted || serverDeafened) && (
        <p role="status" data-key="server-voice-note" className={style.warning}>
          {serverMuted ? l.voiceMutedByModerator : l.voiceDeafenedByModerator}
        </p>
      )}
      {/* the other reasons have their own notes above */}
      {!serverMuted && !afk && unheard && (
        <p role="status" data-key="listen-only-note" className={style.note}>
          {unheard}
        </p>
      )}
      {problem !== '' && (
        <p role="status" data-key="voice-problem" className={style.warning}>
          {errorText(problem)}
        </p>
      )}
      <div className={style.own}>
        <CameraStrip home={home} />
        <LiveStrip home={home} />
      </div>
    </section>
  )
})

/** The width of a button in pixels, as in the style sheet. */
const buttonWidth = () => (layout.isNarrow ? 48 : 40)

/** The buttons for microphone, sound and leaving are always visible. The others get the remaining space. */
const alwaysShown = 3

const Buttons = observer(({ home, status, actions }: StatusProps & { readonly actions: readonly Action[] }) => {
  const l = useL()
  const [measured, size] = useSize()
  const fitting = Math.floor((size?.width ?? 0) / buttonWidth()) - alwaysShown
  // if not all fit, the last one that would fit makes way for the button that opens a menu with the rest
  const shown = fitting >= actions.length ? actions.length : Math.max(0, fitting - 1)
  const hidden = actions.slice(shown)
  const { deafened, serverMuted, serverDeafened, afk } = status
  const { isMuted, isSilenced } = home.voice
  const toggleDeafened = () => {
    core.voiceSetDeafened({ deafened: !deafened })
    home.voice.updateStatus()
  }
  const microphoneLabel = serverMuted
    ? l.voiceMutedByModerator
    : afk
      ? l.afkNobodyCanTalk
      : isMuted
        ? l.voiceUnmute
        : l.voiceMute
  return (
    <div ref={measured} className={style.buttons}>
      <IconAction
        data-key="voice-mute"
        label={microphoneLabel}
        color={isMuted ? 'error' : undefined}
        disabled={isSilenced}
        onClick={() => home.voice.toggleMicrophone()}
      >
        {isMuted ? <MutedIcon /> : <MicrophoneIcon />}
      </IconAction>
      <IconAction
        data-key="voice-deafen"
        label={serverDeafened ? l.voiceDeafenedByModerator : deafened ? l.voiceUndeafen : l.voiceDeafen}
        color={deafened || serverDeafened ? 'error' : undefined}
        disabled={serverDeafened}
        onClick={toggleDeafened}
      >
        {deafened || serverDeafened ? <DeafenedIcon /> : <HeadsetIcon />}
      </IconAction>
      {actions.slice(0, shown).map((action) => (
        <BarButton key={action.key} action={action} />
      ))}
      {hidden.length > 0 && (
        <IconAction
          data-key="call-more"
          label={l.messageMore}
          aria-haspopup="menu"
          onClick={({ currentTarget }) => showMenu(currentTarget, hidden)}
        >
          <MoreIcon />
        </IconAction>
      )}
      <IconAction data-key="voice-leave" label={l.voiceLeave} color="error" onClick={() => home.voice.leaveVoice()}>
        <HangUpIcon />
      </IconAction>
    </div>
  )
})

const BarButton = ({ action: { key, label, icon, checked, disabled, run } }: { readonly action: Action }) => (
  <IconAction
    data-key={key}
    label={label}
    aria-pressed={checked}
    color={checked ? 'primary' : undefined}
    disabled={disabled}
    onClick={run}
  >
    {icon}
  </IconAction>
)
