/** A picture from its bytes. The browser reads it at the size it is shown and stops animations that can't be seen. */
import type { CSSProperties } from 'react'

interface SizedPictureProps {
  readonly bytes: Uint8Array
  /** In pixels; where one is missing the surroundings decide. */
  readonly width?: number
  readonly height?: number
  readonly fit?: CSSProperties['objectFit']
  /** Read aloud; a picture without it only decorates. */
  readonly label?: string
  readonly className?: string
}

const addresses = new WeakMap<Uint8Array, string>()
const forgotten = new FinalizationRegistry<string>((address) => URL.revokeObjectURL(address))

/** The same bytes have the same address, so that the browser reads them once. It ends with the bytes. */
const addressOf = (bytes: Uint8Array) => {
  const known = addresses.get(bytes)
  if (known) return known
  const address = URL.createObjectURL(new Blob([new Uint8Array(bytes)]))
  addresses.set(bytes, address)
  forgotten.register(bytes, address)
  return address
}

export const SizedPicture = ({ bytes, width, height, fit = 'cover', label = '', className }: SizedPictureProps) => (
  <img
    src={addressOf(bytes)}
    alt={label}
    className={className}
    draggable={false}
    style={{ display: 'block', width: width ?? '100%', height: height ?? '100%', objectFit: fit }}
  />
)
