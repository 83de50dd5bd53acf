/**
 * Keeps the home screen up to date: handles the core's events, fetches everything once a minute, and passes new messages on.
 */

import { observable, observableRef } from 'mobx'
import { ConnectionCheck } from '../../background/connection_check'
import { applyDelivery, Push } from '../../background/delivery'
import { IdleWatch } from '../../background/idle_watch'
import { loadMutes } from '../../background/mutes'
import { loadNotifyPrefs, notifiableMessages } from '../../background/notify_prefs'
import { Presence } from '../../background/presence'
import { Sounds } from '../../background/sounds'
import * as core from '../../core_bridge/core'
import { hasKind, onCoreEvent } from '../../core_bridge/core_events'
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

const refreshEveryMs = 60_000
/** During a long fetch, the screen is reloaded at most this often. */
const reloadEveryMs = 1000
/** How many older messages of each channel are copied before the person opens it. */
const olderMessages = 24
/** How long the window has to be hidden before `reapConnections` is called: the person may come back at once. */
const hiddenForMs = 2_000

/** Stands for all communities in core events, `fetchUpdates` and `#fetchNext`. */
const everything = ''

export class HomeSync extends HomePart {
  /** Invitations that wait for an answer. */
  @observableRef accessor invites: readonly core.InviteView[] = []
  /** Why no news of the open community arrives. Shown above its messages. */
  @observable accessor notice: string | undefined = undefined
  /** The first fetch has ended: everything that exists is here. */
  @observable accessor synced = false
  #fetching = false
  /** The number of the last call of `#updateNotice`, so that the answers to earlier ones are dropped. */
  #noticeCall = 0
  #hasJustReloaded = false
  /** The communities to fetch when the present fetch has ended. */
  readonly #fetchNext = new Set<string>()

  override start() {
    Presence.me = this.home.me
    Presence.refresh()
    IdleWatch.touch()
    this.own(() => IdleWatch.stop())
    this.own(IdleWatch.watch(window))
    this.own(core.eventStream({ onEvent: (event) => this.#onCoreEvent(event) }))
    this.own(onCoreEvent('status', () => Presence.refresh()))
    // bots have no connection, so no 'status' event reports them
    this.own(onCoreEvent('bots', () => Presence.refresh()))
    this.own(onCoreEvent('words', askForLostWords))
    this.every(refreshEveryMs, () => this.#refreshAll())
    // on another network the old connections are dead, but nothing has noticed it yet
    this.listen(window, 'online', () => {
      if (this.home.inFront || Push.stayConnected) this.#reconnect()
    })
    this.react(
      () => lifeCycle.state,
      (state) => this.#onLifeState(state),
    )
    this.react(
      () => this.home.place.currentCommunity,
      (community) => community?.kind === 'community' && CommunityEmojis.follow(community.communityId),
    )
    this.react(
      () => this.home.place.communityId,
      () => {
        this.notice = undefined
        this.#updateNotice()
      },
    )
    this.#loadSettings()
    this.#loadFirst()
    this.refreshInvitesAndFriends()
    quietly(core.cleanUp())
  }

  async #loadFirst() {
    const { closedConversations, place, data } = this.home
    // the first reload needs to know which channels were open last, and which conversations are closed
    await Promise.all([closedConversations.load(), place.load()])
    data.reload()
    this.fetchUpdates()
  }

  /**
   * Fetches the news of the community that the event names, or of all. Events with a kind, such as "voice", are handled by other
   * parts of the screen.
   */
  #onCoreEvent(event: string) {
    if (hasKind(event)) return
    if (event === everything) this.refreshInvitesAndFriends()
    const changed = event === everything ? this.home.place.communityId : event
    if (changed !== undefined) CommunityEmojis.refreshSoon(changed)
    this.fetchUpdates(event)
  }

  /** Fetches the news of one community or of all. What is asked for during a fetch is fetched afterwards. */
  async fetchUpdates(communityId = everything): Promise<void> {
    if (this.#fetching) {
      this.#fetchNext.add(communityId)
      this.#showSome()
      return
    }
    this.#fetching = true
    const isSignedOut = await this.#sync(communityId)
    this.#fetching = false
    if (this.ended || isSignedOut) return
    const news = (await quietly(core.newMessages())) ?? []
    Pictures.refresh()
    if (communityId === everything) Presence.refresh()
    this.home.notices.notifyOfReminders()
    this.synced = true
    await this.home.data.reload()
    // after the reload: only then a community that was just joined is open, and its visible messages need no notification
    this.home.notices.onNewMessages(notifiableMessages(news))
    this.#sendStoredMessages()
    if (this.home.inFront || Push.stayConnected) quietly(core.prefetchRecent({ amount: olderMessages }))
    await this.#fetchWaiting()
  }

  /**
   * Returns true if the account is gone from this device. Other errors are ignored: one node that is away doesn't keep the news
   * of the others from arriving.
   */
  async #sync(communityId: string) {
    const synced = communityId === everything ? core.sync() : core.syncCommunity({ communityId })
    if (communityId === everything) this.#updateNotice()
    else if (communityId === this.home.place.communityId) this.#updateNotice(synced)
    try {
      await synced
    } catch (error) {
      if (isRefusal(error, 'DEVICE_REMOVED: this device was removed from the account')) {
        this.home.props.onRemoved()
        return true
      }
      // only the home node can say this about the whole account, and it signs it
      if (communityId === everything && isRefusal(error, 'this account was deleted')) {
        const deleted = await quietly(core.deleteAccount({ dataDirectory: startData().dataDirectory }))
        if (deleted) this.home.props.onAccountDeleted()
        return deleted !== undefined
      }
    }
    return false
  }

  /** Sets `notice` if the open community's node can't be reached. `running` is a fetch of this community that has begun. */
  async #updateNotice(running?: Promise<void>) {
    const { communityId } = this.home.place
    const call = ++this.#noticeCall
    const synced = running ?? (communityId === undefined ? undefined : core.syncCommunity({ communityId }))
    const problem = await synced?.then(
      () => undefined,
      (error) => tr.syncFailed(errorText(error)),
    )
    if (!this.ended && call === this.#noticeCall) this.notice = problem
  }

  /** Shows what has arrived so far: after a long absence it takes a while until everything is fetched. */
  #showSome() {
    if (this.#hasJustReloaded) return
    this.#hasJustReloaded = true
    this.after(reloadEveryMs, () => {
      this.#hasJustReloaded = false
    })
    this.home.data.reload()
  }

  async refreshInvitesAndFriends() {
    const invites = await quietly(core.checkInvites())
    if (this.ended) return
    if (invites) this.invites = invites
    // for cores whose first answers are incomplete
    if (await quietly(core.dataChanged())) await this.home.data.reload()
    await this.home.friends.refresh()
  }

  /**
   * Sends messages from before a restart: the core may connect before it has read them. After a lost connection it sends them
   * by itself. Callers don't wait, because large files take long to send, and new messages can be read meanwhile.
   */
  async #sendStoredMessages() {
    await quietly(core.flushOutbox())
    await this.home.outbox.refresh()
  }

