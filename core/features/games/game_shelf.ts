/**
 * Stores the games of this device: those made here and those imported as packages. A game is a document, as JSON, and its
 * pictures, which it calls assets. Each picture is stored once, even if several games have it.
 */
import { type GameAssetBytes, GameDocFile } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { bool, bytes, decode, encode, list, named, text, u32, type Value } from '../../../src/core_bridge/wire'
import { assetBytes, type BuilderDoc, decodeDoc, encodeDoc } from '../../../src/games/model/documents'
import type { GameInfo } from '../../../src/games/model/games'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { randomId } from '../../model/ids'
import type { Session } from '../../page/session'
import { put, remove, under } from '../../page/store'
import { CleanedPictures, largestGame, pictureName } from './game_pictures'

const StoredPicture = growing({ asset: field(1, text), digest: field(2, text) })
export const StoredDoc = growing({
  doc: field(1, text),
  pictures: field(2, list(StoredPicture)),
  mine: field(3, bool),
  sharedBy: field(4, text),
  size: field(5, u32),
})
export type StoredDoc = Value<typeof StoredDoc>

/** The version of the package format, with which each file begins. */
const packageVersion = 1
const GamePackage = growing({ version: field(1, u32), file: field(2, named(GameDocFile)) })

const docsKey = 'games:doc:'
const picturesKey = 'games:picture:'

const readDoc = (json: string, assets: readonly GameAssetBytes[]) => {
  const contents = new Map(assets.map((asset) => [asset.name, asset.bytes]))
  return decodeDoc(json, contents)
}

/** The text of a document as it is stored. Unlike in packages, it contains the document's size. */
const docText = (doc: BuilderDoc) => JSON.stringify({ ...encodeDoc(doc), bytes: doc.bytes })

const packageOf = (doc: BuilderDoc) => {
  const packed = encode(GamePackage, {
    version: packageVersion,
    file: { doc: JSON.stringify(encodeDoc(doc)), assets: assetBytes(doc) },
  })
  if (packed.length > largestGame) throw new CoreError(`The file is too big: at most ${largestGame / 1024} KB.`)
  return packed
}

const digestsOf = ({ pictures }: Pick<StoredDoc, 'pictures'>) => pictures.map(({ digest }) => digest)

class GameShelf {
  readonly #docs = new Map<string, StoredDoc>()
  readonly #cleaner = new CleanedPictures()
  readonly loaded: Promise<void>

  constructor(private readonly session: Session) {
    this.loaded = this.#load()
  }

  get infos(): readonly GameInfo[] {
    return [...this.#docs].map(([id, stored]) => this.#infoOf(id, stored))
  }

  /** A document with the names of its pictures; undefined if it isn't on this device. */
  async find(id: string) {
    await this.loaded
    return this.#docs.get(id)
  }

  async open(id: string): Promise<GameDocFile> {
    const stored = await this.find(id)
    if (!stored) throw new CoreError("that game isn't on this device")
    const assets = await Promise.all(
      stored.pictures.map(async ({ asset, digest }) => ({ name: asset, bytes: await this.picture(digest) })),
    )
    return { doc: stored.doc, assets: assets.flatMap(({ name, bytes }) => (bytes ? { name, bytes } : [])) }
  }

  /** Returns the document as it is stored now. */
  async save(doc: string, assets: readonly GameAssetBytes[]) {
    return (await this.#store(await this.#read(doc, assets), { mine: true })).stored.doc
  }

  async pack(doc: string, assets: readonly GameAssetBytes[]) {
    const content = await this.#read(doc, assets)
    return packageOf({ ...content, author: content.author || this.session.account.view.name })
  }

  async importPackage(packed: Uint8Array) {
    if (packed.length > largestGame) throw new CoreError(`The file is too big: at most ${largestGame / 1024} KB.`)
    const { file } = this.#unpack(packed)
    const content = await this.#read(file.doc, file.assets)
    // with a new id, so that it replaces no other game
    const { id, stored } = await this.#store({ ...content, id: '' }, { mine: false })
    return this.#infoOf(id, stored)
  }

  /** Removes a game. Tables where it is being played continue, so the pictures in `shown` stay. */
  async remove(id: string, shown: readonly string[]) {
    const stored = await this.find(id)
    if (!stored) return
    this.#docs.delete(id)
    await this.session.store.write([remove(`${docsKey}${id}`)])
    await this.dropPictures(digestsOf(stored), shown)
  }

  /** Deletes the pictures that no stored game has and no table shows. */
  async dropPictures(digests: readonly string[], shown: readonly string[]) {
    await this.loaded
    const needed = new Set([...shown, ...[...this.#docs.values()].flatMap(digestsOf)])
    const unneeded = digests.filter((digest) => !needed.has(digest))
    await this.session.store.write(unneeded.map((digest) => remove(`${picturesKey}${digest}`)))
  }

  picture(digest: string) {
    return this.session.store.read(`${picturesKey}${digest}`, bytes)
  }

  /** Stores pictures under their digests, and returns these. */
  async storePictures(pictures: readonly Uint8Array[]) {
    const names = await Promise.all(pictures.map(pictureName))
    for (const [at, name] of names.entries())
      await this.session.store.write([put(`${picturesKey}${name}`, bytes, pictures[at] ?? new Uint8Array())])
    return names
  }

  /** Reads and checks a document and its pictures. */
  async #read(doc: string, assets: readonly GameAssetBytes[]) {
    const pictures = await this.#cleaner.of(assets.map((asset) => asset.bytes))
    return readDoc(
      doc,
      assets.map(({ name, bytes }, at) => ({ name, bytes: pictures[at] ?? bytes })),
    )
  }

  #unpack(packed: Uint8Array) {
    try {
      const read = decode(GamePackage, packed)
      if (read.version === packageVersion) return read
    } catch {
      // incomplete, or not a package
    }
    throw new CoreError('bad file reference')
  }

  async #store(content: BuilderDoc, { mine }: { readonly mine: boolean }) {
    await this.loaded
    const id = content.id || randomId()
    const doc = { ...content, id }
    const sized = { ...doc, bytes: packageOf(doc).length }
    const names = await this.storePictures(sized.assets.map((asset) => asset.bytes))
    const stored: StoredDoc = {
      doc: docText(sized),
      pictures: sized.assets.map((asset, at) => ({ asset: asset.id, digest: names[at] ?? '' })),
      mine,
      sharedBy: mine ? '' : content.author,
      size: sized.bytes,
    }
    await this.session.store.write([put(`${docsKey}${id}`, StoredDoc, stored)])
    this.#docs.set(id, stored)
    return { id, stored }
  }

  #infoOf(id: string, { doc, mine, sharedBy, size }: StoredDoc): GameInfo {
    const { name, minPlayers, maxPlayers } = readDoc(doc, [])
    return {
      id,
      name,
      kind: 'custom',
      category: 'board',
      minPlayers,
      maxPlayers: Math.max(minPlayers, maxPlayers),
      bytes: size,
      sharedBy: sharedBy || undefined,
      mine,
      icon: 'puzzle',
    }
  }

  async #load() {
    for (const { key, value } of await this.session.store.range(under(docsKey), StoredDoc))
      this.#docs.set(key.slice(docsKey.length), value)
  }
}

export const gameShelfOf = part((session: Session) => new GameShelf(session))
