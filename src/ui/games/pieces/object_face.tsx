/** What each object on a free table looks like, its size, and its name for screen readers. */
import AddIcon from '@mui/icons-material/Add'
import RemoveIcon from '@mui/icons-material/Remove'
import IconButton from '@mui/material/IconButton'
import type { ReactElement } from 'react'
import type { GameIntent } from '../../../games/model/intents'
import {
  type BoardKind,
  type CounterKind,
  type DeckKind,
  type GamePicture,
  imageOf,
  type Kind,
  type Obj,
} from '../../../games/model/objects'
import type { L } from '../../../l10n/gen/l'
import { useL } from '../../../l10n/use_l'
import type { Size } from '../../../toolkit/use_size'
import { BoardGrid } from './board_grid'
import { cardName } from './card_name'
import { formatChips } from './chip_amount'
import { ChipStack } from './chips'
import { DashedBox } from './dashed_box'
import { DieFace } from './die_face'
import style from './object_face.module.css'
import { CardBack, PlayingCard } from './playing_card'
import { SheetPicture } from './sheet_picture'
import { TokenDisc } from './token_disc'

const cardWidth = 70
/**
 * Cards, decks and the place of an empty deck share this size. 98 is 70 × 1.4, the same proportion
 * as the 100 × 140 drawing of the signs on a card.
 */
export const cardSize: Size = { width: cardWidth, height: 98 }

/** The size before the object is rotated. Hands and fog aren't drawn as objects, so they have none. */
export const canvasObjectSize = (kind: Kind): Size => {
  // There is no default case, so with strict null checks a new kind without a size is a type error
  // here.
  switch (kind.t) {
    case 'zone':
    case 'board':
      return { width: kind.w, height: kind.h }
    case 'note':
      return { width: 170, height: 90 }
    case 'counter':
      return { width: 130, height: 52 }
    case 'chips':
      return { width: 48, height: 64 }
    // ObjectFace draws the die with the same 48, so the two numbers must change together.
    case 'die':
      return { width: 48, height: 48 }
    case 'token':
      return { width: kind.size, height: kind.size }
    case 'deck':
    case 'card':
      return cardSize
    case 'hand':
    case 'fog':
      return { width: 0, height: 0 }
  }
}

/**
 * The name comes from the kind alone. It is empty for hands and fog, and for a note without text.
 */
const kindLabel = (l: L, kind: Kind) => {
  switch (kind.t) {
    case 'zone':
      // The || also replaces an empty label, which ?? would keep, leaving the zone without a name.
      return kind.label || l.freeTableZone
    case 'note':
      return kind.text
    case 'counter':
      return l.freeTableCounter({ name: kind.label, value: kind.value })
    case 'chips':
      return l.gameChipCount(formatChips(kind.amount))
    case 'die':
      return l.gameDieLabel({ dieSides: kind.sides, dieValue: kind.value })
    case 'token':
      return l.gameTokenName(kind.label)
    case 'deck':
      // Only the number of cards goes into the name, so no card of the deck is named, whichever
      // side is up.
      return l.freeTableDeck(kind.cards.length)
    case 'card':
      // Without a face, cardName gives the name of a face-down card, so a hidden card isn't
      // revealed to screen readers.
      return cardName(l, kind.up ? kind.face : undefined)
    case 'board':
      return l.builderPieceKindName(kind.t)
    case 'hand':
    case 'fog':
      return ''
  }
}

export const objectLabel = (l: L, { kind, locked }: Obj) => {
  const label = kindLabel(l, kind)
  return locked ? `${label}, ${l.freeTableLocked}` : label
}

interface ObjectFaceProps {
  readonly object: Obj
  /** Returns the picture that a reference stands for. */
  readonly picture: (reference: string) => GamePicture | undefined
  /**
   * Only the buttons of a counter call this. The other kinds are drawn without sending anything.
   */
  readonly send: (intent: GameIntent) => void
}

interface CounterProps {
  readonly counter: CounterKind
  readonly id: number
  readonly send: (intent: GameIntent) => void
}

/**
 * Keeps no state of its own. A click sends the new value itself, not a difference, computed from
 * the value that is drawn, and the number changes only when a new counter is passed in.
 */
