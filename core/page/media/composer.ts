/** Several pictures as one track: a worker draws them. */
import { Owner } from '../../../src/platform/owner'
import type { ComposingOrder, Layer } from './composing_worker'

export class Composer extends Owner {
  readonly track = new MediaStreamTrackGenerator({ kind: 'video' })
  readonly #worker = new Worker(new URL('./composing_worker.ts', import.meta.url), { type: 'module' })

  constructor(fps: number) {
    super()
    const out = this.track.writable
    this.#order({ kind: 'begin', out, fps }, out)
    this.own(() => {
      this.#worker.terminate()
      this.track.stop()
    })
  }

  /** The pictures of a layer; it goes on where it was. */
  film(name: string, track: MediaStreamTrack) {
    const { readable } = new MediaStreamTrackProcessor({ track: track as MediaStreamVideoTrack })
    this.#order({ kind: 'film', name, pictures: readable }, readable)
  }

  /** The lowest first. */
  arrange(layers: readonly Layer[]) {
    this.#order({ kind: 'arrange', layers })
  }

  #order(order: ComposingOrder, ...handedOver: readonly Transferable[]) {
    this.#worker.postMessage(order, [...handedOver])
  }
}
