/** Communities that leave for another node, and those that arrive from one. */

import { decode, encode } from '../../../src/core_bridge/wire'
import { isId } from '../../model/ids'
import {
  checkRow,
  communityOf,
  isHistory,
  kindOf,
  linksScope,
  movesScope,
  officeScope,
  parseScope,
  waitingScope,
} from '../../model/kind'
import { isCodeOf } from '../../model/protection'
import {
  type About,
  about,
  channel,
  goneTo,
  inviteLink,
  Message,
  member,
  membership,
  message,
  Reaction,
  reaction,
  reply,
  sealedKey,
  vote,
} from '../../model/rows'
import { hourMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import { anybody, evenStrangers, type Guard, type OfCommunity, whoSeesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { asCarried, fitsScope, sizeOf } from '../../node/rows'
import { demand, refuse } from '../../node/rules'
import { communityIdOf, openProfile, ownerOf } from '../../node/signatures'
import {
  bringFile,
  bringLinks,
  bringRows,
  type CarriedRow,
  comeAfter,
  compareWritten,
  deletedEdition,
  editionOf,
  expectCommunity,
  findKeeper,
  followLink,
  hasMoved,
  leaveBehind,
  listBelongings,
  mostCompared,
  moveAway,
  takeLinks,
  takeRows,
} from '../../protocol/moving_operations'
import { mostChannels } from '../channels/model'
import { letIn, openedBy } from '../invitations/joining'
import { findMessage } from '../messages/writing'

const bytesAtOnce = 512 * 1024
/** To look at a place takes time too, whatever is found there. */
const leastRead = 1024
/** A message with its largest box fits. */
const largestRow = 100 * 1024
const largestFile = 6 * 1024 ** 2
const mostLinks = 10_000
const mostHandovers = 500
const movesAnHour = 60
/** Births keep their numbers. No node counts a million changes a second: whoever claims more would use the numbers up. */
const highestBirth = () => Date.now() * 1000

const isDeleted = ({ kind, value }: CarriedRow) =>
  !value || ((kind === message.number || kind === reply.number) && decode(Message, value).withdrawn)

interface Moving {
  readonly communityId: string
  readonly known: About
}

/** A community's owner, also while it is here only in part. */
const whoMoves: Guard<OfCommunity, Moving> = (node, asked, who) => {
  const { communityId, community } = evenStrangers(node, asked, who)
  const known = community?.about ?? refuse('unknown community')
  // while it is being brought here, its members are on the way too
  const owns = known.keptBy === '' ? community?.isOwner(who.accountId) : known.ownerId === who.accountId
  // whoever began a conversation owns nothing in it
  demand(known.kind === 'community' && owns === true, "Only the community's owner can move it.")
  return { communityId, known }
}

/** The owner who is bringing it. */
const whoBrings: typeof whoMoves = (node, asked, who) => {
  const moving = whoMoves(node, asked, who)
  demand(moving.known.isComing, 'community exists')
  return moving
}

export const serveMoving = (node: HomeNode) => {
  const { rows, communities, people, files, changes, decisions, rates, uploads, accounts } = node

  const linksTo = (communityId: string) => people.links.of(communityId).map(([code, link]) => ({ code, link }))

  const isKeyOf = (communityId: string, { kind, value }: Pick<CarriedRow, 'kind' | 'value'>) =>
    kind === sealedKey.number && !!value && decode(sealedKey.codec, value).communityId === communityId

  /** Its members' keys wait in a community. Else nothing of it is an account's, or the node's own: that acts on everybody there. */
  const isOf = (communityId: string, scope: string, row: CarriedRow) => {
    if (scope.startsWith(waitingScope(communityId, ''))) return isKeyOf(communityId, row)
    const known = kindOf(row.kind)
    const isOthers = known?.sort === 'account' || known?.sort === 'node' || known?.staysBehind
    return !known || (!isOthers && fitsScope(known, scope))
  }

  /** What lies where, and how it is named on the way: before anything that was written come the keys that open it. */
  const belongings = (communityId: string) => [
    ...[...(communities.find(communityId)?.all(member).keys() ?? [])].map((accountId) => ({
      from: accountId,
      scope: waitingScope(communityId, accountId),
      goes: () => true,
      // how much else an account has, and when that changed, is nobody's business
      changedAfter: (change: number, size: number) =>
        rows.changedAmong(accountId, sealedKey, change, size, ({ kind, value }) =>
          isKeyOf(communityId, { kind, value: value ?? undefined }),
        ),
    })),
    ...rows.scopesOf(communityId).map((scope) => ({
      from: scope,
      scope,
      goes: (row: CarriedRow) => isOf(communityId, scope, row),
      changedAfter: (change: number, size: number) => rows.changedAfter(scope, change, size),
    })),
  ]

  node.answer(listBelongings, whoMoves, ({ pause }, { communityId }) => {
    if (pause) communities.pauseChanges(communityId)
    else communities.resumeChanges(communityId)
    // a file without its message is brought again to wherever that goes
    const carried = files.list(communityId).filter(({ channelId, belongsTo }) => channelId === '' || belongsTo !== '')
    return { files: carried, latest: rows.latest }
  })

  node.answer(takeRows, whoMoves, ({ after, upTo, reached }, { communityId }) => {
    const all = belongings(communityId)
    const carried: { scope: string; rows: CarriedRow[] }[] = []
    let room = bytesAtOnce
    // one that has gone meanwhile is no place to go on from
    const first = Math.max(
      0,
      all.findIndex(({ from }) => from === reached?.scope),
    )
    for (const { from, scope, goes, changedAfter } of all.slice(first)) {
      const begin = from === reached?.scope ? reached.change : after
      const changed = changedAfter(begin, room)
      const taken = changed.rows.filter((row) => row.changed <= upTo).map(asCarried)
      const going = taken.filter(goes)
      if (going.length > 0) carried.push({ scope, rows: going })
      room -= changed.rows.reduce((size, row) => size + sizeOf(row), leastRead)
      if (room <= 0) return { carried, reached: { scope: from, change: changed.upTo } }
    }
    return { carried, reached: undefined }
  })

  node.change(moveAway, whoMoves, ({ address, upTo }, { communityId, known }) => {
    if (known.keptBy === address) return true
    // another device of its owner took it elsewhere: it would live there twice
    demand(known.keptBy === '' || known.isComing, hasMoved)
    if (rows.scopesOf(communityId).some((scope) => rows.countChanges(scope, upTo, 1) > 0)) return false
    communities.resumeChanges(communityId)
    rows.put(communityId, about, communityId, { ...known, keptBy: address, isComing: false })
    rows.put(movesScope, goneTo, communityId, { address })
    for (const { code, link } of linksTo(communityId))
      rows.put(linksScope, inviteLink, code, { ...link, movedTo: address })
    return true
  })

  node.answer(takeLinks, whoMoves, (_args, { communityId }) => linksTo(communityId))

  node.answer(followLink, anybody, ({ code }) => rows.read(linksScope, inviteLink, code)?.movedTo ?? '')

  node.change(bringLinks, whoBrings, ({ links }, { communityId }) => {
    demand(Math.max(links.length, linksTo(communityId).length) <= mostLinks, 'too large')
    for (const { code, link } of links) {
      // whoever has seen a code can't have it lead into something of their own
      demand(isId(code) && isCodeOf(communityId, code), 'bad community')
      const known = rows.read(linksScope, inviteLink, code)
      if ((known?.communityId ?? communityId) === communityId)
        rows.put(linksScope, inviteLink, code, { ...link, communityId, movedTo: '' })
    }
  })

  node.change(leaveBehind, evenStrangers, (_args, { communityId, community }, { accountId }) => {
    if (!community?.about?.keptBy || !people.isIn(community, accountId)) return
    // on its way back here, it has them as a member
    if (community.about.isComing) rows.remove(accountId, membership, communityId)
    else people.leave(community, accountId)
  })

  node.answer(findKeeper, evenStrangers, (_args, { communityId, community }) => {
    const known = community?.about
    if (!known) return { isHere: false, address: communities.goneTo(communityId), isComing: false }
    return { isHere: known.keptBy === '', address: known.keptBy, isComing: known.isComing }
  })

  /** Whether the owner known here has given it away. Whoever had it before them can sign any number of handovers. */
  const isHandedOn = ({ ownerId, handovers: before, keptBy }: About, { handovers }: About) => {
    const next = handovers[before.length]
    if (!next || before.some(({ to }, i) => to !== handovers[i]?.to)) return false
    // by a device that was removed nobody takes what people live in
    const devices = accounts.find(ownerId)?.profile.devices ?? []
    return keptBy !== '' || devices.some(({ id, removedAt }) => id === next.device && removedAt === undefined)
  }

  node.change(expectCommunity, anybody, ({ about: known, profiles, storage }, { accountId }) => {
    // each signature takes its time
    demand(known.handovers.length <= mostHandovers && profiles.length <= known.handovers.length + 1, 'too large')
    demand(encode(about.codec, known).length <= largestRow, 'too large')
    rates.demand(`${accountId} moves`, movesAnHour, hourMs, 'too many changes; wait a moment')
    const id = communityIdOf(known)
    const owners = new Map(profiles.map(openProfile).map((opened) => [opened.id, opened.known]))
    const isTheirs = known.ownerId === accountId && ownerOf(id, known, (userId) => owners.get(userId)) === accountId
    demand(known.kind === 'community' && known.keptBy !== '' && isTheirs, 'bad community')
    const there = communities.find(id)
    if (there?.about) {
      const isElsewhere = there.about.keptBy !== ''
      const ownedNow = there.about.ownerId === accountId
      const isGiven = isHandedOn(there.about, known)
      demand((ownedNow && (isElsewhere || !people.isLivedIn(there))) || isGiven, 'community exists')
      // somebody who gave it away has put something else in its place
      if (isGiven && !isElsewhere) people.dissolve(there)
    }
    rows.put(id, about, id, { ...known, isComing: true })
    if (storage) files.setRules(id, storage)
  })

  /** Keys are given to members who are here already; the others find them when they come. */
  const bringKey = (scope: string, communityId: string, row: CarriedRow) => {
    const accountId = scope.slice(waitingScope(communityId, '').length)
    demand(isId(accountId), 'bad community')
    if (!rows.read(accountId, membership, communityId)) rows.bring(scope, row)
    else people.giveKey(communityId, accountId, row)
  }

  const countInMind = (scope: string, brought: readonly CarriedRow[], who: SignedIn) => {
    if (scope.startsWith(officeScope(''))) return
    const size = brought.reduce((all, { kind, value }) => (isHistory(kind) ? all : all + (value?.length ?? 0)), 0)
    node.countMemory(who, size)
  }

  node.change(bringRows, whoBrings, ({ carried }, { communityId, known: { keptBy } }, who) => {
    for (const { scope, rows: brought } of carried) {
      demand(communityOf(scope) === communityId, 'bad community')
      countInMind(scope, brought, who)
      for (const row of brought) {
        const { kind, id, value, born } = row
        demand(born <= highestBirth() && (value?.length ?? 0) <= largestRow, 'bad community')
        checkRow(kind, value)
        demand(isOf(communityId, scope, row), 'bad community')
        if (scope.startsWith(waitingScope(communityId, ''))) bringKey(scope, communityId, row)
        else if (value && kind === about.number) {
          rows.put(communityId, about, communityId, { ...decode(about.codec, value), keptBy, isComing: true })
        } else rows.bring(scope, row)
        // its files may have come before it was deleted
        if (isDeleted(row)) files.detach(communityId, parseScope(scope).channelId ?? '', id)
      }
    }
    demand((communities.find(communityId)?.all(channel).size ?? 0) <= mostChannels, 'too large')
  })

  node.serve(bringFile, async ({ communityId, file, from, piece }, _connection, who) => {
    whoBrings(node, { communityId }, who)
    node.countReceived(who, piece.length)
    demand(file.size <= largestFile, 'bad file reference')
    const upload = from === 0 ? uploads.begin(who, { ...file, communityId }) : uploads.find(who, file.id)
    // a piece whose answer was lost comes again
    if (upload ? upload.received === from + piece.length : files.find(communityId, file.id)) return
    if (upload?.received !== from) return refuse('bad file reference')
    const content = upload.add(piece)
    if (!content) return
    uploads.end(upload)
    await changes.make(() => {
      whoBrings(node, upload.file, who)
      if (!files.find(communityId, file.id)) files.put(upload.file, content)
    })
  })

  /** The edition in which the node has something that was written; nothing where it never had it. */
  const editionHere = (scope: string, kind: number, id: string) => {
    if (kind === message.number || kind === reply.number) {
      const known = findMessage(node, scope, id)
      return known && editionOf(known.content)
    }
    const row = rows.find(scope, kind === vote.number ? vote : reaction, id)
    return row?.value ? decode(Reaction, row.value).edition : row && deletedEdition
  }

  node.answer(compareWritten, whoSeesChannel, ({ written }, { scope }) => {
    demand(written.length <= mostCompared, 'too large')
    const missing: string[] = []
    const older: string[] = []
    for (const { kind, id, edition } of written) {
      const here = editionHere(scope, kind, id)
      if (here === undefined) missing.push(id)
      else if (here < edition) older.push(id)
    }
    return { missing, older }
  })

  node.change(comeAfter, evenStrangers, ({ marks, code }, { communityId, community }, who) => {
    const { accountId } = who
    if (!community?.about) return
    if (!community.get(member, accountId)) {
      // who was removed meanwhile only leaves the old node; one that was restored may have let somebody in who was never here
      if (people.wasHere(community, accountId) || openedBy(node, code)?.id !== communityId) return
      letIn(node, community, accountId, code)
    }
    if (community.about.keptBy) {
      // where it has left, nobody opens it again
      demand(community.about.isComing && community.isOwner(accountId), hasMoved)
      rows.put(communityId, about, communityId, { ...community.about, keptBy: '', isComing: false })
      rows.remove(movesScope, goneTo, communityId)
      node.log(communityId, accountId, { action: 'moved' })
    }
    // all members are told of whoever comes in
    if (!people.isIn(community, accountId)) people.comeIn(communityId, accountId)
    decisions.keep(marks, who)
  })
}
