/**
 * Which part of the source fills the picture. Changes are shown immediately, before the core has accepted them. Most getters
 * are computed, so that dragging an edge draws only what it changes.
 */
import { computed, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { attempt } from '../../toolkit/attempt'
import { ViewState } from '../../toolkit/view_state'
import { type Crop, type Handle, mostZoom, moveHandle, within, zoomOf, zoomTo } from './crop'
import type { StudioState } from './studio_state'
import { ThrottledWrites } from './throttled_writes'

const zoomStep = 0.25
const whole: Crop = { x: 0, y: 0, w: 1, h: 1 }

/** Whether a part of this size is less than the whole source. The core's numbers may be rounded. */
const isLessThanAll = (width: number, height: number) => Math.min(width, height) < 0.999

interface Drag {
  readonly handle: Handle
  /** The part of the source, and its place on the preview, when the drag began. */
  readonly crop: Crop
  readonly area: Crop
}

export class FramingState extends ViewState {
  /** The person's latest change, until the core has accepted it. */
  @observableRef accessor #changed: core.FramingView | undefined = undefined
  @observableRef accessor #drag: Drag | undefined = undefined
  readonly #writes = new ThrottledWrites(core.studioSetFraming)

  constructor(private readonly state: StudioState) {
    super()
  }

  @computed get fit() {
    return this.#framing.fit
  }

  @computed get zoom() {
    return within(zoomOf(this.crop), 1, mostZoom)
  }

  /** The part of the source that viewers see. */
  get crop(): Crop {
    if (this.#changed) return this.#changed
    const { status } = this.state
    if (!status) return whole
    return { x: status.cropX, y: status.cropY, w: status.cropWidth, h: status.cropHeight }
  }

  /** Whether a part of the source is cut off. Only then can the visible part be moved. */
  @computed get isCropped() {
    const { cropWidth = 1, cropHeight = 1 } = this.state.status ?? {}
    return isLessThanAll(cropWidth, cropHeight)
  }

  /** Whether the person has cropped the source themselves. To fill the picture, parts are cut off without that too. */
  @computed get canReset() {
    const { w, h } = this.#framing
    return isLessThanAll(w, h)
  }

  @computed get isEdgeDragged() {
    return this.#drag !== undefined && this.#drag.handle !== 'pan'
  }

  /** Where the visible part is on the preview, in shares of the preview. An edge that is dragged stays under the pointer. */
  get area(): Crop {
    if (!this.#drag || !this.isEdgeDragged) return this.#areaInStatus
    const { crop: from, area } = this.#drag
    const to = this.crop
    const xOnPreview = (x: number) => within(area.x + ((x - from.x) * area.w) / from.w, 0, 1)
    const yOnPreview = (y: number) => within(area.y + ((y - from.y) * area.h) / from.h, 0, 1)
    const left = xOnPreview(to.x)
    const top = yOnPreview(to.y)
    return { x: left, y: top, w: xOnPreview(to.x + to.w) - left, h: yOnPreview(to.y + to.h) - top }
  }

  get #areaInStatus(): Crop {
    const { status } = this.state
    if (!status) return whole
    return {
      x: status.previewCropX,
      y: status.previewCropY,
      w: status.previewCropWidth,
      h: status.previewCropHeight,
    }
  }

  get #framing(): core.FramingView {
    return this.#changed ?? this.state.status?.framing ?? { fit: 'fit', ...whole }
  }

  async change(change: Partial<core.FramingView>) {
    const framing = this.#show(change)
    await attempt(() => this.#writes.send({ framing }))
    // race: a newer change may be on its way
    if (this.ended || this.#changed !== framing) return
    this.state.readStatus()
    this.#changed = undefined
  }

  /** While the person drags: shows each value, and sends some of them. */
  #dragTo(crop: Crop) {
    this.#writes.sendIfIdle({ framing: this.#show(crop) })
  }

  #show(change: Partial<core.FramingView>) {
    const framing = { ...this.#framing, ...change }
    this.#changed = framing
    return framing
  }

  dragZoom(zoom: number) {
    this.#dragTo(zoomTo(this.crop, zoom))
  }

  setZoom(zoom: number) {
    return this.change(zoomTo(this.crop, zoom))
  }

  /** For keys: zooms in or out by one step. */
  stepZoom(way: 1 | -1) {
    return this.setZoom(Math.max(1, zoomOf(this.crop) + way * zoomStep))
  }

  reset() {
    return this.change(whole)
  }

  /** For arrow keys: moves an edge by a hundredth of the source, or the whole part by two hundredths. */
  nudge(handle: Handle, dx: number, dy: number) {
    const step = handle === 'pan' ? 0.02 : 0.01
    return this.change(moveHandle(handle, this.crop, dx * step, dy * step))
  }

  /** Returns whether there is anything to drag. */
  grab(handle: Handle) {
    if (handle === 'pan' && !this.isCropped) return false
    this.#drag = { handle, crop: this.crop, area: this.area }
    return true
  }

  /**
   * `dx` and `dy` tell how far the pointer has moved, in shares of the preview. With "pan", the picture follows the pointer, so
   * the visible part moves the other way. A dragged edge is sent to the core only when it is released, so that viewers see a
   * single change.
   */
  drag(dx: number, dy: number) {
    if (!this.#drag) return
    const { handle, crop, area } = this.#drag
    const way = handle === 'pan' ? -1 : 1
    const dragged = moveHandle(handle, crop, (way * dx * crop.w) / area.w, (way * dy * crop.h) / area.h)
    if (handle === 'pan') this.#dragTo(dragged)
    else this.#show(dragged)
  }

  async drop() {
    const drag = this.#drag
    // sends what `drag` has shown last
    await this.change({})
    if (this.#drag === drag) this.#drag = undefined
  }
}
