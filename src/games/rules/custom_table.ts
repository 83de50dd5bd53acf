/** A table set up from a document: its objects, with every deck filled from the piece on its back. */
import { CoreError } from '../../core_bridge/native_core'
import { type BuilderDoc, emptyDoc, findPiece } from '../model/documents'
import { mostItems } from '../model/json'
import { isKind, type Kind, type Obj } from '../model/objects'
import { shuffleList } from './cards'
import { FreeTable, isHandId } from './free_table'

/** The numbers of hands belong to the table; objects that have one get another, and so does what points to them. */
const numbersFor = (objects: readonly Obj[]) => {
  let next = Math.max(0, ...objects.map(({ id }) => id))
  const numbers = new Map<number, number>()
  for (const { id } of objects) {
    if (!isHandId(id)) continue
    do next++
    while (isHandId(next))
    numbers.set(id, next)
  }
  return (id: number) => numbers.get(id) ?? id
}

const pointing = (kind: Kind, numberOf: (id: number) => number): Kind => {
  if (kind.t === 'fog') return { ...kind, board: numberOf(kind.board) }
  if (kind.t === 'zone' && kind.rule.t === 'pile')
    return { ...kind, rule: { ...kind.rule, deck: numberOf(kind.rule.deck) } }
  return kind
}

/** Without a picture, pieces are told apart by their colour and letter. */
const marked = (kind: Kind, doc: BuilderDoc): Kind => {
  const piece = kind.t === 'token' ? findPiece(doc, kind.image.slice('piece:'.length)) : undefined
  if (kind.t !== 'token' || !piece || piece.asset) return kind
  return { ...kind, color: piece.color, label: kind.label || piece.name.charAt(0) }
}

export class CustomTable extends FreeTable {
  get #doc() {
    return this.setting.doc ?? emptyDoc
  }

  /** On a document's deck the back names the piece; later on a table it names the picture, too. */
  #pieceOn(back: string) {
    const [id = ''] = back.slice('piece:'.length).split('#')
    return back.startsWith('piece:') ? findPiece(this.#doc, id) : undefined
  }

  protected override isShuffled(back: string) {
    return this.#pieceOn(back)?.shuffle ?? false
  }

  protected override begin() {
    const doc = this.#doc
    const objects = doc.objects.filter(({ kind }) => kind.t !== 'hand')
    const numberOf = numbersFor(objects)
    this.layHands()
    this.lay(
      objects.map((object) => ({
        ...object,
        id: numberOf(object.id),
        kind: marked(pointing(object.kind, numberOf), doc),
      })),
    )
    for (const object of [...this.state.objects.values()]) {
      const piece = isKind(object, 'deck') && this.#pieceOn(object.kind.back)
      if (!piece) continue
      const cards = Array.from({ length: piece.count }, (_, cell) => `piece:${piece.id}#${cell}`)
      if (piece.shuffle) shuffleList(cards, this.setting.random)
      this.put([{ ...object, kind: { t: 'deck', cards, back: `piece:${piece.id}#back`, up: !piece.faceDown } }])
      this.dealStartingHands(object.id, piece.dealEach)
    }
    this.#expectRoom()
  }

  /** Every card may come to lie on the table by itself. */
  #expectRoom() {
    let items = 0
    for (const { kind } of this.state.objects.values())
      items += 1 + (kind.t === 'deck' || kind.t === 'hand' ? kind.cards.length : 0)
    if (items > mostItems) throw new CoreError('too large')
  }
}
