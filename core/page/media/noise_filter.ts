/** Removes everything but speech from a sound, such as keyboards, fans and traffic. Loaded when it is first used. */
import { loadRnnoise, RnnoiseWorkletNode } from '@sapphi-red/web-noise-suppressor'
import url from '@sapphi-red/web-noise-suppressor/rnnoise.wasm?url'
import simdUrl from '@sapphi-red/web-noise-suppressor/rnnoise_simd.wasm?url'
import workletUrl from '@sapphi-red/web-noise-suppressor/rnnoiseWorklet.js?url'
import listeningUrl from './listening_processors.js?url&no-inline'

const prepared = new WeakMap<AudioContext, Promise<ArrayBuffer>>()

const loadProcessors = async ({ audioWorklet }: AudioContext) => {
  // has to be first: it makes the filter's processors listen to messages, such as the one to end
  await audioWorklet.addModule(listeningUrl)
  await audioWorklet.addModule(workletUrl)
}

const prepare = async (context: AudioContext) => {
  const [wasmBinary] = await Promise.all([loadRnnoise({ url, simdUrl }), loadProcessors(context)])
  return wasmBinary
}

export const noiseFilter = async (context: AudioContext) => {
  const preparing = prepared.get(context) ?? prepare(context)
  prepared.set(context, preparing)
  // if loading fails, the next call tries again
  preparing.catch(() => prepared.delete(context))
  return new RnnoiseWorkletNode(context, { maxChannels: 1, wasmBinary: await preparing })
}
