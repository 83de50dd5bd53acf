/** Communities that leave for another node, and those that arrive from one. */

import { decode, encode } from '../../../src/core_bridge/wire'
import { isId } from '../../model/ids'
import { checkRow, isScopeOf, kindOf, linksScope, movesScope, officeScope, placeOf } from '../../model/kind'
import { isCodeOf } from '../../model/protection'
import {
  about,
  goneTo,
  inviteLink,
  Message,
  member,
  membership,
  message,
  profile,
  readMark,
  reply,
  sealedKey,
} from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { hourMs } from '../../node/rates'
import { demand, refuse } from '../../node/rules'
import { communityIdOf, openProfile, ownerOf } from '../../node/signatures'
import {
  bringFile,
  bringLinks,
  bringRows,
  type CarriedRow,
  comeAfter,
  expectCommunity,
  findKeeper,
  followLink,
  hasMoved,
  leaveBehind,
  listBelongings,
  moveAway,
  takeLinks,
  takeRows,
} from '../../protocol/moving_operations'

const bytesAtOnce = 512 * 1024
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

export const serveMoving = (node: HomeNode) => {
  const { rows, communities, people, files, changes, accounts, rates, uploads } = node

  const ownScopes = (communityId: string) => [communityId, officeScope(communityId), ...rows.channelScopes(communityId)]

  const linksTo = (communityId: string) => people.links.of(communityId).map(([code, link]) => ({ code, link }))

  const demandOwned = (communityId: string, { accountId }: SignedIn) => {
    const community = communities.find(communityId)
    const known = community?.about ?? refuse('unknown community')
    // while it is being brought here, its members are on the way too
    const owns = known.keptBy === '' ? community?.isOwner(accountId) : known.ownerId === accountId
    // whoever began a conversation owns nothing in it
    demand(known.kind === 'community' && owns === true, "Only the community's owner can move it.")
    return known
  }

  /** Another of the person's devices may have come before, and read on. */
  const isReadFurther = (scope: string, { kind, id, value }: CarriedRow) =>
    kind === readMark.number &&
    value !== undefined &&
    decode(readMark.codec, value).upTo <= (rows.read(scope, readMark, id)?.upTo ?? 0)

  /** Of their own rows people bring those about the community. */
  const goesAlong = (communityId: string, { kind, id, value }: Pick<CarriedRow, 'kind' | 'id' | 'value'>) => {
    const known = kindOf(kind)
    return !!value && !!known && known.communityOf?.(id, decode(known.codec, value)) === communityId
  }

  /** Members whose pages haven't come here since the community did: what was written meanwhile has keys for them too. */
  const absent = (communityId: string) =>
    [...(communities.find(communityId)?.all(member).keys() ?? [])].filter(
      (userId) => !rows.read(userId, membership, communityId) && rows.list(userId, sealedKey).length > 0,
    )

  const isKeyOf = (communityId: string, row: Pick<CarriedRow, 'kind' | 'id' | 'value'>) =>
    row.kind === sealedKey.number && goesAlong(communityId, row)

  node.answer(listBelongings, ({ communityId, hold }, who) => {
    demandOwned(communityId, who)
    if (hold) communities.hold(communityId)
    else communities.release(communityId)
    // a file without its message is brought again to wherever that goes
    const carried = files.list(communityId).filter(({ channelId, belongsTo }) => channelId === '' || belongsTo !== '')
    return { scopes: [...ownScopes(communityId), ...absent(communityId)], files: carried, latest: rows.latest }
  })

  node.answer(takeRows, ({ communityId, scope, after }, who) => {
    const isOwn = scope === who.accountId
    if (!isOwn) demandOwned(communityId, who)
    const isCommunitys = isScopeOf(communityId, scope)
    demand(isOwn || isCommunitys || absent(communityId).includes(scope))
    const { rows: taken, upTo } = rows.changedAfter(scope, after, bytesAtOnce)
    const carried = taken.map(({ kind, id, value, sealedWith, born }) => {
      return { kind, id, value: value ?? undefined, sealedWith: sealedWith ?? undefined, born }
    })
    return {
      rows: carried.filter((row) => {
        if (isCommunitys) return !kindOf(row.kind)?.staysBehind
        return isOwn ? goesAlong(communityId, row) : isKeyOf(communityId, row)
      }),
      upTo,
      more: upTo < rows.latest,
    }
  })

  node.change(moveAway, ({ communityId, address, upTo }, who) => {
    const known = demandOwned(communityId, who)
    if (known.keptBy === address) return true
    if (ownScopes(communityId).some((scope) => rows.countChanges(scope, upTo, 1) > 0)) return false
    communities.release(communityId)
    rows.put(communityId, about, communityId, { ...known, keptBy: address, isComing: false })
    rows.put(movesScope, goneTo, communityId, { address })
    for (const { code, link } of linksTo(communityId))
      rows.put(linksScope, inviteLink, code, { ...link, movedTo: address })
    return true
  })

  node.answer(takeLinks, ({ communityId }, who) => {
    demandOwned(communityId, who)
    return linksTo(communityId)
  })

  node.answer(followLink, ({ code }) => rows.read(linksScope, inviteLink, code)?.movedTo ?? '')

  node.change(bringLinks, ({ communityId, links }, who) => {
    expected(communityId, who)
    demand(Math.max(links.length, linksTo(communityId).length) <= mostLinks, 'too large')
    for (const { code, link } of links) {
      // whoever has seen a code can't have it lead into something of their own
      demand(isId(code) && isCodeOf(communityId, code), 'bad community')
      const known = rows.read(linksScope, inviteLink, code)
      if ((known?.communityId ?? communityId) === communityId)
        rows.put(linksScope, inviteLink, code, { ...link, communityId, movedTo: '' })
    }
  })

  node.change(leaveBehind, ({ communityId }, { accountId }) => {
    const community = communities.find(communityId)
    if (!community?.about?.keptBy || !people.isIn(community, accountId)) return
    // on its way back here, it has them as a member
    if (community.about.isComing) rows.remove(accountId, membership, communityId)
    else people.leave(community, accountId)
  })

  node.answer(findKeeper, ({ communityId }) => {
    const known = communities.find(communityId)?.about
    if (!known) return { isHere: false, address: communities.goneTo(communityId), isComing: false }
    return { isHere: known.keptBy === '', address: known.keptBy, isComing: known.isComing }
  })

  node.change(expectCommunity, ({ about: known, profiles }, { accountId }) => {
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
      const ownedBefore = there.about.handovers.length < known.handovers.length
      demand((ownedNow && (isElsewhere || !people.isLivedIn(there))) || ownedBefore, 'community exists')
      // somebody who gave it away has put something else in its place
      if (ownedBefore && !isElsewhere) people.dissolve(there)
    }
    rows.put(id, about, id, { ...known, isComing: true })
  })

  /** A community that its owner is bringing. */
  const expected = (communityId: string, who: SignedIn) => {
    const known = demandOwned(communityId, who)
    demand(known.isComing, 'community exists')
    return known
  }

  node.change(bringRows, ({ communityId, scope, rows: carried }, who) => {
    const isOwn = scope === who.accountId
    const known = isOwn ? undefined : expected(communityId, who)
    // who was removed meanwhile has nothing to bring
    const isOver = isOwn && !communities.find(communityId)?.get(member, who.accountId)
    // of other people's rows only keys, for those who were in the community here: nobody else is given any
    const isMembers = !isOwn && rows.read(scope, membership, communityId) !== undefined
    if (!isOwn && !isMembers && isId(scope) && scope !== communityId) return
    const mayBring = (row: CarriedRow) => {
      if (isOwn) return goesAlong(communityId, row)
      return isMembers ? isKeyOf(communityId, row) : isScopeOf(communityId, scope)
    }
    for (const row of carried) {
      const { kind, id, value, born } = row
      demand(mayBring(row) && born <= highestBirth() && (value?.length ?? 0) <= largestRow, 'bad community')
      checkRow(kind, value)
      if (isOver || (isOwn && isReadFurther(scope, row)) || (isMembers && rows.find(scope, sealedKey, id))) continue
      if (known && value && kind === about.number) {
        rows.put(communityId, about, communityId, {
          ...decode(about.codec, value),
          keptBy: known.keptBy,
          isComing: true,
        })
      } else {
        rows.bring(scope, row)
      }
      // its files may have come before it was deleted
      if (known && isDeleted(row)) files.detach(communityId, placeOf(scope).channelId ?? '', id)
    }
  })

  node.serve(bringFile, async ({ communityId, file, from, piece }, _connection, who) => {
    expected(communityId, who)
    node.countBrought(who, piece.length)
    demand(file.size <= largestFile, 'bad file reference')
    const upload = from === 0 ? uploads.begin(who, { ...file, communityId }) : uploads.find(who, file.id)
    // a piece whose answer was lost comes again
    if (upload ? upload.received === from + piece.length : files.find(communityId, file.id)) return
    if (upload?.received !== from) return refuse('bad file reference')
    const content = upload.add(piece)
    if (!content) return
    uploads.end(upload)
    await changes.make(() => {
      expected(upload.file.communityId, who)
      if (!files.find(communityId, file.id)) files.put(upload.file, content)
    })
  })

  node.change(comeAfter, ({ communityId }, { accountId }) => {
    const community = communities.find(communityId)
    const profileNow = accounts.find(accountId)
    // who was removed meanwhile only leaves the old node
    if (!community?.about || !community.get(member, accountId) || !profileNow) return
    if (community.about.keptBy) {
      // where it has left, nobody opens it again
      demand(community.about.isComing && community.isOwner(accountId), hasMoved)
      rows.put(communityId, about, communityId, { ...community.about, keptBy: '', isComing: false })
      rows.remove(movesScope, goneTo, communityId)
      node.log(communityId, accountId, { action: 'moved' })
    }
    rows.put(communityId, profile, accountId, profileNow)
    rows.put(accountId, membership, communityId, {})
  })
}