  async #fetchWaiting() {
    const waiting = [...this.#fetchNext]
    this.#fetchNext.clear()
    if (waiting.includes(everything)) await this.fetchUpdates()
    else for (const communityId of waiting) await this.fetchUpdates(communityId)
  }

  async #loadSettings() {
    await Promise.all([loadNotifyPrefs(), loadMutes(), Sounds.load()])
    await applyDelivery()
  }

  /** While the window is hidden, only if the person wants Velwyn to stay connected, and less often. */
  #refreshAll() {
    const refresh = async () => {
      await this.fetchUpdates()
      await this.refreshInvitesAndFriends()
    }
    if (lifeCycle.state !== 'paused') refresh()
    else if (Push.stayConnected) ConnectionCheck.check(refresh)
  }

  /** Replaces dead connections, as after the computer has slept, then fetches everything. */
  async #reconnect() {
    ConnectionCheck.restartInterval()
    await quietly(core.reapConnections())
    await this.fetchUpdates()
    await this.refreshInvitesAndFriends()
  }

  /** The person is in a voice channel or sees a second window, so they are still there although the main window is hidden. */
  get #isStillHere() {
    return this.home.voice.status !== undefined || SecondWindow.isAnyVisible
  }

  /** Updates everything when the window is in use again. While it is hidden, the person counts as idle. */
  #onLifeState(state: LifeState) {
    core.pageActive({ active: state === 'resumed' })
    if (state === 'inactive') {
      // the window may have been hidden until now, and have dropped its connections
      if (!Push.stayConnected) this.fetchUpdates()
      return
    }
    core.phase({ phase: state === 'resumed' ? 'front' : 'background' })
    if (state === 'resumed') {
      IdleWatch.touch()
      this.#reconnect()
      return
    }
    if (!SecondWindow.isAnyVisible) IdleWatch.setIdle(true)
    this.after(hiddenForMs, () => {
      if (lifeCycle.state === 'paused' && !Push.stayConnected && !this.#isStillHere) quietly(core.reapConnections())
    })
  }
}
