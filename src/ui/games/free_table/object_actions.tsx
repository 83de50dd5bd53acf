/** The menu of an object on a free table, and what a press on the object does. */
import HandIcon from '@mui/icons-material/BackHandOutlined'
import DiceIcon from '@mui/icons-material/CasinoOutlined'
import FlipIcon from '@mui/icons-material/Flip'
import PeopleIcon from '@mui/icons-material/Groups'
import UnlockIcon from '@mui/icons-material/LockOpen'
import LockIcon from '@mui/icons-material/LockOutlined'
import TakeIcon from '@mui/icons-material/NorthEast'
import TurnIcon from '@mui/icons-material/RotateRight'
import ShuffleIcon from '@mui/icons-material/Shuffle'
import type { GameIntent } from '../../../games/model/intents'
import type { Obj } from '../../../games/model/objects'
import { tr } from '../../../l10n/locales'
import { type Action, actionsOf } from '../../../toolkit/actions'
import { cardStep, clearPlace } from './clear_place'

/**
 * Turns an object's kind and lock, and whether the person has a hand, into intents; the object
 * itself is never changed here. The menu's entries pass their intent to `send` when they are run,
 * while a press only gets its intent returned and leaves the sending to the caller. Both offer
 * drawing under the same condition: the deck has cards and the person has a hand.
 */
interface Table {
  /** The person has a hand at this table. */
  readonly hasHand: boolean
  readonly objects: ReadonlyMap<number, Obj>
  readonly send: (intent: GameIntent) => void
}

export const objectActions = (object: Obj, { hasHand, objects, send }: Table) => {
  const { id, x, y, rot, locked, kind } = object
  // The key comes from the label, so labels must differ within one menu. Flipping is listed twice,
  // but an object is either a card or a deck.
  const action = (label: string, Icon: typeof FlipIcon, intent: GameIntent): Action => ({
    key: `obj-action-${label}`,
    label,
    icon: <Icon fontSize="small" />,
    run: () => send(intent),
  })
  // The deck itself doesn't block the starting place, because a distance of exactly one step isn't
  // covered. It is a function so that the search runs only for a deck with cards.
  const besideDeck = () => clearPlace(objects.values(), { x: x + cardStep.x, y }, 'x')
  const isCard = kind.t === 'card'
  const isDeck = kind.t === 'deck' && kind.cards.length > 0
  // Being locked changes only the last entry. The angle isn't wrapped here: a card at 270 sends
  // 360.
  return actionsOf(
    isCard && action(tr.gameFlip, FlipIcon, { t: 'flip', id }),
    isCard && hasHand && action(tr.freeTableIntoHand, HandIcon, { t: 'tohand', card: id }),
    isCard && action(tr.freeTableTurn, TurnIcon, { t: 'rotate', id, rot: rot + 90 }),
    isDeck && hasHand && action(tr.freeTableDraw, HandIcon, { t: 'draw', deck: id, n: 1 }),
    isDeck && action(tr.freeTableTakeTop, TakeIcon, { t: 'take', deck: id, ...besideDeck(), up: true }),
    isDeck && action(tr.freeTableShuffle, ShuffleIcon, { t: 'shuffle', deck: id }),
    isDeck && action(tr.freeTableDealOne, PeopleIcon, { t: 'deal', deck: id, n: 1 }),
    isDeck && action(tr.gameFlip, FlipIcon, { t: 'flip', id }),
    kind.t === 'die' && action(tr.gameRoll, DiceIcon, { t: 'roll', id }),
    locked
      ? action(tr.freeTableUnlock, UnlockIcon, { t: 'lock', id, locked: false })
      : action(tr.freeTableLock, LockIcon, { t: 'lock', id, locked: true }),
  )
}

/** What a press on the object does; undefined if it does nothing. */
export const tapIntent = ({ id, kind }: Obj, hasHand: boolean): GameIntent | undefined => {
  if (kind.t === 'die') return { t: 'roll', id }
  if (kind.t === 'card') return { t: 'flip', id }
  // An empty deck, or a person without a hand, gives undefined, so the press sends nothing.
  return kind.t === 'deck' && kind.cards.length > 0 && hasHand ? { t: 'draw', deck: id, n: 1 } : undefined
}
