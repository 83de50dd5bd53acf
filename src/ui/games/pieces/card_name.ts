/** Reads the code of a card, and names the card in the person's language. */
import type { L } from '../../../l10n/gen/l'

interface CardParts {
  /** One of "23456789TJQKA". */
  readonly rank: string
  /** One of "CDHS". */
  readonly suit: string
}

/** Undefined for a joker, a back or a picture. */
export const parseCardCode = (code: string): CardParts | undefined => {
  const [, rank, suit] = /^card:(?!JK)(.)(.)$/.exec(code) ?? []
  return rank && suit ? { rank, suit } : undefined
}

export const isRedSuit = (suit: string) => suit === 'H' || suit === 'D'

export const rankLabel = (rank: string) => (rank === 'T' ? '10' : rank)

/** The card's name for screen readers. If the person may not see the card, there is no code. */
export const cardName = (l: L, code = '') => {
  if (code.startsWith('card:JK')) return l.freeTableJoker
  // pictures have no name, so the card is named by its number on their sheet: "piece:events#2" is "Card 3"
  const [, cell] = /^(?:piece|asset):.+[#/](\d+)$/.exec(code) ?? []
  if (cell) return `${l.builderPieceKindName('card')} ${Number(cell) + 1}`
  const card = parseCardCode(code)
  return card
    ? l.freeTableCard({ rank: l.gameCardRankName(card.rank), suit: l.freeTableSuit(card.suit) })
    : l.gameFaceDownCard
}

export const cardNames = (l: L, codes: readonly (string | undefined)[]) =>
  codes.map((code) => cardName(l, code)).join(', ')
