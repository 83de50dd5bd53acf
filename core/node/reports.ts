/** What people report goes to those who run the node: a line each, in a file beside the node's database. */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import * as core from '../../src/core_bridge/core'
import type { HomeNode } from './home_node'
import { Rates } from './rates'
import { demand } from './rules'

const longestReport = 4000
const reportsADay = 20
const dayMs = 24 * 3600_000

export const serveReports = (node: HomeNode) => {
  const { accounts, communities, settings } = node
  const file = join(node.folder, 'reports.jsonl')
  const rates = new Rates()
  const person = (id: string) => ({ id, name: accounts.find(id)?.profile.name })

  node.change(core.report, ({ userId, communityId, reason, text }, { accountId }) => {
    demand(reason.length + text.length <= longestReport, 'report too long')
    demand(!settings.limitsPace || rates.allow(accountId, reportsADay, dayMs), 'too many reports today')
    const community = communityId && { id: communityId, name: communities.find(communityId)?.about?.name }
    const report = { at: new Date(), by: person(accountId), about: person(userId), community, reason, text }
    appendFileSync(file, `${JSON.stringify(report)}\n`, { mode: 0o600 })
  })
}
