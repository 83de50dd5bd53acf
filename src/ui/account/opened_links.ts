/** Links that the person opens with Velwyn from outside. A website's request to sign them in is shown; no other leads anywhere. */
import { appLinks } from '../../platform/app_links'
import { HomePart } from '../home/home_part'
import { parseWebLoginLink } from './web_login_link'

export class OpenedLinks extends HomePart {
  override start() {
    const open = (text: string) => this.#open(text)
    appLinks.onOpenLink = open
    this.own(() => {
      // the next home screen may be there already
      if (appLinks.onOpenLink === open) appLinks.onOpenLink = undefined
    })
    appLinks.start()
  }

  async #open(text: string) {
    const link = parseWebLoginLink(text)
    if (!link) return
    const { showWebLoginConfirm } = await import('./web_login_confirm')
    if (!this.ended) showWebLoginConfirm(link)
  }
}
