/**
 * Opens web addresses from messages in the person's browser. They come from others, so only http and https open. An invitation
 * stays here, where it is accepted.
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
 * What follows "#" is made by a node, and long enough that nobody else's page has the like. A short link could be anybody's page,
 * unless it leads to a node that is known.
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

/** The address stands above, since a text may show another one. */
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
 * What makes an `<a>` open an address outside of the application, however it is clicked or dragged. The browser's own menu
 * would open it within the application's browser.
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
