/** The webcam in the picture: which one, and where and how it shows. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { attempt } from '../../toolkit/attempt'
import { ViewState } from '../../toolkit/view_state'
import type { StudioState } from './studio_state'

export class WebcamState extends ViewState {
  /** What the person is changing, until the core has accepted it. */
  @observableRef accessor #changed: core.PlaceView | undefined = undefined

  constructor(private readonly state: StudioState) {
    super()
  }

  get place() {
    return this.#changed ?? this.state.studio?.place
  }

  /** The chosen one, while it is plugged in. */
  get camera() {
    const { studio, cameras } = this.state
    return cameras.find(({ cameraId }) => cameraId === studio?.cameraId)
  }

  /** Without a size the camera decides; without an id there is no webcam. */
  choose(cameraId: string, width = 0, height = 0) {
    return this.state.run(() => core.studioSetCamera({ cameraId, width, height }))
  }

  /** Shows a change that isn't over yet, such as that of a slider on its way. */
  show(change: Partial<core.PlaceView>) {
    if (this.place) this.#changed = { ...this.place, corner: '', ...change }
  }

  /** `snaps`: near a corner it goes into that corner. */
  async change(change: Partial<core.PlaceView>, snaps = false) {
    this.show(change)
    const place = this.#changed
    if (!place) return
    await attempt(async () => {
      this.state.takePlace(await core.studioSetPlace({ place, snapsToCorner: snaps }))
      this.#changed = undefined
    })
  }
}
