/** The commands that bots offer in the open channel. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { HomePart } from '../home/home_part'

export class BotCommands extends HomePart {
  @observableRef accessor offered: readonly core.CommandView[] = []

  override start() {
    this.react(
      // `serverCanRead` matters because bots offer commands only in channels that they can read
      () => [this.home.place.key, this.home.place.currentChannel?.serverCanRead],
      () => {
        this.offered = []
        this.#load()
      },
      { fireImmediately: true },
    )
    this.own(onCoreEvent('bots', () => this.#load()))
  }

  async #load() {
    const { channel } = this.home.place
    const offered = channel && (await quietly(core.botCommands(channel)))
    if (channel === this.home.place.channel) this.offered = offered ?? []
  }
}
