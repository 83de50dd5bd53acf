/**
 * Handles links that the person opens with Velwyn: a website's request to sign them in, and invite links. Others are ignored.
 */
import { appLinks } from '../../platform/app_links'
import { joinByLink } from '../communities/community_dialogs'
import { HomePart } from '../home/home_part'
import { isInviteLink } from '../messages/open_link'
import { parseWebLoginLink } from './web_login_link'

export class OpenedLinks extends HomePart {
  override start() {
    const open = (text: string) => this.#open(text)
    appLinks.onOpenLink = open
    this.own(() => {
      // race: the next home screen may have set its own handler already
      if (appLinks.onOpenLink === open) appLinks.onOpenLink = undefined
    })
    // `isInviteLink` accepts short invite links only from nodes that the account uses
    this.react(
      () => [this.home.ownHome.server, ...this.home.data.communities.map(({ serverAddress }) => serverAddress)],
      (nodes) => {
        appLinks.nodes = nodes
      },
      { fireImmediately: true },
    )
    appLinks.start()
  }

  async #open(text: string) {
    if (isInviteLink(text)) return joinByLink(this.home, text)
    const link = parseWebLoginLink(text)
    if (!link) return
    const { showWebLoginConfirm } = await import('./web_login_confirm')
    if (!this.ended) showWebLoginConfirm(link)
  }
}
