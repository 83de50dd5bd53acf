/** Opens web addresses from messages in the person's browser. They come from others, so only http and https open. */
import type { MouseEvent } from 'react'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { openAddress } from '../../platform/host'
import { showNotice } from '../../toolkit/launchers'

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address)

const openExternalUrl = async (address: string) => {
  const tellFailure = (error: string) => showNotice(tr.webLinkOpenFailed(error))
  if (!isWebAddress(address)) return tellFailure(tr.errNotALink)
  try {
    if (!(await openAddress(address))) tellFailure(tr.errOpeningBrowserFailed)
  } catch (error) {
    tellFailure(errorText(error))
  }
}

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
