/** The game that is open in the builder, and all that the person can do with it. Each edit creates a new document. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import { CoreError } from '../../../core_bridge/native_core'
import type { GameController } from '../../../games/model/controller'
import {
  type BuilderAsset,
  type BuilderDoc,
  type BuilderPiece,
  findAsset,
  mostPlayers,
  type PieceKind,
  pieceOf,
} from '../../../games/model/documents'
import type { RoomKey, TableKey } from '../../../games/model/games'
import { type Kind, type Obj, tokenColor } from '../../../games/model/objects'
import { tr } from '../../../l10n/locales'
import { bytesOf, pickFiles } from '../../../platform/pick_files'
import { readPictureHeader } from '../../../platform/picture_header'
import { attempt } from '../../../toolkit/attempt'
import { distance, type Point } from '../../../toolkit/point'
import { ViewState } from '../../../toolkit/view_state'
import { confirm, confirmDiscard } from '../../parts/confirmation'
import { measurePicture } from '../../parts/sized_picture'
import { occupiedArea } from '../felt_area'
import { saveBytes } from '../save_file'
import { SceneState } from '../scene_state'

export interface BuilderProps {
  readonly controller: GameController
  /** The games room of the voice channel in which the game can be tried out; undefined if there is none. */
  readonly room: RoomKey | undefined
  /** "" for a new game. */
  readonly docId: string
  /**
   * Changed documents that aren't saved yet, by id. They outlive the builder's screen, so that the person can continue later.
   */
  readonly unsaved: Map<string, BuilderDoc>
  readonly onClose: () => void
  /** Shows the table at which the person tries out the game with that id. */
  readonly onShow: (table: TableKey, docId: string) => void
  readonly say: (text: string) => void
}

const seatColors = [0xff3ddc97, 0xff6c9cff, 0xffffb86b, 0xffff79c6, 0xffc39bff, 0xff6fd3f0, 0xffffd27a, 0xffff6b6e]

/** How a new card sheet is cut, until the person changes it. */
const sheetCut = { count: 12, cols: 4, rows: 3 }
const pieceColor = 0xff3a3f48
/** A picture at least this wide or high becomes a board, a smaller one a token. */
const boardFrom = 600

/** New objects are put in diagonal rows: the distance between two, the number in each row, and the distance between rows. */
const objectGap = 48
const perRow = 8
const rowGap = 240

/** An id that isn't used yet, such as "a3". */
const freeId = (letter: string, taken: readonly { readonly id: string }[]) => {
  let number = taken.length + 1
  while (taken.some(({ id }) => id === `${letter}${number}`)) number++
  return `${letter}${number}`
}

/** Reads a picture with its size. Fails if tables can't show it. */
const readPicture = async (file: File): Promise<Omit<BuilderAsset, 'id'>> => {
  const bytes = await bytesOf(file)
  try {
    if (readPictureHeader(bytes)?.kind !== 'gif') return { name: file.name, ...(await measurePicture(bytes)) }
  } catch {
    // the file can't be shown as a picture, whatever its name says
  }
  throw new CoreError('pictures must be PNG, JPEG or WebP')
}

const pickPictures = async ({ multiple }: { readonly multiple: boolean }) => {
  const files = await pickFiles({ accept: '.png,.jpg,.jpeg,.webp', multiple })
  return Promise.all(files.map(readPicture))
}

/** The length of a new board's longer side. */
const boardLength = 480

