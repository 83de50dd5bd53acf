/**
 * Draws a picture from its bytes. The browser decodes it at the size at which it is shown, and stops animations that can't be
 * seen. If the person has asked for less motion, an animation only shows its first frame.
 */
import { observer } from 'mobx-react-lite'
import { type CSSProperties, useEffect, useRef } from 'react'
import { canBeDecoded, isHarmlessPicture, readPictureHeader } from '../../platform/picture_header'
import { motionReduced } from '../../toolkit/motion'

interface SizedPictureProps {
  readonly bytes: Uint8Array
  /** In pixels. Without a value the size depends on the elements around it. */
  readonly width?: number
  readonly height?: number
  readonly fit?: CSSProperties['objectFit']
  /** Read by screen readers. Without a label the picture is only decoration. */
  readonly label?: string
  readonly className?: string
  /** Called if the bytes aren't a complete picture. */
  readonly onBroken?: () => void
}

/** Pictures that passed `measurePicture`, such as the person's own photos. They may be larger than those from others. */
const measured = new WeakSet<Uint8Array>()

/**
 * Returns an empty blob for a picture that would fill the memory when it is decoded. The blob has no type, so the browser
 * recognises the format by the bytes, and never as SVG, which can contain scripts and links.
 */
const blobOf = (bytes: Uint8Array) =>
  new Blob(measured.has(bytes) || isHarmlessPicture(bytes) ? [new Uint8Array(bytes)] : [])

const addresses = new WeakMap<Uint8Array, string>()
const releaseUnused = new FinalizationRegistry<string>((address) => URL.revokeObjectURL(address))

/**
 * The same bytes always have the same address, so that the browser decodes them only once. It is released when the bytes are.
 */
const addressOf = (bytes: Uint8Array) => {
  const known = addresses.get(bytes)
  if (known) return known
  const address = URL.createObjectURL(blobOf(bytes))
  addresses.set(bytes, address)
  releaseUnused.register(bytes, address)
  return address
}

export interface MeasuredPicture {
  readonly bytes: Uint8Array
  readonly width: number
  readonly height: number
}

/** Returns the size at which a picture is shown; in the file it may be rotated. Throws if it can't be shown. */
export const measurePicture = async (bytes: Uint8Array): Promise<MeasuredPicture> => {
  const header = readPictureHeader(bytes)
  if (!header || !canBeDecoded(header)) throw new Error('not a picture that can be shown')
  measured.add(bytes)
  const image = new Image()
  image.src = addressOf(bytes)
  await image.decode()
  return { bytes, width: image.naturalWidth, height: image.naturalHeight }
}

const styleOf = ({ width, height, fit = 'cover' }: SizedPictureProps): CSSProperties => ({
  display: 'block',
  width: width ?? '100%',
  height: height ?? '100%',
  objectFit: fit,
})

const Picture = (props: SizedPictureProps) => {
  const { bytes, label = '', className, onBroken } = props
  return (
    <img
      src={addressOf(bytes)}
      alt={label}
      className={className}
      draggable={false}
      style={styleOf(props)}
      onError={onBroken}
    />
  )
}

const FirstFrame = (props: SizedPictureProps) => {
  const { bytes, label, className, onBroken } = props
  const canvas = useRef<HTMLCanvasElement>(null)
  const latestOnBroken = useRef(onBroken)
  latestOnBroken.current = onBroken
  useEffect(() => {
    const paint = async () => {
      const frame = await createImageBitmap(blobOf(bytes))
      if (canvas.current) {
        canvas.current.width = frame.width
        canvas.current.height = frame.height
        canvas.current.getContext('2d')?.drawImage(frame, 0, 0)
      }
      frame.close()
    }
    paint().catch(() => latestOnBroken.current?.())
  }, [bytes])
  const forReaders = label ? ({ role: 'img', 'aria-label': label } as const) : { 'aria-hidden': true }
  return <canvas ref={canvas} className={className} style={styleOf(props)} {...forReaders} />
}

const MovingPicture = observer((props: SizedPictureProps) =>
  motionReduced() ? <FirstFrame {...props} /> : <Picture {...props} />,
)

export const SizedPicture = (props: SizedPictureProps) =>
  readPictureHeader(props.bytes)?.mayBeAnimated ? <MovingPicture {...props} /> : <Picture {...props} />
