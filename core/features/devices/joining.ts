/** The ways by which this device comes to an account that has others: with a link code, or back after it was removed. */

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
  return Account.enter(store, homeServer, entropy, device, profile)
}

/**
 * A removed device comes back as another one, since its former keys may be in wrong hands. What it had copied stays, and it
 * can still read what it could read before.
 */
export const comeBack = async (removed: Session, store: Store, words: string) => {
  const entropy = entropyOf(words)
  await removed.account.demandOwn(entropy)
  // nothing of the former device is at work when the new one comes
  removed.dispose()
  const device = await newDevice()
  const { view, signed } = removed.account
  const account = await Account.enter(store, view.serverAddress, entropy, device, signed)
  for (const { copy } of removed.nodes.values()) {
    // the keys at a node that is away are lacking only for what wasn't copied yet
    await giveKeys(copy, account.connections, device.listed).catch(() => {})
  }
  return account
}
