/**
 * The PIN or passphrase that guards the account on this device: whoever sits down at an open Velwyn doesn't get its words, and
 * neither adds a device nor deletes it. It encrypts nothing.
 */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { bool, bytes, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { joined, randomBytes, sameBytes, stretch } from '../../model/keys'
import { minuteMs } from '../../model/times'
import { entropyOf } from '../../page/recovery_words'
import type { Session } from '../../page/session'
import { put } from '../../page/store'

const Pin = growing({
  salt: field(1, bytes),
  digest: field(2, bytes),
  isPassphrase: field(3, bool),
  wrongTries: field(4, u32),
  lockedUntil: field(5, u64),
})
type Pin = Value<typeof Pin>

const storeKey = 'pin'
const mostTries = 5
const lockMs = 5 * minuteMs

class PinGuard {
  /** Tries wait for each other: all of them count. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(private readonly session: Session) {}

  find() {
    return this.session.store.read(storeKey, Pin)
  }

  async choose(secret: string, isPassphrase: boolean) {
    const salt = randomBytes(16)
    const digest = await stretch(secret, salt)
    await this.#keep({ salt, digest, isPassphrase, wrongTries: 0, lockedUntil: 0 })
  }

  check(secret: string) {
    const checked = this.#last.then(() => this.#check(secret))
    this.#last = checked.catch(() => {})
    return checked
  }

  async #check(secret: string) {
    const pin = await this.find()
    if (!pin) throw new CoreError('No PIN is set.')
    const { isPassphrase } = pin
    const now = Date.now()
    if (pin.lockedUntil > now) {
      // the clock was put back since
      const lockedUntil = Math.min(pin.lockedUntil, now + lockMs)
      if (lockedUntil < pin.lockedUntil) await this.#keep({ ...pin, lockedUntil })
      const minutes = Math.ceil((lockedUntil - now) / minuteMs)
      throw new CoreError(`Too many wrong ${isPassphrase ? 'passphrases' : 'PINs'}. Try again in ${minutes} minutes.`)
    }
    // counted first: whoever ends the program in time gets no try for nothing
    const wrongTries = pin.wrongTries + 1
    const isLast = wrongTries >= mostTries
    await this.#keep({ ...pin, wrongTries: isLast ? 0 : wrongTries, lockedUntil: isLast ? now + lockMs : 0 })
    if (sameBytes(await stretch(secret, joined(pin.salt)), pin.digest)) {
      await this.#keep({ ...pin, wrongTries: 0, lockedUntil: 0 })
      return
    }
    const what = isPassphrase ? 'passphrase' : 'PIN'
    if (isLast) throw new CoreError(`Wrong ${what}. Locked for 5 minutes.`)
    throw new CoreError(`Wrong ${what}. ${mostTries - wrongTries} tries left.`)
  }

  #keep(pin: Pin) {
    return this.session.store.write([put(storeKey, Pin, pin)])
  }
}

const pinOf = part((session: Session) => new PinGuard(session))

export const serveSecurity = (table: OperationTable<Session>) => {
  table.serve(core.hasPin, async (_args, session) => (await pinOf(session).find()) !== undefined)
  table.serve(core.usesPassphrase, async (_args, session) => (await pinOf(session).find())?.isPassphrase === true)
  table.serve(core.checkPin, ({ secret }, session) => pinOf(session).check(secret))
  table.serve(core.setPin, ({ secret, isPassphrase }, session) => pinOf(session).choose(secret, isPassphrase))
  table.serve(core.resetPin, async ({ recoveryWords, secret, isPassphrase }, session) => {
    await session.account.demandOwn(entropyOf(recoveryWords))
    await pinOf(session).choose(secret, isPassphrase)
  })
}
