/**
 * Who may find out that a page is connected. While its person is invisible, those are only the devices and channels to which it
 * has sent signals itself, such as the other players at a game table.
 */
import { minuteMs } from '../model/times'

/** Longer than players usually think without sending anything. */
const seenForMs = 10 * minuteMs
const mostSeers = 1000

export class Visibility {
  /** When this page last sent a signal, by the device or scope that got it. Undefined while the person is visible. */
  #seers: Map<string, number> | undefined

  set isInvisible(isInvisible: boolean) {
    if (isInvisible !== (this.#seers !== undefined)) this.#seers = isInvisible ? new Map() : undefined
  }

  /** This page has sent a signal to a device, or to all who follow a scope. */
  sentTo(to: string) {
    const seers = this.#seers
    if (!seers) return
    seers.delete(to)
    seers.set(to, performance.now())
    const [oldest = ''] = seers.keys()
    if (seers.size > mostSeers) seers.delete(oldest)
  }

  isSeenBy(device: string, scope: string) {
    const seers = this.#seers
    const since = performance.now() - seenForMs
    return !seers || [device, scope].some((one) => (seers.get(one) ?? Number.NEGATIVE_INFINITY) > since)
  }
}
