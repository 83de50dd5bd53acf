/** The texts of a poker table: what a player did last, the name of a hand, and the lines of the log. */
import type { HandRank, PokerLog, PokerPlayer } from '../../../games/model/poker_view'
import type { L } from '../../../l10n/gen/l'
import { formatChips } from '../pieces/chip_amount'

/**
 * What a seat shows about its player's latest move. The amount is formatted up front, though
 * checks and folds don't use it.
 */
const lastAction = (l: L, { move, amount }: NonNullable<PokerPlayer['last']>) => {
  const chips = formatChips(amount)
  switch (move) {
    case 'post':
      return l.pokerPosted(chips)
    case 'check':
      return l.pokerChecked
    case 'call':
      return l.pokerCalled(chips)
    case 'bet':
      return l.pokerBet(chips)
    case 'raise':
      return l.pokerRaised(chips)
    case 'allIn':
      return l.pokerAllInAmount(chips)
    case 'fold':
      return l.pokerFolded
  }
}

/**
 * The order matters. A player who is to act may still have an earlier move, which must not hide
 * that they are thinking. Folded and waiting players get a fixed text whatever they did last.
 * Everyone else shows their last move, or undefined if there is none, which callers have to leave
 * out.
 */
export const seatStatus = (l: L, { status, last }: PokerPlayer, isToAct: boolean) => {
  if (isToAct) return l.pokerThinking
  if (status === 'folded') return l.pokerFolded
  if (status === 'waiting') return l.pokerNextHand
  return last && lastAction(l, last)
}

/**
 * Hands made of equal cards are named by the plural of their rank, the others by the single card.
 * Two pair and full house mention only the one rank they are given.
 */
export const handDescription = (l: L, { category, rank, kicker }: HandRank) => {
  const one = l.gameCardRankName(rank)
  const many = l.pokerRankPlural(rank)
  switch (category) {
    case 'highCard':
      return l.pokerHighCard(one)
    case 'pair':
      // The kicker is named only for a pair, and only if there is one.
      return kicker ? l.pokerPairKicker({ ranks: many, kicker: l.gameCardRankName(kicker) }) : l.pokerPair(many)
    case 'twoPair':
      return l.pokerTwoPair(many)
    case 'trips':
      return l.pokerThreeOfAKind(many)
    case 'straight':
      return l.pokerStraight(one)
    case 'flush':
      return l.pokerFlush(one)
    case 'fullHouse':
      return l.pokerFullHouse(many)
    case 'quads':
      return l.pokerFourOfAKind(many)
    case 'straightFlush':
      return l.pokerStraightFlush(one)
  }
}

/** A line of the log. Dealt cards are drawn after its text. */
export const logText = (l: L, { kind, name, you, amount: chips }: PokerLog) => {
  // Formatted for every kind, although checks, folds and dealt cards ignore it.
  const amount = formatChips(chips)
  // Moves and wins have two wordings, because the person is addressed as you and others by name.
  // The three streets need neither name nor amount.
  switch (kind) {
    case 'posts':
      return you ? l.pokerYouPost(amount) : l.pokerPosts({ name, amount })
    case 'checks':
      return you ? l.pokerYouCheck : l.pokerChecks(name)
    case 'calls':
      return you ? l.pokerYouCall(amount) : l.pokerCalls({ name, amount })
    case 'bets':
      return you ? l.pokerYouBet(amount) : l.pokerBets({ name, amount })
    case 'raises':
      return you ? l.pokerYouRaise(amount) : l.pokerRaises({ name, amount })
    case 'allIn':
      return you ? l.pokerYouAllIn(amount) : l.pokerGoesAllIn({ name, amount })
    case 'folds':
      return you ? l.pokerYouFold : l.pokerFolds(name)
    case 'wins':
      return you ? l.pokerYouWin(amount) : l.pokerWins({ name, amount })
    case 'flop':
      return l.pokerFlop
    case 'turn':
      return l.pokerTurn
    case 'river':
      return l.pokerRiver
    // never written, because each hand begins with an empty log
    case 'newHand':
      return ''
  }
}
