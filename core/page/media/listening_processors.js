/**
 * Loaded into the audio worklet before the noise filter, whose processors don't open their message ports. Without this they
 * would never get the message to end, and the browser would keep each of them in memory for as long as the page is open.
 */
const { AudioWorkletProcessor } = globalThis

globalThis.AudioWorkletProcessor = class extends AudioWorkletProcessor {
  constructor() {
    super()
    this.port.start()
  }
}
