/** The page's half of the core: serves the operations that the application calls. */
import * as core from '../../src/core_bridge/core'
import { errorReply } from '../../src/core_bridge/link'
import { CoreError, type CoreLibrary } from '../../src/core_bridge/native_core'
import { contentHash, operationName } from '../../src/core_bridge/operations'
import { OperationTable } from '../../src/core_bridge/serve'
import { showInConsole, traceFault } from '../../src/core_bridge/trace'
import { text } from '../../src/core_bridge/wire'
import { deleteEverywhere } from '../features/deletion/page'
import { comeBack, joinByCode } from '../features/devices/joining'
import { readLinkText } from '../features/devices/link_code'
import { linkingOf } from '../features/devices/linking'
import { hintsOf } from '../features/games/hints'
import { sessionOperations, startFeatures } from '../features/in_page'
import { awayCommunities } from '../features/moving/away'
import { knownNodes, nodesTimed } from '../features/moving/known_nodes'
import { findUpdate } from '../features/updates/page'
import { checkSignaturesBy } from '../model/keys'
import { Account, findHome } from './account'
import { nodeAddress } from './connections'
import { Events } from './events'
import { Session } from './session'
import { signatureChecker } from './signature_checker'
import { type CallHost, put, Store } from './store'

interface CoreSettings {
  readonly host: CallHost
  readonly version: string
  readonly accountStored: boolean
  /** The home node of a new account, unless the person chooses another one. */
  readonly homeNode: string
}

