/** People's own pictures: found through their profiles, and one's own brought to every node that one deals with. */
import { CoreError } from '../../src/core_bridge/native_core'
import { largestPortrait, portraitId } from '../model/portrait'
import { profile } from '../model/rows'
import { readPiece, storePortrait } from '../protocol/file_operations'
import { fitPicture, type PictureNeeds } from './fit_picture'
import type { NodeClient } from './node_client'
import type { Session } from './session'
import { download } from './transfers'

const portrait: PictureNeeds = {
  mostWidth: 256,
  mostHeight: 256,
  mostBytes: largestPortrait,
  square: 'cut',
  unreadable: "That isn't a picture Velwyn can read (use PNG, JPEG, WebP or GIF).",
  tooBig: "the picture can't be made small enough",
}

/** They are asked for whenever something changes, so those seen last stay at hand. */
const mostAtHand = 200

export class Portraits {
  readonly #atHand = new Map<string, Uint8Array>()

  constructor(private readonly session: Session) {}

  /** Somebody's picture, as far as the person knows them. */
  async of(userId: string) {
    const { session } = this
    if (userId === session.me) return this.#read(userId, session.account.picture, session.home)
    let newest: { number: number; picture: string; node: NodeClient } | undefined
    for (const { node, community } of session.communities) {
      const known = community.get(profile, userId)?.profile
      if (known && known.number > (newest?.number ?? -1)) newest = { ...known, node }
    }
    return newest && this.#read(userId, newest.picture, newest.node)
  }

  /** Chooses one's own picture, or none. */
  async choose(picture: Uint8Array | undefined) {
    const { account, nodes, home, me } = this.session
    const content = picture ? (await fitPicture(picture, portrait)).content : new Uint8Array()
    await home.change(storePortrait, { picture: content })
    const others = [...nodes.values()].filter((node) => node !== home)
    await Promise.allSettled(others.map((node) => node.change(storePortrait, { picture: content })))
    await account.present({ picture: picture ? await portraitId(me, content) : '' })
  }

  async bringTo(node: NodeClient) {
    const picture = await this.of(this.session.me)
    if (picture) await node.change(storePortrait, { picture })
  }

  async #read(userId: string, id: string, node: NodeClient) {
    if (id === '') return undefined
    const content = this.#atHand.get(id) ?? (await this.#fetch(userId, id, node))
    this.#atHand.delete(id)
    this.#atHand.set(id, content)
    const [oldest = ''] = this.#atHand.keys()
    if (this.#atHand.size > mostAtHand) this.#atHand.delete(oldest)
    return content
  }

  async #fetch(userId: string, id: string, node: NodeClient) {
    const { kept } = this.session
    const known = await kept.get('icon', id)
    if (known) return known
    const content = await download((from) => node.read(readPiece, { communityId: userId, fileId: id, from }))
    if ((await portraitId(userId, content)) !== id) throw new CoreError('no such picture')
    await kept.put('icon', id, content).catch(() => {})
    return content
  }
}
