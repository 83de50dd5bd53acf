/** What other programs show to speak for a bot. The node keeps only the digest, and no secret is ever shown again. */
import { createHash, timingSafeEqual } from 'node:crypto'
import type { HomeNode } from '../../node/home_node'
import { type Bot, bot, botsScope } from './model'

const digestOf = (secret: string) => createHash('sha256').update(secret).digest()

/** The bot that a secret opens. */
export const botOpenedBy = ({ rows, settings }: HomeNode, kind: Bot['kind'], id: string, secret: string) => {
  const known = settings.hasBots ? rows.read(botsScope, bot, id) : undefined
  // compared also where there is none, so that nobody learns by the time it takes
  const isRight = timingSafeEqual(
    digestOf(secret),
    known?.secretDigest.length === 32 ? known.secretDigest : digestOf(''),
  )
  return known?.kind === kind && isRight && secret !== '' ? known : undefined
}
