/** The game that somebody is making, and what they do to it. Every edit makes a new document. */
import { computed, observable, observableRef } from 'mobx'
import { CoreError } from '../../../core_bridge/native_core'
import type { GameController } from '../../../games/model/controller'
import {
  type BuilderAsset,
  type BuilderDoc,
  type BuilderPiece,
  findPiece,
  mostPlayers,
  type PieceKind,
} from '../../../games/model/documents'
import type { RoomKey, TableKey } from '../../../games/model/games'
import { type Kind, type Obj, tokenColor } from '../../../games/model/objects'
import { tr } from '../../../l10n/locales'
import { bytesOf, pickFiles } from '../../../platform/pick_files'
import { readPictureHeader } from '../../../platform/picture_header'
import { attempt } from '../../../toolkit/attempt'
import type { Point } from '../../../toolkit/point'
import { ViewState } from '../../../toolkit/view_state'
import { measurePicture } from '../../parts/sized_picture'
import { saveBytes } from '../save_file'
import { SceneState } from '../scene_state'
import { occupied } from './builder_object_size'

export interface BuilderProps {
  readonly controller: GameController
  /** Where a game can be tried; nothing while the person isn't in a voice channel. */
  readonly room: RoomKey | undefined
  /** "" is a new game. */
  readonly docId: string
  /** What was changed and not saved, by document. It outlives the builder's screen. */
  readonly unsaved: Map<string, BuilderDoc>
  readonly onClose: () => void
  /** Shows the table at which the game with that id is tried. */
  readonly onShow: (table: TableKey, docId: string) => void
  readonly say: (text: string) => void
}

export const seatColors = [
  0xff3ddc97, 0xff6c9cff, 0xffffb86b, 0xffff79c6, 0xffc39bff, 0xff6fd3f0, 0xffffd27a, 0xffff6b6e,
]

const sheetCut = { count: 12, cols: 4, rows: 3 }
const pieceColor = 0xff3a3f48
/** A picture at least this wide or high is a board, not a token. */
const boardFrom = 600

/** New things lie in slopes: how far from each other, how many in one, and how far to the next. */
const beside = 48
const inSlope = 8
const betweenSlopes = 240

/** The first of "a1", "a2", … that nothing has. */
const freeId = (letter: string, taken: readonly { readonly id: string }[]) => {
  let number = taken.length + 1
  while (taken.some(({ id }) => id === `${letter}${number}`)) number++
  return `${letter}${number}`
}

const measured = async (file: File): Promise<Omit<BuilderAsset, 'id'>> => {
  const bytes = await bytesOf(file)
  try {
    if (readPictureHeader(bytes)?.kind !== 'gif') return { name: file.name, ...(await measurePicture(bytes)) }
  } catch {
    // it can't be shown, whatever its name says
  }
  throw new CoreError('pictures must be PNG, JPEG or WebP')
}

const pickPictures = async (multiple: boolean) => {
  const files = await pickFiles({ accept: '.png,.jpg,.jpeg,.webp', multiple })
  return Promise.all(files.map(measured))
}

const kindOf = ({ id, kind }: BuilderPiece): Kind => {
  const image = `piece:${id}`
  switch (kind) {
    case 'board':
      return { t: 'board', image, w: 480, h: 480 }
    case 'cards':
    case 'card':
      return { t: 'deck', cards: [], back: image, up: false }
    case 'token':
      return { t: 'token', image, size: 48, label: '', color: tokenColor, disc: true }
    case 'die':
      return { t: 'die', sides: 6, value: 1 }
    case 'chips':
      return { t: 'chips', amount: 100 }
  }
}

export const readyMade = {
  zone: (): Kind => ({ t: 'zone', w: 200, h: 140, rule: { t: 'area' }, label: tr.builderZone }),
  hand: (): Kind => ({ t: 'hand', owner: 0, cards: [], shown: false }),
  counter: (): Kind => ({ t: 'counter', value: 0, label: 'Score' }),
  note: (): Kind => ({ t: 'note', text: '…' }),
  chips: (): Kind => ({ t: 'chips', amount: 100 }),
  die: (): Kind => ({ t: 'die', sides: 6, value: 1 }),
}

export class BuilderState extends ViewState {
  readonly scene = new SceneState()
  @observableRef accessor doc: BuilderDoc | undefined = undefined
  @observable accessor selectedId: number | undefined = undefined
  @observable accessor saving = false
  /** As it was last saved. */
  @observableRef private accessor stored: BuilderDoc | undefined = undefined

  constructor(readonly props: BuilderProps) {
    super()
  }

  override start() {
    attempt(() => this.#load())
    this.own(() => this.#keep())
  }

  async #load() {
    const { controller, docId, unsaved } = this.props
    const stored = await (docId ? controller.loadDoc(docId) : controller.newDoc())
    this.stored = { ...stored, name: stored.name || tr.builderNewGame }
    this.doc = unsaved.get(docId) ?? this.stored
    this.scene.focus = occupied(this.doc.objects)
    this.selectedId = this.doc.objects.find(({ kind }) => kind.t === 'deck')?.id
  }

  /** Whoever leaves the builder finds their work again. */
  #keep() {
    const { docId, unsaved } = this.props
    unsaved.delete(docId)
    // a new game has got an id of its own when it was saved
    if (this.doc && this.doc !== this.stored) unsaved.set(this.doc.id || docId, this.doc)
  }

  /** Whether everything would be there after a restart. */
  get isStored() {
    return this.doc === this.stored && this.doc?.id !== ''
  }

