/**
 * Runs in the audio worklet before the noise filter. That one doesn't open the ports of its processors: told that they are
 * over, they wouldn't hear it, and the browser would keep each of them, with its memory, for as long as the page is open.
 */
const { AudioWorkletProcessor } = globalThis

globalThis.AudioWorkletProcessor = class extends AudioWorkletProcessor {
  constructor() {
    super()
    this.port.start()
  }
}
