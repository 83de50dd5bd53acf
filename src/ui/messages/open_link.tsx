/**
 * Opens links from messages in the person's browser. Since the links come from others, only http and https are allowed.
 * Invitations open in the application.
 */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import type { MouseEvent } from 'react'
import { tr } from '../../l10n/locales'
import { appLinks } from '../../platform/app_links'
import { openAddress } from '../../platform/host'
import { attempt } from '../../toolkit/attempt'
import { showMenu } from '../../toolkit/menu'
import { atPointer, type Point } from '../../toolkit/point'

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address) && URL.canParse(address)

/**
 * Whether a link is an invitation. The code after "#" is so long that no other site has links like it. Short links have no such
 * code and could lead to any site, so they only count if they lead to a known node.
 */
export const isInviteLink = (address: string) =>
  /^https?:\/\/[^?#]*\/join#[a-z2-7]{26}/i.test(address) ||
  appLinks.nodes.some((node) => address.toLowerCase().startsWith(`${node}/join/`))

const openExternalUrl = (address: string) =>
  attempt(async () => {
    if (isInviteLink(address) && appLinks.onOpenLink) return appLinks.onOpenLink(address)
    if (!isWebAddress(address)) throw new Error(tr.errNotALink)
    if (!(await openAddress(address))) throw new Error(tr.errOpeningBrowserFailed)
  }, tr.webLinkOpenFailed)

const middleButton = 1

/** The menu has the address as its title, since the text of a link may show another one. */
const showLinkMenu = (address: string, at: Point) =>
  showMenu(
    at,
    [
      {
        key: 'copy-link',
        label: tr.listingCopyLink,
        icon: <CopyIcon />,
        run: () => attempt(() => navigator.clipboard.writeText(address)),
      },
    ],
    address,
  )

/**
 * Attributes of an `<a>` that opens an address outside of the application, however it is clicked. The browser's own menu is
 * replaced, because that would open the address within the application.
 */
export const webLink = (address: string) => {
  const open = (event: MouseEvent) => {
    event.preventDefault()
    openExternalUrl(address)
  }
  return {
    href: address,
    draggable: false,
    onClick: open,
    onAuxClick: (event: MouseEvent) => {
      if (event.button === middleButton) open(event)
    },
    onContextMenu: (event: MouseEvent) => {
      event.stopPropagation()
      atPointer((at) => showLinkMenu(address, at))(event)
    },
  }
}