  change(changes: Partial<BuilderDoc>) {
    if (this.doc) this.doc = { ...this.doc, ...changes }
  }

  changePiece(id: string, changes: Partial<BuilderPiece>) {
    const pieces = this.doc?.pieces.map((piece) => (piece.id === id ? { ...piece, ...changes } : piece))
    this.change({ pieces })
  }

  changeObject(id: number, changes: Partial<Obj>) {
    const objects = this.doc?.objects.map((object) => (object.id === id ? { ...object, ...changes } : object))
    this.change({ objects })
  }

  @computed get selected() {
    return this.doc?.objects.find(({ id }) => id === this.selectedId)
  }

  /** The piece that an object shows. */
  pieceOf({ kind }: Obj) {
    const reference = kind.t === 'deck' ? kind.back : kind.t === 'token' || kind.t === 'board' ? kind.image : ''
    return this.doc && reference.startsWith('piece:')
      ? findPiece(this.doc, reference.slice('piece:'.length))
      : undefined
  }

  addPiece(piece: BuilderPiece, at = this.#freePlace()) {
    this.#add(kindOf(piece), piece.kind === 'board' ? 0 : 3, at)
  }

  addItem(item: keyof typeof readyMade) {
    this.#add(readyMade[item](), 4, this.#freePlace())
  }

  /** In the middle of the screen, or a little beside what was put there before. */
  #freePlace(): Point {
    const { x, y } = this.scene.middle
    const isTaken = (place: Point) =>
      this.doc?.objects.some((object) => Math.hypot(object.x - place.x, object.y - place.y) < beside / 2)
    for (let step = 0; ; step++) {
      const down = (step % inSlope) * beside
      const place = { x: x + down + Math.floor(step / inSlope) * betweenSlopes, y: y + down }
      if (!isTaken(place)) return place
    }
  }

  #add(kind: Kind, z: number, { x, y }: Point) {
    if (!this.doc) return
    const id = Math.max(0, ...this.doc.objects.map((object) => object.id)) + 1
    const object: Obj = { id, x: Math.round(x), y: Math.round(y), rot: 0, z, locked: false, layer: 'all', kind }
    this.change({ objects: [...this.doc.objects, object] })
    this.selectedId = id
  }

  removeSelected() {
    this.change({ objects: this.doc?.objects.filter(({ id }) => id !== this.selectedId) })
    this.selectedId = undefined
  }

  addSeat() {
    const { seats = [], maxPlayers = 0 } = this.doc ?? {}
    const count = seats.length
    if (count >= mostPlayers) return
    const color = seatColors[count % seatColors.length] ?? 0
    this.change({
      seats: [...seats, { x: 120 + 100 * count, y: 700, color }],
      maxPlayers: Math.max(maxPlayers, count + 1),
    })
  }

  /** A card sheet lies on the table at once. */
  addPictures(asSheet: boolean) {
    return attempt(async () => {
      for (const picture of await pickPictures(true)) {
        const single: PieceKind = Math.max(picture.width, picture.height) >= boardFrom ? 'board' : 'token'
        this.#addPicture(picture, asSheet ? 'cards' : single)
      }
      const sheet = this.doc?.pieces.at(-1)
      if (asSheet && sheet?.kind === 'cards') this.addPiece(sheet)
    })
  }

  #addAsset(picture: Omit<BuilderAsset, 'id'>) {
    const { assets = [] } = this.doc ?? {}
    const id = freeId('a', assets)
    this.change({ assets: [...assets, { id, ...picture }] })
    return id
  }

  #addPicture(picture: Omit<BuilderAsset, 'id'>, kind: PieceKind) {
    const asset = this.#addAsset(picture)
    const { pieces = [] } = this.doc ?? {}
    const piece: BuilderPiece = {
      id: freeId('p', pieces),
      kind,
      name: picture.name.replace(/\.(png|jpe?g|webp)$/i, ''),
      asset,
      ...(kind === 'cards' ? sheetCut : { count: 1, cols: 1, rows: 1 }),
      shuffle: true,
      faceDown: true,
      dealEach: 0,
      color: pieceColor,
      icon: '',
    }
    this.change({ pieces: [...pieces, piece] })
  }

  chooseBack(pieceId: string) {
    return attempt(async () => {
      const [picture] = await pickPictures(false)
      if (picture) this.changePiece(pieceId, { back: this.#addAsset(picture) })
    })
  }

  /** Only id and size are taken over from what was stored: work went on meanwhile. */
  async save() {
    const { doc, saving } = this
    if (!doc || saving) return
    this.saving = true
    await attempt(async () => {
      const { id, bytes } = await this.props.controller.saveDoc(doc)
      const isUnchanged = this.doc === doc
      this.change({ id, bytes })
      if (isUnchanged) this.stored = this.doc
      this.props.say(tr.builderSavedToMyGames)
    })
    this.saving = false
  }

  export() {
    const { doc } = this
    if (!doc) return
    return attempt(async () => {
      const name = await saveBytes(`${doc.name}.vwgame`, await this.props.controller.exportDoc(doc))
      this.props.say(tr.builderExported(name))
    })
  }

  /** A table is set up from what is stored: that is the same game from then on, however often it is tried. */
  async tryAlone() {
    const { controller, room, onShow } = this.props
    if (!this.isStored) await this.save()
    const { doc, isStored } = this
    if (room && doc && isStored) return attempt(async () => onShow(await controller.tryDoc(room, doc), doc.id))
  }
}
