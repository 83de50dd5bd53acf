/** Takes everything but speech out of a sound: keyboards, fans, traffic. Loaded when somebody first wants it. */
import { loadRnnoise, RnnoiseWorkletNode } from '@sapphi-red/web-noise-suppressor'
import url from '@sapphi-red/web-noise-suppressor/rnnoise.wasm?url'
import simdUrl from '@sapphi-red/web-noise-suppressor/rnnoise_simd.wasm?url'
import workletUrl from '@sapphi-red/web-noise-suppressor/rnnoiseWorklet.js?url'

const prepared = new WeakMap<AudioContext, Promise<ArrayBuffer>>()

const prepare = async (context: AudioContext) => {
  const [wasmBinary] = await Promise.all([loadRnnoise({ url, simdUrl }), context.audioWorklet.addModule(workletUrl)])
  return wasmBinary
}

export const noiseFilter = async (context: AudioContext) => {
  const preparing = prepared.get(context) ?? prepare(context)
  prepared.set(context, preparing)
  // another time it may load
  preparing.catch(() => prepared.delete(context))
  return new RnnoiseWorkletNode(context, { maxChannels: 1, wasmBinary: await preparing })
}
