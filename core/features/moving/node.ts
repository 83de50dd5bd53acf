/** The node's part in moving a community: hands it out at the old node, and takes it in at the new one. */

import { decode, encode } from '../../../src/core_bridge/wire'
import { isId } from '../../model/ids'
import {
  checkRow,
  communityOf,
  handoversScope,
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
  formerHandovers,
  goneTo,
  groupedKey,
  inviteLink,
  logEntry,
  Message,
  member,
  membership,
  message,
  noAbout,
  Reaction,
  reaction,
  reply,
  sealedKey,
  vote,
} from '../../model/rows'
import { dayMs, hourMs } from '../../model/times'
import { anybody, evenStrangers, type Guard, type OfCommunity, whoSeesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { repeatEvery } from '../../node/repeat_every'
import { asCarried, fitsScope, mostTogether, sizeOf } from '../../node/rows'
import { demand, refuse } from '../../node/rules'
import { communityIdOf, openProfile, ownerOf } from '../../node/signatures'
import {
  bringFile,
  bringLinks,
  bringRows,
  type CarriedRow,
  comeAfter,
  communityMoved,
  compareWritten,
  deletedEdition,
  editionOf,
  expectCommunity,
  findKeeper,
  followLink,
  leaveBehind,
  listBelongings,
  mostCompared,
  moveAway,
  reopen,
  takeLinks,
  takeRows,
} from '../../protocol/moving_operations'
import { mostChannels } from '../channels/model'
import { letIn, openedBy } from '../invitations/joining'
import { longestAddress } from '../invitations/model'
import { beginWith, hasNewHandovers, markedHandovers, mostHandovers } from '../members/handovers'
import { findMessage } from '../messages/writing'
import { longestSealedName, sealedName } from './model'

const bytesAtOnce = 512 * 1024
/** Each scope counts as this many bytes more than its rows, since reading it takes time even if nothing is found. */
const bytesForScope = 1024
/** More than `takeRows` gives at once. To write tens of thousands of tiny rows in one go would hold up others. */
const mostRows = 6000
/** Enough for the largest message, and for a key with which an altered page has filled its member's row. */
const largestRow = 200 * 1024
/** Reactions, keys and bans are smaller. */
const usualRow = 2 * 1024
const largestFile = 6 * 1024 ** 2
/** Of a scope, and of what a file names. Real ones have at most two ids of 26 characters. */
const longestName = 100
const mostLinks = 10_000
/** In one answer. */
const filesAtOnce = 5000
const mostNames = 10_000
const movesAnHour = 60
/**
 * How long a node keeps a community that has left it. If the new node is restored from a backup from before the move, the
 * community comes back.
 */
const keptAfterMoveMs = 30 * dayMs
/** How long a node may lack a community: it may run with too old a backup, or an empty folder, until somebody notices. */
const lacksAtMostMs = dayMs
/**
 * Rows from another node keep their births. An altered node could name one so high that this node would have no numbers left
 * for its own changes. Real births are lower, since no node makes a million changes a second.
 */
const highestBirth = () => Date.now() * 1000

const isDeleted = ({ kind, value }: CarriedRow) =>
  !value || ((kind === message.number || kind === reply.number) && decode(Message, value).withdrawn)

interface Moving {
  readonly communityId: string
  readonly known: About
}

/** Lets in a community's owner, also while the community is only partly copied to this node. */
const whoMoves: Guard<OfCommunity, Moving> = (node, args, who) => {
  const { communityId, community } = evenStrangers(node, args, who)
  const known = community?.about ?? refuse('unknown community')
  // while the community is copied here, its list of members may be incomplete
  const isKeptHere = known.keptBy === ''
  const owns = isKeptHere ? community?.isOwner(who.accountId) : known.ownerId === who.accountId
  // conversations have an owner in their row too, but can't be moved
  demand(known.kind === 'community' && owns === true, "Only the community's owner can move it.")
  return { communityId, known }
}

/** Lets in the owner while the community is being copied here. */
const whoBrings: typeof whoMoves = (node, args, who) => {
  const moving = whoMoves(node, args, who)
  demand(moving.known.isComing, 'community exists')
  return moving
}

export const serveMoving = (node: HomeNode) => {
  const { rows, communities, people, files, changes, decisions, rates, uploads } = node

  const linksTo = (communityId: string) => people.links.of(communityId).map(([code, link]) => ({ code, link }))

  const isKeyOf = (communityId: string, { kind, value }: Pick<CarriedRow, 'kind' | 'value'>) =>
    kind === sealedKey.number && !!value && decode(sealedKey.codec, value).communityId === communityId

  /**
   * Whether a row moves with the community. Its own rows do, and its members' keys: these wait in a `waitingScope` until the
   * member has followed. Other rows of accounts or of a node never do, since they would act on everybody at the new node.
   */
  const isRowOf = (communityId: string, scope: string, row: CarriedRow) => {
    if (scope.startsWith(waitingScope(communityId, ''))) return isKeyOf(communityId, row)
    const rowKind = kindOf(row.kind)
    const isFromNewerVersion = rowKind === undefined
    if (isFromNewerVersion) return true
    const staysBehind = rowKind.sort === 'account' || rowKind.sort === 'node' || rowKind.staysBehind
    return !staysBehind && fitsScope(rowKind, scope)
  }

  /**
   * All scopes of a community, and their names on the way to the new node. The members' keys come first, since messages are
   * sealed with them.
   */
  const scopesToMove = (communityId: string, upTo: number) => [
    ...[...(communities.find(communityId)?.all(member).keys() ?? [])].map((accountId) => ({
      from: accountId,
      scope: waitingScope(communityId, accountId),
      goes: () => true,
      // `moveAway` doesn't notice if a key has changed since: a person's devices pass them on to each other at any time
      lastChange: Number.POSITIVE_INFINITY,
      // only the keys are read: how much else an account has, and when that changed, must not show
      changedAfter: (change: number, size: number) =>
        rows.changedAmong(accountId, sealedKey, change, size, ({ kind, value }) =>
          isKeyOf(communityId, { kind, value: value ?? undefined }),
        ),
    })),
    ...rows.scopesOf(communityId).map((scope) => ({
      from: scope,
      scope,
      goes: (row: CarriedRow) => isRowOf(communityId, scope, row),
      lastChange: upTo,
      changedAfter: (change: number, size: number) => rows.changedAfter(scope, change, size),
    })),
  ]

  node.answer(listBelongings, whoMoves, ({ pause, after }, { communityId }) => {
    if (pause) communities.pauseChanges(communityId)
    else communities.resumeChanges(communityId)
    // pages of earlier versions get all in one answer: a million would take the node seconds
    const some = files.list(communityId, after, after === undefined ? mostTogether : filesAtOnce)
    demand(some.length < mostTogether, 'too large')
    // files whose messages weren't sent yet stay behind: their pages upload them again at the new node
    const carried = some.filter(({ channelId, belongsTo }) => channelId === '' || belongsTo !== '')
    return { files: carried, latest: rows.latest, next: some.length === filesAtOnce ? some.at(-1)?.number : undefined }
  })

  node.answer(takeRows, whoMoves, ({ after, upTo, reached }, { communityId }) => {
    const all = scopesToMove(communityId, upTo)
    const carried: { scope: string; rows: CarriedRow[] }[] = []
    let room = bytesAtOnce
    // the scope where the last answer ended may be gone: then begin with the first one again
    const first = Math.max(
      0,
      all.findIndex(({ from }) => from === reached?.scope),
    )
    for (const { from, scope, goes, lastChange, changedAfter } of all.slice(first)) {
      const begin = from === reached?.scope ? reached.change : after
      const changed = changedAfter(begin, room)
      const taken = changed.rows.filter((row) => row.changed <= lastChange).map(asCarried)
      const going = taken.filter(goes)
      if (going.length > 0) carried.push({ scope, rows: going })
      room -= changed.rows.reduce((size, row) => size + sizeOf(row), bytesForScope)
      if (room <= 0) return { carried, reached: { scope: from, change: changed.upTo } }
    }
    return { carried, reached: undefined }
  })

  node.change(moveAway, whoMoves, ({ address, upTo, stay }, { communityId, known }) => {
    // it is written into each invite link
    demand(address.length <= longestAddress, 'too large')
    if (known.keptBy === address) return true
    const hasComeBack = stay !== undefined && Number(stay) < Number(known.stay ?? 0)
    demand(!hasComeBack, 'community exists')
    // race: another device of the owner has moved the community to another node; it must not exist twice
    const hasMovedElsewhere = known.keptBy !== '' && !known.isComing
    demand(!hasMovedElsewhere, communityMoved)
    const hasChanged = (scope: string) => rows.countChanges(scope, upTo, 1) > 0
    if (rows.scopesOf(communityId).some(hasChanged)) return false
    communities.resumeChanges(communityId)
    rows.put(communityId, about, communityId, { ...known, keptBy: address, isComing: false })
    rows.put(movesScope, goneTo, communityId, { address, at: Date.now() })
    for (const { code, link } of linksTo(communityId))
      rows.put(linksScope, inviteLink, code, { ...link, movedTo: address })
    return true
  })

  node.answer(takeLinks, whoMoves, (_args, { communityId }) => linksTo(communityId))

  node.answer(followLink, anybody, ({ code }) => rows.read(linksScope, inviteLink, code)?.movedTo ?? '')

  node.change(bringLinks, whoBrings, ({ links }, { communityId }) => {
    demand(Math.max(links.length, linksTo(communityId).length) <= mostLinks, 'too large')
    for (const { code, link } of links) {
      // codes are bound to their community, so nobody can make a link that they know lead elsewhere
      demand(isId(code) && isCodeOf(communityId, code) && (link.by === '' || isId(link.by)), 'bad community')
      const known = rows.read(linksScope, inviteLink, code)
      if ((known?.communityId ?? communityId) === communityId)
        rows.put(linksScope, inviteLink, code, { ...link, communityId, movedTo: '' })
    }
    // an earlier move may have broken off: links that ended since are still here
    const valid = new Set(links.map(({ code }) => code))
    for (const { code } of linksTo(communityId)) if (!valid.has(code)) rows.remove(linksScope, inviteLink, code)
  })

  /** A member's page has joined the community at the new node, and leaves it here. They stay a member, see `reopen`. */
  node.change(leaveBehind, evenStrangers, (_args, { communityId, community }, { accountId }) => {
    if (community?.about?.keptBy) rows.remove(accountId, membership, communityId)
  })

  node.change(reopen, whoMoves, ({ address }, { communityId, known }, { accountId }) => {
    if (known.keptBy === '') return
    demand(known.keptBy === address, communityMoved)
    // with a new stay, since pages of the owner may have noted that the last one has ended
    people.open(communityId, { ...known, stay: String(Date.now()), lostBy: address })
    people.join(communityId, accountId)
    node.log(communityId, accountId, { action: 'moved' })
  })

  /** Deletes communities that have left this node, when nobody uses them here and their new nodes surely have backups. */
  const deleteLeft = () => {
    for (const [communityId, { address, at }] of rows.list(movesScope, goneTo)) {
      const community = address && Date.now() > at + keptAfterMoveMs ? communities.find(communityId) : undefined
      const isGone = community?.about?.keptBy && !community.about.isComing
      if (isGone && !people.hasActivePeople(community)) people.dissolve(community)
    }
  }
  repeatEvery(dayMs, () => void changes.make(deleteLeft).catch(console.error))

  node.answer(findKeeper, evenStrangers, (_args, { communityId, community }) => {
    const known = community?.about
    if (known) return { isHere: known.keptBy === '', address: known.keptBy, isComing: known.isComing, isLost: false }
    const gone = rows.read(movesScope, goneTo, communityId)
    const isLost = !gone && Date.now() > node.past.beganAt + lacksAtMostMs
    return { isHere: false, address: gone?.address ?? '', isComing: false, isLost }
  })

  node.change(expectCommunity, anybody, ({ about: known, profiles, storage }, who) => {
    const { accountId } = who
    // checking signatures takes time, so their number is limited
    demand(known.handovers.length <= mostHandovers && profiles.length <= known.handovers.length + 1, 'too large')
    const size = encode(about.codec, known).length
    demand(size <= largestRow, 'too large')
    rates.demand(`${accountId} moves`, movesAnHour, hourMs, 'too many changes; wait a moment')
    node.limitNewCommunity(who)
    node.limitMemory(who, size)
    const id = communityIdOf(known)
    const existing = communities.find(id)
    const { handovers: earlier } = existing?.about ?? rows.read(handoversScope, formerHandovers, id) ?? noAbout
    demand(beginWith(known.handovers, earlier), 'community exists')
    const handovers = markedHandovers(node).withNew(id, { handovers: earlier }, known.handovers.slice(earlier.length))
    const owners = new Map(profiles.map(openProfile).map((opened) => [opened.id, opened.known]))
    const owner = ownerOf(id, { ...known, handovers }, (userId) => owners.get(userId))
    const isOwner = known.ownerId === accountId && owner === accountId
    demand(known.kind === 'community' && known.keptBy !== '' && isOwner, 'bad community')
    if (existing?.about) {
      const isElsewhere = existing.about.keptBy !== ''
      const isPresentOwner = existing.about.ownerId === accountId
      const isHandedOver = hasNewHandovers(node, existing.about, known.handovers)
      // the owner may replace a community here that has moved away, or that nobody uses
      demand((isPresentOwner && (isElsewhere || !people.hasActivePeople(existing))) || isHandedOver, 'community exists')
      // Whatever is here makes way for the community of the new owner. If it stayed, a former owner could have added members
      // and roles to it that are in the community when it is back.
      if (isHandedOver) people.dissolve(existing)
    }
    rows.put(id, about, id, { ...known, handovers, isComing: true, stay: String(Date.now()), lostBy: '' })
    if (storage) files.setRules(id, storage)
  })

  /** Gives keys to their member if they have joined at this node already. The others get them when they join. */
  const bringKeys = (scope: string, communityId: string, keys: readonly CarriedRow[]) => {
    const accountId = scope.slice(waitingScope(communityId, '').length)
    demand(isId(accountId), 'bad community')
    const isGiven = rows.read(accountId, membership, communityId) && people.giveKeys(communityId, accountId, keys)
    if (!isGiven) for (const key of keys) rows.bring(scope, key)
  }

  /**
   * Whether a row takes memory: history and the rows of an office don't, since they are read only for a moment. But a message is
   * read together with its reactions, which have the same birth, and an office's rows of one kind are read together too: some
   * thousand large ones would take too much.
   */
  const takesMemory = (scope: string, row: CarriedRow) => {
    const { kind, born } = row
    const isLarge = sizeOf(row) > usualRow
    if (isHistory(kind)) return isLarge && rows.hasAnyBornAt(scope, born)
    if (!scope.startsWith(officeScope(''))) return true
    return isLarge && kind !== groupedKey.number && kind !== logEntry.number
  }

  const bringRow = (scope: string, { communityId, known }: Moving, row: CarriedRow) => {
    const { kind, id, value } = row
    if (value && kind === about.number) {
      // `expectCommunity` has checked everything else
      const { name, picture } = decode(about.codec, value)
      rows.put(communityId, about, communityId, { ...known, name, picture })
    } else rows.bring(scope, row)
    // somebody who was removed elsewhere, and still has the community here, could never join again
    if (!value && kind === member.number) rows.remove(id, membership, communityId)
    // its files may have been copied before it was deleted
    if (isDeleted(row)) files.removeAttached(communityId, parseScope(scope).channelId ?? '', id)
  }

  /** Whether rows that were brought into a scope belong to more than may be read together. */
  const areTooMany = (scope: string, brought: readonly CarriedRow[]) => {
    const births = new Set(brought.flatMap(({ kind, born }) => (isHistory(kind) ? born : [])))
    const kinds = new Set(brought.map(({ kind }) => kind))
    return (
      [...births].some((born) => rows.hasTooManyBornAt(scope, born)) ||
      [...kinds].some((kind) => !isHistory(kind) && kind !== logEntry.number && rows.hasTooMany(scope, kind))
    )
  }

  node.change(bringRows, whoBrings, ({ carried }, { communityId, known }, who) => {
    demand(carried.reduce((count, { rows }) => count + rows.length, 0) <= mostRows, 'too large')
    // the same scope may be named several times; `areTooMany` takes a while for each
    const byScope = new Map<string, CarriedRow[]>(carried.map(({ scope }) => [scope, []]))
    for (const { scope, rows: brought } of carried) byScope.get(scope)?.push(...brought)
    for (const [scope, brought] of byScope) {
      demand(communityOf(scope) === communityId && scope.length <= longestName, 'bad community')
      const inMemory = brought.filter((row) => takesMemory(scope, row))
      node.limitMemory(
        who,
        inMemory.reduce((all, row) => all + sizeOf(row), 0),
      )
      for (const row of brought) {
        const { kind, value, born } = row
        demand(born <= highestBirth() && sizeOf(row) <= largestRow, 'bad community')
        checkRow(kind, value)
        demand(isRowOf(communityId, scope, row), 'bad community')
      }
      if (scope.startsWith(waitingScope(communityId, ''))) bringKeys(scope, communityId, brought)
      else for (const row of brought) bringRow(scope, { communityId, known }, row)
      demand(!areTooMany(scope, brought), 'too large')
    }
    const { length: channels } = rows.channelScopes(communityId)
    const { length: waiting } = rows.waitingScopes(communityId)
    demand(channels <= mostChannels && waiting <= mostTogether, 'too large')
  })

  node.serve(bringFile, async ({ communityId, file, from, piece }, _connection, who) => {
    whoBrings(node, { communityId }, who)
    node.countReceived(who, piece.length)
    const names = [file.id, file.channelId, file.accountId, file.belongsTo]
    const areShort = names.every(({ length }) => length <= longestName)
    demand(file.size <= largestFile && areShort, 'bad file reference')
    const upload = from === 0 ? uploads.begin(who, { ...file, communityId }) : uploads.find(who, file.id)
    // a piece is sent again if its answer was lost
    const isSentAgain = upload
      ? upload.received === from + piece.length
      : files.find(communityId, file.id) !== undefined
    if (isSentAgain) return
    if (upload?.received !== from) return refuse('bad file reference')
    const content = upload.add(piece)
    if (!content) return
    uploads.end(upload)
    const store = () => {
      whoBrings(node, upload.file, who)
      if (!files.find(communityId, file.id)) return files.put(upload.file, content)
      // it may have been uploaded here before an earlier move, and its message written at the next node
      files.attach([file.id], file.belongsTo, file.accountId, communityId, file.channelId)
    }
    await changes.make(store, { who })
  })

  /** Which edition of a message, reaction or vote this node has; undefined if it never had any. */
  const editionHere = (scope: string, kind: number, id: string) => {
    if (kind === message.number || kind === reply.number) {
      const known = findMessage(node, scope, id)
      return known && editionOf(known.content)
    }
    const row = rows.find(scope, kind === vote.number ? vote : reaction, id)
    if (!row) return undefined
    return row.value ? decode(Reaction, row.value).edition : deletedEdition
  }

  /** For pages that know messages from a former node: they write again what is missing or older here. */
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

  /** A member's page comes from the old node, and joins here. The owner's page also opens the community with this call. */
  node.change(comeAfter, evenStrangers, ({ marks: readMarks, code }, { communityId, community }, who) => {
    const { accountId } = who
    if (!community?.about) return
    if (!community.get(member, accountId)) {
      // Members who were removed here aren't let in again: they only leave the old node. Somebody who joined the old node after
      // its restore from a backup was never here, and needs a valid invite link.
      if (people.wasHere(community, accountId) || openedBy(node, code)?.id !== communityId) return
      letIn(node, community, who, code)
    }
    if (community.about.keptBy) {
      // a community that has left this node can't be opened here, only one that is on its way
      demand(community.about.isComing && community.isOwner(accountId), communityMoved)
      people.open(communityId, community.about)
      node.log(communityId, accountId, { action: 'moved' })
    }
    // only if they aren't in yet, since all members are told when somebody joins
    if (!people.isActiveIn(community, accountId)) people.activate(communityId, accountId)
    decisions.keep(readMarks, who)
  })

  /** The names that `away.ts` stores. */
  node.decisions.accept(sealedName, mostNames, (communityId, name) =>
    demand(isId(communityId) && (name?.box.length ?? 0) <= longestSealedName, 'bad community'),
  )
}