class PageCore {
  /** Operations that work without an account. */
  readonly #table = new OperationTable()
  readonly #sessionTable = sessionOperations()
  readonly #events = new Events()
  readonly #streams = new Map([
    [core.eventStream.number, this.#events],
    [core.gameHints.number, hintsOf(this.#events)],
  ])
  readonly #host: CallHost
  readonly #homeNode: string
  /** For settings that exist without an account too. */
  readonly #store: Store
  #accountStored: boolean
  #session: Session | undefined
  /** The session of an account that was just deleted: screens still call operations until they are closed. */
  #deletedSession: Session | undefined
  /** Resolves with the addresses of nodes that didn't delete the account. */
  #deletion: Promise<string[]> | undefined
  /** Stops waiting for another device to approve this one. */
  #joining: AbortController | undefined

  constructor({ host, version, accountStored, homeNode }: CoreSettings) {
    this.#host = host
    this.#homeNode = homeNode
    this.#store = new Store(host)
    this.#accountStored = accountStored
    const table = this.#table
    table.serve(core.appVersion, () => version)
    table.serve(core.checkUpdate, () => this.#session && findUpdate(this.#session, version))
    // the application calls these four, but this core needs nothing of what they bring
    table.serve(core.newSession, () => {})
    table.serve(core.gameSetup, () => {})
    table.serve(core.setTranslations, () => {})
    table.serve(core.setLocalizedTexts, () => {})
    table.serve(core.checkNode, ({ serverAddress }) => nodeAddress(serverAddress))
    // after an account was deleted, its nodes are offered for a new one
    table.serve(core.nodeLatencies, () =>
      nodesTimed(this.#session ? knownNodes(this.#session) : [homeNode, ...(this.#deletedSession?.nodes.keys() ?? [])]),
    )
    table.serve(core.hasAccount, () => this.#accountStored)
    table.serve(core.startAccount, ({ serverAddress, name }) => this.#start(serverAddress, name))
    table.serve(core.accountInfo, () => {
      if (!this.#session) throw new CoreError('not signed in')
      return this.#view(this.#session.account)
    })
    table.serve(core.findHome, ({ serverAddress, recoveryWords }) =>
      findHome(nodeAddress(serverAddress), recoveryWords, homeNode),
    )
    table.serve(core.restoreAccount, ({ serverAddress, recoveryWords }) =>
      this.#openExisting((store) => Account.restore(store, nodeAddress(serverAddress), recoveryWords, homeNode)),
    )
    table.serve(core.linkAccount, ({ serverAddress, code }) => {
      this.#joining = new AbortController()
      const { signal } = this.#joining
      return this.#openExisting((store) => joinByCode(store, serverAddress, code, signal))
    })
    table.serve(core.cancelLink, () => (this.#session ? linkingOf(this.#session).cancel() : this.#joining?.abort()))
    table.serve(core.parseWords, ({ scannedText }) => readLinkText(scannedText))
    table.serve(core.readdDevice, async ({ recoveryWords }) => {
      const removed = this.#session
      if (!removed) throw new CoreError('not signed in')
      const { warnings } = await this.#openExisting((store) => comeBack(removed, store, recoveryWords))
      return warnings
    })
    table.serve(core.unlockAccount, ({ serverAddress, recoveryWords }) =>
      this.#openExisting((store) => Account.unlock(store, serverAddress, recoveryWords)),
    )
    table.serve(core.deleteAccount, () => {
      // race: the home screen may notice the deletion and call this too, before the dialog has its answer
      this.#deletion ??= this.#delete().finally(() => {
        this.#deletion = undefined
      })
      return this.#deletion
    })
    table.serve(core.getSetting, async ({ key }) => (await this.#store.read(`setting:${key}`, text)) ?? '')
    table.serve(core.setSetting, ({ key, value }) => this.#store.write([put(`setting:${key}`, text, value)]))
  }

  get library() {
    return {
      contentHash: contentHash(),
      call: (operation, args) => this.#call(operation, args),
      callSync: (operation, args) => {
        const session = this.#session ?? this.#deletedSession
        return session && this.#sessionTable.serves(operation)
          ? this.#sessionTable.answerSync(operation, args, session)
          : this.#table.answerSync(operation, args)
      },
      listen: (operation, post) => this.#streams.get(operation)?.listen(post) ?? (() => {}),
      end: () => this.#end(),
    } satisfies CoreLibrary & { end(): void }
  }

  /** Ends the session: from then on the account sends, stores and emits nothing. */
  #end() {
    this.#session?.dispose()
    this.#session = undefined
  }

  async #delete() {
    const session = this.#session
    if (!session && this.#deletedSession) return []
    if (!session) throw new CoreError('not signed in')
    // a device that was removed only erases what it has: the account goes on without it
    const notDeletedAt = session.account.isRemoved ? [] : await deleteEverywhere(session)
    this.#deletedSession = session
    this.#end()
    await this.#store.erase()
    this.#accountStored = false
    return notDeletedAt
  }

  async #call(operation: number, args: Uint8Array) {
    if (this.#table.serves(operation)) return this.#table.answer(operation, args)
    try {
      const session = this.#session
      // the account is deleted, and the screen that asks is closing: it gets no answer
      if (!session && this.#deletedSession) return await new Promise<never>(() => {})
      if (!session) throw new CoreError('not signed in')
      return await this.#sessionTable.answer(operation, args, session)
    } catch (error) {
      traceFault(operationName(operation), error)
      return errorReply(error)
    }
  }

  async #start(serverAddress: string, name: string) {
    if (this.#session) return this.#view(this.#session.account)
    return this.#enter((store) =>
      this.#accountStored ? Account.open(store) : Account.create(store, nodeAddress(serverAddress), name),
    )
  }

  async #enter(open: (store: Store) => Promise<Account>) {
    // a store of its own, because it ends with the session
    const store = new Store(this.#host)
    const account = await open(store)
    this.#accountStored = true
    this.#deletedSession = undefined
    this.#session = await Session.start(account, store, this.#events, this.#homeNode, startFeatures)
    showInConsole({ core, session: this.#session })
    return this.#view(account)
  }

  /** Opens an account that existed before. The warnings name the communities that can't be shown yet. */
  async #openExisting(open: (store: Store) => Promise<Account>) {
    const account = await this.#enter(open)
    return { account, warnings: this.#session ? await awayCommunities(this.#session) : [] }
  }

  async #view({ view }: Account) {
    return { ...view, keyStorage: await this.#store.keyPlace() }
  }
}

export const openCore = (settings: CoreSettings) => {
  // without workers, as in tests, signatures are checked on this thread
  if (globalThis.Worker) checkSignaturesBy(signatureChecker())
  return new PageCore(settings).library
}
