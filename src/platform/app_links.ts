/** Passes links that the person opens with Velwyn on to the home screen. */
import { callHost } from './host'
import { openedLinks } from './host_operations'

/** Some systems pass on the same link twice: a second one within this time is ignored. */
const repeatedWithinMs = 5000

class AppLinks {
  /** Set while the home screen is shown. */
  onOpenLink: ((link: string) => void) | undefined
  /** Addresses of the nodes that the account uses: their invitation links are opened in Velwyn. */
  nodes: readonly string[] = []
  #last = ''
  #lastAt = 0
  #asking = false
  /** A link that came while there was no home screen. */
  #waitingLink = ''

  /** Delivers a link that has waited for the home screen, and starts to ask the host for new ones. */
  async start() {
    const waiting = this.#waitingLink
    this.#waitingLink = ''
    if (waiting) this.onOpenLink?.(waiting)
    if (this.#asking) return
    this.#asking = true
    try {
      for (;;) {
        // the host answers when links were opened
        const links = await callHost(openedLinks, {})
        for (const link of links) this.deliver(link)
      }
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
    else this.#waitingLink = link
  }
}

export const appLinks = new AppLinks()
