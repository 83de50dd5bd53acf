/**
 * Adds a new device to the account. The new device leaves its public keys in a box that the code names. When the person has
 * agreed, the old device answers with the recovery words. Opening them takes both the code and the new device's one-time key.
 */
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError } from '../../../src/core_bridge/native_core'
import { decode, encode, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { type Bytes, derive, joined, randomBytes, SealKeyPair, seal, unseal } from '../../model/keys'
import type { Device } from '../../model/profile'
import { openLink } from '../../page/connections'
import type { Session } from '../../page/session'
import { linkText, newCode, secretsOf } from './link_code'
import { closeLinkBox, findNewcomer, leaveInLinkBox, Newcomer, openLinkBox, Welcome, welcomeNewcomer } from './model'

/** The key for the recovery words, made of the code's key and the one-time keys of both devices. */
const wordsKey = async (key: Bytes, oneTimeKey: SealKeyPair, other: Uint8Array) =>
  derive(joined(key, await oneTimeKey.agree(other)), 'velwyn link words')

/**
 * The new device's side: waits until the person has agreed on the old one. Returns the entropy of the recovery words, and the
 * account's profile.
 */
export const askToJoin = async (homeServer: string, typedCode: string, device: Device, signal: AbortSignal) => {
  const { box, key } = await secretsOf(typedCode)
  const oneTimeKey = await SealKeyPair.from(randomBytes(32))
  const newcomer = await seal(key, encode(Newcomer, { device, oneTimeKey: oneTimeKey.publicKey }), 'newcomer')
  const sealed = await waitForWelcome(homeServer, { box, newcomer }, signal)
  try {
    const welcome = decode(Welcome, await unseal(key, sealed, 'welcome'))
    return {
      entropy: await unseal(await wordsKey(key, oneTimeKey, welcome.oneTimeKey), welcome.words),
      profile: welcome.profile,
    }
  } catch {
    throw new CoreError(mismatch)
  }
}

/**
 * Waits for the answer, which may take minutes. After a lost connection the same bytes are left again, since others would look
 * like a second device with this code.
 */
const waitForWelcome = async (homeServer: string, request: Value<typeof leaveInLinkBox.args>, signal: AbortSignal) => {
  for (;;) {
    const link = await openLink(homeServer)
    const stop = () => link.close()
    signal.addEventListener('abort', stop)
    try {
      for (;;) {
        signal.throwIfAborted()
        const welcome = await link.call(leaveInLinkBox, request)
        // the node answers after some seconds even if the person hasn't agreed yet: then ask again
        if (welcome) return welcome
      }
    } catch (error) {
      if (!(error instanceof ConnectionLost) || signal.aborted) throw error
    } finally {
      signal.removeEventListener('abort', stop)
      link.close()
    }
  }
}

const mismatch = "The codes didn't match. Start again with a new code."

interface OpenLink {
  readonly box: string
  readonly key: Bytes
  newcomer: Value<typeof Newcomer> | undefined
}

/** The old device's side: one code at a time. */
class Linking {
  #open: OpenLink | undefined

  constructor(private readonly session: Session) {}

  async start() {
    const code = newCode()
    const { box, key } = await secretsOf(code)
    const { home, account } = this.session
    await home.ask(openLinkBox, { box })
    this.#open = { box, key, newcomer: undefined }
    return { code, qr: linkText(account.view.serverAddress, code) }
  }

  /** Waits for a new device to use the code, but only for a while. Returns whether one has. */
  async wait() {
    const open = this.#current
    const sealed = await this.session.home.ask(findNewcomer, { box: open.box })
    if (!sealed) return false
    const opened = await unseal(open.key, sealed, 'newcomer').catch(() => {
      throw new CoreError(mismatch)
    })
    open.newcomer = decode(Newcomer, opened)
    return true
  }

  /** Lets the new device in, after `prepare` has finished. Returns the device. */
  async approve(prepare: (device: Device) => Promise<void>) {
    const { box, key } = this.#current
    // throws if a second device has used the code meanwhile
    await this.wait()
    const { newcomer } = this.#current
    if (!newcomer) throw new CoreError('no device is waiting')
    const { account, home } = this.session
    const entropy = await account.entropy()
    await prepare(newcomer.device)
    const oneTimeKey = await SealKeyPair.from(randomBytes(32))
    const words = await seal(await wordsKey(key, oneTimeKey, newcomer.oneTimeKey), entropy)
    const welcome = await seal(
      key,
      encode(Welcome, { oneTimeKey: oneTimeKey.publicKey, words, profile: account.signedProfile }),
      'welcome',
    )
    await home.ask(welcomeNewcomer, { box, welcome })
    this.#open = undefined
    return newcomer.device
  }

  async cancel() {
    const open = this.#open
    this.#open = undefined
    if (open) await this.session.home.ask(closeLinkBox, { box: open.box })
  }

  get #current() {
    if (!this.#open) throw new CoreError('no device link is open')
    return this.#open
  }
}

export const linkingOf = part((session: Session) => new Linking(session))
