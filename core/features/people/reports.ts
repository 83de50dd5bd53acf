/** What people report goes to those who run the node: a line each, in a file beside the node's database. */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import * as core from '../../../src/core_bridge/core'
import type { HomeNode } from '../../node/home_node'
import { dayMs } from '../../node/rates'
import { demand } from '../../node/rules'

const longestReport = 4000
const reportsADay = 20

export const serveReports = (node: HomeNode) => {
  const { accounts, communities, rates } = node
  const file = join(node.folder, 'reports.jsonl')
  const person = (id: string) => ({ id, name: accounts.find(id)?.profile.name })

  node.change(core.report, ({ userId, communityId, reason, text }, { accountId }) => {
    demand(reason.length + text.length <= longestReport, 'report too long')
    rates.demand(`${accountId} reports`, reportsADay, dayMs, 'too many reports today')
    const community = communityId && { id: communityId, name: communities.find(communityId)?.about?.name }
    const report = { at: new Date(), by: person(accountId), about: person(userId), community, reason, text }
    appendFileSync(file, `${JSON.stringify(report)}\n`, { mode: 0o600 })
  })
}
