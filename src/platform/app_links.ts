/** Links that the person opens with Velwyn, handed to the home screen that is there. */
import { callHost } from './host'
import { openedLinks } from './host_operations'

/** Some systems hand over the same link twice. */
const repeatedWithinMs = 5000

class AppLinks {
  /** Set by the home screen while it is there. */
  onOpenLink: ((link: string) => void) | undefined
  /** Addresses of the nodes that the person deals with. */
  nodes: readonly string[] = []
  #last = ''
  #lastAt = 0
  #asking = false
  /** Came while there was no home screen. */
  #kept = ''

  /** Asks the host for links, from now on and for those that wait there. */
  async start() {
    const kept = this.#kept
    this.#kept = ''
    if (kept) this.onOpenLink?.(kept)
    if (this.#asking) return
    this.#asking = true
    try {
      for (;;) for (const link of await callHost(openedLinks, {})) this.deliver(link)
    } catch {
      this.#asking = false // without a host there are no links
    }
  }

  deliver(link: string) {
    const now = Date.now()
    if (!link || (link === this.#last && now - this.#lastAt < repeatedWithinMs)) return
    this.#last = link
    this.#lastAt = now
    if (this.onOpenLink) this.onOpenLink(link)
    else this.#kept = link
  }
}

export const appLinks = new AppLinks()
