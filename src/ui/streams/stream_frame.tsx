/**
 * A shared screen with the controls for watching it. If nothing else is visible, the controls are drawn over the picture and
 * hide after a while. It may be in a second window.
 */
import LeaveFullIcon from '@mui/icons-material/FullscreenExitRounded'
import FullIcon from '@mui/icons-material/FullscreenRounded'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { MouseEventHandler, ReactNode } from 'react'
import type { StreamView } from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { IconAction } from '../parts/icon_action'
import { LiveMark } from './live_mark'
import { MovingPicture } from './moving_picture'
import type { ScreenShare } from './screen_share'
import style from './stream_frame.module.css'
import { StreamVolume } from './stream_volume'
import { Viewers } from './viewers'

/** How long the controls stay visible without a movement. */
const controlsForMs = 4000

class FrameState extends ViewState {
  @observable accessor isFull = false
  @observable accessor controlsShown = true
  #cancelHiding = () => {}
  element: HTMLElement | null = null

  constructor(private readonly onFull: (isFull: boolean) => void) {
    super()
  }

  override start() {
    const page = this.element?.ownerDocument ?? document
    this.listen(page, 'fullscreenchange', () => {
      this.#setFull(page.fullscreenElement === this.element)
      this.showControls()
    })
    this.listen(page, 'keydown', (event) => this.#onKey(event, page))
    this.own(() => {
      if (this.isFull) void page.exitFullscreen()
      this.#setFull(false)
    })
    this.showControls()
  }

  showControls() {
    this.controlsShown = true
    this.#cancelHiding()
    this.#cancelHiding = this.after(controlsForMs, () => {
      this.controlsShown = false
    })
  }

  /** A tap shows or hides the controls. A mouse already shows them by moving, so its click never hides them. */
  readonly press: MouseEventHandler = ({ nativeEvent }) => {
    const byMouse = 'pointerType' in nativeEvent && nativeEvent.pointerType === 'mouse'
    if (this.controlsShown && !byMouse) this.controlsShown = false
    else this.showControls()
  }

  /** The browser may refuse. Then nothing changes. */
  toggleFull() {
    const change = this.isFull ? this.element?.ownerDocument.exitFullscreen() : this.element?.requestFullscreen()
    change?.catch(() => {})
  }

  #setFull(isFull: boolean) {
    this.isFull = isFull
    this.onFull(isFull)
  }

  #onKey(event: KeyboardEvent, page: Document) {
    const { key, target, ctrlKey, metaKey, altKey } = event
    if (key.toLowerCase() !== 'f' || ctrlKey || metaKey || altKey || event.repeat) return
    const isInFrame = this.element && event.composedPath().includes(this.element)
    // beside a chat, keys that are pressed without a focus belong to the text field
    const isBesideChat = !this.isFull && page === document
    const isWithoutFocus = target === page.body
    if (!isInFrame && (isBesideChat || !isWithoutFocus)) return
    event.preventDefault()
    this.toggleFull()
  }
}

interface FrameProps {
  readonly stream: StreamView
  readonly share: ScreenShare
  readonly 'data-key': string
  readonly className?: string
  /** Nothing else is visible, even if the stream isn't in full screen. */
  readonly isAlone?: boolean
  /** The picture is small, with its name and buttons beside it, unless nothing else is visible. */
  readonly isSmall?: boolean
  readonly onFull?: (isFull: boolean) => void
  /** More controls. */
  readonly children?: ReactNode
}

export const StreamFrame = observer(
  ({ stream, share, className, isAlone, isSmall, onFull, children, ...rest }: FrameProps) => {
    const state = useViewState(() => new FrameState(onFull ?? (() => {})))
    const l = useL()
    const { isFull } = state
    const controlsFloat = isFull || isAlone
    const isSmallNow = isSmall === true && !controlsFloat
    return (
      <section
        {...rest}
        ref={(element) => {
          state.element = element
        }}
        aria-label={stream.name}
        className={[style.frame, controlsFloat && style.alone, isSmallNow && style.small, className]
          .filter(Boolean)
          .join(' ')}
        onPointerMove={() => controlsFloat && state.showControls()}
      >
        <StreamPicture stream={stream} texture={share.textures.get(stream.id)} onPress={state.press} />
        {(!controlsFloat || state.controlsShown) && (
          <div className={style.controls}>
            {!isSmallNow && <LiveMark />}
            <span className={style.name}>{l.streamOf(stream.name)}</span>
            {!isSmallNow && <Viewers count={stream.viewers} />}
            <StreamVolume stream={stream} share={share} isSmall={isSmallNow} />
            <IconAction
              data-key="stream-full-screen"
              label={isFull ? l.streamLeaveFullScreen : l.streamFullScreen}
              onClick={() => state.toggleFull()}
            >
              {isFull ? <LeaveFullIcon /> : <FullIcon />}
            </IconAction>
            {children}
          </div>
        )}
      </section>
    )
  },
)

interface PictureProps {
  readonly stream: StreamView
  readonly texture: number | undefined
  readonly onPress: MouseEventHandler
}

const StreamPicture = ({ stream, texture, onPress }: PictureProps) => {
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
      data-tip={decoderDetail ? `${decoder} · ${engine}` : undefined}
      className={style.picture}
      onClick={onPress}
    >
      <MovingPicture texture={texture} data-key="stream-texture" label={l.streamOf(name)} />
    </button>
  )
}
