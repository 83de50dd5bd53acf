/**
 * What other programs show to speak for a bot. The node keeps only the digest, and no secret is ever shown again. It ends with
 * its holder's right to have it.
 */
import { createHash, timingSafeEqual } from 'node:crypto'
import { may } from '../../model/community'
import type { HomeNode } from '../../node/home_node'
import { type Bot, bot, botsScope } from './model'

const digestOf = (secret: string) => createHash('sha256').update(secret).digest()

/** Whether somebody may still know what goes on there. Of the oldest bots nobody noted who holds them. */
export const mayHold = ({ communities }: HomeNode, communityId: string, accountId: string) => {
  const community = communities.find(communityId)
  return accountId === '' || (community !== undefined && may(community, accountId, 'manageBots'))
}

/** Why nobody speaks for a bot any more, or hears for it. */
export const endOf = (node: HomeNode, { kind, communityId, holderId, eventsAddress, listenerId }: Bot) => {
  const holders = [holderId, eventsAddress === '' ? '' : listenerId]
  return kind === 'node' || holders.every((id) => mayHold(node, communityId, id)) ? '' : notHeld
}
export const notHeld = "The person who connected it can't manage bots here any more."

/** The bot that a secret opens. */
export const botOpenedBy = (node: HomeNode, kind: Bot['kind'], id: string, secret: string) => {
  const { rows, settings } = node
  const known = settings.hasBots ? rows.read(botsScope, bot, id) : undefined
  // compared also where there is none, so that nobody learns by the time it takes
  const isRight = timingSafeEqual(
    digestOf(secret),
    known?.secretDigest.length === 32 ? known.secretDigest : digestOf(''),
  )
  if (known?.kind !== kind || !isRight || secret === '') return undefined
  return mayHold(node, known.communityId, known.holderId) ? known : undefined
}
