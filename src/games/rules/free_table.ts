/**
 * Tables without rules: cards, dice and pieces lie where people put them. Every seat has a hand, which is an object that can't
 * be moved. Views contain no card that the person may not see: those in other hands, in decks and face down.
 */
import { CoreError } from '../../core_bridge/native_core'
import { type GameIntent, type IntentOf, moveNotAllowed } from '../model/intents'
import { list, mostItems, shape, type Value, whole } from '../model/json'
import { type DeckKind, isKind, type Kind, type Obj, type ObjOf, objectMap } from '../model/objects'
import type { Player } from '../model/table_view'
import { shuffleList, standardDeck } from './cards'
import { GameTable } from './table'

const FreeState = shape({
  objects: objectMap,
  nextId: whole(1),
  /** How many cards each player is dealt at the start, by deck. */
  startingHands: list(shape({ deck: whole(), cards: whole() })),
  /** Slots of the players who have been dealt these cards. */
  served: list(whole()),
  /** Decks whose cards still lie in the order that the game's maker chose. */
  ordered: list(whole()),
  /** Slots of the players who sat there when the table was saved, and who haven't come back since it was loaded. */
  awaited: list(whole()),
})
type FreeState = Value<typeof FreeState>

type Card = string | undefined

/** Hands have the ids from 100, in the order of the seats. No game on these tables has more than ten. */
const firstHandId = 100
const lastHandId = 109
export const isHandId = (id: number) => id >= firstHandId && id <= lastHandId

/** The deck of a new table. */
const deckId = 1
const deckX = 460
const deckY = 240

/** An object as it lies on a new table. */
export const objectAt = (id: number, x: number, y: number, z: number, kind: Kind): Obj => ({
  id,
  x,
  y,
  z,
  rot: 0,
  locked: false,
  layer: 'all',
  kind,
})

export const backOf = (card: Card) =>
  card?.startsWith('piece:') ? `piece:${card.slice('piece:'.length).split('#')[0]}#back` : 'card:back'

/** Replaces each card of an object that isn't visible to everybody. */
const withHidden = (kind: Kind, replace: (card: Card) => Card): Kind => {
  switch (kind.t) {
    case 'card':
      return kind.up ? kind : { ...kind, face: replace(kind.face) }
    case 'deck':
      return {
        ...kind,
        cards: kind.cards.map((card, at) => (kind.up && at === kind.cards.length - 1 ? card : replace(card))),
      }
    case 'hand':
      return kind.shown ? kind : { ...kind, cards: kind.cards.map(replace) }
    default:
      return kind
  }
}

/**
 * An object without the cards that aren't visible to everybody. The result is cached, so that unchanged objects aren't drawn
 * again.
 */
const concealed = new WeakMap<Obj, Obj>()
const conceal = (object: Obj) => {
  let result = concealed.get(object)
  if (!result) {
    const kind = withHidden(object.kind, () => undefined)
    result = kind === object.kind ? object : { ...object, kind }
    concealed.set(object, result)
  }
  return result
}

/** Whether the table is below its limit of objects. Cards in decks and hands count too, since each may be put on the table. */
export const hasRoom = ({ objects }: FreeState) => {
  let items = 0
  for (const { kind } of objects.values()) items += 1 + (kind.t === 'deck' || kind.t === 'hand' ? kind.cards.length : 0)
  return items <= mostItems
}

export class FreeTable extends GameTable<FreeState> {
  protected readonly stateForm = FreeState
  protected state: FreeState = {
    objects: new Map(),
    nextId: 1,
    startingHands: [],
    served: [],
    ordered: [],
    awaited: [],
  }

  protected override isValidState(state: FreeState) {
    return hasRoom(state) && this.seats.every((_, seat) => isKind(state.objects.get(firstHandId + seat), 'hand'))
  }

