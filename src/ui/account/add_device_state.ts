/**
 * State of the dialog that adds a device. Gets a code, waits until the other device has used it, asks the person, and shows how
 * much of the message history is sent.
 */
import { observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { deviceName } from '../../platform/device_name'
import { ViewState } from '../../toolkit/view_state'
import { isHistoryActive } from './history_text'

type Step = 'opening' | 'showing' | 'asking' | 'adding' | 'done' | 'failed'

const pollEveryMs = 500

export class AddDeviceState extends ViewState {
  /** When the person last let a new device in from here. This device then needn't announce it (`NewDeviceStrip`). */
  static approvedAt = 0
  @observable accessor step: Step = 'opening'
  @observableRef accessor link: core.LinkView | undefined = undefined
  /** The account's home server, which the other device has to reach. */
  @observable accessor server = ''
  @observable accessor error: string | undefined = undefined
  @observableRef accessor offer: core.HistoryOfferView | undefined = undefined
  @observable accessor sendHistory = true
  @observable accessor sendFiles = false
  /** How much of the message history is sent. */
  @observableRef accessor progress: core.HistoryProgressView | undefined = undefined

  override start() {
    this.own(() => {
      if (this.step !== 'done') quietly(core.cancelLink())
      // the dialog has already said that everything is sent: no banner has to repeat it
      if (this.progress?.state === 'done') core.dismissHistoryBanner()
    })
    this.startLink()
  }

  /** Gets a new code and waits until the other device uses it. */
  async startLink() {
    this.step = 'opening'
    this.error = undefined
    await this.#showingFailure(async () => {
      const [link, { serverAddress }] = await Promise.all([core.startLink(), core.accountInfo()])
      if (this.ended) return
      this.link = link
      this.server = serverAddress
      this.step = 'showing'
      // `waitLink` returns true when the other device has used the code, and false after a while
      while (!this.ended && this.step === 'showing') if (await core.waitLink()) this.#ask()
    })
  }

  async approve() {
    this.step = 'adding'
    const withHistory = this.sendHistory && this.offer?.available === true
    const withFiles = withHistory && this.sendFiles
    await this.#showingFailure(async () => {
      AddDeviceState.approvedAt = Date.now()
      await core.approveDevice({ withHistory, withFiles, deviceName: deviceName() })
      this.step = 'done'
      if (withHistory) this.#followProgress()
    })
  }

  async #ask() {
    this.step = 'asking'
    // if the core doesn't answer, the device is added without history
    this.offer = await quietly(core.historyOffer())
  }

  #followProgress() {
    const stop = this.every(pollEveryMs, () => {
      this.progress = core.historyProgress()
      if (!isHistoryActive(this.progress)) stop()
    })
  }

  async #showingFailure(work: () => Promise<void>) {
    try {
      await work()
    } catch (error) {
      this.error = errorText(error)
      this.step = 'failed'
    }
  }
}
