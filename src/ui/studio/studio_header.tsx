/** Shows whether the studio is live, for how long and with how many viewers. Its button starts and ends the stream. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { errorText } from '../../l10n/errors'
import { formatLiveTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { LiveMark } from '../streams/live_mark'
import { Viewers } from '../streams/viewers'
import style from './studio_header.module.css'
import type { StudioState } from './studio_state'

/**
 * Only one of the two buttons exists at a time, depending on whether the stream is live. The
 * button for going live stays clickable while starting, because aria-disabled doesn't block
 * clicks; goLive itself ignores the second one.
 */
export const StudioHeader = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  // Without a status, both values are undefined and the header shows the studio as not live. A
  // notice is shown only during a live stream.
  const { live, notice } = state.share.status ?? {}
  return (
    <header className={style.header}>
      <h1 className={style.title}>{l.studioTitle}</h1>
      {live ? <LiveFacts state={state} /> : <span className={style.grows}>{l.studioNotLiveYet}</span>}
      {live ? (
        <Button data-key="studio-stop" variant="contained" color="error" onClick={() => state.stop()}>
          {l.studioStopSharing}
        </Button>
      ) : (
        <Button
          data-key="studio-go-live"
          variant="contained"
          // `disabled` would take the keyboard focus away
          aria-disabled={state.starting}
          className={state.starting ? style.starting : undefined}
          onClick={() => state.goLive()}
        >
          {l.liveGoLive}
        </Button>
      )}
      <IconAction data-key="studio-close" label={l.studioClose} onClick={state.close}>
        <CloseIcon />
      </IconAction>
      {live && notice && (
        <p role="status" className={style.notice}>
          {errorText(notice)}
        </p>
      )}
    </header>
  )
})

/**
 * Combines two sources: the time, viewers and picture format come from the stream's status, the
 * bit rate from the studio's own status, which is read on a timer.
 */
const LiveFacts = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  // The defaults cover a missing status. An empty encoder hides the figures altogether, so zeros
  // for height and frame rate don't appear; a height of 1080 is shown as "1080p".
  const { liveMs = 0, viewers = 0, height = 0, fps = 0, encoder = '' } = state.share.status ?? {}
  const bitRate = state.status?.bitrateKbit ?? 0
  return (
    <div className={`${style.grows} ${style.facts}`}>
      <LiveMark />
      <span data-key="studio-live-time" className={style.time}>
        {formatLiveTime(liveMs)}
      </span>
      <Viewers count={viewers} />
      {/* without viewers, nothing is encoded */}
      {encoder && (
        <span className={style.figures}>
          {l.streamStatistics({ picture: `${height}p`, frameRate: fps, codec: encoder, bitRate })}
        </span>
      )}
    </div>
  )
})
