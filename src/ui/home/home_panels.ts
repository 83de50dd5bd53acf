/** Which panels, drawers and views the home screen shows. That depends on the size of the window. */
import { computed, observable } from 'mobx'
import { recall, remember } from '../../core_bridge/memory'
import { layout } from '../../toolkit/layout'
import { StoredIds } from '../parts/stored_ids'
import { centreViews } from './home_centre'
import { HomePart } from './home_part'

export class HomePanels extends HomePart {
  @observable accessor channelsFolded = false
  @observable accessor membersHidden = false
  @observable accessor channelDrawerOpen = false
  @observable accessor memberDrawerOpen = false
  /** Permanent notices about channels that the person has closed. */
  readonly closedNotices = new StoredIds('read_notices')

  override start() {
    this.#load()
    this.closedNotices.load()
    // a drawer must not open again by itself after there was room for its panel
    this.react(
      () => this.membersShown,
      () => this.closeDrawers(),
    )
    this.react(
      () => layout.isNarrow,
      () => this.closeDrawers(),
    )
  }

  /** The view that fills the centre, unless a thread takes its place. */
  @computed get centre() {
    return centreViews.find(({ applies }) => applies(this.home))
  }

  /** There is room for the members beside the chat. */
  @computed get roomForMembers() {
    return layout.width >= 1200
  }

  /** The channel panel is shown beside the centre. */
  @computed get channelsShown() {
    return !layout.isNarrow && !this.channelsFolded
  }

  /** A wide window has enough room for the channel panel, so it can't be folded there, only unfolded. */
  @computed get channelsToggleShown() {
    return this.channelsFolded || layout.width < 1300
  }

  @computed get threadShown() {
    const { thread, channel } = this.home.place
    return thread !== undefined && channel !== undefined && !this.centre?.hidesThreadAndMembers
  }

  /** A watched stream is shown above the chat or the friends. */
  @computed get streamShown() {
    return this.home.share.watching !== undefined && this.centre?.showsWatchedStream === true
  }

  /** The stream fills the whole centre. */
  @computed get streamIsAlone() {
    return this.streamShown && this.home.share.needsAllRoom
  }

  /** The open channel's messages are on the screen. */
  @computed get chatShown() {
    return this.centre?.showsChat === true && !this.threadReplacesChat && !this.streamIsAlone
  }

  /** A thread is shown beside the chat if there is room, otherwise instead of it. */
  @computed get threadReplacesChat() {
    const widthForThread = this.channelsShown ? 1160 : 1000
    return this.threadShown && (layout.isNarrow || layout.width < widthForThread)
  }

  /** The member panel is shown beside the chat. */
  @computed get membersShown() {
    const isWanted = this.roomForMembers && !this.membersHidden && !this.threadShown
    return isWanted && !this.centre?.hidesThreadAndMembers && this.home.place.currentCommunity !== undefined
  }

  @computed get channelDrawerShown() {
    return layout.isNarrow && this.channelDrawerOpen
  }

  @computed get memberDrawerShown() {
    return this.memberDrawerOpen && !this.membersShown && this.home.place.currentCommunity !== undefined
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

  /** Closes everything that covers the chat, because the person opens something else. */
  uncover() {
    for (const { close } of centreViews) close?.(this.home)
    this.home.share.uncover()
    if (this.threadReplacesChat) this.home.place.thread = undefined
  }

  closeDrawers() {
    this.channelDrawerOpen = false
    this.memberDrawerOpen = false
  }

  async #load() {
    const [channels, members] = await Promise.all([recall('channels_folded'), recall('members_hidden')])
    this.channelsFolded = channels === '1'
    this.membersHidden = members === '1'
  }
}
