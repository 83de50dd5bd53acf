/** Keeps the list of current and upcoming events that the open community's channel list shows. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { HomePart } from '../home/home_part'
import { upcomingEvents } from './event_times'

/** The list changes with time alone: events join it an hour before they start. */
const refreshEveryMs = 60_000

export class HomeEvents extends HomePart {
  @observableRef accessor upcoming: readonly core.EventItemView[] = []

  override start() {
    this.react(
      () => this.home.place.currentCommunity?.communityId,
      () => {
        this.upcoming = []
        this.refresh()
      },
    )
    this.own(onCoreEvent('events', () => this.refresh()))
    this.every(refreshEveryMs, () => this.refresh())
  }

  async refresh() {
    const { currentCommunity: community } = this.home.place
    if (community?.kind !== 'community') return
    const { communityId } = community
    const events = await quietly(core.scheduledEvents({ communityId, fresh: false }))
    if (!events || this.home.place.communityId !== communityId) return
    this.upcoming = upcomingEvents(events)
  }
}
