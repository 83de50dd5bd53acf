/** The webcam in the picture: which one is used, where it is and how it looks. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { attempt } from '../../toolkit/attempt'
import type { Point } from '../../toolkit/point'
import { ViewState } from '../../toolkit/view_state'
import { within } from './crop'
import type { StudioState } from './studio_state'
import { ThrottledWrites } from './throttled_writes'

const pictureRatio = 16 / 9

export class WebcamState extends ViewState {
  /** The person's latest change, until the core has accepted it. */
  @observableRef accessor #changed: core.PlaceView | undefined = undefined
  /**
   * The middle of the webcam while it is dragged. It is separate from `place`, so that each move only redraws the box on the
   * preview.
   */
  @observableRef accessor #dragged: Point | undefined = undefined
  #grabbedAt: Point = { x: 0, y: 0 }
  readonly #writes = new ThrottledWrites(core.studioSetPlace)

  constructor(private readonly state: StudioState) {
    super()
  }

  get place() {
    return this.#changed ?? this.state.studio?.place
  }

  /** The chosen camera; undefined if it isn't connected. */
  get camera() {
    const { studio, cameras } = this.state
    return cameras.find(({ cameraId }) => cameraId === studio?.cameraId)
  }

  /** Where the webcam is in the picture, in shares of the picture. It is always completely inside. */
  get box() {
    const { place } = this
    if (!place) return undefined
    const { cameraWidth = 0, cameraHeight = 0 } = this.state.studio ?? {}
    const cameraRatio = cameraWidth > 0 && cameraHeight > 0 ? cameraWidth / cameraHeight : pictureRatio
    const width = place.size
    const height = Math.min(1, (width * pictureRatio) / (place.shape === 'circle' ? 1 : cameraRatio))
    const { x, y } = this.#dragged ?? place
    return { x: within(x - width / 2, 0, 1 - width), y: within(y - height / 2, 0, 1 - height), width, height }
  }

  /** Chooses a camera. If it is the present one and has failed, it is opened again with the same size. */
  pick(cameraId: string) {
    const { cameraId: present, cameraWidth, cameraHeight } = this.state.studio ?? {}
    if (cameraId !== present) return this.setCamera(cameraId)
    return this.state.status?.cameraProblem ? this.setCamera(cameraId, cameraWidth, cameraHeight) : undefined
  }

  /** Without a size, the camera decides. Without an id, there is no webcam. */
  setCamera(cameraId: string, width = 0, height = 0) {
    // the camera before this one may have been unplugged while it was dragged
    this.#dragged = undefined
    return this.state.run(() => core.studioSetCamera({ cameraId, width, height }))
  }

  /** Shows a change that isn't finished, for example while a slider moves. */
  show(change: Partial<core.PlaceView>) {
    // without a corner, the core decides whether the webcam stays in its corner
    if (this.place) this.#changed = { ...this.place, corner: '', ...change }
  }

  /** With `snaps`, the core moves a webcam that is near a corner into that corner. */
  async change(change: Partial<core.PlaceView>, { snaps = false } = {}) {
    this.show(change)
    const place = this.#changed
    if (!place) return
    await attempt(async () => {
      const accepted = await this.#writes.send({ place, snapsToCorner: snaps })
      this.state.applyPlace(accepted)
      // race: a newer change may be on its way
      if (this.#changed === place) this.#changed = undefined
    })
  }

  /** For arrow keys; `dx` and `dy` are shares of the picture. */
  nudge(dx: number, dy: number) {
    return this.change(this.#moved(this.#middle, dx, dy))
  }

  readonly grab = () => {
    this.#grabbedAt = this.#middle
    return true
  }

  readonly drag = (dx: number, dy: number) => {
    const { place } = this
    if (!place) return
    this.#dragged = this.#moved(this.#grabbedAt, dx, dy)
    this.#writes.sendIfIdle({ place: { ...place, ...this.#dragged, corner: '' }, snapsToCorner: false })
  }

  readonly drop = async () => {
    const changed = this.change({ ...this.#dragged }, { snaps: true })
    this.#dragged = undefined
    await changed
  }

  /** The middle of the box as it is shown. */
  get #middle(): Point {
    const { x, y, width, height } = this.box ?? { x: 0, y: 0, width: 0, height: 0 }
    return { x: x + width / 2, y: y + height / 2 }
  }

  #moved({ x, y }: Point, dx: number, dy: number): Point {
    return { x: within(x + dx, 0, 1), y: within(y + dy, 0, 1) }
  }
}