  /** Decks are shuffled for the file, so that nobody can load it to learn which cards come next at this table. */
  protected override get stateForFile(): FreeState {
    return { ...this.state, objects: this.#shuffledDecks() }
  }

  override markAllGone() {
    this.state = { ...this.state, awaited: this.seats.flatMap((player) => player?.slot ?? []) }
    super.markAllGone()
  }

  protected override peopleChanged() {
    const { awaited } = this.state
    const isBack = (slot: number) => this.playing.some((player) => player.slot === slot)
    // a second player of the saved table is back, so nobody can look at its hidden cards alone
    const hasWitness = awaited.some((slot) => slot !== this.setting.host && isBack(slot))
    const stillAway = hasWitness ? [] : awaited.filter((slot) => this.seatOf(slot) !== undefined && !isBack(slot))
    if (stillAway.length < awaited.length) this.state = { ...this.state, awaited: stillAway }
  }

  /**
   * Called before somebody sees a hidden card. A person could load a saved table, look at all its cards alone, and then go on
   * playing at the original one. So unless another of its players is back, this first mixes the hidden cards, without those of
   * players who are there. Each hand keeps its number of cards.
   */
  #mixUnseenCards() {
    const { awaited } = this.state
    if (awaited.length === 0) return
    const seats = awaited.map((slot) => this.seatOf(slot))
    const takesPart = ({ id, kind }: Obj) => {
      if (kind.t === 'deck') return !kind.up && !this.state.ordered.includes(id)
      return kind.t !== 'hand' || seats.includes(kind.owner)
    }
    const objects = this.#withMixedCards((object, card) => (takesPart(object) ? backOf(card) : undefined))
    this.state = { ...this.state, objects, awaited: [] }
  }

