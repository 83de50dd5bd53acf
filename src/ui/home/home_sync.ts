/** Keeps the home screen up to date: the core's events, a refresh every minute, and what news there is to tell. */

import { observable, observableRef } from 'mobx'
import { ConnectionCheck } from '../../background/connection_check'
import { applyDelivery, Push } from '../../background/delivery'
import { IdleWatch } from '../../background/idle_watch'
import { loadMutes } from '../../background/mutes'
import { loadNotifyPrefs, notifiableMessages } from '../../background/notify_prefs'
import { Presence } from '../../background/presence'
import { Sounds } from '../../background/sounds'
import * as core from '../../core_bridge/core'
import { type EventKind, onCoreEvent } from '../../core_bridge/core_events'
import { isRefusal } from '../../core_bridge/native_core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { type LifeState, lifeCycle } from '../../platform/life_cycle'
import { startData } from '../../platform/start_data'
import { askForLostWords } from '../account/lost_words_dialog'
import { CommunityEmojis } from '../emoji/community_emojis'
import { Pictures } from '../parts/pictures'
import { SecondWindow } from '../parts/second_window'
import { HomePart } from './home_part'

const refreshEvery = 60_000
const betweenShownMs = 1000
/** Time to come back before the connections of a hidden window are let go. */
const letGoAfter = 2_000

/** Kinds of events that say all there is to know, or whose part of the screen asks for the rest. */
const needNoNews: readonly string[] = [
  'bots',
  'call',
  'events',
  'profile',
  'status',
  'studio',
  'typing',
  'voice',
  'words',
] satisfies readonly EventKind[]

/** Stands for everything among the communities that wait to be fetched. */
const everything = ''

export class HomeSync extends HomePart {
  /** Invitations that wait for an answer. */
  @observableRef accessor invites: readonly core.InviteView[] = []
  /** What keeps news of the open community from coming, over its messages. */
  @observable accessor notice: string | undefined = undefined
  /** The first fetch has ended: what isn't here now doesn't exist. */
  @observable accessor synced = false
  #fetching = false
  #asking = 0
  #showing = false
  readonly #waiting = new Set<string>()