const Counter = ({ counter: { label, value }, id, send }: CounterProps) => {
  const l = useL()
  // The button's name tells the result of a click: with Points at 0, the two are called "Points:
  // -1" and "Points: 1". The id in the key keeps several counters on one table apart, as in
  // counter-down-7.
  const change = (name: string, to: number, icon: ReactElement) => (
    <IconButton
      size="small"
      color="inherit"
      data-key={`${name}-${id}`}
      aria-label={l.freeTableCounter({ name: label, value: to })}
      onClick={() => send({ t: 'counter', id, value: to })}
    >
      {icon}
    </IconButton>
  )
  return (
    <div className={style.counter}>
      {change('counter-down', value - 1, <RemoveIcon fontSize="small" />)}
      <div className={style.count}>
        <span>{label}</span>
        <strong>{value}</strong>
      </div>
      {change('counter-up', value + 1, <AddIcon fontSize="small" />)}
    </div>
  )
}

/**
 * Picture and grid are both optional and independent of each other. The grid gets the same width
 * and height as the element, so that the two match.
 */
const Board = ({ board, picture }: { readonly board: BoardKind; readonly picture: GamePicture | undefined }) => {
  const { w: width, h: height, grid } = board
  return (
    <div className={style.board} style={{ width, height }}>
      {picture && <SheetPicture picture={picture} />}
      {grid && <BoardGrid grid={grid} width={width} height={height} />}
    </div>
  )
}

/** How far the next three cards below the top one stick out, in pixels. */
const below = [2, 4, 6]

const Deck = ({ deck, picture }: { readonly deck: DeckKind; readonly picture: GamePicture | undefined }) => {
  const { cards, up } = deck
  // An empty deck keeps the size of a card but has no badge. After this check there is at least
  // one card, so the top one exists and the end of the slice below can't be negative, which would
  // count from the end of the list.
  if (cards.length === 0) return <div className={style.empty} style={cardSize} />
  // The last card in the list is the top one. A deck of 3 takes the shifts 2 and 4 and reverses
  // them, so the back that sticks out furthest comes first and the nearer one after it. A deck of
  // 1 has no backs below, and from 4 cards on there are three.
  return (
    <div className={style.deck} style={cardSize}>
      {below
        .slice(0, cards.length - 1)
        .toReversed()
        .map((shift) => (
          <span key={shift} className={style.below} style={{ translate: `${-shift}px ${-shift}px` }}>
            <CardBack width={cardWidth} />
          </span>
        ))}
      <PlayingCard code={up ? cards.at(-1) : undefined} width={cardWidth} picture={picture} />
      <span className={style.badge}>{cards.length}</span>
    </div>
  )
}

/** Draws an object so that it fills its element. */
export const ObjectFace = ({ object: { id, kind }, picture, send }: ObjectFaceProps) => {
  // The image belongs to the visible side, so the drawing components needn't choose one. A kind
  // without an image skips the lookup. The result can also be undefined, and then cards show their
  // signs or plain back, and tokens their label.
  const image = imageOf(kind)
  const shown = image ? picture(image) : undefined
  switch (kind.t) {
    case 'zone':
      return (
        <DashedBox width={kind.w} height={kind.h} color="var(--felt-line)" cornerRadius={10}>
          <span className={style.zone}>{kind.label}</span>
        </DashedBox>
      )
    case 'note':
      return <div className={style.note}>{kind.text}</div>
    case 'counter':
      return <Counter counter={kind} id={id} send={send} />
    case 'chips':
      return (
        <div className={style.chips}>
          <ChipStack amount={kind.amount} size={36} />
          {formatChips(kind.amount)}
        </div>
      )
    case 'die':
      return <DieFace sides={kind.sides} value={kind.value} size={48} />
    case 'board':
      return <Board board={kind} picture={shown} />
    case 'token':
      return <TokenDisc token={kind} picture={shown} />
    case 'deck':
      return <Deck deck={kind} picture={shown} />
    case 'card':
      // A face-down card passes no code, so PlayingCard can draw only the picture of the back or,
      // without one, the plain back.
      return <PlayingCard code={kind.up ? kind.face : undefined} width={cardWidth} picture={shown} />
    // Nothing is drawn, which agrees with the size of 0 × 0 in canvasObjectSize.
    case 'hand':
    case 'fog':
      return null
  }
}
