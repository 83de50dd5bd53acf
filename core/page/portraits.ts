/** People's own pictures: found through their profiles, and one's own brought to every node that one deals with. */
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError } from '../../src/core_bridge/native_core'
import { oneOf, text, type Value } from '../../src/core_bridge/wire'
import { field, growing } from '../model/growing'
import { largestOwnPicture, type OwnPicture, ownPictureId, ownPictures } from '../model/portrait'
import type { Profile } from '../model/profile'
import { profile } from '../model/rows'
import { readPiece, storeOwnPicture } from '../protocol/file_operations'
import { DeliveryQueue, isPassing } from './delivery_queue'
import { fitPicture, type PictureNeeds, pictureRefusals } from './fit_picture'
import type { NodeClient } from './node_client'
import type { Session } from './session'
import { download } from './transfers'

const needs: Readonly<Record<OwnPicture, PictureNeeds>> = {
  portrait: {
    mostWidth: 256,
    mostHeight: 256,
    mostBytes: largestOwnPicture.portrait,
    square: 'cut',
    ...pictureRefusals,
  },
  banner: { mostWidth: 1200, mostHeight: 400, mostBytes: largestOwnPicture.banner, ...pictureRefusals },
}

const idIn = (known: Profile, of: OwnPicture) => (of === 'portrait' ? known.picture : known.banner)

/** They are asked for whenever something changes, so those seen last stay at hand. */
const mostAtHand = 200

/** A picture that a node has still to get, as it is then. */
const OwedPicture = growing({ address: field(1, text), of: field(2, oneOf(...ownPictures)) })
type OwedPicture = Value<typeof OwedPicture>

export class Portraits {
  readonly #atHand = new Map<string, Uint8Array>()

  readonly #owed: DeliveryQueue<OwedPicture>

  constructor(private readonly session: Session) {
    const nameOf = ({ address, of }: OwedPicture) => `${of} ${address}`
    this.#owed = new DeliveryQueue(session, 'pictures-owed/', OwedPicture, nameOf, (owed) => this.#bring(owed))
  }

  /** Somebody's picture, as far as the person knows them. A node to which they have just come may lack it for a while. */
  async of(userId: string, of: OwnPicture = 'portrait') {
    const places = this.#placesOf(userId)
    const [newest] = places
    if (!newest) return undefined
    const nodes = [...new Set(places.map(({ node }) => node))]
    let problem: unknown
    for (const node of nodes.filter((one) => one === newest.node || one.sync.isCurrent)) {
      try {
        return await this.#read(userId, of, newest.known, node)
      } catch (error) {
        if (!problem || isPassing(error)) problem = error
      }
    }
    throw problem
  }

  /** Where somebody is known, and as whom; the newest word first. */
  #placesOf(userId: string): readonly { readonly known: Profile; readonly node: NodeClient }[] {
    const { me, account, home, nodes, communities } = this.session
    if (userId === me) return [home, ...nodes.values()].map((node) => ({ known: account.presented, node }))
    const places = communities.flatMap(({ node, community }) => {
      const known = community.get(profile, userId)?.profile
      return known ? { known, node } : []
    })
    return places.sort((a, b) => b.known.number - a.known.number)
  }

  /** Shows another picture of oneself, or none. Nodes that are away get it when they are back. */
  async choose(of: OwnPicture, picture: Uint8Array | undefined, told: Partial<Pick<Profile, 'about' | 'color'>> = {}) {
    const { nodes, home, me, account } = this.session
    const content = picture ? (await fitPicture(picture, needs[of])).content : new Uint8Array()
    await home.change(storeOwnPicture[of], { picture: content })
    const lacking: OwedPicture[] = []
    const bring = async (node: NodeClient) => {
      if (!node.sync.isCurrent) throw new ConnectionLost('the connection is gone')
      await node.change(storeOwnPicture[of], { picture: content })
    }
    for (const [address, node] of nodes) {
      if (node !== home) await bring(node).catch(() => lacking.push({ address, of }))
    }
    const id = picture ? await ownPictureId(of, me, content) : ''
    await account.present({ ...told, ...(of === 'portrait' ? { picture: id } : { banner: id }) })
    await this.#owed.add(...lacking)
  }

  /** To a node that may lack them: the account has just come there, or the node came back from a backup. */
  bringTo(address: string) {
    return this.#owed.add(...ownPictures.map((of) => ({ address, of })))
  }

  async #bring({ address, of }: OwedPicture) {
    const node = this.session.nodes.get(address)
    if (!node || (await this.#isAt(node, of))) return
    const picture = await this.of(this.session.me, of).catch((error) => {
      if (isPassing(error)) throw error
    })
    await node.change(storeOwnPicture[of], { picture: picture ?? new Uint8Array() })
  }

  /** Thousands may come back to a restored node, which has most of their pictures. */
  async #isAt(node: NodeClient, of: OwnPicture) {
    const { me, account } = this.session
    const fileId = idIn(account.presented, of)
    if (fileId === '') return false
    const asked = { communityId: me, fileId, from: 0, messageId: '', most: 1 }
    return node.ask(readPiece, asked).then(
      () => true,
      (error) => {
        if (isPassing(error)) throw error
        return false
      },
    )
  }

  async #read(userId: string, of: OwnPicture, known: Profile, node: NodeClient) {
    const id = idIn(known, of)
    if (id === '') return undefined
    // looked at now and then
    if (of === 'banner') return this.#fetch(userId, of, id, node)
    const content = this.#atHand.get(id) ?? (await this.#fetch(userId, of, id, node))
    this.#atHand.delete(id)
    this.#atHand.set(id, content)
    const [oldest = ''] = this.#atHand.keys()
    if (this.#atHand.size > mostAtHand) this.#atHand.delete(oldest)
    return content
  }

  async #fetch(userId: string, of: OwnPicture, id: string, node: NodeClient) {
    const { kept } = this.session
    const kind = of === 'portrait' ? 'icon' : 'picture'
    const known = await kept.get(kind, id)
    if (known) return known
    const content = await download((from, most) =>
      node.ask(readPiece, { communityId: userId, fileId: id, from, messageId: '', most }),
    )
    if ((await ownPictureId(of, userId, content)) !== id) throw new CoreError('no such picture')
    await kept.put(kind, id, content).catch(() => {})
    return content
  }
}
