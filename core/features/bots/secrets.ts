/**
 * Checks the secrets with which other programs act as a bot. The node stores only their digests. A secret stops working when
 * its holder, who was the last to create or renew it, loses the right to manage bots.
 */
import { createHash, timingSafeEqual } from 'node:crypto'
import { may } from '../../model/community'
import type { HomeNode } from '../../node/home_node'
import { type Bot, bot, botsScope } from './model'

const digestOf = (secret: string) => createHash('sha256').update(secret).digest()

/** Whether a bot's holder may still manage bots. True if no holder is stored, as with the oldest bots. */
export const mayStillManage = ({ communities }: HomeNode, communityId: string, accountId: string) => {
  const community = communities.find(communityId)
  return accountId === '' || (community !== undefined && may(community, accountId, 'manageBots'))
}

/** Why a bot's secret or its events no longer work; empty if they do. */
export const whyRevoked = (node: HomeNode, { kind, communityId, holderId, eventsAddress, listenerId }: Bot) => {
  // bots made of blocks have no secret
  if (kind === 'node') return ''
  const holders = [holderId, eventsAddress === '' ? '' : listenerId]
  return holders.every((id) => mayStillManage(node, communityId, id)) ? '' : holderLostRight
}
export const holderLostRight = "The person who connected it can't manage bots here any more."

/** Returns the bot if the secret is right. */
export const botWithSecret = (node: HomeNode, kind: Bot['kind'], id: string, secret: string) => {
  const { rows, settings } = node
  const stored = settings.hasBots ? rows.read(botsScope, bot, id) : undefined
  // compare even if there is no such bot, so that the time taken doesn't tell whether it exists
  const isRight = timingSafeEqual(
    digestOf(secret),
    stored?.secretDigest.length === 32 ? stored.secretDigest : digestOf(''),
  )
  // an empty secret is "right" for bots that have none
  if (stored?.kind !== kind || !isRight || secret === '') return undefined
  return mayStillManage(node, stored.communityId, stored.holderId) ? stored : undefined
}
