/**
 * Lets a new device and one of the account's devices exchange messages, in boxes in the node's memory. The node never learns
 * the codes that name the boxes, and the contents are sealed. So it can prevent a link, but nothing else.
 */
import { asBytes, type Bytes, sameBytes } from '../../model/keys'
import type { SignedIn } from '../../node/connection'
import { demand, refuse } from '../../node/rules'
import { type Share, Shares } from '../../node/shares'
import { largestNewcomer, linkLastsMs, waitMs } from './model'

const mostBoxes = 1000
/** Enough for the recovery words and a profile. */
const largestWelcome = 64 * 1024

interface Box {
  readonly accountId: string
  readonly share: Share
  readonly until: number
  /** The new device's keys, sealed. */
  newcomer: Bytes | undefined
  /** When the new device last asked for an answer. */
  askedAt: number
  /** The other device's answer, sealed. */
  welcome: Bytes | undefined
  /** Two devices have used the same code, so one of them may be a thief's. */
  isContested: boolean
  /** Called when something in the box changes. */
  readonly waiting: Set<() => void>
}

export class LinkBoxes {
  readonly #boxes = new Map<string, Box>()
  readonly #shares = new Shares({ whole: mostBoxes })

  /** Opens a box. An account has one code at a time, so its earlier box is closed. */
  open(name: string, who: SignedIn) {
    const now = Date.now()
    const { accountId } = who
    for (const [other, box] of this.#boxes) if (box.accountId === accountId || box.until < now) this.#close(other, box)
    demand(!this.#boxes.has(name), 'another device is using this code; start again with a new code')
    const share = this.#shares.share(who, () => this.#close(name, box))
    const box: Box = {
      accountId,
      share,
      until: now + linkLastsMs,
      newcomer: undefined,
      askedAt: 0,
      welcome: undefined,
      isContested: false,
      waiting: new Set(),
    }
    this.#boxes.set(name, box)
    // if there are too many boxes, this closes one of whoever has the most
    share.resize(1)
  }

  close(name: string, accountId: string) {
    const box = this.#boxes.get(name)
    if (box?.accountId === accountId) this.#close(name, box)
  }

  /** What the new device has left in the box. If there is nothing yet, waits for a while. */
  async newcomer(name: string, accountId: string) {
    const box = this.#boxOf(name, accountId)
    if (!box.newcomer) await this.#waitForChange(box)
    return this.#boxOf(name, accountId).newcomer
  }

  welcome(name: string, accountId: string, welcome: Uint8Array) {
    const box = this.#boxOf(name, accountId)
    demand(box.newcomer !== undefined, 'no device is waiting')
    demand(welcome.length <= largestWelcome, 'too large')
    // a new device that is still there asks again after each `waitMs`
    demand(Date.now() - box.askedAt < 2 * waitMs, 'the new device stopped')
    box.welcome = asBytes(welcome)
    this.#wakeWaiting(box)
  }

  /**
   * Leaves the new device's keys in the box, and waits for the answer. The device hasn't signed in, so the size is limited, and
   * the first keys can't be replaced.
   */
  async leave(name: string, newcomer: Uint8Array) {
    demand(newcomer.length <= largestNewcomer, 'bad device key')
    const box = this.#find(name)
    box.askedAt = Date.now()
    if (!box.newcomer) {
      box.newcomer = asBytes(newcomer)
      this.#wakeWaiting(box)
    } else if (!sameBytes(box.newcomer, newcomer)) {
      box.isContested = true
      this.#wakeWaiting(box)
    }
    if (!box.welcome && !box.isContested) await this.#waitForChange(box)
    demand(this.#boxes.get(name) === box, "The other device isn't showing this code any more.")
    return this.#find(name).welcome
  }

  #boxOf(name: string, accountId: string) {
    const box = this.#find(name)
    demand(box.accountId === accountId, 'no such code, or it expired')
    return box
  }

  #find(name: string): Box {
    const box = this.#boxes.get(name)
    if (!box || box.until < Date.now()) return refuse('no such code, or it expired')
    demand(!box.isContested, 'another device is using this code; start again with a new code')
    return box
  }

  #close(name: string, box: Box) {
    this.#boxes.delete(name)
    box.share.resize(0)
    this.#wakeWaiting(box)
  }

  #wakeWaiting({ waiting }: Box) {
    for (const wake of waiting) wake()
  }

  async #waitForChange({ waiting }: Box) {
    await new Promise<void>((resolve) => {
      const wake = () => {
        clearTimeout(timer)
        waiting.delete(wake)
        resolve()
      }
      const timer = setTimeout(wake, waitMs)
      waiting.add(wake)
    })
  }
}
