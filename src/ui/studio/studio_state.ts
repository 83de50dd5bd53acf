/** The state of the studio, where the person puts together what they stream. Its preview is what viewers see or will see. */
import { compareStructural, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { createTexture, releaseTexture } from '../../platform/textures'
import { attempt } from '../../toolkit/attempt'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { FramingState } from './framing_state'
import { HotkeysState } from './hotkeys_state'
import { WebcamState } from './webcam_state'

const statusEveryMs = 66

/** The part of the status that the screen shows. The count of pictures changes all the time, and matters only if it is 0. */
const shownPart = (status: core.StudioStatusView | undefined) =>
  status && { ...status, pictureCount: Math.min(1, status.pictureCount) }

export class StudioState extends ViewState {
  /** Starts the preview first: only then can anything be put into the picture, and the camera tells its size. */
  readonly opening = new Fetched(async () => {
    await core.studioPreview({ engineHandle: this.texture })
    await this.#load()
    return true
  })
  /** The studio's saved settings; undefined until they are loaded. */
  @observableRef accessor studio: core.StudioView | undefined = undefined
  /** The state of the picture now. */
  @observableRef accessor status: core.StudioStatusView | undefined = undefined
  @observableRef accessor cameras: readonly core.CameraView[] = []
  @observableRef accessor #choice: core.StreamChoiceView | undefined = undefined
  /** True from the click until the stream has started. The browser may ask the person what to share in between. */
  @observable accessor starting = false
  /** The preview's texture. */
  readonly texture = createTexture()
  readonly webcam = new WebcamState(this)
  readonly framing = new FramingState(this)
  readonly hotkeys = new HotkeysState(this)

  constructor(
    readonly home: HomeScreenState,
    readonly close: () => void,
  ) {
    super()
  }

  /** The streams of the call, including the person's own. */
  get share() {
    return this.home.share
  }

  /** The source in the picture, without the webcam. Empty if nothing was chosen, or if the source is gone. */
  get sourceId() {
    // until the preview has started, this is the source of a running stream
    return (this.status ?? this.share.status)?.sourceId ?? ''
  }

  /** What viewers hear, or will hear in the next stream. */
  get sound(): core.StreamSound {
    return (this.share.status ?? this.#choice)?.audio ?? 'off'
  }

  override start() {
    for (const part of [this.webcam, this.framing, this.hotkeys]) {
      part.start()
      this.own(() => part.dispose())
    }
    this.own(() => {
      core.studioClosePreview({ engineHandle: this.texture })
      releaseTexture(this.texture)
    })
    this.opening.load()
    this.readStatus()
    this.every(statusEveryMs, () => this.readStatus())
    // for example after a hotkey has changed the picture
    this.own(onCoreEvent('studio', () => this.refresh()))
    this.listen(navigator.mediaDevices, 'devicechange', () => this.#reload())
  }

  /** Makes a change that the person asked for. Shows a notice if it fails, and reloads the studio from the core in any case. */
  async run(action: () => Promise<unknown>) {
    await attempt(action)
    await this.refresh()
  }

  /** Reads everything again: the studio's settings and the streams of the call. */
  async refresh() {
    if (!this.ended) await this.#reload()
    await this.share.refresh()
  }

  async goLive() {
    if (this.starting) return
    this.starting = true
    await this.run(async () => {
      const choice = await core.streamChoice()
      await core.streamGoLive({ ...choice, sourceId: this.sourceId })
    })
    this.starting = false
  }

  stop() {
    core.streamStop()
    this.share.refresh()
  }

  #reload() {
    return attempt(() => this.#load())
  }

  /** Reads the studio's settings, the cameras and the chosen sound. */
  async #load() {
    const [studio, cameras, choice] = await Promise.all([core.studioLoad(), core.studioCameras(), core.streamChoice()])
    if (this.ended) return
    runInAction(() => {
      this.studio = studio
      this.cameras = cameras
      this.#choice = choice
    })
  }

  /** Called when the core has accepted a place for the webcam. Nothing else has changed, so nothing has to be reloaded. */
  applyPlace(place: core.PlaceView) {
    if (this.studio) this.studio = { ...this.studio, place }
  }

  readStatus() {
    const status = core.studioStatus({ engineHandle: this.texture })
    if (!compareStructural(shownPart(this.status), shownPart(status))) this.status = status
  }
}
