/** The account's devices: adding one with the message history, and removing one. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Device } from '../../model/profile'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { type HistoryAbout, historyOf } from './history'
import { linkingOf } from './linking'
import { removeDevice } from './removing'

const joinsWithinMs = 30_000
const checkEveryMs = 500

/** Waits until a new device has joined the account. Fails if it doesn't: it may have given up before the person agreed. */
const waitForJoining = async (session: Session, device: Device) => {
  const { account, home } = session
  const until = performance.now() + joinsWithinMs
  while (!account.devices.some(({ id }) => id === device.id)) {
    if (performance.now() > until) throw new CoreError('the new device stopped')
    await session.wait(checkEveryMs)
    await account.connections.syncProfile(home.copy.address).catch(() => {})
  }
}

/**
 * Tells all nodes about a new device, which may be closed before it can do that itself: so far only its home node knows it. If
 * it gets the history, `about` describes that: then it also gets what was written before the other nodes knew it.
 */
const introduce = async (session: Session, device: Device, about: HistoryAbout | undefined) => {
  const { account, nodes } = session
  await account.connections.syncProfileWithAll()
  if (!about) return
  await Promise.allSettled([...nodes.values()].map(({ sync }) => sync.caughtUp()))
  await historyOf(session).giveMissedKeys(device, about)
}

export const serveDevices = (table: OperationTable<Session>) => {
  table.serve(core.devices, async (_args, { account }) => {
    // another device may have changed the list; without the home node, show the list that this device knows
    await account.connections.syncProfile(account.view.serverAddress).catch(() => {})
    const { deviceId } = account.device
    return account.devices.map(({ id, name, addedAt }) => ({ id, name, isThisDevice: id === deviceId, addedAt }))
  })
  table.serve(core.removeDevice, async ({ deviceId }, session) => {
    await removeDevice(session, deviceId)
    return [] // no warnings
  })

  table.serve(core.startLink, (_args, session) => linkingOf(session).start())
  table.serve(core.waitLink, (_args, session) => linkingOf(session).wait())
  table.serve(core.approveDevice, async ({ withHistory, withFiles, deviceName }, session) => {
    const history = historyOf(session)
    let nodesWithKeys: readonly NodeClient[] = []
    const device = await linkingOf(session).approve(async (newcomer) => {
      if (withHistory) nodesWithKeys = await history.giveKeys(newcomer)
    })
    const about = { fromName: deviceName, withPictures: withFiles }
    if (withHistory) await history.give(device.id, nodesWithKeys, about)
    try {
      await waitForJoining(session, device)
    } catch (error) {
      if (withHistory) await history.cancel()
      throw error
    }
    introduce(session, device, withHistory ? about : undefined).catch(() => {})
  })

  table.serve(core.historyOffer, async (_args, session) => {
    const { messageCount, messageBytes, pictureBytes } = await historyOf(session).offer()
    return { available: true, messageCount, messageBytes, fileBytes: pictureBytes }
  })
  table.serve(core.historyProgress, (_args, session) => historyOf(session).progress)
  table.serve(core.cancelHistory, (_args, session) => historyOf(session).cancel())
  table.serve(core.dismissHistoryBanner, (_args, session) => historyOf(session).dismiss())
}
