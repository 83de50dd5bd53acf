/** Stores the friends of accounts, and accepts requests, answers and endings from other accounts. */
import * as core from '../../../src/core_bridge/core'
import { randomId } from '../../model/ids'
import { officeScope } from '../../model/kind'
import { blocked, botAccount, firstSeen } from '../../model/rows'
import { dayMs, minuteMs } from '../../model/times'
import { anybody } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { leastKnownFirst } from '../../node/profiles'
import type { Rows } from '../../node/rows'
import { demand, refuse } from '../../node/rules'
import { askFriend, conversationEntered, type Friend, friend, friendChangeAnswered, tellFriend } from './model'

const mostFriends = 1000
/** In bytes, with the person's profile. */
const largestFriend = 40 * 1024
/**
 * Beyond this a new request replaces the one from the least known account. Somebody with many accounts can then neither block
 * other people's requests nor push them out.
 */
const mostRequests = 100
const requestsAMinute = 60
const newAccountRequestsADay = 20
const newAccountMs = 14 * dayMs

const tooMany = 'too many invites and friend requests; wait a minute'

/** Ends a friendship or request. The other person's home node is told, unless `silently` is set. */
const end = (rows: Rows, accountId: string, userId: string, { silently = false } = {}) => {
  const before = rows.read(accountId, friend, userId)
  if (!before || before.relation === 'none') return
  if (silently) rows.remove(accountId, friend, userId)
  else
    rows.put(accountId, friend, userId, {
      ...before,
      relation: 'none',
      unsentChange: randomId(),
      conversationPending: false,
    })
}

/** Ends the friendship with a blocked person, who sees that it has ended. A request that they had sent just gets no answer. */
export const endWithBlocked = (rows: Rows, accountId: string, userId: string) =>
  end(rows, accountId, userId, { silently: rows.read(accountId, friend, userId)?.relation === 'incoming' })

const makeRoom = (rows: Rows, accountId: string) => {
  const requests = rows.list(accountId, friend).filter(([, { relation }]) => relation === 'incoming')
  const oldestFirst = requests.sort(([, a], [, b]) => a.since - b.since).map(([userId]) => userId)
  const surplus = requests.length + 1 - mostRequests
  if (surplus <= 0) return
  for (const userId of leastKnownFirst(rows, accountId, oldestFirst).slice(0, surplus)) {
    rows.remove(accountId, friend, userId)
  }
}

export const serveFriends = (node: HomeNode) => {
  const { rows, accounts, rates } = node

  // Requests and answers use the operations below. Pages send whole rows only to a node that has lost them in a restore, or that
  // is the account's new home.
  node.decisions.accept(
    friend,
    mostFriends + mostRequests,
    (userId, value, { accountId }) =>
      demand(userId !== accountId && (!value || node.profiles.open(value.person).id === userId), 'bad id'),
    { largest: largestFriend },
  )

  const isBot = (accountId: string) => rows.read(accountId, botAccount, '') !== undefined

  const changeRelation = (accountId: string, userId: string, before: Friend, changes: Partial<Friend>) =>
    rows.put(accountId, friend, userId, { ...before, since: Date.now(), ...changes })

  node.change(askFriend, anybody, ({ person }, { accountId }) => {
    const { id, newest: newestProfile } = node.profiles.open(person)
    demand(id !== accountId, "That's you.")
    demand(!isBot(id) && !isBot(accountId), "bots can't be friends")
    const before = rows.read(accountId, friend, id)
    demand(before?.relation !== 'friend', "You're already friends.")
    if (before?.relation === 'outgoing') return
    const counted = rows.list(accountId, friend).filter(([, { relation }]) => relation !== 'incoming')
    demand(counted.length < mostFriends, 'too many friends')
    // unblocks the person, or their answer would be dropped
    rows.remove(accountId, blocked, id)
    const isAnswer = before?.relation === 'incoming'
    rows.put(accountId, friend, id, {
      relation: isAnswer ? 'friend' : 'outgoing',
      person: newestProfile,
      since: Date.now(),
      asked: !isAnswer,
      unsentChange: randomId(),
      conversationPending: isAnswer,
    })
  })

  node.change(core.acceptFriend, anybody, ({ userId }, { accountId }) => {
    const before = rows.read(accountId, friend, userId)
    if (before?.relation !== 'incoming') return refuse('There is no friend request from them.')
    changeRelation(accountId, userId, before, {
      relation: 'friend',
      unsentChange: randomId(),
      conversationPending: true,
    })
  })

  node.change(core.dropFriend, anybody, ({ userId }, { accountId }) => end(rows, accountId, userId))

  const demandPace = (accountId: string) => {
    rates.demand(`${accountId} invites`, requestsAMinute, minuteMs, tooMany)
    const firstSeenAt = rows.read(officeScope(accountId), firstSeen, '')?.at ?? 0
    if (Date.now() - firstSeenAt < newAccountMs) {
      rates.demand(`${accountId} first requests`, newAccountRequestsADay, dayMs, tooMany)
    }
  }

  node.change(tellFriend, anybody, ({ accountId, word }, { accountId: senderId }) => {
    const sender = accounts.find(senderId)
    if (!sender || !accounts.find(accountId)) return refuse('There is no such account on that node.')
    const before = rows.read(accountId, friend, senderId)
    if (word === 'end') {
      rows.remove(accountId, friend, senderId)
      return
    }
    if (before?.relation === 'outgoing') {
      changeRelation(accountId, senderId, before, { relation: 'friend', person: sender, conversationPending: true })
      return
    }
    // a yes that comes a second time changes nothing
    if (word === 'yes') {
      demand(before?.relation === 'friend', 'There is no friend request from them.')
      return
    }
    // the word is "ask"
    demand(!isBot(accountId) && !isBot(senderId), "bots can't be friends")
    demandPace(senderId)
    // a blocked sender gets no error, so they don't learn that they are blocked
    if (rows.read(accountId, blocked, senderId)) return
    makeRoom(rows, accountId)
    // a friendship with the sender may still be stored here: since they ask again, it is over for them
    rows.put(accountId, friend, senderId, {
      relation: 'incoming',
      person: sender,
      since: Date.now(),
      asked: false,
      unsentChange: '',
      conversationPending: false,
    })
  })

  node.change(friendChangeAnswered, anybody, ({ userId, changeId, refused }, { accountId }) => {
    const before = rows.read(accountId, friend, userId)
    // race: there may be a newer change by now
    if (!before || before.unsentChange !== changeId) return
    if (refused || before.relation === 'none') rows.remove(accountId, friend, userId)
    else rows.put(accountId, friend, userId, { ...before, unsentChange: '' })
  })

  node.change(conversationEntered, anybody, ({ userId }, { accountId }) => {
    const before = rows.read(accountId, friend, userId)
    if (before) rows.put(accountId, friend, userId, { ...before, conversationPending: false })
  })
}