  #shuffledDecks() {
    return this.#withMixedCards(({ id, kind }) =>
      kind.t === 'deck' && !this.state.ordered.includes(id) ? `${id}` : undefined,
    )
  }

  /** Shuffles the hidden cards of each pile. `pileOf` names the pile of a card; cards without one stay where they are. */
  #withMixedCards(pileOf: (object: Obj, card: Card) => string | undefined) {
    const piles = new Map<string, Card[]>()
    const replaceCards = (replace: (pile: Card[], card: Card) => Card) =>
      [...this.state.objects.values()].map((object) => {
        const kind = withHidden(object.kind, (card) => {
          const name = pileOf(object, card)
          if (name === undefined) return card
          const pile = piles.get(name) ?? []
          piles.set(name, pile)
          return replace(pile, card)
        })
        return kind === object.kind ? object : { ...object, kind }
      })
    // the first run only collects the cards; the second one puts them back in their new order
    replaceCards((pile, card) => {
      pile.push(card)
      return card
    })
    for (const pile of piles.values()) shuffleList(pile, this.setting.random)
    return new Map(replaceCards((pile) => pile.pop()).map((object) => [object.id, object]))
  }

  protected override begin() {
    this.layHands()
    if (this.setting.kind === 'freeDice') return this.#layDice()
    const cards = standardDeck()
    shuffleList(cards, this.setting.random)
    const deck = objectAt(deckId, deckX, deckY, 1, { t: 'deck', cards, back: 'card:back', up: false })
    this.lay([deck])
    if (this.setting.kind === 'crazyEights') {
      this.dealStartingHands(deckId, 5)
      const face = this.#takeTop(deckId)
      this.lay([objectAt(2, 580, 240, 2, { t: 'card', face, back: 'card:back', up: true })])
    }
  }

  #layDice() {
    const die = (id: number, x: number, y: number, sides: number, value: number) =>
      objectAt(id, x, y, 2, { t: 'die', sides, value })
    this.lay([
      ...[1, 2, 3, 4, 5].map((value) => die(value, 310 + 70 * value, 260, 6, value)),
      die(6, 380, 360, 20, 20),
      die(7, 460, 360, 8, 8),
      objectAt(8, 560, 380, 1, { t: 'chips', amount: 500, owner: 0 }),
      objectAt(9, 120, 120, 0, { t: 'counter', value: 0, label: 'Score' }),
    ])
  }

  protected layHands() {
    this.put(
      this.seats.map((_, seat) => ({
        ...objectAt(firstHandId + seat, 0, 0, 0, { t: 'hand', owner: seat, cards: [], shown: false }),
        locked: true,
      })),
    )
  }

  /** Adds objects when the table is set up. Later objects get higher ids. */
  protected lay(objects: readonly Obj[]) {
    this.put(objects)
    this.state = { ...this.state, nextId: Math.max(this.state.nextId, ...objects.map(({ id }) => id + 1)) }
  }

  protected put(objects: readonly Obj[]) {
    const all = new Map(this.state.objects)
    for (const object of objects) all.set(object.id, object)
    this.state = { ...this.state, objects: all }
  }

  #remove(id: number) {
    const objects = new Map(this.state.objects)
    objects.delete(id)
    this.state = { ...this.state, objects }
  }

  #find(id: number) {
    const object = this.state.objects.get(id)
    if (!object || object.kind.t === 'hand') throw new CoreError('no such entry')
    return object
  }

  #findKind<Tag extends Kind['t']>(id: number, tag: Tag): ObjOf<Tag> {
    const object = this.state.objects.get(id)
    if (!isKind(object, tag)) throw new CoreError(tag === 'card' ? 'no such card' : 'no such entry')
    return object
  }

  #hand(seat: number) {
    return this.#findKind(firstHandId + seat, 'hand')
  }

  #setHand(seat: number, cards: readonly Card[]) {
    const hand = this.#hand(seat)
    this.put([{ ...hand, kind: { ...hand.kind, cards, shown: false } }])
  }

  #setDeck(deck: ObjOf<'deck'>, changes: Partial<DeckKind>) {
    this.put([{ ...deck, kind: { ...deck.kind, ...changes } }])
  }

  #takeTop(id: number) {
    this.#mixUnseenCards()
    const deck = this.#findKind(id, 'deck')
    this.#setDeck(deck, { cards: deck.kind.cards.slice(0, -1) })
    return deck.kind.cards.at(-1)
  }

  /** Deals one card to each player who is there, in several rounds, until the deck is empty. */
  protected deal(id: number, rounds: number) {
    for (let round = 0; round < rounds; round++) {
      this.seats.forEach((_, seat) => {
        if (this.isThere(seat) && this.#findKind(id, 'deck').kind.cards.length > 0) this.#draw(id, seat)
      })
    }
  }

  protected dealStartingHands(deck: number, cards: number) {
    this.deal(deck, cards)
    const startingHands = [...this.state.startingHands, { deck, cards }]
    this.state = { ...this.state, startingHands, served: this.seats.flatMap((player) => player?.slot ?? []) }
  }

  /** A player who comes later is dealt the starting cards too, but not a second time after leaving and coming back. */
  protected override seatTaken(seat: number, { slot }: Player) {
    const { startingHands, served } = this.state
    if (served.includes(slot)) return
    for (const { deck, cards } of startingHands) for (let card = 0; card < cards; card++) this.#draw(deck, seat)
    this.state = { ...this.state, served: [...served, slot] }
  }

  #draw(id: number, seat: number) {
    if (this.#findKind(id, 'deck').kind.cards.length === 0) return
    this.#setHand(seat, [...this.#hand(seat).kind.cards, this.#takeTop(id)])
  }

  #topZ() {
    let highest = 0
    for (const { z } of this.state.objects.values()) highest = Math.max(highest, z)
    return highest + 1
  }

  #putCard({ face, back, up = true }: { face: Card; back: string; up?: boolean }, x: number, y: number) {
    let id = this.state.nextId
    while (isHandId(id)) id++
    this.put([objectAt(id, x, y, this.#topZ(), { t: 'card', face, back, up })])
    this.state = { ...this.state, nextId: id + 1 }
  }

  protected play(seat: number, intent: GameIntent) {
    switch (intent.t) {
      case 'move':
        return this.#move(intent)
      case 'flip':
        return this.#flip(intent.id)
      case 'rotate':
        return this.put([{ ...this.#find(intent.id), rot: ((intent.rot % 360) + 360) % 360 }])
      case 'lock':
        return this.put([{ ...this.#find(intent.id), locked: intent.locked }])
      case 'roll': {
        const die = this.#findKind(intent.id, 'die')
        return this.put([{ ...die, kind: { ...die.kind, value: this.setting.random.below(die.kind.sides) + 1 } }])
      }
      case 'counter': {
        const counter = this.#findKind(intent.id, 'counter')
        return this.put([{ ...counter, kind: { ...counter.kind, value: intent.value } }])
      }
      case 'shuffle': {
        const deck = this.#findKind(intent.deck, 'deck')
        const cards = [...deck.kind.cards]
        shuffleList(cards, this.setting.random)
        this.state = { ...this.state, ordered: this.state.ordered.filter((id) => id !== deck.id) }
        return this.#setDeck(deck, { cards, up: false })
      }
      case 'deal':
        return this.deal(intent.deck, 1)
      case 'draw':
        return this.#draw(intent.deck, seat)
      case 'take': {
        const { back, cards } = this.#findKind(intent.deck, 'deck').kind
        if (cards.length === 0) throw new CoreError('no such card')
        return this.#putCard({ face: this.#takeTop(intent.deck), back }, intent.x, intent.y)
      }
      case 'tohand': {
        this.#mixUnseenCards()
        const { face } = this.#findKind(intent.card, 'card').kind
        this.#remove(intent.card)
        return this.#setHand(seat, [...this.#hand(seat).kind.cards, face])
      }
      case 'play': {
        const { cards } = this.#hand(seat).kind
        if (intent.index < 0 || intent.index >= cards.length) throw new CoreError('no such card')
        const face = cards[intent.index]
        this.#setHand(seat, cards.toSpliced(intent.index, 1))
        return this.#putCard({ face, back: backOf(face) }, intent.x, intent.y)
      }
      default:
        throw new CoreError(moveNotAllowed)
    }
  }

  #flip(id: number) {
    this.#mixUnseenCards()
    const object = this.#find(id)
    if (isKind(object, 'card')) this.put([{ ...object, kind: { ...object.kind, up: !object.kind.up } }])
    else if (isKind(object, 'deck'))
      this.#setDeck(object, { cards: object.kind.cards.toReversed(), up: !object.kind.up })
  }

  #move({ id, x, y, done }: IntentOf<'move'>) {
    // a card that is dropped on an open deck becomes visible
    if (done && isKind(this.state.objects.get(id), 'card')) this.#mixUnseenCards()
    const object = this.#find(id)
    if (object.locked) throw new CoreError(moveNotAllowed)
    if (!done) return this.put([{ ...object, x, y, z: this.#topZ() }])
    const deck = isKind(object, 'card') ? this.#deckAt(x, y) : undefined
    if (deck && isKind(object, 'card')) {
      this.#remove(id)
      return this.#setDeck(deck, { cards: [...deck.kind.cards, object.kind.face] })
    }
    this.put([{ ...object, ...this.#snapped(x, y) }])
  }

  /** The deck that gets a card which is dropped here: one that lies about here, or that of a zone which collects cards. */
  #deckAt(x: number, y: number) {
    for (const object of this.state.objects.values())
      if (isKind(object, 'deck') && Math.abs(object.x - x) < 30 && Math.abs(object.y - y) < 40) return object
    for (const { kind } of this.#zonesAt(x, y)) {
      const deck = kind.rule.t === 'pile' ? this.state.objects.get(kind.rule.deck) : undefined
      if (isKind(deck, 'deck')) return deck
    }
    return undefined
  }

  /** If a zone with a grid is here, the middle of the cell; otherwise the same point. */
  #snapped(x: number, y: number) {
    for (const zone of this.#zonesAt(x, y)) {
      const { w, h, rule } = zone.kind
      if (rule.t !== 'snap') continue
      const middle = (at: number, start: number) => start + (Math.floor((at - start) / rule.step) + 0.5) * rule.step
      return { x: middle(x, zone.x - w / 2), y: middle(y, zone.y - h / 2) }
    }
    return { x, y }
  }

  #zonesAt(x: number, y: number) {
    return [...this.state.objects.values()].filter(
      (object): object is ObjOf<'zone'> =>
        isKind(object, 'zone') &&
        Math.abs(object.x - x) <= object.kind.w / 2 &&
        Math.abs(object.y - y) <= object.kind.h / 2,
    )
  }

  /** Empties the hand for the next player. The cards go into a deck with the same back, or onto the table if there is none. */
  protected override seatLeft(seat: number) {
    const { cards } = this.#hand(seat).kind
    this.#setHand(seat, [])
    for (const card of cards) {
      const back = backOf(card)
      const deck = [...this.state.objects.values()].find(
        (object): object is ObjOf<'deck'> => isKind(object, 'deck') && object.kind.back === back,
      )
      if (deck) this.#setDeck(deck, { cards: [card, ...deck.kind.cards] })
      else this.#putCard({ face: card, back, up: false }, deckX, deckY)
    }
    if (cards.length > 0) this.state = { ...this.state, objects: this.#shuffledDecks() }
  }

  protected gameView(seat: number | undefined) {
    const objects = new Map<number, Obj>()
    for (const [id, object] of this.state.objects) {
      const isOwnHand = isKind(object, 'hand') && object.kind.owner === seat
      objects.set(id, isOwnHand ? object : conceal(object))
    }
    return { objects }
  }
}
