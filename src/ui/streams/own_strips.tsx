/**
 * Shows at the bottom of the voice bar what the person is sharing in the call, so that they don't forget it. If only others
 * have their cameras on, there is a button that shows them.
 */
import MixerIcon from '@mui/icons-material/TuneRounded'
import CameraIcon from '@mui/icons-material/VideocamRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import type { L } from '../../l10n/gen/l'
import { formatLiveTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { countCameras } from '../../platform/cameras'
import { layout } from '../../toolkit/layout'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { openStudio } from '../studio/open_studio'
import { whyUnheard } from '../voice/why_unheard'
import { flipCallCamera, toggleCallCamera } from './camera_action'
import { LiveMark } from './live_mark'
import style from './own_strips.module.css'
import { Viewers } from './viewers'

interface StripProps {
  readonly home: HomeScreenState
}

/**
 * Matches the encoder's description letter for letter, so a key here must be spelled exactly like
 * the text in `encoderDetail`. A description without an entry isn't an error, but is shown as it
 * came: "Processor (H.264, Windows)" gets its translation, while the name of a graphics card's
 * encoder would appear unchanged.
 */
const encoderLabel = (l: L, encoder: string) =>
  ({
    'Processor (H.264, Cisco OpenH264)': l.encoderProcessorCisco,
    'Processor (H.264, Windows)': l.encoderProcessorWindows,
  })[encoder] ?? encoder

/** Shows the call view again after a chat has replaced it. */
const ShowCall = observer(({ home: { share } }: StripProps) => {
  const l = useL()
  // `callViewShown` is also false while a single stream fills the centre, so the button appears
  // then too. Pressing it closes that stream first, because `setCallViewOpen(true)` stops
  // watching.
  if (share.callViewShown) return null
  return (
    <Button size="small" data-key="camera-show-call" onClick={() => share.setCallViewOpen(true)}>
      {l.callShowCall}
    </Button>
  )
})

/**
 * Has three outcomes: with the person's camera on, the full strip with its buttons; with it off, a
 * short strip if others film and the call view is hidden; otherwise nothing. All of it follows
 * `home.share`, which is polled during a call.
 */
export const CameraStrip = observer(({ home }: StripProps) => {
  const l = useL()
  const { share } = home
  const { camera } = share
  // `camera` is undefined before the first poll and after the call, which counts as off here. The
  // check also tells TypeScript that `camera` is defined once the early return below has been
  // passed.
  const isOn = camera?.on === true
  // Starts at 0, so the button for switching appears only after a count has found at least two
  // cameras. If counting fails, the previous number stays.
  const [cameras, setCameras] = useState(0)
  // Depends on `isOn` alone, so that the devices aren't counted again with each poll. A camera
  // that is plugged in later counts only after the person's camera was turned off and on again.
  useEffect(() => {
    // the browser lists all cameras only after one of them was turned on
    if (isOn) countCameras().then(setCameras, () => {})
  }, [isOn])
  // This return has to stay below the hooks, since React needs the same hooks in the same order
  // each time the strip is drawn.
  if (!isOn) {
    return share.cameraStreams.length > 0 && !share.callViewShown ? (
      <section aria-label={l.callCameras} className={style.strip}>
        <div className={style.facts}>
          <CameraIcon />
          <span className={style.grows}>{l.callCameras}</span>
        </div>
        <ShowCall home={home} />
      </section>
    ) : null
  }
  const { height, fps, encoder, encoderDetail, viewers, nobodyWatching, problem } = camera
  const sending = l.cameraSendingLine({ videoHeight: height, frameRate: fps, codec: encoder, engine: encoderDetail })
  return (
    <section aria-label={l.callCameraOn} data-key="camera-strip" className={style.strip}>
      <div role="status" className={style.facts} data-tip={encoder ? sending : undefined}>
        <CameraIcon className={style.red} />
        <strong data-key="camera-on" className={style.grows}>
          {l.callCameraOn}
        </strong>
        {/* the note below says the same in more words, and here it would take the room of the text */}
        {!nobodyWatching && <Viewers count={viewers} />}
      </div>
      {nobodyWatching && <p className={style.note}>{l.callNobodyWatchingCamera}</p>}
      {problem && <p className={style.warning}>{errorText(problem)}</p>}
      <div className={style.buttons}>
        {cameras > 1 && (
          <Button size="small" data-key="camera-switch" onClick={() => flipCallCamera(share)}>
            {l.callSwitchCamera}
          </Button>
        )}
        <ShowCall home={home} />
        <Button size="small" color="error" data-key="camera-off" onClick={() => toggleCallCamera(share)}>
          {l.cameraTurnOff}
        </Button>
      </div>
    </section>
  )
})

/**
 * Is drawn only while the person streams. `ScreenShare` compares the running time in whole
 * seconds, so 61250 ms and 61500 ms both count as 61, and the clock doesn't redraw the strip with
 * every poll.
 */
export const LiveStrip = observer(({ home }: StripProps) => {
  const l = useL()
  const { status } = home.share
  if (!status?.live) return null
  const { liveMs, viewers, encoder, encoderDetail, notice, audio } = status
  // A stream that is meant to be silent needs no warning about missing sound, so the reason is
  // only looked up for the other values of `audio`.
  const unheard = audio !== 'off' ? whyUnheard(l, home) : undefined
  // Without an encoder, this stays undefined and the facts have no tooltip.
  const engine = encoder
    ? l.shareSubjectOnPlace({ subject: encoder, place: encoderLabel(l, encoderDetail) })
    : undefined
  const open = async () => {
    const { showLiveView } = await import('./live_view')
    await showLiveView(home)
  }
  const mix = async () => {
    const { showMixer } = await import('./stream_mixer')
    await showMixer()
  }
  // Asks for the new status at once, so that the strip needn't wait for the next poll. If a
  // refresh is already running, this one does nothing and a later poll brings the change.
  const stop = () => {
    core.streamStop()
    home.share.refresh()
  }
  return (
    <section aria-label={l.streamYoureLive} data-key="stream-live-strip" className={style.strip}>
      <div className={style.facts} data-tip={engine}>
        <LiveMark />
        <span data-key="stream-live-time" className={style.time}>
          {formatLiveTime(liveMs)}
        </span>
        <span data-key="stream-viewers" className={style.grows}>
          <Viewers count={viewers} />
        </span>
        {encoder && <span data-key="stream-codec">{encoder}</span>}
      </div>
      {notice && <p className={style.warning}>{errorText(notice)}</p>}
      {unheard && <p className={style.warning}>{unheard}</p>}
      <div className={style.buttons}>
        <IconAction data-key="stream-mixer-button" label={l.streamSoundMixer} onClick={mix}>
          <MixerIcon />
        </IconAction>
        {home.share.isFromStudio && !layout.isNarrow ? (
          <Button size="small" data-key="stream-open-studio" onClick={() => openStudio(home)}>
            {l.studioTitle}
          </Button>
        ) : (
          <Button size="small" data-key="phone-open-live" onClick={open}>
            {l.streamOpen}
          </Button>
        )}
        <Button size="small" color="error" variant="contained" data-key="stream-stop" onClick={stop}>
          {l.streamStopSharing}
        </Button>
      </div>
    </section>
  )
})
