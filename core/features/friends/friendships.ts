/**
 * Completes changes of friendships from this page: tells the other person's home node of requests, answers and endings, and
 * enters the conversation with a new friend. What fails because a node is offline is tried again.
 */
import type { FriendNewsView } from '../../../src/core_bridge/core'
import { part } from '../../../src/platform/part'
import { toKnownProfile } from '../../model/profile'
import { profile } from '../../model/rows'
import { isTemporary } from '../../page/delivery_queue'
import type { Session } from '../../page/session'
import { openDirect } from '../invitations/direct'
import { acquaintance, nameOfPerson } from '../people/finding'
import { conversationEntered, type Friend, type FriendWord, friend, friendChangeAnswered, tellFriend } from './model'

const retryMs = 60_000

const wordFor = ({ relation }: Friend): FriendWord => {
  if (relation === 'outgoing') return 'ask'
  return relation === 'friend' ? 'yes' : 'end'
}

class Friendships {
  #news: FriendNewsView[] = []
  readonly #settling = new Map<string, Promise<void>>()

  constructor(private readonly session: Session) {
    session.onChanged(friend, ({ node, id, value }) => {
      if (!value || !session.homes.includes(node)) return
      if (node !== session.home) {
        // People who don't know the account's new home node yet send requests and answers to a former one. It can't decide
        // anything for the account.
        const { relation, since = 0, unsentChange = '' } = session.home.copy.accountRows.get(friend, id) ?? {}
        const isRequest = value.relation === 'incoming'
        const isAnswer = value.relation === 'friend' && relation === 'outgoing'
        if ((isRequest || isAnswer) && value.since > since) {
          session.decide(friend, id, { ...value, unsentChange }).catch(() => {})
        }
        return
      }
      if (this.#isNews(value)) {
        const name = nameOfPerson(acquaintance(session, id))
        this.#news.push({ name, kind: value.relation === 'incoming' ? 'request' : 'accepted' })
      }
      this.#settleSoon(id)
    })
    // the person may have moved to a home node that can be reached
    session.onChanged(profile, ({ id }) => session.home.copy.accountRows.get(friend, id) && this.#tryAgain([id]))
    const tryAll = () => this.#tryAgain(session.home.copy.accountRows.all(friend).keys())
    session.onHomeReturned(tryAll)
    session.every(retryMs, tryAll)
  }

  takeNews() {
    const news = this.#news
    this.#news = []
    return news
  }

  /**
   * Does what is still to be done for one friendship. Fails if the other person's node refuses or is offline; this is tried
   * again later.
   */
  settle(userId: string) {
    const running = this.#settling.get(userId) ?? this.#settle(userId).finally(() => this.#settling.delete(userId))
    this.#settling.set(userId, running)
    return running
  }

  /** Whether to notify the person. What happened before this device was added isn't news here. */
  #isNews({ relation, asked, conversationPending, since }: Friend) {
    const { deviceId } = this.session.account.device
    const addedAt = this.session.account.devices.find(({ id }) => id === deviceId)?.addedAt ?? 0
    const isAccepted = relation === 'friend' && asked && conversationPending
    return (relation === 'incoming' || isAccepted) && since > addedAt
  }

  /** Does nothing while the person is invisible, because the other node would see at each attempt that they are there. */
  #tryAgain(userIds: Iterable<string>) {
    if (!this.session.isInvisible) for (const userId of userIds) this.#settleSoon(userId)
  }

  #settleSoon(userId: string) {
    this.settle(userId).catch(() => {})
  }

  async #settle(userId: string) {
    const { home } = this.session
    for (;;) {
      const friendship = home.copy.accountRows.get(friend, userId)
      if (friendship && friendship.unsentChange !== '') await this.#tell(userId, friendship)
      else if (friendship?.conversationPending) await this.#enterConversation(userId, friendship)
      else return
    }
  }

  async #tell(userId: string, friendship: Friend) {
    const { session } = this
    const changeId = friendship.unsentChange
    const change = { userId, changeId }
    const { homeServer } = acquaintance(session, userId).known.profile
    try {
      await session.askAnyNode(homeServer, tellFriend, { accountId: userId, word: wordFor(friendship) }, changeId)
    } catch (error) {
      if (!isTemporary(error)) await session.home.change(friendChangeAnswered, { ...change, refused: true })
      throw error
    }
    await session.home.change(friendChangeAnswered, { ...change, refused: false })
  }

  async #enterConversation(userId: string, { person }: Friend) {
    const { session } = this
    // the other person's page enters by itself, so they need no invitation
    await openDirect(session, { id: userId, known: toKnownProfile(person) }, { invites: false })
    await session.home.change(conversationEntered, { userId })
  }
}

export const friendshipsOf = part((session: Session) => new Friendships(session))
