/**
 * The person's place in a voice channel or call: how they come there and leave, and what the core tells of it. Others may
 * move them, and whoever has gone away is taken to the community's away channel.
 */
import { compareStructural, observable, observableRef, runInAction } from 'mobx'
import { AfkWatch } from '../../background/afk_watch'
import { IdleWatch } from '../../background/idle_watch'
import { Sounds } from '../../background/sounds'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { make } from '../../core_bridge/wire'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { requestMicrophone } from '../../platform/microphone'
import { HomePart } from '../home/home_part'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import { confirm } from '../parts/confirmation'
import { SpeakingLevels } from './speaking_levels'

const statusEvery = 250
const levelsEvery = 70
/** Whoever was heard so lately is there. */
const heardLately = 3000
/** What the others see of somebody who leaves follows a little later. */
const leftFor = 1500

interface JoinOptions {
  /** What is said to somebody whom the application or a moderator brings there: they aren't asked anything. */
  readonly note?: string
}

const withoutSilence = (status: core.VoiceStatusView | undefined) => status && { ...status, silentMs: 0 }

export class HomeVoice extends HomePart {
  /** Nothing while the person is in no voice channel. */
  @observableRef accessor status: core.VoiceStatusView | undefined = undefined
  /** Why the person was brought to the away channel. */
  @observable accessor afkNote: string | undefined = undefined
  /** What happened to the person's voice without their doing; it stays until they have seen it. */
  @observable accessor notice: string | undefined = undefined
  /** The channel that the person has just left. */
  @observable accessor left: string | undefined = undefined
  readonly levels = new SpeakingLevels()
  /** The channel to which the person is on their way. */
  #joining: string | undefined
  /** Answers for an earlier place are out of date. */
  #joins = 0
  #stopPolling = () => {}

  override start() {
    this.own(() => core.voiceLeave())
    AfkWatch.sharing = () => this.home.share.status?.live === true
  }

  inVoiceChannel({ communityId, channelId }: ChannelIds) {
    const { status } = this
    return status?.communityId === communityId && status.channelId === channelId
  }

