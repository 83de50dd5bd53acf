/** Copies announcements into the channels that follow them, also while nobody's page is open. */
import { isIP } from 'node:net'
import { fetchFromWeb, isPublicAddress, postToWeb } from '../../../host/system/web'
import { CoreError } from '../../../src/core_bridge/native_core'
import { decode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { filesIn, mostFileBytes, mostFiles } from '../../model/attached'
import { isId } from '../../model/ids'
import { channelScope, officeScope } from '../../model/kind'
import { goesOn } from '../../model/profile'
import { about, Content, channel, message, profile } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { minuteMs } from '../../node/rates'
import { digestId, openProfile } from '../../node/signatures'
import { findMessage, withdraw } from '../messages/writing'
import { copiedText, lentFile, postsAfter } from './lending'
import { follow, follower, Posts, type Source, source, sourcesScope } from './model'

const patienceMs = 20_000
const mostBytes = 4 * 1024 ** 2
const largestBox = 64 * 1024
/** What seals a file makes it a little longer. */
const largestFile = mostFileBytes + 1024

type Post = Posts['posts'][number]
type FetchedFiles = ReadonlyMap<string, Uint8Array>

const attachedTo = ({ box }: Post) => filesIn(decode(Content, box)).slice(0, mostFiles + 2)

class Copying {
  readonly #sources: Map<string, Source>
  /** One question at a time for each follow. */
  readonly #asking = new Map<string, Promise<void>>()

  constructor(private readonly node: HomeNode) {
    this.#sources = new Map(node.rows.list(sourcesScope, source))
    node.onCommitted(source, ({ id, value }) => {
      if (value) this.#sources.set(id, value)
      else this.#sources.delete(id)
    })
    node.onCommitted(about, ({ id, value }) => {
      if (value?.keptBy) this.#handOver(id)
    })
    // what is announced on this node goes on at once
    node.onCommitted(message, ({ scope }) => {
      for (const [id, { address, origin }] of this.#sources)
        if (address === node.address && channelScope(origin.communityId, origin.channelId) === scope) this.copy(id)
    })
    const pauseMs = node.settings.limitsPace ? minuteMs : 500
    setInterval(() => this.#copyAll(), pauseMs).unref()
  }

  copy(followId: string) {
    const before = this.#asking.get(followId) ?? Promise.resolve()
    const done = before
      .then(() => this.#copyNew(followId))
      // the source's node is away: it is asked again soon
      .catch(() => {})
      .finally(() => this.#asking.get(followId) === done && this.#asking.delete(followId))
    this.#asking.set(followId, done)
    return done
  }

  /** Within a change: what the source gives out no more, people find as ended. */
  #markEnded(followId: string, { communityId, channelId }: Source) {
    const { rows } = this.node
    const scope = channelScope(communityId, channelId)
    const known = rows.read(scope, follow, followId)
    rows.remove(sourcesScope, source, followId)
    if (known) rows.put(scope, follow, followId, { ...known, hasEnded: true })
  }

  /** Within a change. */
  end(followId: string) {
    const { rows } = this.node
    const known = this.#sources.get(followId)
    if (!known) return
    rows.remove(sourcesScope, source, followId)
    if (known.address === this.node.address) {
      rows.remove(officeScope(known.origin.communityId), follower, followId)
      return
    }
    // a source that is away goes on counting it
    const limits = { patienceMs, admitsPrivate: this.#admitsPrivate }
    postToWeb(this.#addressOf(followId, known), '', {}, limits).catch(() => {})
  }

  /** The node to which a community moves goes on with what it follows: the sources aren't told of an end. */
  #handOver(communityId: string) {
    const { changes, rows } = this.node
    for (const [followId, known] of this.#sources) {
      if (known.communityId !== communityId) continue
      this.#sources.delete(followId)
      changes.make(() => rows.remove(sourcesScope, source, followId)).catch(console.error)
    }
  }

  #copyAll() {
    for (const id of this.#sources.keys()) if (!this.#asking.has(id)) this.copy(id)
  }

  async #copyNew(followId: string) {
    const { changes, rows } = this.node
    const asked = new Set<string>()
    for (let isAll = false; !isAll; ) {
      const known = this.#sources.get(followId)
      if (!known) return
      asked.add(known.address)
      const news = await this.#ask(followId, known)
      if (!news) {
        await changes.make(() => this.#markEnded(followId, known))
        return
      }
      if (news.movedTo !== '') {
        // changes are numbered anew there; what is here already isn't copied again
        const moved = { ...known, address: news.movedTo, after: 0, starts: [] }
        await changes.make(() => rows.put(sourcesScope, source, followId, moved))
        // where two nodes name each other, it is still on its way
        if (asked.has(news.movedTo)) return
        continue
      }
      if (news.posts.length === 0 && news.isAll) return
      const files = await this.#fetchFiles(followId, known, news.posts)
      await changes.make(() => this.#take(followId, known, news, files))
      isAll = news.isAll
    }
  }

  async #ask(followId: string, known: Source) {
    const { origin, secret, address } = known
    const asked = { communityId: origin.communityId, followId, secret }
    if (address === this.node.address) return postsAfter(this.node, asked, known)
    const answer = await this.#fetch(`${this.#addressOf(followId, known)}?${copiedText(known)}`, mostBytes)
    if (answer.status === 410) return undefined
    if (!answer.ok || !answer.isWhole) throw new Error(`${address} answered ${answer.status}`)
    return decode(Posts, new Uint8Array(answer.content))
  }

  async #fetchFiles(followId: string, known: Source, posts: readonly Post[]): Promise<FetchedFiles> {
    const { communityId, origin, secret, address } = known
    const asked = { communityId: origin.communityId, followId, secret }
    const fetched = new Map<string, Uint8Array>()
    for (const post of posts) {
      if (post.withdrawn) continue
      for (const { fileId } of attachedTo(post)) {
        if (!isId(fileId) || this.node.files.find(communityId, fileId)) continue
        if (address === this.node.address) {
          const content = lentFile(this.node, asked, post.id, fileId)
          if (content) fetched.set(fileId, content)
          continue
        }
        const answer = await this.#fetch(`${this.#addressOf(followId, known)}/${post.id}/${fileId}`, largestFile)
        if (answer.ok && answer.isWhole) fetched.set(fileId, answer.content)
      }
    }
    return fetched
  }

  #take(followId: string, known: Source, { posts, profiles, upTo, starts }: Posts, files: FetchedFiles) {
    const { rows, communities } = this.node
    const community = communities.find(known.communityId)
    const isThere = community?.get(channel, known.channelId) && community.about?.keptBy === ''
    if (!community || !isThere) {
      this.end(followId)
      return
    }
    for (const signed of profiles) {
      const { id, known: theirs } = openProfile(signed)
      const before = community.get(profile, id)?.profile
      const isNewer = !before || (theirs.profile.number > before.number && goesOn(before, theirs.profile))
      if (isNewer) rows.put(community.id, profile, id, theirs)
    }
    for (const post of posts) this.#put(followId, known, post, files)
    rows.put(sourcesScope, source, followId, { ...known, after: upTo, starts })
  }

  #put(followId: string, { communityId, channelId, origin }: Source, post: Post, files: FetchedFiles) {
    const { id, withdrawn, authorId, device, box, signature, edition, editedAt } = post
    const scope = channelScope(communityId, channelId)
    const messageId = digestId(`${followId} ${id}`)
    const before = findMessage(this.node, scope, messageId)
    // whoever manages messages here may have deleted it
    if (before?.content.withdrawn || box.length > largestBox) return
    if (withdrawn) {
      if (before) withdraw(this.node, { communityId, channelId, messageId }, before)
      return
    }
    if (before && before.content.edition >= edition) return
    const written = { authorId, device, keys: [], box, signature, edition }
    const times = { sentAt: Math.min(post.sentAt, Date.now()), editedAt, withdrawn, threadId: '' }
    const copied = { ...written, ...times, origin: { ...origin, messageId: id } }
    this.node.rows.put(scope, message, messageId, copied, { born: before?.born })
    for (const { fileId } of attachedTo(post)) {
      const content = files.get(fileId)
      if (!content || this.node.files.find(communityId, fileId)) continue
      try {
        this.node.files.put({ id: fileId, communityId, channelId, accountId: authorId, belongsTo: messageId }, content)
      } catch (error) {
        // without room for it the announcement comes alone
        if (!(error instanceof CoreError)) throw error
      }
    }
  }

  #addressOf(followId: string, { address, origin, secret }: Source) {
    return `${address}/follows/${origin.communityId}/${followId}/${secret}`
  }

  #fetch(address: string, most: number) {
    return fetchFromWeb(address, {
      mostBytes: most,
      patienceMs,
      admitsPrivate: this.#admitsPrivate,
      followsRedirects: false,
    })
  }

  /** Only a node that is itself on a private network asks others there. */
  get #admitsPrivate() {
    const host = new URL(this.node.address).hostname.replace(/^\[|\]$/g, '')
    return isIP(host) !== 0 && !isPublicAddress(host)
  }
}

export const copyingOf = part((node: HomeNode) => new Copying(node))