  override start() {
    Presence.me = this.home.me
    Presence.refresh()
    IdleWatch.touch()
    this.own(() => IdleWatch.stop())
    this.own(IdleWatch.watch(window))
    this.own(core.eventStream({ onEvent: (event) => this.#onCoreEvent(event) }))
    this.own(onCoreEvent('status', () => Presence.refresh()))
    // they are there without a connection that would tell it
    this.own(onCoreEvent('bots', () => Presence.refresh()))
    this.own(onCoreEvent('words', askForLostWords))
    this.every(refreshEvery, () => this.#tick())
    // another network: the connections of the last one are dead without knowing it
    this.listen(window, 'online', () => {
      if (this.home.inFront || Push.stayConnected) this.#comeBack()
    })
    this.react(
      () => lifeCycle.state,
      (state) => this.#followLife(state),
    )
    this.react(
      () => this.home.place.currentCommunity,
      (community) => community?.kind === 'community' && CommunityEmojis.follow(community.communityId),
    )
    this.react(
      () => this.home.place.community,
      () => {
        this.notice = undefined
        this.#askOpen()
      },
    )
    this.#prepare()
    this.#begin()
    this.refreshInvites()
    quietly(core.cleanUp())
  }

  async #begin() {
    const { closed, place, data } = this.home
    // people begin where they were, and in no conversation that they put away
    await Promise.all([closed.load(), place.load()])
    data.reload()
    this.fetchUpdates()
  }

  /** Most events ask for the news of one community. */
  #onCoreEvent(event: string) {
    const [kind = ''] = event.split(':', 1)
    if (needNoNews.includes(kind)) return
    const subject = event.slice(event.lastIndexOf(':') + 1)
    if (event === everything) this.refreshInvites()
    CommunityEmojis.refreshSoon(subject || (this.home.place.community ?? ''))
    this.fetchUpdates(subject)
  }

  /** Brings everything, or one community, up to date; what is asked for meanwhile is fetched afterwards. */
  async fetchUpdates(communityId = everything): Promise<void> {
    if (this.#fetching) {
      this.#waiting.add(communityId)
      this.#showSome()
      return
    }
    this.#fetching = true
    const isOver = await this.#sync(communityId)
    this.#fetching = false
    if (this.ended || isOver) return
    const news = (await quietly(core.newMessages())) ?? []
    Pictures.forget()
    if (communityId === everything) Presence.refresh()
    this.home.notices.tellReminders()
    this.synced = true
    await this.home.data.reload()
    // whoever has just joined is only now in a channel, and needs no telling of what they see there
    this.home.notices.onNewMessages(notifiableMessages(news))
    this.#sendWaiting()
    if (this.home.inFront || Push.stayConnected) quietly(core.prefetchRecent({ amount: 24 }))
    await this.#fetchWaiting()
  }

  /** True where the account is gone from this device. A node that is away keeps nobody from the news of the others. */
  async #sync(communityId: string) {
    const synced = communityId === everything ? core.sync() : core.syncCommunity({ communityId })
    if (communityId === everything) this.#askOpen()
    else if (communityId === this.home.place.community) this.#askOpen(synced)
    try {
      await synced
    } catch (error) {
      if (isRefusal(error, 'DEVICE_REMOVED: this device was removed from the account')) {
        this.home.props.onRemoved()
        return true
      }
      // the home node alone says so of the whole account, with its signature
      if (communityId === everything && isRefusal(error, 'this account was deleted')) {
        const deleted = await quietly(core.deleteAccount({ dataDirectory: startData().dataDirectory }))
        if (deleted) this.home.props.onSignedOut()
        return deleted !== undefined
      }
    }
    return false
  }

  /** Each node is away for itself: that of the open community says whether there is news. */
  async #askOpen(answer?: Promise<void>) {
    const { community } = this.home.place
    const asking = ++this.#asking
    const asked = answer ?? (community === undefined ? undefined : core.syncCommunity({ communityId: community }))
    const problem = await asked?.then(
      () => undefined,
      (error) => tr.syncFailed(errorText(error)),
    )
    if (!this.ended && asking === this.#asking) this.notice = problem
  }

  /** After a long absence it takes a while until all news is in: what has come is shown meanwhile. */
  #showSome() {
    if (this.#showing) return
    this.#showing = true
    this.after(betweenShownMs, () => {
      this.#showing = false
    })
    this.home.data.reload()
  }

  async refreshInvites() {
    const invites = await quietly(core.checkInvites())
    if (this.ended) return
    if (invites) this.invites = invites
    if (await quietly(core.dataChanged())) await this.home.data.reload()
    await this.home.friends.refresh()
  }

  /** Large files take their time: nobody waits for them to read what is new. */
  async #sendWaiting() {
    await quietly(core.flushOutbox())
    await this.home.outbox.refresh()
  }

  async #fetchWaiting() {
    const waiting = [...this.#waiting]
    this.#waiting.clear()
    if (waiting.includes(everything)) await this.fetchUpdates()
    else for (const communityId of waiting) await this.fetchUpdates(communityId)
  }

  async #prepare() {
    await Promise.all([loadNotifyPrefs(), loadMutes(), Sounds.load()])
    await applyDelivery()
  }

  #tick() {
    const refresh = async () => {
      await this.fetchUpdates()
      await this.refreshInvites()
    }
    if (lifeCycle.state !== 'paused') refresh()
    else if (Push.stayConnected) ConnectionCheck.check(refresh)
  }

  /** Connections that have died, as when the computer slept, are made anew before anything is asked. */
  async #comeBack() {
    ConnectionCheck.markAlive()
    await quietly(core.reapConnections())
    await this.fetchUpdates()
    await this.refreshInvites()
  }

  /** Whoever talks, or looks at a second window, hasn't gone away with the main one. */
  get #isElsewhere() {
    return this.home.voice.status !== undefined || SecondWindow.isAnySeen
  }

  /** A hidden window lets its connections go unless messages shall still arrive. */
  #followLife(state: LifeState) {
    core.pageActive({ active: state === 'resumed' })
    if (state === 'inactive') return
    core.phase({ phase: state === 'resumed' ? 'front' : 'background' })
    if (state === 'resumed') {
      IdleWatch.touch()
      this.#comeBack()
      return
    }
    if (!SecondWindow.isAnySeen) IdleWatch.setIdle(true)
    this.after(letGoAfter, () => {
      if (lifeCycle.state === 'paused' && !Push.stayConnected && !this.#isElsewhere) quietly(core.reapConnections())
    })
  }
}
