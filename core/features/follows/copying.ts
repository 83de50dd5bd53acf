/** Copies announcements into the channels that follow them. The node does this, so that it works while no page is open. */
import { isIP } from 'node:net'
import { setImmediate as breath } from 'node:timers/promises'
import { isPublicAddress, postToWeb } from '../../../host/system/web'
import { CoreError } from '../../../src/core_bridge/native_core'
import { decode, encode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { filesIn, mostFileBytes } from '../../model/attached'
import { authorNow, isInTimeout } from '../../model/community'
import { isId } from '../../model/ids'
import { sameBytes } from '../../model/keys'
import { channelScope, officeScope } from '../../model/kind'
import { mentionedIn } from '../../model/mentions'
import { maySucceed, readProfile, type SignedProfile } from '../../model/profile'
import { about, ban, Content, channel, message, profile } from '../../model/rows'
import { minuteMs } from '../../model/times'
import { networkOf } from '../../node/client_address'
import { Fetching } from '../../node/fetching'
import { copiedFileId } from '../../node/files'
import type { HomeNode } from '../../node/home_node'
import { limitStored } from '../../node/rates'
import { demand } from '../../node/rules'
import { digestId, openProfile } from '../../node/signatures'
import { findMessage, largestBox, withdraw } from '../messages/writing'
import { copiedText, fileOfPost, postsAfter } from './giving_posts'
import { follow, follower, Posts, Source, source, sourcesScope } from './model'

const timeoutMs = 20_000
const mostBytes = 4 * 1024 ** 2
/**
 * How many posts and profiles are copied for each account that has set up follows: about as many as a person can write. The
 * next round copies the rest.
 */
const copiesAMinute = 120
/** If a source has moved more often than this, the next round goes on from the last address. */
const mostMoves = 5
/** How many profiles are read from one answer, and from one post. */
const mostPeople = 2000
const mostNamed = 20
/** In bytes: enough for the longest address and the starts that a node names. */
const largestSource = 4 * 1024
/** Sealing makes a file a little longer. */
const largestFile = mostFileBytes + 1024

type Post = Posts['posts'][number]
type FetchedFiles = ReadonlyMap<string, Uint8Array>

interface Fetched extends Posts {
  /**
   * The source's network, for limits that hold for an address. Not the host's name: one computer can have any number of those.
   */
  readonly from: string
}

/** What is copied with a post. */
interface Along extends Pick<Fetched, 'from'> {
  readonly people: ReadonlyMap<string, SignedProfile>
  readonly files: FetchedFiles
}

const filesOf = ({ box }: Post) => filesIn(decode(Content, box))

/** All sources of this node, indexed by the community that follows, by who set up the follow, and by the source channel. */
export const indexedSources = part(({ rows }: HomeNode) =>
  rows.index(sourcesScope, source, ({ communityId, origin }) => [
    communityId,
    origin.followedBy,
    channelScope(origin.communityId, origin.channelId),
  ]),
)

/**
 * Stores a source. The node has all of them in memory, also right after its start, so none may be larger than real ones: an altered
 * source names what it likes.
 */
export const putSource = ({ rows }: HomeNode, followId: string, followed: Source) => {
  demand(encode(Source, followed).length <= largestSource, 'bad follow')
  rows.put(sourcesScope, source, followId, followed)
}

class Copying {
  readonly #sources: Map<string, Source>
  /** Follows whose sources will be asked for new posts. */
  readonly #due = new Set<string>()
  /**
   * Copying runs one after the other for each key: the follow if its source is on this node, else the account that set it up.
   * This has the latest promise of each key.
   */
  readonly #latestCopying = new Map<string, Promise<void>>()
  /**
   * Channels of this node are read one after the other, with other requests in between: hundreds may follow the same one, and
   * all ask for a new announcement at the same moment.
   */
  #reading: Promise<unknown> = Promise.resolve()

  constructor(private readonly node: HomeNode) {
    this.#sources = new Map(node.rows.list(sourcesScope, source))
    node.onCommitted(source, ({ id, value }) => {
      if (value) this.#sources.set(id, value)
      else this.#sources.delete(id)
    })
    node.onCommitted(about, ({ id, value }) => {
      if (value?.keptBy) this.#handOver(id)
    })
    // announcements of this node are copied at once; other nodes are asked regularly
    node.onCommitted(message, ({ scope }) => {
      for (const [id, { address }] of indexedSources(node).of(scope)) if (address === node.address) this.#copy(id)
    })
    // tests don't wait for a minute
    const pauseMs = node.settings.limitsPace ? minuteMs : 500
    setInterval(() => this.#copyAll(), pauseMs).unref()
  }

  #copy(followId: string) {
    const followed = this.#sources.get(followId)
    if (!followed || this.#due.has(followId)) return
    this.#due.add(followId)
    const turn = followed.address === this.node.address ? followId : followed.origin.followedBy
    const done = (this.#latestCopying.get(turn) ?? Promise.resolve())
      .then(() => {
        this.#due.delete(followId)
        // an altered source may send megabytes, and then let this node wait for files
        const fetching = new Fetching(this.node.memory, { from: 'follows', accountId: followed.origin.followedBy })
        return this.#copyNew(followId, fetching).finally(() => {
          fetching.held = 0
        })
      })
      // the source's node is offline, or too many posts came in this minute: the next round tries again
      .catch(() => {})
      .finally(() => this.#latestCopying.get(turn) === done && this.#latestCopying.delete(turn))
    this.#latestCopying.set(turn, done)
  }

  /**
   * The source no longer gives out posts: stops copying, and marks the follow as ended for people. Call this within a change.
   */
  #markEnded(followId: string, { communityId, channelId }: Source) {
    const { rows } = this.node
    const scope = channelScope(communityId, channelId)
    const row = rows.read(scope, follow, followId)
    rows.remove(sourcesScope, source, followId)
    if (row) rows.put(scope, follow, followId, { ...row, hasEnded: true })
  }

  /** Stops following, and tells the source's node. Call this within a change. */
  end(followId: string) {
    const { rows } = this.node
    const followed = this.#sources.get(followId)
    if (!followed) return
    rows.remove(sourcesScope, source, followId)
    if (followed.address === this.node.address) {
      const scope = officeScope(followed.origin.communityId)
      // the row may belong to another follow: everybody who reads the channel knows this id, and can set up a follow with it
      const isOfThisFollow = rows.read(scope, follower, followId)?.secretDigest === digestId(followed.secret)
      if (isOfThisFollow) rows.remove(scope, follower, followId)
      return
    }
    // if the source's node is offline it isn't told, and goes on counting this follow
    const limits = { timeoutMs, allowsPrivate: this.#allowsPrivate }
    postToWeb(this.#addressOf(followId, followed), '', {}, limits).catch(() => {})
  }

  /** The community has moved, and its new node continues the follows: this node drops them without telling the sources. */
  #handOver(communityId: string) {
    const { changes, rows } = this.node
    for (const [followId, followed] of this.#sources) {
      if (followed.communityId !== communityId) continue
      this.#sources.delete(followId)
      changes.make(() => rows.remove(sourcesScope, source, followId)).catch(console.error)
    }
  }

  #copyAll() {
    for (const id of this.#sources.keys()) this.#copy(id)
  }

  /** Copies the posts of one answer. The next round asks for more: an altered source could keep this one busy for ever. */
  async #copyNew(followId: string, fetching: Fetching) {
    const { changes } = this.node
    const visited = new Set<string>()
    for (;;) {
      const followed = this.#sources.get(followId)
      if (!followed) return
      visited.add(followed.address)
      const news = await this.#ask(followId, followed, fetching)
      if (!news) {
        await changes.make(() => this.#markEnded(followId, followed))
        return
      }
      if (news.movedTo === '') return this.#copyPosts(followId, followed, news, fetching)
      // the new node numbers its changes differently, so begin from 0; posts that are here already aren't copied again
      const address = new URL(news.movedTo).origin
      await changes.make(() => putSource(this.node, followId, { ...followed, address, after: 0, starts: [] }))
      // two nodes name each other while the move isn't finished, and altered ones could do so for ever: the next round tries
      // again
      if (visited.has(address) || visited.size === mostMoves) return
    }
  }

  async #copyPosts(
    followId: string,
    followed: Source,
    { posts, profiles, upTo, starts, isAll, from }: Fetched,
    fetching: Fetching,
  ) {
    const { changes, rows } = this.node
    const { held } = fetching
    if (posts.length === 0 && isAll) return
    const people = new Map(
      profiles.slice(0, mostPeople).map((signed) => [digestId(readProfile(signed).accountKey), signed]),
    )
    for (const post of posts) {
      // an altered node may send a hundred thousand old ones
      await breath()
      if (!this.#findCopy(followId, followed, post).hasNothingNew) {
        const files = await this.#fetchFiles(followId, followed, post, fetching)
        await changes.make(() => this.#copyPost(followId, followed, post, { people, files, from }))
        fetching.held = held
      }
    }
    await changes.make(() => {
      if (rows.read(sourcesScope, source, followId))
        putSource(this.node, followId, { ...followed, after: upTo, starts })
    })
  }

  async #ask(followId: string, followed: Source, fetching: Fetching): Promise<Fetched | undefined> {
    const { origin, secret, address } = followed
    const request = { communityId: origin.communityId, followId, secret }
    if (address === this.node.address) {
      this.#countCopies(followed, 0)
      const posts = this.#reading.then(() => postsAfter(this.node, request, followed))
      this.#reading = posts.catch(() => {}).then(() => breath())
      const found = await posts
      return found && { ...found, from: 'this node' }
    }
    const path = `${this.#addressOf(followId, followed)}?${copiedText(followed)}`
    const answer = await this.#fetch(path, mostBytes, followed, fetching)
    if (answer.status === 410) return undefined
    if (!answer.ok || !answer.isWhole) throw new Error(`${address} answered ${answer.status}`)
    return { ...decode(Posts, new Uint8Array(answer.content)), from: answer.from }
  }

  #findCopy(followId: string, { communityId, channelId, secret }: Source, { id, withdrawn, edition }: Post) {
    const find = (messageId: string) => findMessage(this.node, channelScope(communityId, channelId), messageId)
    const usualId = digestId(`${followId} ${id}`)
    const usual = find(usualId)
    // members can work out the usual id, and write a message with it first: then the copy has one that they can't
    const isTaken = usual !== undefined && !usual.content.origin
    const messageId = isTaken ? digestId(`${secret} ${id}`) : usualId
    const before = isTaken ? find(messageId) : usual
    // a copy that a moderator has deleted here stays deleted
    const hasNothingNew = before
      ? before.content.withdrawn || (!withdrawn && before.content.edition >= edition)
      : withdrawn
    return { messageId, before, hasNothingNew }
  }

  async #fetchFiles(followId: string, followed: Source, post: Post, fetching: Fetching): Promise<FetchedFiles> {
    const { communityId, origin, secret, address } = followed
    const request = { communityId: origin.communityId, followId, secret }
    const fetched = new Map<string, Uint8Array>()
    const { messageId } = this.#findCopy(followId, followed, post)
    for (const { fileId } of post.withdrawn || !isId(post.id) ? [] : filesOf(post)) {
      if (!isId(fileId) || this.node.files.find(communityId, copiedFileId(messageId, fileId))) continue
      if (address === this.node.address) {
        const content = fileOfPost(this.node, request, post.id, fileId)
        if (content) fetched.set(fileId, content)
        continue
      }
      const path = `${this.#addressOf(followId, followed)}/${post.id}/${fileId}`
      const answer = await this.#fetch(path, largestFile, followed, fetching)
      if (answer.ok && answer.isWhole) fetched.set(fileId, answer.content)
    }
    return fetched
  }

  /**
   * Writes a post into the channel, with the profiles of its author and of people whom it mentions. All count towards the limit
   * of the account that set up the follow.
   */
  #copyPost(followId: string, followed: Source, post: Post, { people, files, from }: Along) {
    const { rows, communities, rates } = this.node
    const { communityId, channelId, origin } = followed
    const community = communities.find(communityId)
    const isKeptHere = community?.get(channel, channelId) && community.about?.keptBy === ''
    if (!community || !isKeptHere) return this.end(followId)
    const isBanned = (userId: string) => rows.read(officeScope(communityId), ban, userId) !== undefined
    if (isBanned(origin.followedBy)) {
      this.end(followId)
      return this.#markEnded(followId, followed)
    }

    const { id, withdrawn, authorId, device, box, signature, edition, editedAt, botKind } = post
    const { messageId, before, hasNothingNew } = this.#findCopy(followId, followed, post)
    if (hasNothingNew || box.length > largestBox) return
    if (withdrawn) {
      if (before) withdraw(this.node, { community, channelId, messageId, known: before })
      return
    }
    // people who are banned here or in a timeout can't write here through another community either
    if (isBanned(authorId) || isInTimeout(community, authorId, Date.now())) return
    // the post itself, and the profiles below
    let copies = 1
    for (const named of [authorId, ...mentionedIn(decode(Content, box).text)].slice(0, mostNamed)) {
      const signed = people.get(named)
      const present = community.get(profile, named)
      if (!signed || (present && sameBytes(present.content, signed.content))) continue
      const theirs = openProfile(signed).known
      if (present && (theirs.profile.number <= present.profile.number || !maySucceed(present.profile, theirs.profile)))
        continue
      // accounts that follow are free, so the source's node has one limit for all of them
      this.node.limitProfileMemory({ from, accountId: named }, theirs)
      rows.put(communityId, profile, named, theirs)
      copies++
    }
    this.#countCopies(followed, copies)
    // the author's rights in this community count, not those at the source
    const author = { ...authorNow(community, channelId, authorId), botKind }
    // posts of followed channels aren't encrypted, so they have no keys
    const written = { authorId, author, device, keys: [], box, signature, edition }
    const times = { sentAt: Math.min(post.sentAt, Date.now()), editedAt, withdrawn, threadId: '' }
    const copied = { ...written, ...times, origin: { ...origin, messageId: id } }
    rows.put(channelScope(communityId, channelId), message, messageId, copied, { born: before?.born })
    for (const [fileId, content] of files) {
      try {
        limitStored(rates, origin.followedBy, content.length)
        const file = { id: copiedFileId(messageId, fileId), communityId, channelId, belongsTo: messageId }
        this.node.files.put({ ...file, accountId: authorId }, content)
      } catch (error) {
        // without room for the file the announcement is copied alone
        if (!(error instanceof CoreError)) throw error
      }
    }
  }

  #countCopies({ origin }: Source, copies: number) {
    const tooFast = "you're sending messages too fast"
    this.node.rates.demand(`${origin.followedBy} copies`, copiesAMinute, minuteMs, tooFast, copies)
  }

  #addressOf(followId: string, { address, origin, secret }: Source) {
    return `${address}/follows/${origin.communityId}/${followId}/${secret}`
  }

  /** Fetches something from a source. All of it counts, since an altered one may send megabytes in any field of a post. */
  async #fetch(address: string, most: number, { origin }: Source, fetching: Fetching) {
    const answer = await fetching.fetch(address, {
      mostBytes: most,
      timeoutMs,
      allowsPrivate: this.#allowsPrivate,
      followsRedirects: false,
    })
    const from = networkOf(answer.ip)
    // not the account itself: its person can still write when a source has sent too much
    this.node.countReceived({ from, accountId: `follows of ${origin.followedBy}` }, answer.content.length)
    return { ...answer, from }
  }

  /** Whether this node may request private addresses: only if it is itself on a private network. */
  get #allowsPrivate() {
    const host = new URL(this.node.address).hostname.replace(/^\[|\]$/g, '')
    return isIP(host) !== 0 && !isPublicAddress(host)
  }
}

export const copyingOf = part((node: HomeNode) => new Copying(node))