/** What a piece becomes on the table. A board gets the proportions of its picture, a deck its cards when a game starts. */
const objectKindOf = ({ id, kind }: BuilderPiece, { width, height } = { width: 1, height: 1 }): Kind => {
  const image = `piece:${id}`
  const scale = boardLength / Math.max(width, height)
  switch (kind) {
    case 'board':
      return {
        t: 'board',
        image,
        w: Math.max(1, Math.round(width * scale)),
        h: Math.max(1, Math.round(height * scale)),
      }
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

const readyMade = {
  zone: (): Kind => ({ t: 'zone', w: 200, h: 140, rule: { t: 'area' }, label: tr.builderZone }),
  counter: (): Kind => ({ t: 'counter', value: 0, label: 'Score' }),
  note: (): Kind => ({ t: 'note', text: '…' }),
  chips: (): Kind => ({ t: 'chips', amount: 100 }),
  die: (): Kind => ({ t: 'die', sides: 6, value: 1 }),
}

export class BuilderState extends ViewState {
  readonly scene = new SceneState()
  @observable accessor selectedId: number | undefined = undefined
  @observable accessor saving = false
  /** "" until the game is saved for the first time. */
  @observable private accessor id: string
  /** The document as it was last saved. */
  @observableRef private accessor stored: BuilderDoc | undefined = undefined

  constructor(readonly props: BuilderProps) {
    super()
    this.id = props.docId
  }

  override start() {
    attempt(() => this.#load())
  }

  async #load() {
    const { controller, docId } = this.props
    const stored = await (docId ? controller.loadDoc(docId) : controller.newDoc())
    this.stored = { ...stored, name: stored.name || tr.builderNewGame }
    const { objects } = this.doc ?? this.stored
    this.scene.lookAt(occupiedArea(objects))
    this.selectedId = objects.find(({ kind }) => kind.t === 'deck')?.id
  }

  get doc() {
    return this.props.unsaved.get(this.id) ?? this.stored
  }

  /** Whether the game was never saved. */
  get isNew() {
    return this.id === ''
  }

  /** Whether all changes are saved. */
  get isStored() {
    return this.id !== '' && !this.props.unsaved.has(this.id)
  }

  change(changes: Partial<BuilderDoc>) {
    // race: the builder may have been closed while a picture was read
    if (this.doc && !this.ended) this.props.unsaved.set(this.id, { ...this.doc, ...changes })
  }

  changePiece(id: string, changes: Partial<BuilderPiece>) {
    this.#setPieces(this.doc?.pieces.map((piece) => (piece.id === id ? { ...piece, ...changes } : piece)) ?? [])
  }

  changeObject(id: number, changes: Partial<Obj>) {
    const objects = this.doc?.objects.map((object) => (object.id === id ? { ...object, ...changes } : object))
    this.change({ objects })
  }

  @computed get selected() {
    return this.doc?.objects.find(({ id }) => id === this.selectedId)
  }

  /** Also removes the objects that were made from the piece. Asks first. */
  async removePiece({ id, name }: BuilderPiece) {
    const isSure = await confirm({ title: tr.removeEmojiItemQuestion(name), yes: tr.botRemoveAction, danger: true })
    const { doc } = this
    if (!doc || !isSure) return
    this.change({ objects: doc.objects.filter(({ kind }) => pieceOf(doc, kind)?.id !== id) })
    this.#setPieces(doc.pieces.filter((piece) => piece.id !== id))
  }

  /** Also removes pictures that no piece uses any more. */
  #setPieces(pieces: readonly BuilderPiece[]) {
    const used = new Set(pieces.flatMap(({ asset, back }) => [asset, back]))
    this.change({ pieces, assets: this.doc?.assets.filter(({ id }) => used.has(id)) })
  }

  /** Pieces lie above boards, and below ready-made objects such as dice. */
  addPiece(piece: BuilderPiece, at = this.#freePlace()) {
    this.#add(objectKindOf(piece, this.doc && findAsset(this.doc, piece.asset)), piece.kind === 'board' ? 0 : 3, at)
  }

  addItem(item: keyof typeof readyMade) {
    this.#add(readyMade[item](), 4, this.#freePlace())
  }

  /** The middle of the visible part, or the next place from there where no object lies. */
  #freePlace(): Point {
    const { x, y } = this.scene.middle
    const isTaken = (place: Point) => this.doc?.objects.some((object) => distance(object, place) < objectGap)
    for (let step = 0; ; step++) {
      const shift = (step % perRow) * objectGap
      const place = { x: x + shift + Math.floor(step / perRow) * rowGap, y: y + shift }
      if (!isTaken(place)) return place
    }
  }

  #add(kind: Kind, z: number, { x, y }: Point) {
    if (!this.doc) return
    const id = Math.max(0, ...this.doc.objects.map((object) => object.id)) + 1
    const object: Obj = { id, x: Math.round(x), y: Math.round(y), rot: 0, z, locked: false, layer: 'all', kind }
    const area = occupiedArea([object])
    if (this.doc.objects.length === 0) this.scene.lookAt(area)
    else if (area) this.scene.include(area)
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
      // stored games have a position for each seat, but nothing shows it
      seats: [...seats, { x: 120 + 100 * count, y: 700, color }],
      maxPlayers: Math.max(maxPlayers, count + 1),
    })
  }

  addPictures() {
    return attempt(async () => {
      for (const picture of await pickPictures({ multiple: true })) {
        const isBoard = Math.max(picture.width, picture.height) >= boardFrom
        this.#addPicture(picture, isBoard ? 'board' : 'token')
      }
    })
  }

  /** Adds card sheets, and puts the last one on the table as a deck. */
  addSheets() {
    return attempt(async () => {
      const pictures = await pickPictures({ multiple: true })
      for (const picture of pictures) this.#addPicture(picture, 'cards')
      const sheet = this.doc?.pieces.at(-1)
      if (sheet && pictures.length > 0) this.addPiece(sheet)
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
      const [picture] = await pickPictures({ multiple: false })
      if (picture) this.changePiece(pieceId, { back: this.#addAsset(picture) })
    })
  }

  async save() {
    const { doc, id, saving } = this
    const { controller, unsaved, say } = this.props
    if (!doc || saving) return
    this.saving = true
    await attempt(async () => {
      const stored = await controller.saveDoc(doc)
      runInAction(() => {
        // race: the person may have changed more while this was being saved
        const later = unsaved.get(id)
        unsaved.delete(id)
        if (later && later !== doc) unsaved.set(stored.id, { ...later, id: stored.id })
        this.stored = stored
        this.id = stored.id
      })
      say(tr.builderSavedToMyGames)
    })
    this.saving = false
  }

  /** Discards changes that aren't saved. Asks first. */
  async close() {
    const { unsaved, onClose } = this.props
    if (unsaved.has(this.id) && !(await confirmDiscard())) return
    unsaved.delete(this.id)
    onClose()
  }

  export() {
    const { doc } = this
    if (!doc) return
    return attempt(async () => {
      const name = await saveBytes(`${doc.name}.vwgame`, await this.props.controller.exportDoc(doc))
      this.props.say(tr.builderExported(name))
    })
  }

  /** Saves first, because tables are set up from stored documents. */
  async tryAlone() {
    const { controller, room, onShow } = this.props
    if (!this.isStored) await this.save()
    const { doc, isStored } = this
    if (room && doc && isStored) return attempt(async () => onShow(await controller.tryDoc(room, doc), doc.id))
  }
}
