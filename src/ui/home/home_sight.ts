/**
 * Which messages the person can see at the moment. Everything that marks messages as read, counts them or notifies of them asks
 * here. A message that wasn't visible stays unread.
 */
import { computed, observableRef } from 'mobx'
import type { NewMessageView } from '../../core_bridge/core'
import { isCovered } from '../../toolkit/launchers'
import { channelKey } from '../messages/message_ids'
import type { MessageListState } from '../messages/message_list_state'
import { HomePart } from './home_part'

export class HomeSight extends HomePart {
  @observableRef private accessor replies: MessageListState | undefined = undefined

  /** Called by the open thread's list when it appears, and with null when it disappears. */
  readonly onReplyListChange = (list: MessageListState | null) => {
    this.replies = list ?? undefined
  }

  /** The window is in front, and nothing covers the home screen. */
  @computed private get isUncovered() {
    const { calls, inFront, panels, share } = this.home
    const { channelDrawerShown, memberDrawerShown } = panels
    return (
      inFront && !isCovered() && !channelDrawerShown && !memberDrawerShown && !share.isFullScreen && !calls.incoming
    )
  }

  /** The open channel, while its newest message is visible. Undefined while its messages are still being loaded. */
  @computed get channel() {
    const { history, panels, place } = this.home
    const isNewestVisible = history.linesLoaded && history.isAtNewest
    return this.isUncovered && panels.chatShown && isNewestVisible ? place.channel : undefined
  }

  /** The open thread, while its newest reply is visible. */
  @computed get thread() {
    const { panels, place } = this.home
    return this.isUncovered && panels.threadShown && this.replies?.atNewest ? place.thread : undefined
  }

  /**
   * Whether the person sees a new message. For a reply it is enough to see the channel, which shows the number of replies. Only
   * if the reply mentions the person, or its thread is open, the thread itself has to be visible.
   */
  shows(message: NewMessageView) {
    const { place } = this.home
    if (channelKey(message) !== place.key) return false
    const { threadId, mentionsMe } = message
    const hasToBeInThread = threadId !== '' && (mentionsMe || threadId === place.thread)
    return hasToBeInThread ? threadId === this.thread : this.channel !== undefined
  }
}
