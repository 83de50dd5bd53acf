/** The account of this device: creates it, opens it, and restores it from its recovery words. */
import type { AccountView } from '../../src/core_bridge/core'
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { bool, bytes, make, text, type Value } from '../../src/core_bridge/wire'
import { isImpostor } from '../../src/platform/host_operations'
import { deletionPurpose, deletionText } from '../model/deletion'
import { field, growing } from '../model/growing'
import { asBytes, type Bytes, derive, randomBytes, SealKeyPair, Signer, seal, unseal } from '../model/keys'
import {
  accountIdOf,
  activeDevices,
  maySucceed,
  openProfile,
  Profile,
  SignedProfile,
  signProfile,
} from '../model/profile'
import type { Device } from '../model/sealing'
import { findProfile, findWordsSecret, keepWordsSecret, wordsLost } from '../protocol/node_operations'
import { Connections, openLink } from './connections'
import { mergeProfiles, type NewDevice, newDevice, withDevice } from './own_device'
import { accountSigner, entropyLength, entropyOf, lockedCopySecret, newEntropy } from './recovery_words'
import { put, type Store } from './store'

const StoredAccount = growing({
  id: field(1, text),
  /**
   * The home node from which this device last had its settings. After the account has moved, the profile names another one,
   * until the settings are copied there.
   */
  homeServer: field(2, text),
  /**
   * What the recovery words encode. Once the person has written them down, this is sealed with a secret that the home node
   * gives only to this device, and deletes when the device is removed. So a removed device can't add itself again.
   */
  entropy: field(3, bytes),
  wordsShown: field(4, bool),
  deviceId: field(5, text),
  signSecret: field(6, bytes),
  sealSecret: field(7, bytes),
  profile: field(8, SignedProfile),
  /** Opens the locked copy of the store's key. Made from the recovery words, which can't be calculated from it. */
  copySecret: field(9, bytes),
  /** The node that has the secret for `entropy`; empty if that is `homeServer`. */
  secretAt: field(10, text),
  /** The device was added with the recovery words, so no other device has given it the keys of earlier messages. */
  isFromWords: field(11, bool),
})
type StoredAccount = Value<typeof StoredAccount>

const accountKey = 'account'
const wordsPurpose = 'velwyn recovery words'

/** Whether the recovery words are stored unsealed: sealing makes them longer. */
const isReadable = (entropy: Uint8Array) => entropy.length === entropyLength

const keysOf = async ({ signSecret, sealSecret }: StoredAccount) => ({
  signer: await Signer.from(signSecret),
  receiver: await SealKeyPair.from(sealSecret),
})

const idOf = async (entropy: Bytes) => accountIdOf((await accountSigner(entropy)).publicKey)

/** Asks a node for the profile of the account that some words belong to. */
const askNode = async (address: string, entropy: Bytes) => {
  const accountId = await idOf(entropy)
  const link = await openLink(address)
  return link.call(findProfile, { accountId }).finally(() => link.close())
}

/** The same, but undefined if the node can't be reached. */
const askIfThere = (address: string, entropy: Bytes) => askNode(address, entropy).catch(() => undefined)

/** Merges the profiles that several nodes or devices have of an account. Undefined if none of them has one. */
const mergedProfile = async (accountId: string, ...found: readonly (SignedProfile | undefined)[]) => {
  let merged: Profile | undefined
  for (const signed of found) {
    const { id, profile } = signed ? await openProfile(signed) : {}
    if (id === accountId && profile) merged = merged ? mergeProfiles(merged, profile) : profile
  }
  return merged
}

/** The account's newest profile: asks the named node and the account's home node, and merges in the profile `newest`. */
const findAccount = async (named: string, entropy: Bytes, newest?: SignedProfile) => {
  const accountId = await idOf(entropy)
  const there = await askNode(named, entropy)
  const merged = await mergedProfile(accountId, there, newest)
  if (!merged) {
    throw new CoreError(`No account with these words on ${named}. Check the words, and that this is your home node.`)
  }
  const { homeServer } = merged
  const atHome = homeServer === named ? there : await askIfThere(homeServer, entropy)
  // merge all of them, because a node accepts only a list of devices that continues its own
  return {
    profile: (await mergedProfile(accountId, there, newest, atHome)) ?? merged,
    isHomeReachable: atHome !== undefined,
  }
}

/**
 * The account's home node if it isn't the named one, otherwise empty. Restoring the account moves it to the named node. That
 * may be a mistake: the home node may only be switched off, and a node on this computer can't be reached by the account's other
 * devices.
 */
