/**
 * What somebody shares, in the middle of the window. The chat goes on below it; on the whole screen, and on a phone that lies
 * on its side, there is nothing else, and the controls hide themselves.
 */
import LeaveFullIcon from '@mui/icons-material/FullscreenExitRounded'
import FullIcon from '@mui/icons-material/FullscreenRounded'
import SmallWindowIcon from '@mui/icons-material/PictureInPictureAltRounded'
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { Suspense } from 'react'
import type { StreamView } from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { chatView } from '../chat/chat_pane'
import type { CentreView } from '../home/centre_view'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { friendsView } from '../people/friends_page'
import { LiveMark } from './live_mark'
import { MovingPicture } from './moving_picture'
import { Viewers } from './own_strips'
import type { ScreenShare } from './screen_share'
import style from './stream_stage.module.css'
import { StreamVolume } from './stream_volume'

/** Long enough to reach for what one has seen. */
const controlsFor = 4000

class Stage {
  /** It has the whole screen. */
  @observable accessor isFull = false

  get isAlone() {
    return this.isFull || (layout.isNarrow && layout.width > layout.height)
  }
}

const stage = new Stage()

class StageState extends ViewState {
  @observable accessor controlsShown = true
  #cancelHiding = () => {}
  element: HTMLElement | null = null

  override start() {
    this.listen(document, 'fullscreenchange', () => {
      stage.isFull = document.fullscreenElement === this.element
      this.showControls()
    })
    this.own(() => {
      if (stage.isFull) void document.exitFullscreen()
      stage.isFull = false
    })
    this.showControls()
  }

  showControls() {
    this.controlsShown = true
    this.#cancelHiding()
    this.#cancelHiding = this.after(controlsFor, () => {
      this.controlsShown = false
    })
  }

  toggleControls() {
    if (this.controlsShown) this.controlsShown = false
    else this.showControls()
  }

  /** The browser may refuse; then it stays as it is. */
  toggleFull() {
    const change = stage.isFull ? document.exitFullscreen() : this.element?.requestFullscreen()
    change?.catch(() => {})
  }

  /** A small window in front of all others; the browser may refuse that too. */
  toggleSmallWindow() {
    const isOpen = document.pictureInPictureElement !== null
    const change = isOpen
      ? document.exitPictureInPicture()
      : this.element?.querySelector('video')?.requestPictureInPicture()
    change?.catch(() => {})
  }
}

interface StageProps {
  readonly home: HomeScreenState
}

const StreamStage = observer(({ home }: StageProps) => {
  const state = useViewState(() => new StageState())
  const { share } = home
  const stream = share.streamById(share.watching)
  const isAlone = stage.isAlone
  const Below = (friendsView.applies(home) ? friendsView : chatView).View
  return (
    <div className={style.stage}>
      {stream && (
        <section
          ref={(element) => {
            state.element = element
          }}
          aria-label={stream.name}
          data-key="stream-stage"
          className={`${style.stream} ${isAlone ? style.alone : ''}`}
          onPointerMove={() => isAlone && state.showControls()}
        >
          <StreamPicture stream={stream} texture={share.textures.get(stream.id)} onTap={() => state.toggleControls()} />
          {(!isAlone || state.controlsShown) && <Controls share={share} stream={stream} state={state} />}
        </section>
      )}
      {!isAlone && (
        <div className={style.chat}>
          <Suspense>
            <Below home={home} />
          </Suspense>
        </div>
      )}
    </div>
  )
})

interface ControlsProps {
  readonly share: ScreenShare
  readonly stream: StreamView
  readonly state: StageState
}

const Controls = observer(({ share, stream, state }: ControlsProps) => {
  const l = useL()
  const full = stage.isFull ? l.streamLeaveFullScreen : l.streamFullScreen
  return (
    <div className={style.controls}>
      <LiveMark />
      <span className={style.name}>{l.screenShareOf(stream.name)}</span>
      <Viewers count={stream.viewers} />
      <StreamVolume stream={stream} share={share} />
      {document.pictureInPictureEnabled && (
        <IconAction
          data-key="stream-small-window"
          label={l.streamPictureInPicture}
          onClick={() => state.toggleSmallWindow()}
        >
          <SmallWindowIcon />
        </IconAction>
      )}
      <IconAction data-key="stream-full-screen" label={full} onClick={() => state.toggleFull()}>
        {stage.isFull ? <LeaveFullIcon /> : <FullIcon />}
      </IconAction>
      <Button size="small" color="inherit" data-key="phone-stop-watching" onClick={() => share.stopWatching()}>
        {l.streamStopWatching}
      </Button>
    </div>
  )
})

interface PictureProps {
  readonly stream: StreamView
  readonly texture: number | undefined
  readonly onTap: () => void
}

export const StreamPicture = ({ stream, texture, onTap }: PictureProps) => {
  const l = useL()
  const { name, problem, pictureCount, decoder, decoderDetail, hardwareDecoded } = stream
  if (problem) {
    return (
      <p data-key="stream-note" className={style.note}>
        {errorText(problem)}
      </p>
    )
  }
  if (texture === undefined || pictureCount === 0) return <p className={style.note}>{l.streamWaitingForPicture}</p>
  const engine = hardwareDecoded ? l.streamDecoderHardware(decoderDetail) : l.streamDecoderSoftware(decoderDetail)
  return (
    <button
      type="button"
      data-key="stream-decoder"
      aria-label={l.streamControlsToggle}
      title={decoderDetail ? `${decoder} · ${engine}` : undefined}
      className={style.picture}
      onClick={onTap}
    >
      <MovingPicture texture={texture} data-key="stream-texture" label={l.streamSharedScreenOf(name)} />
    </button>
  )
}

export const streamView: CentreView = {
  applies: ({ share }) => share.watching !== undefined,
  View: StreamStage,
  get showsChat() {
    return !stage.isAlone
  },
}
