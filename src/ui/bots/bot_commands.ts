/** What the bots of the open community can be asked for. */
import { computed, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { HomePart } from '../home/home_part'

export class BotCommands extends HomePart {
  @observableRef accessor known: readonly core.CommandView[] = []

  /** Nobody answers a command in a channel that no bot of the server reads. */
  @computed get offered() {
    const channel = this.home.place.currentChannel
    return !channel?.encrypted || channel.serverCanRead ? this.known : []
  }

  override start() {
    this.react(
      () => this.home.place.community,
      (communityId) => this.#load(communityId),
      { fireImmediately: true },
    )
    this.own(onCoreEvent('bots', () => this.#load(this.home.place.community)))
  }

  async #load(communityId: string | undefined) {
    const known = communityId === undefined ? [] : ((await quietly(core.botCommands({ communityId }))) ?? [])
    if (communityId === this.home.place.community) this.known = known
  }
}