  /** One press: the person is there at once, and hears as soon as the core is connected. */
  async joinVoice(channel: ChannelIds, { note }: JoinOptions = {}) {
    const key = channelKey(channel)
    if (this.#joining === key || this.inVoiceChannel(channel)) return
    this.#joining = key
    try {
      await this.#connect(channel, note)
    } finally {
      if (this.#joining === key) this.#joining = undefined
    }
  }

  /** `reason` tells somebody who didn't leave of their own accord. */
  async leaveVoice(reason?: string) {
    this.#joins++
    this.#joining = undefined
    this.#stopPolling()
    core.voiceLeave()
    runInAction(() => {
      this.#markLeft()
      this.status = undefined
      this.afkNote = undefined
      this.notice = reason
      this.levels.clear()
    })
    await this.home.data.reload()
  }

  closeNotice() {
    this.notice = undefined
  }

  /** Takes over what the core says now: on the way into a channel only whether the person is silent. */
  async pollCall() {
    const joins = this.#joins
    const status = this.status && (await quietly(core.voiceStatus()))
    if (!status || !this.status || this.ended || joins !== this.#joins) return
    if (this.#joining !== undefined) {
      const { selfMuted, deafened } = status
      this.status = { ...this.status, selfMuted, deafened }
      return
    }
    if (status.movedChannelId !== '') return this.#followMove(status)
    if (status.endReason !== '') {
      const { moderatorName, endReason } = status
      return this.leaveVoice(
        moderatorName === '' ? tr.voiceDisconnected(errorText(endReason)) : tr.voiceDisconnectedBy(moderatorName),
      )
    }
    if (!status.inVoice) return this.leaveVoice()
    if (!compareStructural(withoutSilence(this.status), withoutSilence(status))) this.status = status
    if (status.silentMs < heardLately) IdleWatch.touch()
    this.#checkAway(status)
  }

  async #connect(channel: ChannelIds, note: string | undefined) {
    const settings = await quietly(core.voiceSettings())
    if (this.ended) return
    const isLive = this.home.share.status?.live === true
    if (note === undefined && this.status && (isLive || settings?.confirmSwitch) && !(await maySwitch(isLive))) return
    const allowed = note !== undefined || (await requestMicrophone().catch(() => true))
    if (this.ended) return
    const joins = ++this.#joins
    this.#stopPolling()
    runInAction(() => {
      this.#markLeft()
      this.notice = allowed ? undefined : tr.voiceMicrophoneDenied
      this.afkNote = note
      this.status = this.#onTheWay(channel, settings?.pushToTalk ?? false)
    })
    try {
      await core.voiceJoin(channel)
    } catch (error) {
      if (joins !== this.#joins || this.ended) return
      runInAction(() => {
        this.status = undefined
        this.notice = tr.voiceJoinFailed(errorText(error))
      })
      return
    }
    if (joins !== this.#joins || this.ended) {
      // the person left while the core was on its way
      if (this.#joining === undefined && !this.status) core.voiceLeave()
      return
    }
    this.#joining = undefined
    const stopStatus = this.every(statusEvery, () => this.pollCall())
    const stopLevels = this.every(levelsEvery, () => this.levels.take(core.voiceLevels()))
    this.#stopPolling = () => {
      stopStatus()
      stopLevels()
    }
    await this.pollCall()
  }

  /** What is shown until the core answers. */
  #onTheWay({ communityId, channelId }: ChannelIds, pushToTalk: boolean) {
    const { me, ownName } = this.home
    const person = make(core.VoicePersonView, { userId: me, name: ownName.shown || me, isSelf: true, volume: 1 })
    const { selfMuted = false, deafened = false } = this.status ?? {}
    const own = { selfMuted, deafened, pushToTalk }
    return make(core.VoiceStatusView, {
      inVoice: true,
      connecting: true,
      communityId,
      channelId,
      people: [person],
      ...own,
    })
  }

  /** A moderator took the person to another channel, or tried to. */
  async #followMove({ communityId, movedChannelId: channelId, moderatorName }: core.VoiceStatusView) {
    const community = this.home.data.communities.find((one) => one.communityId === communityId)
    const channel = community?.channels.find((one) => one.channelId === channelId)
    const name = channel?.name ?? ''
    const text =
      moderatorName === '' ? tr.voiceMovedByModerator(name) : tr.voiceMovedBy({ name: moderatorName, channel: name })
    if (!channel?.canConnect) return this.leaveVoice(text)
    await this.joinVoice({ communityId, channelId }, { note: text })
    if (!this.status) return
    runInAction(() => {
      this.notice = text
      // beside that, the away channel says what holds there
      this.afkNote = undefined
    })
  }

  #checkAway({ communityId, channelId, afk, silentMs }: core.VoiceStatusView) {
    if (afk || this.#joining !== undefined) return
    const community = this.home.data.communities.find((one) => one.communityId === communityId)
    if (community?.kind !== 'community') return
    const away = community.channels.find(({ isAfk }) => isAfk)
    const { idleMinutes: minutes } = community
    if (away?.channelId === channelId) return
    if (!AfkWatch.isIdleLongEnough({ minutes, silentMs, systemIdleMs: core.systemIdleMs() })) return
    if (!away?.canConnect || !away.canView) {
      this.leaveVoice(tr.afkLeftCallIdle(minutes))
      return
    }
    Sounds.play('moved')
    this.joinVoice({ communityId, channelId: away.channelId }, { note: tr.afkMovedIdle(minutes) })
  }

  #markLeft() {
    if (!this.status) return
    const left = channelKey(this.status)
    this.left = left
    this.after(leftFor, () => {
      if (this.left === left) this.left = undefined
    })
  }
}

const maySwitch = (isLive: boolean) =>
  confirm({
    title: tr.voiceSwitchAsk,
    explanation: isLive ? tr.voiceSwitchEndsStream : tr.voiceSwitchExplain,
    yes: tr.voiceSwitchConfirm,
  })
