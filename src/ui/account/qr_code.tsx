/** Draws a text as a QR code: black on white in both themes, because cameras don't recognise inverted codes. */
import { encodeQR } from 'qr'
import { useMemo } from 'react'
import style from './qr_code.module.css'

interface QrCodeProps {
  readonly text: string
  /** For screen readers. */
  readonly label: string
}

export const QrCode = ({ text, label }: QrCodeProps) => {
  const modules = useMemo(() => encodeQR(text, 'raw'), [text])
  const black = modules.flatMap((row, y) => row.flatMap((isBlack, x) => (isBlack ? `M${x} ${y}h1v1h-1z` : [])))
  return (
    <svg
      role="img"
      aria-label={label}
      data-key="qr-code"
      className={style.code}
      viewBox={`0 0 ${modules.length} ${modules.length}`}
      shapeRendering="crispEdges"
    >
      <path d={black.join('')} />
    </svg>
  )
}
