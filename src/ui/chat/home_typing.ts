/** Who is typing in the open channel. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { HomePart } from '../home/home_part'

export class HomeTyping extends HomePart {
  @observableRef private accessor typerIds: readonly string[] = []
  #cancelRefresh: (() => void) | undefined

  override start() {
    this.react(
      () => this.home.place.channel,
      () => this.#refresh(),
    )
    this.own(onCoreEvent('typing', () => this.#refresh()))
  }

  get names() {
    return this.typerIds.map((userId) => this.home.data.nameOf(userId))
  }

  /**
   * The core has an event for people who begin to type, but none when they stop. So it is asked every second while somebody
   * types.
   */
  #refresh() {
    this.#cancelRefresh?.()
    const { channel } = this.home.place
    // `typingNames` returns ids
    const typerIds = channel ? core.typingNames(channel) : []
    if (typerIds.join() !== this.typerIds.join()) this.typerIds = typerIds
    if (typerIds.length > 0) this.#cancelRefresh = this.after(1000, () => this.#refresh())
  }
}
