/** Opens web addresses from messages in the person's browser. They come from others, so only http and https open. */
import type { MouseEvent } from 'react'
import { tr } from '../../l10n/locales'
import { openAddress } from '../../platform/host'
import { attempt } from '../../toolkit/attempt'

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address)

const openExternalUrl = (address: string) =>
  attempt(async () => {
    if (!isWebAddress(address)) throw new Error(tr.errNotALink)
    if (!(await openAddress(address))) throw new Error(tr.errOpeningBrowserFailed)
  }, tr.webLinkOpenFailed)

const middleButton = 1

/** What makes an `<a>` open an address outside of the application, however it is clicked. */
export const webLink = (address: string) => {
  const open = (event: MouseEvent) => {
    event.preventDefault()
    openExternalUrl(address)
  }
  return {
    href: address,
    onClick: open,
    onAuxClick: (event: MouseEvent) => {
      if (event.button === middleButton) open(event)
    },
  }
}
