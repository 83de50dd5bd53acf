/** The page half of the core, behind the application's contract. */
import * as core from '../../src/core_bridge/core'
import { errorReply } from '../../src/core_bridge/link'
import { CoreError, type CoreLibrary } from '../../src/core_bridge/native_core'
import { contentHash, operationName } from '../../src/core_bridge/operations'
import { OperationTable } from '../../src/core_bridge/serve'
import { showInConsole, timed, traceFault } from '../../src/core_bridge/trace'
import { decode, text } from '../../src/core_bridge/wire'
import { sessionOperations } from '../features/in_page'
import { isId } from '../model/ids'
import { Account } from './account'
import { nodeAddress } from './connections'
import { Cues } from './cues'
import { Events } from './events'
import { Session } from './session'
import { type CallHost, put, Store } from './store'

interface CoreSettings {
  readonly host: CallHost
  readonly version: string
  readonly accountStored: boolean
}

class PageCore {
  /** What is served without an account. */
  readonly #table = new OperationTable()
  readonly #ofSession = sessionOperations()
  readonly #events = new Events()
  readonly #store: Store
  #accountStored: boolean
  #session: Session | undefined

  constructor({ host, version, accountStored }: CoreSettings) {
    this.#store = new Store(host)
    this.#accountStored = accountStored
    const table = this.#table
    table.serve(core.appVersion, () => version)
    table.serve(core.newSession, () => {})
    table.serve(core.gameSetup, () => {})
    table.serve(core.setTranslations, () => {})
    table.serve(core.setLocalizedTexts, () => {})
    table.serve(core.checkNode, ({ serverAddress }) => nodeAddress(serverAddress))
    table.serve(core.hasAccount, () => this.#accountStored)
    table.serve(core.startAccount, ({ serverAddress, name }) => this.#start(serverAddress, name))
    table.serve(core.restoreAccount, async ({ serverAddress, recoveryWords }) => ({
      account: await this.#enter(await Account.restore(this.#store, serverAddress, recoveryWords)),
      warnings: [],
    }))
    table.serve(core.unlockAccount, async ({ recoveryWords }) => ({
      account: await this.#enter(await Account.unlock(this.#store, recoveryWords)),
      warnings: [],
    }))
    table.serve(core.getSetting, async ({ key }) => (await this.#store.read(`setting:${key}`, text)) ?? '')
    table.serve(core.setSetting, ({ key, value }) => this.#store.write([put(`setting:${key}`, text, value)]))

    const cues = new Cues()
    table.serve(core.setSoundCues, ({ cues: wanted, volume }) => cues.configure(wanted, volume))
    table.serve(core.playCue, ({ cue }) => cues.play(cue))
    table.serve(core.previewSound, ({ cue, volume }) => cues.preview(cue, volume))
  }

  get library(): CoreLibrary {
    return {
      contentHash: contentHash(),
      call: (operation, args) => this.#call(operation, args),
      callSync: (operation, args) =>
        this.#session && this.#ofSession.serves(operation)
          ? this.#ofSession.answerSync(operation, args, this.#session)
          : this.#table.answerSync(operation, args),
      listen: (operation, post) => (operation === core.eventStream.number ? this.#events.listen(post) : () => {}),
    }
  }

  async #call(operation: number, args: Uint8Array) {
    if (this.#table.serves(operation)) return this.#table.answer(operation, args)
    try {
      const session = this.#session
      if (!session) throw new CoreError('not signed in')
      if (this.#ofSession.serves(operation)) return await this.#ofSession.answer(operation, args, session)
      const answered = timed(operationName(operation), args)
      return answered(await passOn(session, operation, args))
    } catch (error) {
      traceFault(operationName(operation), error)
      return errorReply(error)
    }
  }

  async #start(serverAddress: string, name: string) {
    if (this.#session) return this.#session.account.view
    return this.#enter(
      this.#accountStored
        ? await Account.open(this.#store)
        : await Account.create(this.#store, nodeAddress(serverAddress), name),
    )
  }

  async #enter(account: Account) {
    this.#accountStored = true
    this.#session = await Session.start(account, this.#store, this.#events)
    showInConsole({ core, session: this.#session })
    return account.view
  }
}

/** What isn't served here is for the node that holds the community named first. */
const passOn = (session: Session, operation: number, args: Uint8Array) => {
  if (operation === core.createCommunity.number) return session.home.passOn(operation, args)
  const named = firstText(args)
  const node = session.nodeOf(named)
  if (!node) throw new CoreError(isId(named) ? 'unknown community' : 'unsupported request')
  return node.passOn(operation, args)
}

const firstText = (args: Uint8Array) => {
  try {
    return decode(text, args)
  } catch {
    return '' // the arguments begin with something else
  }
}

export const openCore = (settings: CoreSettings) => new PageCore(settings).library
