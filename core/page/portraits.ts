/**
 * Profile pictures and banners. Those of other people are found through their profiles. The account's own are stored at each of
 * its nodes.
 */
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError } from '../../src/core_bridge/native_core'
import { oneOf, text, type Value } from '../../src/core_bridge/wire'
import { field, growing } from '../model/growing'
import { largestOwnPicture, type OwnPicture, ownPictureId, ownPictures } from '../model/portrait'
import type { Profile } from '../model/profile'
import { profile } from '../model/rows'
import { readPiece, storeOwnPicture } from '../protocol/file_operations'
import { DeliveryQueue, isTemporary } from './delivery_queue'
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

const idIn = (known: Profile, which: OwnPicture) => (which === 'portrait' ? known.picture : known.banner)

/** How many pictures stay in memory: the application asks for them again whenever something changes. */
const mostInMemory = 200

/** A node that still has to get a picture. It gets the one that is current when it is delivered. */
const QueuedPicture = growing({ address: field(1, text), of: field(2, oneOf(...ownPictures)) })
type QueuedPicture = Value<typeof QueuedPicture>

export class Portraits {
  readonly #inMemory = new Map<string, Uint8Array>()

  readonly #queue: DeliveryQueue<QueuedPicture>

  constructor(private readonly session: Session) {
    const nameOf = ({ address, of: which }: QueuedPicture) => `${which} ${address}`
    this.#queue = new DeliveryQueue(session, 'pictures-owed/', QueuedPicture, nameOf, (entry) => this.#bring(entry))
  }

  /**
   * A person's picture, by their newest known profile. Asks several nodes, because one that the person has just joined may not
   * have the picture yet.
   */
  async of(userId: string, which: OwnPicture = 'portrait') {
    const profiles = this.#profilesOf(userId)
    const [newest] = profiles
    if (!newest) return undefined
    const nodes = [...new Set(profiles.map(({ node }) => node))]
    let problem: unknown
    for (const node of nodes.filter((one) => one === newest.node || one.sync.isCurrent)) {
      try {
        return await this.#read(userId, which, newest.known, node)
      } catch (error) {
        if (!problem || isTemporary(error)) problem = error
      }
    }
    throw problem
  }

  /** The nodes that know a person, each with the profile that it has; the newest profile first. */
  #profilesOf(userId: string): readonly { readonly known: Profile; readonly node: NodeClient }[] {
    const { me, account, home, nodes, communities } = this.session
    if (userId === me) return [home, ...nodes.values()].map((node) => ({ known: account.ownProfile, node }))
    const profiles = communities.flatMap(({ node, community }) => {
      const known = community.get(profile, userId)?.profile
      return known ? { known, node } : []
    })
    return profiles.sort((a, b) => b.known.number - a.known.number)
  }

  /** Changes or removes one of the account's own pictures. Nodes that are offline get it later. */
  async choose(
    which: OwnPicture,
    picture: Uint8Array | undefined,
    alsoChanged: Partial<Pick<Profile, 'about' | 'color'>> = {},
  ) {
    const { nodes, home, me, account } = this.session
    const content = picture ? (await fitPicture(picture, needs[which])).content : new Uint8Array()
    await home.change(storeOwnPicture[which], { picture: content })
    const lacking: QueuedPicture[] = []
    const bring = async (node: NodeClient) => {
      if (!node.sync.isCurrent) throw new ConnectionLost('the connection is gone')
      await node.change(storeOwnPicture[which], { picture: content })
    }
    for (const [address, node] of nodes) {
      if (node !== home) await bring(node).catch(() => lacking.push({ address, of: which }))
    }
    const id = picture ? await ownPictureId(which, me, content) : ''
    await account.changeProfile({ ...alsoChanged, ...(which === 'portrait' ? { picture: id } : { banner: id }) })
    await this.#queue.add(...lacking)
  }

  /** Queues the pictures for a node that may lack them, because it is new to the account or was restored from a backup. */
  bringTo(address: string) {
    return this.#queue.add(...ownPictures.map((of) => ({ address, of })))
  }

  async #bring({ address, of: which }: QueuedPicture) {
    const node = this.session.nodes.get(address)
    if (!node || (await this.#isAt(node, which))) return
    const picture = await this.of(this.session.me, which).catch((error) => {
      if (isTemporary(error)) throw error
    })
    // an empty one deletes a picture that the account no longer has
    await node.change(storeOwnPicture[which], { picture: picture ?? new Uint8Array() })
  }

  /**
   * Whether the node has the picture already. After a restore it has most of them, and thousands of pages may come to bring
   * theirs.
   */
  async #isAt(node: NodeClient, which: OwnPicture) {
    const { me, account } = this.session
    const fileId = idIn(account.ownProfile, which)
    if (fileId === '') return false
    // the account's own pictures are stored under its id
    const firstByte = { communityId: me, fileId, from: 0, messageId: '', channelId: '', most: 1 }
    return node.ask(readPiece, firstByte).then(
      () => true,
      (error) => {
        if (isTemporary(error)) throw error
        return false
      },
    )
  }

  async #read(userId: string, which: OwnPicture, known: Profile, node: NodeClient) {
    const id = idIn(known, which)
    if (id === '') return undefined
    // banners are shown rarely, so they don't stay in memory
    if (which === 'banner') return this.#fetch(userId, which, id, node)
    const content = this.#inMemory.get(id) ?? (await this.#fetch(userId, which, id, node))
    this.#inMemory.delete(id)
    this.#inMemory.set(id, content)
    const [oldest = ''] = this.#inMemory.keys()
    if (this.#inMemory.size > mostInMemory) this.#inMemory.delete(oldest)
    return content
  }

  async #fetch(userId: string, which: OwnPicture, id: string, node: NodeClient) {
    const { fileCache } = this.session
    const kind = which === 'portrait' ? 'icon' : 'picture'
    const cached = await fileCache.get(kind, id)
    if (cached) return cached
    const content = await download((from, most) =>
      node.ask(readPiece, { communityId: userId, fileId: id, from, messageId: '', channelId: '', most }),
    )
    if ((await ownPictureId(which, userId, content)) !== id) throw new CoreError('no such picture')
    await fileCache.put(kind, id, content).catch(() => {})
    return content
  }
}
