/** Combines several pictures into one video track. A worker draws them. */
import { Owner } from '../../../src/platform/owner'
import type { Arrangement, ComposingOrder, Ground, Layer } from './composing_worker'
import { type Area, filling } from './framing'

/** A layer whose picture fills its area. */
export const layer = (name: string, area: Area): Layer => ({
  name,
  area,
  framing: filling,
  isMirrored: false,
  rounding: 0,
  border: '',
})

export class Composer extends Owner {
  readonly track = new MediaStreamTrackGenerator({ kind: 'video' })
  /** The size of the lowest layer's picture; undefined before its first one. */
  ground: Ground | undefined
  /** Called when the worker has failed: the track gets no more pictures. */
  onFault: () => void = () => {}
  readonly #worker = new Worker(new URL('./composing_worker.ts', import.meta.url), { type: 'module' })

  constructor(fps: number) {
    super()
    const out = this.track.writable
    this.#order({ kind: 'begin', out, fps }, out)
    this.own(() => {
      this.#order({ kind: 'end' })
      this.track.stop()
    })
    this.#worker.onmessage = ({ data }: MessageEvent<Ground>) => {
      this.ground = data
    }
    this.#worker.onerror = () => this.onFault()
  }

  /** Sets the track that a layer shows. Its arrangement stays as it is. */
  film(name: string, track: MediaStreamTrack) {
    const { readable } = new MediaStreamTrackProcessor({ track: track as MediaStreamVideoTrack })
    this.#order({ kind: 'film', name, pictures: readable }, readable)
  }

  arrange(arrangement: Arrangement) {
    this.#order({ kind: 'arrange', ...arrangement })
  }

  #order(order: ComposingOrder, ...handedOver: readonly Transferable[]) {
    this.#worker.postMessage(order, [...handedOver])
  }
}
