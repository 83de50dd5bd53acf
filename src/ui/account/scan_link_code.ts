/** Reads the QR code that another device of the account shows. */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'

const readLinkCode = (scannedText: string) => {
  try {
    const [server = '', code = ''] = core.parseWords({ scannedText })
    return { server, code }
  } catch {
    return undefined // not a link code: the camera stays on
  }
}

/** Returns the home server's address and the code, or undefined if the person went back. */
export const scanLinkCode = async () => {
  const { scanQr } = await import('./qr_scanner')
  return scanQr(tr.linkScanTitle, readLinkCode, tr.linkScanHint)
}
