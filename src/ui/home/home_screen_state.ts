/**
 * The root of the home screen. Each concern is a part of its own, the only writer of its fields; this one starts and ends
 * them and holds what belongs to the screen as a whole.
 */
import { computed, observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { recall, remember } from '../../core_bridge/memory'
import { lifeCycle } from '../../platform/life_cycle'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { ViewState } from '../../toolkit/view_state'
import { ChannelCollapse } from '../channel/channel_collapse'
import { refuseStrayFiles } from '../composer/file_drop'
import { HomeComposer } from '../composer/home_composer'
import { HomeOutbox } from '../composer/home_outbox'
import { GameHub } from '../games/game_hub'
import { OwnName } from '../people/own_name'
import { HomeData } from './home_data'
import { followKeys } from './home_keys'
import { HomeNotices } from './home_notices'
import type { HomePart } from './home_part'
import { HomePlace } from './home_place'
import { HomeSync } from './home_sync'
import { HomeUpdates } from './home_update'

export interface HomeScreenProps {
  readonly account: core.AccountView
  readonly notice: string | undefined
  /** Another device removed this one from the account. */
  readonly onRemoved: () => void
  /** The account was deleted here. */
  readonly onSignedOut: () => void
}

export class HomeScreenState extends ViewState {
  readonly #parts: HomePart[] = []

  // in the order in which they start
  readonly place = this.#part(new HomePlace(this))
  readonly data = this.#part(new HomeData(this))
  readonly notices = this.#part(new HomeNotices(this))
  readonly sync = this.#part(new HomeSync(this))
  readonly composer = this.#part(new HomeComposer(this))
  readonly outbox = this.#part(new HomeOutbox(this))
  readonly collapse = this.#part(new ChannelCollapse(this))
  readonly ownName = this.#part(new OwnName(this))
  readonly updates = this.#part(new HomeUpdates(this))
  readonly games = this.#part(new GameHub(this))

  @observable accessor channelsFolded = false
  @observable accessor membersHidden = false
  @observable accessor switcherOpen = false
  @observable accessor channelDrawerOpen = false
  @observable accessor memberDrawerOpen = false

  constructor(readonly props: HomeScreenProps) {
    super()
  }

  /** The signed-in person's id. */
  get me() {
    return this.props.account.id
  }

  @computed get inFront() {
    return lifeCycle.state === 'resumed'
  }

  @computed get roomForMembers() {
    return layout.width >= 1200
  }

  /** Where there is ample room for the channel panel, nobody needs to fold it. */
  @computed get channelsToggleShown() {
    return this.channelsFolded || layout.width < 1300
  }

  @computed get threadShown() {
    return this.place.thread !== undefined && this.place.channel !== undefined
  }

  /** A thread stands beside the chat where there is room, else in its place. */
  @computed get threadReplacesChat() {
    return this.threadShown && (layout.isNarrow || layout.width < 1000)
  }

  /** The member panel stands beside the chat. */
  @computed get membersShown() {
    return this.roomForMembers && !this.membersHidden && !this.threadShown && this.place.currentCommunity !== undefined
  }

  /** Only messages that can be seen count as read. */
  @computed get chatSeen() {
    return this.inFront && !this.threadReplacesChat && this.place.channel !== undefined
  }

  override start() {
    for (const part of this.#parts) {
      part.start()
      this.own(() => part.dispose())
    }
    this.own(() => core.ringStop())
    this.own(() => core.voiceLeave())
    this.loadFolded()
    followKeys(this)
    refuseStrayFiles(this)
    if (this.props.notice !== undefined) showNotice(this.props.notice)
  }

  /**
   * Makes a change that the person asked for: its outcome is told, and the screen follows the core. `failed` words a failure;
   * the answer is whether it worked.
   */
  async change(work: () => Promise<unknown>, failed?: (error: string) => string, done?: string) {
    const worked = await attempt(work, failed)
    if (worked && done !== undefined) showNotice(done)
    if (!this.ended) await this.data.reload()
    return worked
  }

  /** On narrow screens the panel is a drawer. */
  toggleChannels() {
    if (layout.isNarrow) {
      this.channelDrawerOpen = true
      return
    }
    this.channelsFolded = !this.channelsFolded
    remember('channels_folded', this.channelsFolded ? '1' : '0')
  }

  /** Without room for the panel it opens as a drawer. */
  toggleMembers() {
    if (!this.roomForMembers || this.threadShown) {
      this.memberDrawerOpen = true
      return
    }
    this.membersHidden = !this.membersHidden
    remember('members_hidden', this.membersHidden ? '1' : '0')
  }

  closeDrawers() {
    this.channelDrawerOpen = false
    this.memberDrawerOpen = false
  }

  #part<P extends HomePart>(part: P) {
    this.#parts.push(part)
    return part
  }

  private async loadFolded() {
    const [channels, members] = await Promise.all([recall('channels_folded'), recall('members_hidden')])
    this.channelsFolded = channels === '1'
    this.membersHidden = members === '1'
  }
}
