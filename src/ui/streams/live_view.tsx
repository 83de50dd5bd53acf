/** The person's own stream as viewers see it, with controls to change it. */
import EndIcon from '@mui/icons-material/CallEndRounded'
import FlipIcon from '@mui/icons-material/CameraswitchOutlined'
import CloseIcon from '@mui/icons-material/CloseRounded'
import MicrophoneIcon from '@mui/icons-material/MicNoneRounded'
import MutedIcon from '@mui/icons-material/MicOffOutlined'
import SwapIcon from '@mui/icons-material/SwapHorizRounded'
import ChangeIcon from '@mui/icons-material/TuneRounded'
import HideIcon from '@mui/icons-material/VisibilityOffOutlined'
import ShowIcon from '@mui/icons-material/VisibilityOutlined'
import { observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { PointerEvent } from 'react'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { formatLiveTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { countCameras } from '../../platform/cameras'
import { createTexture, releaseTexture } from '../../platform/textures'
import { type Action, actionsOf } from '../../toolkit/actions'
import { minDragPixels } from '../../toolkit/fingers'
import { showDialog } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { distance, pointOf } from '../../toolkit/point'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { openStudio } from '../studio/open_studio'
import { whyUnheard } from '../voice/why_unheard'
import style from './live_view.module.css'
import { MovingPicture } from './moving_picture'
import { showShareSheet } from './share_sheet'

const pipEveryMs = 500

class LiveViewState extends ViewState {
  /** "Picture in picture": how a large and a small picture make up the stream. */
  @observableRef accessor pip = core.phonePip()
  @observable accessor cameras = 0
  readonly texture = createTexture('stream')

  constructor(
    readonly home: HomeScreenState,
    private readonly close: () => void,
  ) {
    super()
  }

  override async start() {
    this.own(() => releaseTexture(this.texture))
    this.every(pipEveryMs, () => this.readPip())
    this.react(
      // in a wide window, a stream that comes from the studio is shown there
      () => this.home.share.status?.live === true && (layout.isNarrow || !this.home.share.isFromStudio),
      (isShown) => {
        if (!isShown) this.close()
      },
    )
    this.cameras = await countCameras()
  }

  readPip() {
    this.pip = core.phonePip()
  }

  change(work: () => void) {
    work()
    this.readPip()
  }

  /** Moves the small picture with the pointer. A tap without moving swaps the small and the large picture. */
  readonly drag = (down: PointerEvent<HTMLElement>) => {
    const small = down.currentTarget
    const area = small.parentElement?.getBoundingClientRect()
    if (!area) return
    small.setPointerCapture(down.pointerId)
    let isDragged = false
    small.onpointermove = (event) => {
      isDragged ||= distance(pointOf(event), pointOf(down)) >= minDragPixels
      if (!isDragged) return
      const { left, top, width, height } = area
      this.change(() => core.phonePipMove({ x: event.clientX - left, y: event.clientY - top, width, height }))
    }
    small.onpointerup = () => {
      if (!isDragged) this.change(() => core.phonePipSwap())
    }
    // comes after `pointerup`, and also after a touch that the system has cancelled
    small.onlostpointercapture = () => {
      small.onpointermove = null
      small.onpointerup = null
    }
  }

  /** If the stream comes from the studio, its source is changed there. */
  #changeSource() {
    const { home } = this
    if (!home.share.isFromStudio) return showShareSheet(home)
    this.close()
    return openStudio(home)
  }

  get actions(): readonly Action[] {
    const { pip, home } = this
    const { isMuted, isSilenced } = home.voice
    const { mode, smallPicture = '', smallHidden = false } = pip ?? {}
    const hasCamera = mode !== undefined && mode !== 'screen'
    const canFlip = hasCamera && this.cameras > 1
    return actionsOf(
      smallPicture !== '' && {
        key: 'phone-swap',
        label: tr.phoneLiveSwap,
        icon: <SwapIcon />,
        run: () => this.change(() => core.phonePipSwap()),
      },
      smallPicture !== '' && {
        key: 'phone-hide',
        label: smallHidden ? tr.phoneLiveShowSmall : tr.phoneLiveHideSmall,
        icon: smallHidden ? <ShowIcon /> : <HideIcon />,
        run: () => this.change(() => core.phonePipHide({ smallHidden: !smallHidden })),
      },
      canFlip && {
        key: 'phone-flip',
        label: tr.phoneLiveTurnCamera,
        icon: <FlipIcon />,
        run: () => this.change(() => core.phoneFlip()),
      },
      {
        key: 'phone-mic-toggle',
        label: tr.phoneShareMicrophone,
        icon: isMuted ? <MutedIcon /> : <MicrophoneIcon />,
        checked: !isMuted,
        disabled: isSilenced,
        run: () => home.voice.toggleMicrophone(),
      },
      { key: 'phone-change', label: tr.phoneLiveChange, icon: <ChangeIcon />, run: () => this.#changeSource() },
      {
        key: 'phone-end',
        label: tr.phoneLiveEnd,
        icon: <EndIcon />,
        danger: true,
        run: () => {
          core.streamStop()
          home.share.refresh()
        },
      },
    )
  }
}

interface LiveViewProps {
  readonly home: HomeScreenState
  readonly close: () => void
}

const LiveView = observer(({ home, close }: LiveViewProps) => {
  const state = useViewState(() => new LiveViewState(home, close))
  const l = useL()
  const { pip } = state
  const { liveMs = 0, viewers = 0, height = 720, fps = 30, notice = '' } = home.share.status ?? {}
  const unheard = whyUnheard(l, home)
  const aspectRatio = pip && pip.width > 0 && pip.height > 0 ? `${pip.width} / ${pip.height}` : '16 / 9'
  return (
    <div className={style.page}>
      <div className={style.facts}>
        <span data-key="phone-live-time" className={style.live}>
          {l.liveBadge} {formatLiveTime(liveMs)}
        </span>
        <span>{l.liveWatchers(viewers)}</span>
        <span className={style.figures}>{l.phoneLiveFigures({ height, frameRate: fps })}</span>
        <IconAction data-key="phone-live-close" label={l.actionClose} onClick={close}>
          <CloseIcon />
        </IconAction>
      </div>
      <div className={style.room}>
        <div className={style.picture} style={{ aspectRatio }}>
          <MovingPicture texture={state.texture} data-key="phone-preview" label={l.phoneLivePreviewLabel} />
          {pip && pip.smallPicture !== '' && !pip.smallHidden && <SmallPicture pip={pip} state={state} />}
        </div>
      </div>
      {notice && <p className={style.notice}>{errorText(notice)}</p>}
      {unheard && <p className={style.notice}>{unheard}</p>}
      <div className={style.actions}>
        {state.actions.map(({ key, label, icon, danger, checked, disabled, run }) => (
          <button
            key={key}
            type="button"
            data-key={key}
            aria-pressed={checked}
            disabled={disabled}
            className={`${style.action} ${danger ? style.danger : ''}`}
            onClick={run}
          >
            <span className={style.circle}>{icon}</span>
            {label}
          </button>
        ))}
      </div>
    </div>
  )
})

interface SmallPictureProps {
  readonly pip: core.PipView
  readonly state: LiveViewState
}

/** An invisible button over the small picture, which is itself a part of the stream. */
const SmallPicture = ({ pip, state }: SmallPictureProps) => {
  const l = useL()
  const { smallPicture, smallLeft, smallTop, smallWidth, smallHeight } = pip
  const sources: Readonly<Record<string, string>> = { front: l.phoneLiveFrontCamera, back: l.phoneLiveBackCamera }
  const part = (share: number) => `${share * 100}%`
  return (
    <button
      type="button"
      data-key="phone-pip-small"
      aria-label={l.phoneLiveSmallPicture(sources[smallPicture] ?? l.phoneLiveScreen)}
      className={style.small}
      style={{ left: part(smallLeft), top: part(smallTop), width: part(smallWidth), height: part(smallHeight) }}
      onPointerDown={state.drag}
      onKeyDown={({ key }) => key === 'Enter' && state.change(() => core.phonePipSwap())}
    />
  )
}

export const showLiveView = (home: HomeScreenState) =>
  showDialog<void>((close) => <LiveView home={home} close={() => close()} />)
