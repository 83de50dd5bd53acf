/**
 * A table that is set up from a document of the game builder. Its "pieces" describe what the objects are made from; that of a
 * deck says which cards are in it, and how many are dealt.
 */
import { CoreError } from '../../core_bridge/native_core'
import { emptyDoc, pieceOf, startingKind } from '../model/documents'
import { isKind, type Kind, type Obj } from '../model/objects'
import { shuffleList } from './cards'
import { FreeTable, hasRoom, isHandId } from './free_table'

/** Some ids are reserved for hands. Objects of the document that use them get others. */
const newIdsFor = (objects: readonly Obj[]) => {
  let next = Math.max(0, ...objects.map(({ id }) => id))
  const newIds = new Map<number, number>()
  for (const { id } of objects) {
    if (!isHandId(id)) continue
    do next++
    while (isHandId(next))
    newIds.set(id, next)
  }
  return (id: number) => newIds.get(id) ?? id
}

/** Has an object refer to others by their new ids. */
const withNewIds = (kind: Kind, newIdOf: (id: number) => number): Kind => {
  if (kind.t === 'fog') return { ...kind, board: newIdOf(kind.board) }
  if (kind.t === 'zone' && kind.rule.t === 'pile')
    return { ...kind, rule: { ...kind.rule, deck: newIdOf(kind.rule.deck) } }
  return kind
}

export class CustomTable extends FreeTable {
  get #doc() {
    return this.setting.doc ?? emptyDoc
  }

  protected override begin() {
    const doc = this.#doc
    const objects = doc.objects.filter(({ kind }) => kind.t !== 'hand')
    const newIdOf = newIdsFor(objects)
    this.layHands()
    this.lay(
      objects.map((object) => ({
        ...object,
        id: newIdOf(object.id),
        kind: startingKind(doc, withNewIds(object.kind, newIdOf)),
      })),
    )
    // checked before any card is dealt, since a file may have thousands of decks
    if (!hasRoom(this.state)) throw new CoreError('too large')
    for (const object of [...this.state.objects.values()]) {
      const piece = isKind(object, 'deck') && pieceOf(doc, object.kind)
      if (!piece) continue
      const cards = [...object.kind.cards]
      if (piece.shuffle) shuffleList(cards, this.setting.random)
      else this.state = { ...this.state, ordered: [...this.state.ordered, object.id] }
      this.put([{ ...object, kind: { ...object.kind, cards } }])
      this.dealStartingHands(object.id, piece.dealEach)
    }
  }
}
