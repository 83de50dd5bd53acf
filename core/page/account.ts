/** The account of this device: made, opened, brought back from its words. */
import type { AccountView } from '../../src/core_bridge/core'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { bool, bytes, fields, text, type Value } from '../../src/core_bridge/wire'
import { randomId } from '../model/ids'
import { type Bytes, joined, Receiver, randomBytes, Signer } from '../model/keys'
import {
  accountIdOf,
  type Device as ListedDevice,
  openProfile,
  type Profile,
  SignedProfile,
  signProfile,
} from '../model/profile'
import type { Device } from '../model/sealing'
import { findProfile } from '../protocol/node_operations'
import { Connections, openLink } from './connections'
import { accountSigner, entropyOf, lockedCopySecret, newEntropy } from './recovery_words'
import { put, type Store } from './store'

const StoredAccount = fields({
  id: text,
  homeServer: text,
  /** What the recovery words say. */
  entropy: bytes,
  wordsShown: bool,
  deviceId: text,
  signSecret: bytes,
  sealSecret: bytes,
  profile: SignedProfile,
})
type StoredAccount = Value<typeof StoredAccount>

const accountKey = 'account'

/** A name for this device in the list of devices. */
const deviceName = () => {
  const system = /Windows|Mac OS|Android|Linux/.exec(navigator.userAgent)?.[0] ?? ''
  return system === 'Mac OS' ? 'macOS' : system
}

const keysOf = async ({ signSecret, sealSecret }: StoredAccount) => ({
  signer: await Signer.from(joined(signSecret)),
  receiver: await Receiver.from(joined(sealSecret)),
})

const newDevice = async () => {
  const signSecret = randomBytes(32)
  const sealSecret = randomBytes(32)
  const device: ListedDevice = {
    id: randomId(),
    name: deviceName(),
    signKey: (await Signer.from(signSecret)).publicKey,
    sealKey: (await Receiver.from(sealSecret)).publicKey,
    addedAt: Date.now(),
  }
  return { device, signSecret, sealSecret }
}

/** An open account: who it is, and its way to the nodes. */
export class Account {
  readonly connections: Connections
  /** Signs and opens what its person writes and reads. */
  readonly device: Device

  private constructor(
    private readonly store: Store,
    private stored: StoredAccount,
    private profile: Profile,
    keys: Pick<Device, 'signer' | 'receiver'>,
  ) {
    this.device = { accountId: stored.id, deviceId: stored.deviceId, ...keys }
    const newest = () => this.stored.profile
    this.connections = new Connections({
      deviceId: stored.deviceId,
      signer: keys.signer,
      get profile() {
        return newest()
      },
      onNewerProfile: (profile) => this.takeProfile(profile),
    })
  }

  static async create(store: Store, homeServer: string, name: string) {
    const entropy = newEntropy()
    const owner = await accountSigner(entropy)
    return Account.#join(store, entropy, {
      accountKey: owner.publicKey,
      number: 0,
      name,
      homeServer,
      createdAt: Date.now(),
      picture: '',
      banner: '',
      about: '',
      color: undefined,
      devices: [],
    })
  }

  /** Adds this device to the account that the words belong to. */
  static async restore(store: Store, homeServer: string, words: string): Promise<Account> {
    const entropy = entropyOf(words)
    const { publicKey } = await accountSigner(entropy)
    const accountId = await accountIdOf(publicKey)
    const link = await openLink(homeServer)
    const found = await link.call(findProfile, { accountId }).finally(() => link.close())
    if (!found) {
      throw new CoreError(
        `No account with these words on ${homeServer}. Check the words, and that this is your home node.`,
      )
    }
    const { profile } = await openProfile(found)
    try {
      return await Account.#join(store, entropy, profile, { wordsShown: true })
    } catch (error) {
      if (!isRefusal(error, 'device not in account document')) throw error
      // another device of the account was quicker: its list has to be read first
      return Account.restore(store, homeServer, words)
    }
  }

  /** Signs a profile that lists this device too, and keeps the account once its node has taken it. */
  static async #join(store: Store, entropy: Bytes, before: Profile, { wordsShown = false } = {}) {
    const { device, signSecret, sealSecret } = await newDevice()
    const profile = { ...before, number: before.number + 1, devices: [...before.devices, device] }
    const owner = await accountSigner(entropy)
    const stored: StoredAccount = {
      id: await accountIdOf(owner.publicKey),
      homeServer: before.homeServer,
      entropy,
      wordsShown,
      deviceId: device.id,
      signSecret,
      sealSecret,
      profile: await signProfile(owner, profile),
    }
    const account = new Account(store, stored, profile, await keysOf(stored))
    await account.connections.to(stored.homeServer)
    await store.write([put(accountKey, StoredAccount, stored)])
    await store.keepLockedCopy(await lockedCopySecret(entropy))
    return account
  }

  /** Opens the stored account; its nodes may be away. */
  static async open(store: Store) {
    const stored = await store.read(accountKey, StoredAccount)
    if (!stored) throw new CoreError('no account document saved')
    const { profile } = await openProfile(stored.profile)
    return new Account(store, stored, profile, await keysOf(stored))
  }

  /** Opens a store whose key is lost, with the copy that the words open. */
  static async unlock(store: Store, words: string) {
    await store.unlock(await lockedCopySecret(entropyOf(words)))
    return Account.open(store)
  }

  get view(): Omit<AccountView, 'keyStorage'> {
    const { id, homeServer, wordsShown } = this.stored
    return { id, name: this.profile.name, serverAddress: homeServer, wordsShown }
  }

  get entropy() {
    return this.stored.entropy
  }

  async markWordsShown() {
    await this.#save({ wordsShown: true })
  }

  get picture() {
    return this.profile.picture
  }

  /** Changes what the account says about itself, once its home node has taken it. */
  async present(changes: Partial<Pick<Profile, 'name' | 'picture'>>) {
    const { homeServer, entropy } = this.stored
    const owner = await accountSigner(joined(entropy))
    let signed: SignedProfile
    do {
      const profile = { ...this.profile, ...changes, number: this.profile.number + 1 }
      signed = await signProfile(owner, profile)
      // where another device was quicker, the answer is what it has changed
      await this.connections.renew(homeServer, signed)
      await this.takeProfile(signed)
    } while (this.stored.profile !== signed)
    await this.connections.renewAll()
  }

  private async takeProfile(signed: SignedProfile) {
    const { id, profile } = await openProfile(signed)
    if (id !== this.stored.id || profile.number <= this.profile.number) return
    this.profile = profile
    await this.#save({ profile: signed })
  }

  async #save(changes: Partial<StoredAccount>) {
    this.stored = { ...this.stored, ...changes }
    await this.store.write([put(accountKey, StoredAccount, this.stored)])
  }
}
