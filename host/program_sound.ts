/**
 * Records the sound of one program, or of all but Velwyn, as one mix: 48 kHz, stereo, 16 bits, in pieces of 20 ms. Pieces also
 * come while nothing plays.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { Mailbox } from './mailbox'
import { playingSounds, toolEnvironment } from './playing_programs'

const pieceMs = 20
/** Of both channels. */
const samplesInPiece = 2 * 48 * pieceMs
const bytesInPiece = 2 * samplesInPiece
/** How much of a sound is buffered before it is mixed in, so that a busy machine causes no gaps. */
const bufferedFirst = 2 * bytesInPiece
/** Older sound is dropped, so that the mix never lags behind by more. */
const mostBuffered = 10 * bytesInPiece
/** Half a second. If the page asks later than that, older pieces are lost. */
const mostWaiting = 25

/** Records one of the sounds that a program plays. */
class SoundRecorder {
  #waiting = Buffer.alloc(0)
  #isBuffered = false
  readonly #process: ChildProcess

  constructor(index: number) {
    const format = ['--raw', '--format=s16le', '--rate=48000', '--channels=2', `--latency-msec=${pieceMs}`]
    const recorder = spawn('parec', [`--monitor-stream=${index}`, ...format], {
      stdio: ['ignore', 'pipe', 'ignore'],
      env: toolEnvironment(),
    })
    recorder.on('error', () => {})
    recorder.stdout.on('data', (sound: Buffer) => {
      const all = Buffer.concat([this.#waiting, sound])
      const tooMuch = Math.max(0, all.length - mostBuffered)
      // four bytes are one sample of each channel: cutting between them would exchange left and right
      this.#waiting = all.subarray(Math.ceil(tooMuch / 4) * 4)
    })
    this.#process = recorder
  }

  addTo(piece: Int32Array) {
    // a sound that ran dry begins again only when enough of it is buffered
    const needed = this.#isBuffered ? bytesInPiece : bytesInPiece + bufferedFirst
    this.#isBuffered = this.#waiting.length >= needed
    if (!this.#isBuffered) return
    for (let i = 0; i < samplesInPiece; i++) piece[i] = (piece[i] ?? 0) + this.#waiting.readInt16LE(2 * i)
    this.#waiting = this.#waiting.subarray(bytesInPiece)
  }

  end() {
    this.#process.kill()
  }
}

/** Records and mixes all sounds of one program, or of all but Velwyn. */
class Recording {
  readonly #recorders = new Map<number, SoundRecorder>()
  readonly #pieces = new Mailbox<Uint8Array>(mostWaiting)
  readonly #timer = setInterval(() => this.#mix(), pieceMs)
  /** Prints a line whenever a sound begins or ends. */
  readonly #watcher: ChildProcess
  #mixedUpTo = Date.now()
  #isUpdating = false
  #isOutdated = false
  #ended = false

  /** Without a program's id, all programs are recorded. `playingSounds` leaves Velwyn out. */
  constructor(private readonly programId: number | undefined) {
    const watcher = spawn('pactl', ['subscribe'], { stdio: ['ignore', 'pipe', 'ignore'], env: toolEnvironment() })
    watcher.on('error', () => {})
    watcher.stdout.on('data', (lines: Buffer) => {
      if (lines.includes('sink-input')) this.#updateRecorders()
    })
    this.#watcher = watcher
    this.#updateRecorders()
  }

  take(pageGone: AbortSignal) {
    return this.#pieces.take(pageGone)
  }

  end() {
    this.#ended = true
    clearInterval(this.#timer)
    this.#watcher.kill()
    for (const recorder of this.#recorders.values()) recorder.end()
  }

  async #updateRecorders() {
    this.#isOutdated = true
    if (this.#isUpdating) return
    this.#isUpdating = true
    while (this.#isOutdated && !this.#ended) {
      this.#isOutdated = false
      const playing = (await playingSounds()) ?? []
      this.#record(playing.filter(({ programId }) => this.programId === undefined || programId === this.programId))
    }
    this.#isUpdating = false
  }

  #record(playing: readonly { readonly index: number }[]) {
    if (this.#ended) return
    const wanted = new Set(playing.map(({ index }) => index))
    for (const [index, recorder] of this.#recorders) {
      if (wanted.has(index)) continue
      recorder.end()
      this.#recorders.delete(index)
    }
    for (const index of wanted) if (!this.#recorders.has(index)) this.#recorders.set(index, new SoundRecorder(index))
  }

  #mix() {
    const now = Date.now()
    // the machine slept, or its clock was set
    if (Math.abs(now - this.#mixedUpTo) > mostWaiting * pieceMs) this.#mixedUpTo = now
    for (; this.#mixedUpTo + pieceMs <= now; this.#mixedUpTo += pieceMs) {
      const sum = new Int32Array(samplesInPiece)
      for (const recorder of this.#recorders.values()) recorder.addTo(sum)
      const piece = Int16Array.from(sum, (number) => Math.max(-32768, Math.min(32767, number)))
      this.#pieces.put(new Uint8Array(piece.buffer))
    }
  }
}

/** The running recordings of the page. */
export class Recordings {
  readonly #running = new Map<number, Recording>()
  #nextNumber = 1

  /** Resolves with the recording's number, or undefined if this system can't record programs. */
  async begin(programId: number | undefined, pageGone: AbortSignal) {
    if (!(await playingSounds()) || pageGone.aborted) return undefined
    const number = this.#nextNumber++
    this.#running.set(number, new Recording(programId))
    pageGone.addEventListener('abort', () => this.end(number), { once: true })
    return number
  }

  async take(number: number, pageGone: AbortSignal) {
    return (await this.#running.get(number)?.take(pageGone)) ?? []
  }

  end(number: number) {
    this.#running.get(number)?.end()
    this.#running.delete(number)
  }
}
