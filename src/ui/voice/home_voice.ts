/**
 * The person's connection to a voice channel or call: how they join and leave, and what the core reports about it. Moderators
 * can move them to another channel. If they have been idle too long, they are moved to the community's AFK channel.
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

const statusEveryMs = 250
const levelsEveryMs = 70
/** If the person has talked within this time, they aren't idle. */
const activeMs = 3000
/** How long the person is left out of a channel's list after leaving it, because the list is updated a little later. */
const hiddenAfterLeavingMs = 1500

interface JoinOptions {
  /** Set if the application or a moderator moves the person. They are told this text, and aren't asked anything. */
  readonly note?: string
}

/** For comparing two statuses: the time since the person last talked always differs, and isn't shown. */
const withoutSilence = (status: core.VoiceStatusView | undefined) => status && { ...status, silentMs: 0 }

export class HomeVoice extends HomePart {
  /** Undefined while the person isn't in a voice channel. */
  @observableRef accessor status: core.VoiceStatusView | undefined = undefined
  /** Why the person was moved to the AFK channel. */
  @observable accessor afkNote: string | undefined = undefined
  /** Something that changed the person's voice connection without their doing. Shown until they close it. */
  @observable accessor notice: string | undefined = undefined
  /** The channel that the person has just left. */
  @observable accessor justLeft: string | undefined = undefined
  readonly levels = new SpeakingLevels()
  /** The channel that the person is joining. */
  #joining: string | undefined
  /** Counts how often the person has joined or left, to recognise stale answers for an earlier channel. */
  #joins = 0
  #stopPolling = () => {}

  override start() {
    this.own(() => core.voiceLeave())
    AfkWatch.sharing = () => this.home.share.status?.live === true
  }

  /** Whether the microphone is off, so that nobody hears the person. Everything that shows a microphone asks this. */
  get isMuted() {
    const { selfMuted = false, serverMuted = false } = this.status ?? {}
    return selfMuted || serverMuted
  }

  /** A moderator has turned the microphone off, or nobody can talk in this channel. */
  get isSilenced() {
    return this.status?.serverMuted === true || this.status?.afk === true
  }

  toggleMicrophone() {
    core.voiceSetMuted({ muted: !this.status?.selfMuted })
    return this.updateStatus()
  }

  inVoiceChannel({ communityId, channelId }: ChannelIds) {
    const { status } = this
    return status?.communityId === communityId && status.channelId === channelId
  }

  /** The channel is shown immediately. The person hears others as soon as the core is connected. */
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

  /** `reason` is shown to a person who didn't leave by their own choice. */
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

  /** If `text` is given, another notice that has replaced it stays. */
  closeNotice(text = this.notice) {
    if (this.notice === text) this.notice = undefined
  }

  /** Updates the status from the core. While a channel is being joined, only the person's own muting is updated. */
  async updateStatus() {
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
    if (status.silentMs < activeMs) IdleWatch.touch()
    this.#moveIfIdle(status)
  }

  async #connect(channel: ChannelIds, note: string | undefined) {
    const settings = await quietly(core.voiceSettings())
    if (this.ended) return
    const isLive = this.home.share.status?.live === true
    const isMoved = note !== undefined
    const isSwitching = !isMoved && this.status !== undefined
    if (isSwitching && (isLive || settings?.confirmSwitch) && !(await askToSwitch(isLive))) return
    // fails in browsers that can't tell whether the microphone is allowed; they ask when the core opens it
    const microphoneAllowed = isMoved || (await requestMicrophone().catch(() => true))
    if (this.ended) return
    const joins = ++this.#joins
    this.#stopPolling()
    runInAction(() => {
      this.#markLeft()
      this.notice = microphoneAllowed ? undefined : tr.voiceMicrophoneDenied
      this.afkNote = note
      this.status = this.#connectingStatus(channel, settings?.pushToTalk ?? false)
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
      // race: the person has left while the core was joining
      if (this.#joining === undefined && !this.status) core.voiceLeave()
      return
    }
    this.#joining = undefined
    const stopStatus = this.every(statusEveryMs, () => this.updateStatus())
    const stopLevels = this.every(levelsEveryMs, () => this.levels.update(core.voiceLevels()))
    this.#stopPolling = () => {
      stopStatus()
      stopLevels()
    }
    await this.updateStatus()
  }

  /** The status that is shown until the core has joined. */
  #connectingStatus({ communityId, channelId }: ChannelIds, pushToTalk: boolean) {
    const { me, ownName } = this.home
    const person = make(core.VoicePersonView, { userId: me, name: ownName.shown || me, isSelf: true, volume: 1 })
    const { selfMuted = false, deafened = false } = this.status ?? {}
    return make(core.VoiceStatusView, {
      inVoice: true,
      connecting: true,
      communityId,
      channelId,
      people: [person],
      selfMuted,
      deafened,
      pushToTalk,
    })
  }

  /** A moderator has moved the person to another channel. If they may not connect to it, they leave voice. */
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
      // the notice says why, so the AFK channel shows its usual note
      this.afkNote = undefined
    })
  }

  #moveIfIdle({ communityId, channelId, afk, silentMs }: core.VoiceStatusView) {
    if (afk || this.#joining !== undefined) return
    const community = this.home.data.communities.find((one) => one.communityId === communityId)
    if (community?.kind !== 'community') return
    const afkChannel = community.channels.find(({ isAfk }) => isAfk)
    const { idleMinutes: minutes } = community
    if (afkChannel?.channelId === channelId) return
    if (!AfkWatch.isIdleLongEnough({ minutes, silentMs, systemIdleMs: core.systemIdleMs() })) return
    if (!afkChannel?.canConnect || !afkChannel.canView) {
      this.leaveVoice(tr.afkLeftCallIdle(minutes))
      return
    }
    Sounds.play('moved')
    this.joinVoice({ communityId, channelId: afkChannel.channelId }, { note: tr.afkMovedIdle(minutes) })
  }

  #markLeft() {
    if (!this.status) return
    const left = channelKey(this.status)
    this.justLeft = left
    this.after(hiddenAfterLeavingMs, () => {
      if (this.justLeft === left) this.justLeft = undefined
    })
  }
}

const askToSwitch = (isLive: boolean) =>
  confirm({
    title: tr.voiceSwitchAsk,
    explanation: isLive ? tr.voiceSwitchEndsStream : tr.voiceSwitchExplain,
    yes: tr.voiceSwitchConfirm,
  })
