/** The account of this device: made, opened, brought back from its words. */
import type { AccountView } from '../../src/core_bridge/core'
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { bool, bytes, make, text, type Value } from '../../src/core_bridge/wire'
import { isImpostor } from '../../src/platform/host_operations'
import { deletionOf, deletionPurpose } from '../model/deletion'
import { field, growing } from '../model/growing'
import { type Bytes, joined, Receiver, randomBytes, Signer, seal, unseal } from '../model/keys'
import { accountIdOf, activeDevices, goesOn, openProfile, Profile, SignedProfile, signProfile } from '../model/profile'
import type { Device } from '../model/sealing'
import { findProfile, findWordsSecret, keepWordsSecret, wordsLost } from '../protocol/node_operations'
import { Connections, openLink } from './connections'
import { type NewDevice, newDevice, united, withDevice } from './own_device'
import { accountSigner, entropyLength, entropyOf, lockedCopySecret, newEntropy } from './recovery_words'
import { put, type Store } from './store'

const StoredAccount = growing({
  id: field(1, text),
  /** The former home node, until what the account's devices decided there is taken along to the present one. */
  homeServer: field(2, text),
  /**
   * What the recovery words say. Once they are written down they lie here sealed, with a secret that the home node gives to
   * this device alone and drops when it is removed: a removed device can't list itself again.
   */
  entropy: field(3, bytes),
  wordsShown: field(4, bool),
  deviceId: field(5, text),
  signSecret: field(6, bytes),
  sealSecret: field(7, bytes),
  profile: field(8, SignedProfile),
  /** What the recovery words open the copy of the store's key with. It tells nothing about them. */
  copySecret: field(9, bytes),
  /** The node that has the secret of the words; empty where that is the home node. */
  secretAt: field(10, text),
  /** No other device gave this one the keys of earlier messages. */
  isFromWords: field(11, bool),
})
type StoredAccount = Value<typeof StoredAccount>

const accountKey = 'account'
const wordsPurpose = 'velwyn recovery words'

const keysOf = async ({ signSecret, sealSecret }: StoredAccount) => ({
  signer: await Signer.from(joined(signSecret)),
  receiver: await Receiver.from(joined(sealSecret)),
})

const idOf = async (entropy: Bytes) => accountIdOf((await accountSigner(entropy)).publicKey)

/** What a node knows of the account that some words belong to. */
const askNode = async (address: string, entropy: Bytes) => {
  const accountId = await idOf(entropy)
  const link = await openLink(address)
  return link.call(findProfile, { accountId }).finally(() => link.close())
}

/** One that is away or gone keeps nobody from their account. */
const askIfThere = (address: string, entropy: Bytes) => askNode(address, entropy).catch(() => undefined)

/** What is said of an account, together; nothing where nobody knows it. */
const unitedOf = async (accountId: string, ...said: readonly (SignedProfile | undefined)[]) => {
  let all: Profile | undefined
  for (const signed of said) {
    const { id, profile } = signed ? await openProfile(signed) : {}
    if (id === accountId && profile) all = all ? united(all, profile) : profile
  }
  return all
}

/** What an account is now, by the named node, its home node, and whoever else has told. */
const findAccount = async (named: string, entropy: Bytes, told?: SignedProfile) => {
  const accountId = await idOf(entropy)
  const there = await askNode(named, entropy)
  const known = await unitedOf(accountId, there, told)
  if (!known) {
    throw new CoreError(`No account with these words on ${named}. Check the words, and that this is your home node.`)
  }
  const { homeServer } = known
  const atHome = homeServer === named ? there : await askIfThere(homeServer, entropy)
  // nodes take a list that goes on from theirs
  return { profile: (await unitedOf(accountId, there, told, atHome)) ?? known, isHomeThere: atHome !== undefined }
}

/**
 * The home node of the account that some words belong to, where that is another one than was named: somebody may have named
 * the node on which they are now, though their other devices can't reach it. The home node may only be switched off.
 */
export const findHome = async (named: string, words: string, ownNode: string) => {
  const entropy = entropyOf(words)
  const { profile } = await findAccount(named, entropy, await askIfThere(ownNode, entropy))
  return profile.homeServer === named ? '' : profile.homeServer
}

