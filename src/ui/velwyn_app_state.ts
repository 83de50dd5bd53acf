/** The account's state until the home screen is open: stored, open, locked or removed. It decides which screen is shown. */
import { observable, observableRef } from 'mobx'
import * as core from '../core_bridge/core'
import { isRefusal } from '../core_bridge/native_core'
import { quietly } from '../core_bridge/quietly'
import { errorText } from '../l10n/errors'
import { LanguageChoice } from '../l10n/language_choice'
import type { Language } from '../l10n/languages'
import { tr } from '../l10n/locales'
import { environmentValue, startData } from '../platform/start_data'
import { attempt } from '../toolkit/attempt'
import { FormState } from '../toolkit/form_state'
import { removeLayers, showNotice } from '../toolkit/launchers'
import { setReduceMotion } from '../toolkit/motion'
import { askWhereToLive } from './account/move_account_dialog'
import { applyPalette, paletteFor } from './palette'
import { appearance } from './settings/appearance_prefs'

export class VelwynAppState extends FormState {
  @observableRef accessor account: core.AccountView | undefined = undefined
  /** The recovery words, until the person has written them down. */
  @observableRef accessor words: readonly string[] | undefined = undefined
  /** Shown once, on the home screen. */
  @observable accessor notice: string | undefined = undefined
  /** Why opening the stored account failed. */
  @observable accessor lockError: string | undefined = undefined
  @observable accessor removed = false
  /** The person has deleted the account. The first screen says so. */
  @observable accessor accountDeleted = false
  @observable accessor accountStored: boolean
  @observable accessor showLanguageScreen: boolean

  #linking: Promise<boolean> | undefined

  readonly dataDirectory = startData().dataDirectory

  constructor() {
    super()
    this.accountStored = core.hasAccount({ dataDirectory: this.dataDirectory })
    this.showLanguageScreen =
      !this.accountStored && !LanguageChoice.instance.hasSavedFile && environmentValue('VELWYN_LANGUAGE') === undefined
  }

  get homeServer() {
    return environmentValue('VELWYN_HOME') ?? startData().builtInHomeServer
  }

  override start() {
    this.react(() => LanguageChoice.instance.messages, handTextsToCore, { fireImmediately: true })
    this.react(() => paletteFor(appearance.theme), applyPalette)
    this.react(() => [appearance.reduceMotion, appearance.textScale] as const, applyAppearance, {
      fireImmediately: true,
    })
    const { setAsideIn, homeNodeLog } = startData()
    this.react(
      () => this.showLanguageScreen,
      (isChoosing) => {
        // these notices are shown in the language that the person chooses
        if (isChoosing) return
        if (setAsideIn) showNotice(tr.dataSetAside(setAsideIn))
        else if (homeNodeLog) showNotice(tr.homeNodeDown(homeNodeLog))
      },
      { fireImmediately: true },
    )
    if (this.accountStored) this.openExisting()
  }

  async chooseLanguage(language: Language) {
    // if the choice can't be stored, the language still changes, and the next start asks again
    await attempt(() => LanguageChoice.instance.choose(language), tr.saveFailed)
    this.showLanguageScreen = false
  }

  /**
   * Creates the account, or opens it if an earlier try has created it and then failed. If the person came by an invite link,
   * they join its community while they write down their recovery words.
   */
  create(server: string, name: string, invite: string) {
    return this.run(async () => {
      const stored = core.hasAccount({ dataDirectory: this.dataDirectory })
      await (stored ? this.startAccount() : this.startAccount(server, name))
      if (invite === '') return
      await core.joinLink({ joinAddress: invite }).catch((error) => {
        this.notice = errorText(error)
      })
    })
  }

  async openExisting() {
    if (this.busy) return
    this.busy = true
    this.error = undefined
    try {
      await this.startAccount()
      this.lockError = undefined
    } catch (error) {
      // the locked screen explains this case itself
      this.lockError = isRefusal(error, 'KEY_UNAVAILABLE: no keys') ? '' : errorText(error)
    }
    this.busy = false
  }

  restore(server: string, words: string) {
    return this.run(async () => {
      const otherHome = await core.findHome({ serverAddress: server, recoveryWords: words })
      const serverAddress = otherHome === '' ? server : await askWhereToLive(otherHome, server)
      if (serverAddress === undefined) return
      const { account, warnings } = await core.restoreAccount({
        dataDirectory: this.dataDirectory,
        serverAddress,
        recoveryWords: words,
      })
      this.notice = `${deviceAddedText(warnings)}\n${tr.recoveryNoHistory}`
      this.account = account
    })
  }

  link(server: string, code: string) {
    this.#linking = this.run(async () => {
      const { account, warnings } = await core.linkAccount({
        dataDirectory: this.dataDirectory,
        serverAddress: server,
        code,
      })
      this.notice = deviceAddedText(warnings)
      this.account = account
    })
  }

  /** Stops waiting for the person's other device. `link` then fails, and its error isn't shown. */
  async cancelLink() {
    quietly(core.cancelLink())
    await this.#linking
    this.error = undefined
  }

  unlock(server: string, words: string) {
    return this.run(async () => {
      const { account, warnings } = await core.unlockAccount({
        dataDirectory: this.dataDirectory,
        serverAddress: server,
        recoveryWords: words,
      })
      this.notice = warnings.length > 0 ? tr.accountRestoredSomeFailed(warnings.join('; ')) : tr.accountUnlocked
      this.account = account
      this.lockError = undefined
    })
  }

  wordsWrittenDown() {
    return this.run(async () => {
      await core.confirmRecoveryWords()
      this.words = undefined
    })
  }

  /** Called when another device has removed this one from the account. */
  onRemoved() {
    removeLayers()
    this.removed = true
  }

  onReadded() {
    this.removed = false
    this.notice = tr.accountDeviceBack
  }

  onAccountDeleted() {
    this.onErased()
    this.accountDeleted = true
  }

  /** The account's data on this device has been erased: shows the first screen. */
  onErased() {
    removeLayers()
    this.removed = false
    this.account = undefined
    this.accountStored = false
    this.notice = undefined
    this.error = undefined
  }

  /** Creates an account, or opens the stored one if nothing is given. */
  private async startAccount(serverAddress = '', name = '') {
    const account = await core.startAccount({ dataDirectory: this.dataDirectory, serverAddress, name })
    this.accountStored = true
    this.words = account.wordsShown ? undefined : await core.recoveryWords()
    this.account = account
  }
}

const deviceAddedText = (warnings: readonly string[]) =>
  warnings.length > 0 ? tr.linkAddedSomeJoinsFailed(warnings.join('; ')) : tr.linkDeviceAdded

const applyAppearance = ([reduceMotion, textScale]: readonly [boolean, number | undefined]) => {
  setReduceMotion(reduceMotion)
  // all text sizes are relative to this one
  document.documentElement.style.fontSize = textScale === undefined ? '' : `${textScale * 100}%`
}

/** Gives the core the texts of the few notifications that it writes itself. */
const handTextsToCore = () => {
  core.setTranslations({ firstText: tr.youNameLabel, secondText: tr.voiceMessageLabel })
  core.setLocalizedTexts({
    liveText: tr.liveBadge,
    oneViewerText: tr.liveWatchers(1).replace('1', '{n}'),
    manyViewersText: tr.liveWatchers(5).replace('5', '{n}'),
  })
}
