/**
 * What a person has chosen, shown before the node has confirmed it. If they choose again while it is being sent, only the last
 * choice is sent after that.
 */
import { observableRef } from 'mobx'
import { attempt } from './attempt'
import { ViewState } from './view_state'

export class PendingChoice<T> extends ViewState {
  /** Undefined when everything is confirmed. */
  @observableRef accessor wanted: T | undefined = undefined

  /** If sending fails, a notice shows what `failureText` makes of the error. */
  async choose(wanted: T, send: (chosen: T) => Promise<unknown>, failureText: (error: string) => string) {
    const isSending = this.wanted !== undefined
    this.wanted = wanted
    if (isSending) return
    let sent: T | undefined
    while (sent !== this.wanted) {
      sent = this.wanted
      const chosen = sent
      if (!(await attempt(() => send(chosen), failureText))) break
    }
    this.wanted = undefined
  }
}