/** An open account: who it is, and its way to the nodes. */
export class Account {
  readonly connections: Connections
  /** Signs and opens what its person writes and reads. */
  readonly device: Device
  #sealingWords: Promise<void> | undefined
  /** Another device changed the account, or this one. */
  onNewer = () => {}
  /** What needs the recovery words waits until the person has typed them. */
  onWordsLost = () => {}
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
    return Account.#join(store, entropy, profile, await newDevice())
  }

  /** Adds this device to the account that the words belong to, which lives at the named node from now on. */
  static async restore(store: Store, homeServer: string, words: string, ownNode: string) {
    const entropy = entropyOf(words)
    // one that lived on this computer can move to a node that has never heard of it
    const told = await askIfThere(ownNode, entropy)
    return Account.#fromWords(store, homeServer, entropy, told)
  }

  static async #fromWords(store: Store, homeServer: string, entropy: Bytes, told?: SignedProfile) {
    const account = await Account.enter(store, homeServer, entropy, await newDevice(), told)
    await account.#save({ isFromWords: true })
    return account
  }

  /**
   * Adds a device, whose keys others may know already. Where another device tells what it knows of the account, the home node
   * can't bring back an earlier list, with a device on it that was removed since.
   */
  static async enter(
    store: Store,
    homeServer: string,
    entropy: Bytes,
    device: NewDevice,
    told?: SignedProfile,
  ): Promise<Account> {
    const { profile } = await findAccount(homeServer, entropy, told)
    try {
      return await Account.#join(store, entropy, profile, device, { homeServer, wordsShown: true })
    } catch (error) {
      if (!isRefusal(error, 'device not in account document')) throw error
      // another device of the account was quicker: its list has to be read first
      return Account.enter(store, homeServer, entropy, device, told)
    }
  }

  /** Signs a profile that lists this device too, and keeps the account once its node has taken it. */
  static async #join(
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
      await account.sealWords()
      // first: an account without it would be erased by its words where they should open it
      await store.keepLockedCopy(joined(stored.copySecret))
      await account.#save({})
    } catch (error) {
      account.connections.dispose()
      throw error
    }
    return account
  }

  /** Opens the stored account; its nodes may be away. */
  static async open(store: Store) {
    const stored = await store.read(accountKey, StoredAccount)
    if (!stored) throw new CoreError('no account document saved')
    const { profile } = await openProfile(stored.profile)
    // it may have been lost since
    if (stored.copySecret.length > 0) store.keepLockedCopy(joined(stored.copySecret)).catch(() => {})
    return new Account(store, stored, profile, await keysOf(stored))
  }

  /**
   * Opens a store whose key is lost, with the copy that the words open. Where there is none the account is brought back from
   * its home node, and the store, which nobody can open any more, begins anew.
   */
  static async unlock(store: Store, homeServer: string, words: string) {
    const entropy = entropyOf(words)
    try {
      await store.unlock(await lockedCopySecret(entropy))
    } catch (error) {
      if (!isRefusal(error, 'there is no locked key copy')) throw error
      const { profile, isHomeThere } = await findAccount(homeServer, entropy)
      await store.erase()
      return Account.#fromWords(store, isHomeThere ? profile.homeServer : homeServer, entropy)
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

  /** The former home node, as long as something is to be taken along from there. */
  get formerHome() {
    const { homeServer } = this.stored
    return homeServer === this.profile.homeServer ? undefined : homeServer
  }

  /** Everything is taken along but the secret of the words, which only the former home node can give. */
  async settle() {
    const { homeServer, secretAt } = this.stored
    await this.#save({ homeServer: this.profile.homeServer, secretAt: secretAt || homeServer })
  }

  /** Another device took this one off the account. */
  get isRemoved() {
    return this.#isRemovedBy(this.profile)
  }

  #isRemovedBy({ devices }: Profile) {
    return devices.some(({ id, removedAt }) => id === this.stored.deviceId && removedAt !== undefined)
  }

  get devices() {
    return activeDevices(this.profile)
  }

  /** What the recovery words say. When they are written down it needs the home node. */
  async entropy(): Promise<Bytes> {
    try {
      return await this.#openWords()
    } catch (error) {
      // the node that had the secret was restored from before, or is the former home and gone
      if (!isRefusal(error, wordsLost) && this.#secretAt === this.profile.homeServer) throw error
      return this.#askForWords()
    }
  }

  async #askForWords(): Promise<Bytes> {
    const given = await new Promise<Bytes | undefined>((resolve) => {
      this.#waitingForWords.push(resolve)
      this.onWordsLost()
    })
    if (given) return given
    throw new CoreError('Your recovery words are needed')
  }

  async #openWords(): Promise<Bytes> {
    const { entropy } = this.stored
    if (entropy.length === entropyLength) return joined(entropy)
    const secret = await this.connections.ask(this.#secretAt, findWordsSecret, {})
    return unseal(joined(secret), entropy, wordsPurpose).catch(() => {
      // a node that came back from a backup may have an earlier one
      throw new CoreError(wordsLost)
    })
  }

  get #secretAt() {
    return this.stored.secretAt || this.stored.homeServer
  }

  /** Takes the recovery words once more, where no node can open those that lie here; empty when the person gives none. */
  async giveWords(words: string) {
    const entropy = words === '' ? undefined : entropyOf(words)
    if (entropy) {
      await this.demandOwn(entropy)
      // whoever leaves a home node that is gone has them sealed at the next one
      await this.#seal(entropy).catch((error) => {
        if (!(error instanceof ConnectionLost)) throw error
      })
    }
    for (const goOn of this.#waitingForWords.splice(0)) goOn(entropy)
  }

  async markWordsShown() {
    await this.#save({ wordsShown: true })
    // without the home node they are sealed when it is back
    await this.sealWords().catch(() => {})
  }

  /** Seals the words as soon as the person has them. */
  sealWords() {
    // a second secret would leave what is sealed with the first one closed for ever
    this.#sealingWords ??= this.#sealWords().finally(() => {
      this.#sealingWords = undefined
    })
    return this.#sealingWords
  }

  async #sealWords() {
    const { entropy, wordsShown } = this.stored
    // the account may have come to live elsewhere: its former home may be gone some day
    const isSealed = entropy.length !== entropyLength && this.#secretAt === this.profile.homeServer
    if (wordsShown && !isSealed) await this.#seal(await this.#openWords())
  }

  async #seal(entropy: Uint8Array) {
    const { homeServer } = this.profile
    const secret = randomBytes(32)
    await this.connections.ask(homeServer, keepWordsSecret, { secret })
    await this.#save({ entropy: await seal(secret, entropy, wordsPurpose), secretAt: homeServer })
  }

  /** What it says about itself. */
  get presented() {
    return this.profile
  }

  /** The same, as it was signed. */
  get signed() {
    return this.stored.profile
  }

  /** Changes what the account says about itself, once its home node has taken it. */
  present(changes: Partial<Pick<Profile, 'name' | 'picture' | 'banner' | 'about' | 'color'>>) {
    return this.#sign((profile) => ({ ...profile, ...changes }))
  }

  /**
   * Comes to live at another node, and its other devices follow. The present one hears of it first; where that is gone the
   * person types the words, and the next one does.
   */
  async moveTo(homeServer: string, isHomeThere: boolean) {
    const move = (profile: Profile) => ({ ...profile, homeServer })
    if (isHomeThere) return this.#sign(move)
    const entropy = await this.#askForWords()
    await this.#sign(move, { homeServer, entropy })
    await this.#seal(entropy)
  }

  /** Takes a device off the account: the home node learns it first, the others as soon as they are reached. */
  removeDevice(deviceId: string) {
    return this.#sign((profile) => ({
      ...profile,
      devices: profile.devices.map((device) =>
        device.id === deviceId && device.removedAt === undefined ? { ...device, removedAt: Date.now() } : device,
      ),
    }))
  }

  /** What nodes and the account's other devices believe its end by. */
  async signDeletion() {
    const owner = await accountSigner(await this.entropy())
    return owner.sign(deletionPurpose, deletionOf(this.stored.id))
  }

  /** What a website believes who signs in by: it knows the account's key by its id, and no devices. */
  async signWebLogin(statement: Uint8Array) {
    const owner = await accountSigner(await this.entropy())
    return { publicKey: owner.publicKey, signature: await owner.sign('velwyn web sign-in', statement) }
  }

  /** Whether recovery words that somebody typed are those of this account. */
  async demandOwn(entropy: Bytes) {
    if ((await idOf(entropy)) !== this.stored.id) {
      throw new CoreError("These words don't unlock the account on this computer.")
    }
  }

  /** `at` is where it counts first: the home node, unless that is gone. */
  async #sign(change: (profile: Profile) => Profile, at?: { readonly homeServer: string; readonly entropy: Bytes }) {
    const { homeServer } = at ?? this.profile
    const owner = await accountSigner(at?.entropy ?? (await this.entropy()))
    let signed: SignedProfile
    do {
      const changed = change(this.profile)
      const profile = { ...changed, number: changed.number + 1 }
      signed = await signProfile(owner, profile)
      // where another device was quicker, the answer is what it has changed
      await this.connections.renew(homeServer, signed)
      await this.takeProfile(signed)
    } while (this.stored.profile !== signed)
    await this.connections.renewAll()
  }

  /** What a node tells, or another device changed; only a newer one counts, unless they part. */
  async takeProfile(signed: SignedProfile) {
    const { id, profile } = await openProfile(signed)
    if (id !== this.stored.id) return
    const isNewer = profile.number > this.profile.number
    const [before, after] = isNewer ? [this.profile, profile] : [profile, this.profile]
    const havePartedWays = !goesOn(before, after)
    if (havePartedWays && !this.#isRemovedBy(profile)) {
      // it needs the connection that may be beginning with this
      this.#sign((mine) => united(mine, profile)).catch(() => {})
      return
    }
    if (!isNewer && !havePartedWays) return
    this.profile = profile
    // a removed device keeps nothing of the recovery words, sealed or not
    await this.#save({ profile: signed, ...(this.isRemoved && { entropy: new Uint8Array() }) })
    // another one came with them: the person has them
    if (!this.stored.wordsShown && this.devices.length > 1) this.markWordsShown().catch(() => {})
    this.onNewer()
  }

  async #save(changes: Partial<StoredAccount>) {
    this.stored = { ...this.stored, ...changes }
    await this.store.write([put(accountKey, StoredAccount, this.stored)])
  }
}
