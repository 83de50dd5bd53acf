/** Adds this device to an account that has other devices: with a link code, or again after it was removed. */

import { Account } from '../../page/account'
import { giveKeys } from '../../page/giving_keys'
import { newDevice } from '../../page/own_device'
import { entropyOf } from '../../page/recovery_words'
import type { Session } from '../../page/session'
import type { Store } from '../../page/store'
import { askToJoin } from './linking'

export const joinByCode = async (store: Store, homeServer: string, code: string, signal: AbortSignal) => {
  const device = await newDevice()
  const { entropy, profile } = await askToJoin(homeServer, code, device.listed, signal)
  return Account.addDevice(store, homeServer, entropy, device, profile)
}

/**
 * Adds a removed device again, as a new one with new keys, since somebody else may have the old ones. It keeps what it had
 * copied, and can read what it could read before.
 */
export const comeBack = async (removed: Session, store: Store, words: string) => {
  const entropy = entropyOf(words)
  await removed.account.checkIsOwn(entropy)
  // stop everything that still runs for the former device
  removed.dispose()
  const device = await newDevice()
  const { view, signedProfile } = removed.account
  const account = await Account.addDevice(store, view.serverAddress, entropy, device, signedProfile)
  for (const { copy } of removed.nodes.values()) {
    // if the node is away, keys are missing only for messages that weren't copied yet
    await giveKeys(copy, account.connections, device.listed).catch(() => {})
  }
  return account
}
