/** Random numbers: real ones for games between people, repeatable ones for simulated games and tests. */
export interface Random {
  /** A whole number from 0 to `limit` - 1. */
  below(limit: number): number
  /** From 0 up to, but not including, 1. */
  fraction(): number
}

export const systemRandom: Random = {
  below: (limit) => Math.floor(systemRandom.fraction() * limit),
  fraction() {
    const [high = 0, low = 0] = crypto.getRandomValues(new Uint32Array(2))
    return ((high >>> 5) * 2 ** 26 + (low >>> 6)) / 2 ** 53
  },
}

/** The same seed gives the same sequence. The algorithm is Mulberry32. */
export const seededRandom = (seed: number): Random => {
  let state = seed
  const fraction = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  return { fraction, below: (limit) => Math.floor(fraction() * limit) }
}
