/**
 * A picture from its bytes. The browser reads it at the size it is shown and stops animations that can't be seen; for people
 * who asked for stillness an animation stands at its first picture.
 */
import { observer } from 'mobx-react-lite'
import { type CSSProperties, useEffect, useRef } from 'react'
import { canBeDecoded, isHarmlessPicture, readPictureHeader } from '../../platform/picture_header'
import { motionReduced } from '../../toolkit/motion'

interface SizedPictureProps {
  readonly bytes: Uint8Array
  /** In pixels; where one is missing the surroundings decide. */
  readonly width?: number
  readonly height?: number
  readonly fit?: CSSProperties['objectFit']
  /** Read aloud; a picture without it only decorates. */
  readonly label?: string
  readonly className?: string
  /** The bytes are no whole picture. */
  readonly onBroken?: () => void
}

/** The person's own photos may be larger than what others send. */
const measured = new WeakSet<Uint8Array>()

/**
 * All that is decoded here comes through this: nothing does that would fill the memory. Without a type the browser goes by
 * the bytes, and never takes them for a drawing with scripts and links.
 */
const blobOf = (bytes: Uint8Array) =>
  new Blob(measured.has(bytes) || isHarmlessPicture(bytes) ? [new Uint8Array(bytes)] : [])

const addresses = new WeakMap<Uint8Array, string>()
const forgotten = new FinalizationRegistry<string>((address) => URL.revokeObjectURL(address))

/** The same bytes have the same address, so that the browser reads them once. It ends with the bytes. */
const addressOf = (bytes: Uint8Array) => {
  const known = addresses.get(bytes)
  if (known) return known
  const address = URL.createObjectURL(blobOf(bytes))
  addresses.set(bytes, address)
  forgotten.register(bytes, address)
  return address
}

export interface MeasuredPicture {
  readonly bytes: Uint8Array
  readonly width: number
  readonly height: number
}

/** The size at which a picture shows, which may lie on its side in the file. Fails for what can't be shown. */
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
  const tellBroken = useRef(onBroken)
  tellBroken.current = onBroken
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
    paint().catch(() => tellBroken.current?.())
  }, [bytes])
  const spoken = label ? ({ role: 'img', 'aria-label': label } as const) : { 'aria-hidden': true }
  return <canvas ref={canvas} className={className} style={styleOf(props)} {...spoken} />
}

const MovingPicture = observer((props: SizedPictureProps) =>
  motionReduced() ? <FirstFrame {...props} /> : <Picture {...props} />,
)

export const SizedPicture = (props: SizedPictureProps) =>
  readPictureHeader(props.bytes)?.mayMove ? <MovingPicture {...props} /> : <Picture {...props} />
