/**
 * The home node's operations for an account's devices: it stores the secrets with which they open the recovery words, lets them
 * exchange messages to link a new one, and stores how far one has copied the message history.
 */
import { decode, encode } from '../../../src/core_bridge/wire'
import { isId } from '../../model/ids'
import { officeScope } from '../../model/kind'
import { activeDevices } from '../../model/profile'
import { wordsSecret } from '../../model/rows'
import { anybody } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { sizeOf } from '../../node/rows'
import { demand, refuse } from '../../node/rules'
import { findWordsSecret, keepWordsSecret, wordsLost } from '../../protocol/node_operations'
import { LinkBoxes } from './link_boxes'
import {
  closeLinkBox,
  findNewcomer,
  HistoryTask,
  historyTask,
  isActive,
  leaveInLinkBox,
  offerHistory,
  openLinkBox,
  tellHistory,
  welcomeNewcomer,
} from './model'

/** Of all tasks together, which list the channels to copy: enough for ten devices and some thousand channels. */
const mostTaskBytes = 4 * 1024 ** 2

export const serveDevices = (node: HomeNode) => {
  const { accounts, rows, table } = node
  const boxes = new LinkBoxes()

  node.change(keepWordsSecret, anybody, ({ secret }, { accountId, deviceId }) => {
    demand(secret.length === 32, 'bad key')
    rows.put(officeScope(accountId), wordsSecret, deviceId, { secret })
  })
  node.answer(findWordsSecret, anybody, (_args, { accountId, deviceId }) => {
    const row = rows.find(officeScope(accountId), wordsSecret, deviceId)
    // the device may have been stolen, and removed after the backup from which this node was restored
    if (!row?.value || node.past.mayBeDeleted(row)) return refuse(wordsLost)
    return decode(wordsSecret.codec, row.value).secret
  })

  node.answer(openLinkBox, anybody, ({ box }, who) => {
    demand(isId(box), 'not a Velwyn link code')
    boxes.open(box, who)
  })
  node.answer(findNewcomer, anybody, ({ box }, { accountId }) => boxes.newcomer(box, accountId))
  node.answer(welcomeNewcomer, anybody, ({ box, welcome }, { accountId }) => boxes.welcome(box, accountId, welcome))
  node.answer(closeLinkBox, anybody, ({ box }, { accountId }) => boxes.close(box, accountId))
  table.serve(leaveInLinkBox, ({ box, newcomer }) => boxes.leave(box, newcomer))

  node.change(offerHistory, anybody, ({ deviceId, copy }, { accountId }) => {
    demand(isId(deviceId), 'bad device key')
    // remove the tasks of devices that were removed
    const active = new Set(
      activeDevices(accounts.find(accountId)?.profile ?? refuse('no account document')).map(({ id }) => id),
    )
    for (const [id] of rows.list(accountId, historyTask)) if (!active.has(id)) rows.remove(accountId, historyTask, id)
    const others = rows.stored(accountId, historyTask).filter(({ id }) => id !== deviceId)
    const size = others.reduce((sum, row) => sum + sizeOf(row), encode(HistoryTask, copy).length)
    demand(size <= mostTaskBytes, 'too large')
    rows.put(accountId, historyTask, deviceId, copy)
  })
  node.change(tellHistory, anybody, ({ deviceId, ...progress }, { accountId }) => {
    const task = rows.read(accountId, historyTask, deviceId) ?? refuse('no such history transfer, or it expired')
    if (isActive(task)) rows.put(accountId, historyTask, deviceId, { ...task, ...progress })
  })
}
