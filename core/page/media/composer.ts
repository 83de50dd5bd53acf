/** Several pictures as one track: a worker draws them. */
import { Owner } from '../../../src/platform/owner'
import type { Arrangement, ComposingOrder, Ground, Layer } from './composing_worker'
import { type Area, filling } from './framing'

/** A picture that fills its room. */
export const layer = (name: string, room: Area): Layer => ({
  name,
  room,
  framing: filling,
  isMirrored: false,
  rounding: 0,
  border: '',
})

export class Composer extends Owner {
  readonly track = new MediaStreamTrackGenerator({ kind: 'video' })
  /** The picture of the lowest layer, once there is one. */
  ground: Ground | undefined
  /** The worker has ended: the track gives nothing more. */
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

  /** The pictures of a layer; it goes on where it was. */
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
