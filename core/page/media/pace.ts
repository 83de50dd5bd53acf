/**
 * Adapts the size and rate of the pictures that are sent. If the encoder or the connection falls behind, single pictures are
 * left out. If that goes on, all get smaller or fewer, until there was no such problem for a while.
 */
export interface Quality {
  readonly height: number
  readonly fps: number
}

const periodMs = 2000
const mostLeftOut = 0.3
const recoverAfterMs = 30_000

/** Fractions of the wished quality. */
const steps = [
  { height: 1, fps: 1 },
  { height: 1, fps: 1 / 2 },
  { height: 2 / 3, fps: 1 / 2 },
  { height: 1 / 2, fps: 1 / 2 },
  { height: 1 / 2, fps: 1 / 4 },
] as const

export class AdaptiveQuality {
  #step = 0
  #since: number | undefined
  #changedAt = 0
  #due = 0
  #leftOut = 0

  constructor(public wish: Quality) {}

  get current(): Quality {
    const { height, fps } = steps[this.#step] ?? steps[0]
    return { height: Math.round(this.wish.height * height), fps: Math.max(1, Math.round(this.wish.fps * fps)) }
  }

  get isReduced() {
    return this.#step > 0
  }

  /** Call this for each picture that was due, whether it was sent or left out. */
  count(now: number, isLeftOut: boolean) {
    this.#since ??= now
    this.#due++
    if (isLeftOut) this.#leftOut++
    if (now - this.#since < periodMs) return
    const isTooMuch = this.#leftOut > this.#due * mostLeftOut
    this.#since = now
    this.#due = 0
    this.#leftOut = 0
    if (isTooMuch && this.#step < steps.length - 1) this.#change(now, this.#step + 1)
    else if (isTooMuch) this.#changedAt = now
    else if (this.isReduced && now - this.#changedAt >= recoverAfterMs) this.#change(now, this.#step - 1)
  }

  #change(now: number, step: number) {
    this.#step = step
    this.#changedAt = now
  }
}
