/** Stores reports for the node's operator: one line each, in a file beside the node's database. */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import * as core from '../../../src/core_bridge/core'
import { isId } from '../../model/ids'
import { dayMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import { evenStrangers, type Guard } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'

/**
 * The reason and the text share this limit: a reason of 100 characters leaves 3900 for the text.
 */
const longestReport = 4000
const reportsADay = 20

interface Report {
  readonly reason: string
  readonly text?: string
  /** What was reported, such as `community`. */
  readonly [subject: string]: unknown
}

/**
 * The name is undefined for an account that this node doesn't know; JSON then leaves it out, and
 * the id remains.
 */
const person = ({ accounts }: HomeNode, id: string) => ({ id, name: accounts.find(id)?.profile.name })

export const keepReport = (node: HomeNode, { accountId }: Pick<SignedIn, 'accountId'>, report: Report) => {
  const { reason, text = '' } = report
  // A report that is too long fails before the daily limit is asked.
  demand(reason.length + text.length <= longestReport, 'report too long')
  node.rates.demand(`${accountId} reports`, reportsADay, dayMs, 'too many reports today')
  // JSON escapes line breaks, so a text of several lines still takes up one line of the file.
  // `report` is spread last: a subject called `at` or `by` would replace the node's own entry.
  const line = JSON.stringify({ at: new Date(), by: person(node, accountId), ...report })
  // The mode applies only when this call creates the file: the node's user alone may then read and
  // write it. A failed write throws, so the report isn't silently lost.
  appendFileSync(join(node.folder, 'reports.jsonl'), `${line}\n`, { mode: 0o600 })
}

/** Everybody may report. Finds the community if the report names one. */
const whoeverReports: Guard<
  { readonly communityId?: string | undefined },
  Partial<ReturnType<typeof evenStrangers>>
> = (node, { communityId }, who) => {
  demand(communityId === undefined || isId(communityId), 'bad id')
  return communityId === undefined ? {} : evenStrangers(node, { communityId }, who)
}

export const serveReports = (node: HomeNode) => {
  node.change(core.report, whoeverReports, ({ userId, reason, text }, { communityId, community }, who) => {
    demand(isId(userId), 'bad id')
    // Undefined if no community was named, and then missing from the line.
    const there = communityId && { id: communityId, name: community?.about?.name }
    keepReport(node, who, { about: person(node, userId), community: there, reason, text })
  })
}
