/** The page half of the core, behind the application's contract. */
import * as core from '../../src/core_bridge/core'
import { CoreError, type CoreLibrary } from '../../src/core_bridge/native_core'
import { contentHash } from '../../src/core_bridge/operations'
import { OperationTable } from '../../src/core_bridge/serve'
import { text } from '../../src/core_bridge/wire'
import { Account } from './account'
import { nodeAddress } from './connections'
import { wordsOf } from './recovery_words'
import { CueSounds } from './sounds'
import { type CallHost, put, Store } from './store'

export interface CoreSettings {
  readonly host: CallHost
  readonly version: string
  readonly accountStored: boolean
}

class PageCore {
  readonly #table = new OperationTable()
  readonly #store: Store
  #accountStored: boolean
  #account: Account | undefined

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
    table.serve(core.nodeLatencies, () => [])
    table.serve(core.hasAccount, () => this.#accountStored)
    table.serve(core.startAccount, ({ serverAddress, name }) => this.#start(serverAddress, name))
    table.serve(core.restoreAccount, async ({ serverAddress, recoveryWords }) => ({
      account: this.#enter(await Account.restore(this.#store, serverAddress, recoveryWords)),
      warnings: [],
    }))
    table.serve(core.unlockAccount, async ({ recoveryWords }) => ({
      account: this.#enter(await Account.unlock(this.#store, recoveryWords)),
      warnings: [],
    }))
    table.serve(core.recoveryWords, () => wordsOf(this.#opened.entropy))
    table.serve(core.confirmRecoveryWords, () => this.#opened.markWordsShown())
    table.serve(core.getSetting, async ({ key }) => (await this.#store.read(`setting:${key}`, text)) ?? '')
    table.serve(core.setSetting, ({ key, value }) => this.#store.write([put(`setting:${key}`, text, value)]))
    new CueSounds(table)
  }

  get library(): CoreLibrary {
    return {
      contentHash: contentHash(),
      call: (operation, args) => this.#table.answer(operation, args),
      callSync: (operation, args) => this.#table.answerSync(operation, args),
      listen: () => () => {},
    }
  }

  get #opened() {
    if (!this.#account) throw new CoreError('not signed in')
    return this.#account
  }

  async #start(serverAddress: string, name: string) {
    if (this.#account) return this.#account.view
    return this.#enter(
      this.#accountStored
        ? await Account.open(this.#store)
        : await Account.create(this.#store, nodeAddress(serverAddress), name),
    )
  }

  #enter(account: Account) {
    this.#account = account
    this.#accountStored = true
    return account.view
  }
}

export const openCore = (settings: CoreSettings) => new PageCore(settings).library
