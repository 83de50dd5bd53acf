/** Loads the person's friends and friend requests for the friends page, badges and the quick switcher. */
import { computed, observable } from 'mobx'
import { friendCue, Sounds } from '../../background/sounds'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { Fetched } from '../../toolkit/fetched'
import { HomePart } from '../home/home_part'

export class HomeFriends extends HomePart {
  readonly list = new Fetched(() => core.friends())
  /** True from `open` to `close`. */
  @observable private accessor opened = false

  /** The friends page is on the screen. */
  get friendsOpen() {
    return this.opened && this.home.place.inDirect
  }

  /** The number of requests that the person hasn't answered. */
  @computed get pendingFriends() {
    return this.list.value?.filter(({ relation }) => relation === 'incoming').length ?? 0
  }

  async open() {
    const { panels, place } = this.home
    const went = await place.go(() => {
      this.opened = true
      place.showDirect()
      panels.closeDrawers()
    })
    if (went) await this.list.load()
  }

  /** Called before a conversation is closed or left: if it is open, the friends page is shown, rather than another chat. */
  showInsteadOf(conversationId: string) {
    if (this.home.place.communityId === conversationId) this.open()
  }

  /** Called when the person opens something else. */
  close() {
    this.opened = false
  }

  /** Reloads the list. Shows a notice for each new request or answer, once. */
  async refresh() {
    const news = (await quietly(core.friendNews())) ?? []
    await this.list.refresh()
    if (this.ended || news.length === 0) return
    const cue = friendCue({ inVoice: this.home.voice.status !== undefined })
    if (cue) Sounds.play(cue)
    this.home.notices.notifyOfFriends(news, () => this.open())
  }
}
