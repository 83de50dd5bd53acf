/**
 * What the person has before their eyes. Whatever reads, counts, marks, sounds or tells of messages asks here: what somebody
 * didn't see is unread.
 */
import { computed, observableRef } from 'mobx'
import type { NewMessageView } from '../../core_bridge/core'
import { isCovered } from '../../toolkit/launchers'
import { channelKey } from '../messages/message_ids'
import type { MessageListState } from '../messages/message_list_state'
import { HomePart } from './home_part'

export class HomeSight extends HomePart {
  @observableRef private accessor replies: MessageListState | undefined = undefined

  /** The list of the open thread, which tells when it comes and goes. */
  readonly repliesDrawnBy = (list: MessageListState | null) => {
    this.replies = list ?? undefined
  }

  /** The window is in front, and nothing lies above the home screen. */
  @computed private get isUncovered() {
    const { calls, inFront, panels, share } = this.home
    const { channelDrawerShown, memberDrawerShown } = panels
    return inFront && !isCovered() && !channelDrawerShown && !memberDrawerShown && !share.isFull && !calls.incoming
  }

  /** The open channel, while its newest message is in sight and not still on its way here. */
  @computed get channel() {
    const { history, panels, place } = this.home
    const isSeen = history.linesKnown && history.newestSeen
    return this.isUncovered && panels.chatShown && isSeen ? place.channel : undefined
  }

  /** The message whose thread is open, while the newest reply is in sight. */
  @computed get thread() {
    const { panels, place } = this.home
    return this.isUncovered && panels.threadShown && this.replies?.atNewest ? place.thread : undefined
  }

  /** A reply stands in its thread. Who sees the channel knows that there is another one, unless it calls them. */
  shows(message: NewMessageView) {
    const { place } = this.home
    if (channelKey(message) !== place.key) return false
    const { threadId, mentionsMe } = message
    const isForThread = threadId !== '' && (mentionsMe || threadId === place.thread)
    return isForThread ? threadId === this.thread : this.channel !== undefined
  }
}
