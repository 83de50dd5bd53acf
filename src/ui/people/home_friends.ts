/** The person's friends and requests, as the friends page, the badges and the quick switcher show them. */
import { computed, observable } from 'mobx'
import { friendCue, Sounds } from '../../background/sounds'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { Fetched } from '../../toolkit/fetched'
import { HomePart } from '../home/home_part'

export class HomeFriends extends HomePart {
  readonly list = new Fetched(() => core.friends())
  @observable private accessor isOpen = false

  /** Their page fills the centre. */
  get friendsOpen() {
    return this.isOpen && this.home.place.inDirect
  }

  /** How many wait for an answer. */
  @computed get pendingFriends() {
    return this.list.value?.filter(({ relation }) => relation === 'incoming').length ?? 0
  }

  async open() {
    const { panels, place } = this.home
    const went = await place.go(() => {
      this.isOpen = true
      place.showDirect()
      panels.closeDrawers()
    })
    if (went) await this.list.load()
  }

  /** Whoever has a conversation open that they put away or leave comes to their friends, and to no other chat. */
  openInsteadOf(conversationId: string) {
    if (this.home.place.community === conversationId) this.open()
  }

  /** The person goes elsewhere. */
  close() {
    this.isOpen = false
  }

  /** Requests and answers that came are told once. */
  async refresh() {
    const news = (await quietly(core.friendNews())) ?? []
    await this.list.refresh()
    if (this.ended || news.length === 0) return
    const cue = friendCue({ inVoice: this.home.voice.status !== undefined })
    if (cue) Sounds.play(cue)
    this.home.notices.tellFriends(news, () => this.open())
  }
}
