/**
 * The PIN or passphrase that protects the account on this device. Without it, somebody at an unlocked computer can't see the
 * recovery words, add a device, or delete the account. It encrypts nothing.
 */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { bool, bytes, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { randomBytes, sameBytes, stretch } from '../../model/keys'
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
  /** The latest check. Checks run one after the other, so that parallel ones all count as tries. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(private readonly session: Session) {}

  find() {
    return this.session.store.read(storeKey, Pin)
  }

  async choose(secret: string, isPassphrase: boolean) {
    const salt = randomBytes(16)
    const digest = await stretch(secret, salt)
    await this.#store({ salt, digest, isPassphrase, wrongTries: 0, lockedUntil: 0 })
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
      // the clock was set back since: the lock mustn't last longer for that
      const lockedUntil = Math.min(pin.lockedUntil, now + lockMs)
      if (lockedUntil < pin.lockedUntil) await this.#store({ ...pin, lockedUntil })
      const minutes = Math.ceil((lockedUntil - now) / minuteMs)
      throw new CoreError(`Too many wrong ${isPassphrase ? 'passphrases' : 'PINs'}. Try again in ${minutes} minutes.`)
    }
    // counted before the check: ending the program in between mustn't give a free try
    const wrongTries = pin.wrongTries + 1
    const isLast = wrongTries >= mostTries
    await this.#store({ ...pin, wrongTries: isLast ? 0 : wrongTries, lockedUntil: isLast ? now + lockMs : 0 })
    if (sameBytes(await stretch(secret, new Uint8Array(pin.salt)), pin.digest)) {
      await this.#store({ ...pin, wrongTries: 0, lockedUntil: 0 })
      return
    }
    const what = isPassphrase ? 'passphrase' : 'PIN'
    if (isLast) throw new CoreError(`Wrong ${what}. Locked for 5 minutes.`)
    throw new CoreError(`Wrong ${what}. ${mostTries - wrongTries} tries left.`)
  }

  #store(pin: Pin) {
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
    await session.account.checkIsOwn(entropyOf(recoveryWords))
    await pinOf(session).choose(secret, isPassphrase)
  })
}