export const findHome = async (named: string, words: string, ownNode: string) => {
  const entropy = entropyOf(words)
  const { profile } = await findAccount(named, entropy, await askIfThere(ownNode, entropy))
  return profile.homeServer === named ? '' : profile.homeServer
}

/** An open account: its profile, its keys and its connections to nodes. */
export class Account {
  readonly connections: Connections
  /** The keys with which this device signs, and opens what is sealed for it. */
  readonly device: Device
  #sealingWords: Promise<void> | undefined
  /** Called when the profile has changed, on this device or another one. */
  onProfileChanged = () => {}
  /** Called when an action needs the recovery words. It waits until the person has typed them (`giveWords`). */
  onWordsNeeded = () => {}
  readonly #waitingForWords: ((entropy?: Bytes) => void)[] = []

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
      isRemovedBy: async (profile) => {
        await this.takeProfile(profile)
        return this.isRemoved
      },
      isImpostor: (address) => store.host(isImpostor, { address }),
    })
  }

  static async create(store: Store, homeServer: string, name: string) {
    const entropy = newEntropy()
    const owner = await accountSigner(entropy)
    const profile = make(Profile, { accountKey: owner.publicKey, name, homeServer, createdAt: Date.now() })
    return Account.#addThisDevice(store, entropy, profile, await newDevice())
  }

  /** Adds this device to the account that the words belong to, and makes the named node its home. */
  static async restore(store: Store, homeServer: string, words: string, ownNode: string) {
    const entropy = entropyOf(words)
    // if this computer was the account's home, the named node may not know the account: ask here too
    const local = await askIfThere(ownNode, entropy)
    return Account.#fromWords(store, homeServer, entropy, local)
  }

  static async #fromWords(store: Store, homeServer: string, entropy: Bytes, newest?: SignedProfile) {
    const account = await Account.addDevice(store, homeServer, entropy, await newDevice(), newest)
    await account.#save({ isFromWords: true })
    return account
  }

  /**
   * Adds a device whose keys exist already. `newest` is the profile as another device of the account has it: with that, the
   * home node can't bring back an earlier list that still contains a removed device.
   */
  static async addDevice(
    store: Store,
    homeServer: string,
    entropy: Bytes,
    device: NewDevice,
    newest?: SignedProfile,
  ): Promise<Account> {
    const { profile } = await findAccount(homeServer, entropy, newest)
    try {
      return await Account.#addThisDevice(store, entropy, profile, device, { homeServer, wordsShown: true })
    } catch (error) {
      if (!isRefusal(error, 'device not in account document')) throw error
      // race: another device has changed the list first, so read it again
      return Account.addDevice(store, homeServer, entropy, device, newest)
    }
  }

  /** Signs a profile that lists this device too. Stores the account when its home node has accepted that. */
  static async #addThisDevice(
    store: Store,
    entropy: Bytes,
    before: Profile,
    device: NewDevice,
    { homeServer = before.homeServer, wordsShown = false } = {},
  ) {
    const { listed, signSecret, sealSecret } = device
    const profile = { ...withDevice(before, listed), homeServer, number: before.number + 1 }
    const owner = await accountSigner(entropy)
    const stored: StoredAccount = {
      id: await accountIdOf(owner.publicKey),
      homeServer: before.homeServer,
      entropy,
      wordsShown,
      deviceId: listed.id,
      signSecret,
      sealSecret,
      profile: await signProfile(owner, profile),
      copySecret: await lockedCopySecret(entropy),
      secretAt: '',
      isFromWords: false,
    }
    const account = new Account(store, stored, profile, await keysOf(stored))
    try {
      await account.connections.to(homeServer)
      await account.sealRecoveryWords()
      // before the account itself: `unlock` erases a store that has no locked copy
      await store.saveLockedCopy(asBytes(stored.copySecret))
      await account.#save({})
    } catch (error) {
      account.connections.dispose()
      throw error
    }
    return account
  }

  /** Opens the stored account. Works offline. */
  static async open(store: Store) {
    const stored = await store.read(accountKey, StoredAccount)
    if (!stored) throw new CoreError('no account document saved')
    const { profile } = await openProfile(stored.profile)
    // the locked copy may have been lost since: write it again
    if (stored.copySecret.length > 0) store.saveLockedCopy(asBytes(stored.copySecret)).catch(() => {})
    return new Account(store, stored, profile, await keysOf(stored))
  }

  /**
   * Opens a store whose key is lost, with the locked copy of the key that the recovery words open. Without such a copy nobody
   * can read the store any more: it is erased, and the account is restored from its home node.
   */
  static async unlock(store: Store, homeServer: string, words: string) {
    const entropy = entropyOf(words)
    try {
      await store.unlock(await lockedCopySecret(entropy))
    } catch (error) {
      if (!isRefusal(error, 'there is no locked key copy')) throw error
      const { profile, isHomeReachable } = await findAccount(homeServer, entropy)
      await store.erase()
      return Account.#fromWords(store, isHomeReachable ? profile.homeServer : homeServer, entropy)
    }
    return Account.open(store)
  }

  get view(): Omit<AccountView, 'keyStorage'> {
    const { id, wordsShown } = this.stored
    const { name, homeServer } = this.profile
    return { id, name, serverAddress: homeServer, wordsShown }
  }

  get isFromWords() {
    return this.stored.isFromWords
  }

  /** The former home node, until the account's settings were copied from it. */
  get formerHome() {
    const { homeServer } = this.stored
    return homeServer === this.profile.homeServer ? undefined : homeServer
  }

  /**
   * Notes that the settings were copied to the present home node. The secret for the recovery words stays at the former one.
   */
  async noteSettingsCopied() {
    const { homeServer, secretAt } = this.stored
    await this.#save({ homeServer: this.profile.homeServer, secretAt: secretAt || homeServer })
  }

  /** A secret for one purpose, which all devices of the account have and no node. Some old devices lack it. */
  async sharedSecret(purpose: string) {
    const { copySecret } = this.stored
    return copySecret.length > 0 ? derive(asBytes(copySecret), purpose) : undefined
  }

  /** Whether the account has removed this device. */
  get isRemoved() {
    return this.#isRemovedBy(this.profile)
  }

  #isRemovedBy({ devices }: Profile) {
    return devices.some(({ id, removedAt }) => id === this.stored.deviceId && removedAt !== undefined)
  }

  get devices() {
    return activeDevices(this.profile)
  }

  /**
   * What the recovery words encode. If that is sealed, the home node has to be reached. If its secret is lost, the person has
   * to type the words.
   */
  async entropy(): Promise<Bytes> {
    try {
      return await this.#openWords()
    } catch (error) {
      // ask the person if the node has lost the secret in a restore, or if it is a former home node and can't be reached
      if (isRefusal(error, wordsLost) || this.#secretAt !== this.profile.homeServer) return this.#askForWords()
      if (!isRefusal(error, "couldn't reach that node")) throw error
      throw new CoreError("This needs your home node, which can't be reached right now.")
    }
  }

  async #askForWords(): Promise<Bytes> {
    const given = await new Promise<Bytes | undefined>((resolve) => {
      this.#waitingForWords.push(resolve)
      this.onWordsNeeded()
    })
    if (given) return given
    throw new CoreError('Your recovery words are needed')
  }

  async #openWords(): Promise<Bytes> {
    const { entropy } = this.stored
    if (isReadable(entropy)) return asBytes(entropy)
    const secret = await this.connections.ask(this.#secretAt, findWordsSecret, {})
    return unseal(asBytes(secret), entropy, wordsPurpose).catch(() => {
      // a node that was restored from a backup may have an earlier secret
      throw new CoreError(wordsLost)
    })
  }

  get #secretAt() {
    return this.stored.secretAt || this.stored.homeServer
  }

  /** The person has typed the recovery words that some actions wait for, or has cancelled: then `words` is empty. */
  async giveWords(words: string) {
    const entropy = words === '' ? undefined : entropyOf(words)
    if (entropy) {
      await this.checkIsOwn(entropy)
      // if the home node is gone, `moveTo` seals the words with a secret of the next one
      await this.#seal(entropy).catch((error) => {
        if (!(error instanceof ConnectionLost)) throw error
      })
    }
    for (const goOn of this.#waitingForWords.splice(0)) goOn(entropy)
  }

  async markWordsShown() {
    await this.#save({ wordsShown: true })
    // if the home node can't be reached, they are sealed when it is back
    await this.sealRecoveryWords().catch(() => {})
  }

  /** Seals the stored words, if the person has written them down. */
  sealRecoveryWords() {
    // one at a time: a second secret would replace the first at the node, and nothing could open what that one had sealed
    this.#sealingWords ??= this.#sealRecoveryWordsNow().finally(() => {
      this.#sealingWords = undefined
    })
    return this.#sealingWords
  }

  async #sealRecoveryWordsNow() {
    const { entropy, wordsShown } = this.stored
    // after a move, seal them with a secret of the new home node, because the former one may disappear some day
    const isSealed = !isReadable(entropy) && this.#secretAt === this.profile.homeServer
    if (wordsShown && !isSealed) await this.#seal(await this.#openWords())
  }

  async #seal(entropy: Uint8Array) {
    const { homeServer } = this.profile
    const secret = randomBytes(32)
    await this.connections.ask(homeServer, keepWordsSecret, { secret })
    await this.#save({ entropy: await seal(secret, entropy, wordsPurpose), secretAt: homeServer })
  }

  /** The account's profile. */
  get ownProfile() {
    return this.profile
  }

  /** The same profile, with its signature. */
  get signedProfile() {
    return this.stored.profile
  }

  /** Changes the profile: first at the home node, then here. */
  changeProfile(changes: Partial<Pick<Profile, 'name' | 'picture' | 'banner' | 'about' | 'color'>>) {
    return this.#sign((profile) => ({ ...profile, ...changes }))
  }

  /**
   * Makes another node the account's home; its other devices follow. The present home node is told first. If it is gone, the
   * person types the recovery words, and the new one is told first.
   */
  async moveTo(homeServer: string, isHomeReachable: boolean) {
    const move = (profile: Profile) => ({ ...profile, homeServer })
    if (isHomeReachable) return this.#sign(move)
    const entropy = await this.#askForWords()
    await this.#sign(move, { homeServer, entropy })
    await this.#seal(entropy)
  }

  /** Removes a device from the account. The home node learns it first, other nodes when they can be reached. */
  removeDevice(deviceId: string) {
    return this.#sign((profile) => ({
      ...profile,
      devices: profile.devices.map((device) =>
        device.id === deviceId && device.removedAt === undefined ? { ...device, removedAt: Date.now() } : device,
      ),
    }))
  }

  /** Signs the deletion of the account: nodes and the account's other devices demand this proof. */
  async signDeletion() {
    const owner = await accountSigner(await this.entropy())
    return owner.sign(deletionPurpose, deletionText(this.stored.id))
  }

  /** Signs in at a website. Uses the account's own key, because the website knows none of the account's devices. */
  async signWebLogin(statement: Uint8Array) {
    const owner = await accountSigner(await this.entropy())
    return { publicKey: owner.publicKey, signature: await owner.sign('velwyn web sign-in', statement) }
  }

  /** Fails unless these are the recovery words of this account. */
  async checkIsOwn(entropy: Bytes) {
    if ((await idOf(entropy)) !== this.stored.id) {
      throw new CoreError("These words don't unlock the account on this computer.")
    }
  }

  /**
   * Changes and signs the profile. The home node gets it first. If that is gone, `next` names the new one, and has what the
   * typed recovery words encode.
   */
  async #sign(change: (profile: Profile) => Profile, next?: { readonly homeServer: string; readonly entropy: Bytes }) {
    const { homeServer } = next ?? this.profile
    const owner = await accountSigner(next?.entropy ?? (await this.entropy()))
    let signed: SignedProfile
    do {
      const changed = change(this.profile)
      const profile = { ...changed, number: changed.number + 1 }
      signed = await signProfile(owner, profile)
      // race: if another device has changed the profile first, `syncProfile` brings that one, and the loop changes it again
      await this.connections.syncProfile(homeServer, signed)
      await this.takeProfile(signed)
    } while (this.stored.profile !== signed)
    await this.connections.syncProfileWithAll(homeServer)
  }

  /**
   * Applies a profile from a node or another device if it is newer. If neither of the two continues the other, they are merged.
   */
  async takeProfile(signed: SignedProfile) {
    const { id, profile } = await openProfile(signed)
    if (id !== this.stored.id) return
    const isNewer = profile.number > this.profile.number
    const [before, after] = isNewer ? [this.profile, profile] : [profile, this.profile]
    const isDiverged = !maySucceed(before, after)
    // if this device was removed it can't sign any more, so it takes that profile as it is
    if (isDiverged && !this.#isRemovedBy(profile)) {
      // not awaited: signing needs the connection, which may be waiting for this function
      this.#sign((mine) => mergeProfiles(mine, profile)).catch(() => {})
      return
    }
    if (!isNewer && !isDiverged) return
    this.profile = profile
    // a removed device keeps nothing of the recovery words, sealed or not
    await this.#save({ profile: signed, ...(this.isRemoved && { entropy: new Uint8Array() }) })
    // another device was added with the recovery words, so the person has them
    if (!this.stored.wordsShown && this.devices.length > 1) this.markWordsShown().catch(() => {})
    this.onProfileChanged()
  }

  async #save(changes: Partial<StoredAccount>) {
    this.stored = { ...this.stored, ...changes }
    await this.store.write([put(accountKey, StoredAccount, this.stored)])
  }
}
