/** The 52 cards, and the shuffle that every game uses. */
import type { Random } from '../model/random'

export const ranks = '23456789TJQKA'
export const suits = 'CDHS'

export const standardDeck = () => [...ranks].flatMap((rank) => [...suits].map((suit) => `card:${rank}${suit}`))

/** Shuffles in place; every order is as likely as any other. */
export const shuffleList = (items: unknown[], random: Random) => {
  for (let left = items.length; left > 1; left--) {
    const chosen = random.below(left)
    ;[items[left - 1], items[chosen]] = [items[chosen], items[left - 1]]
  }
}
