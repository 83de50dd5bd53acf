/** An element on the preview that is dragged with a pointer or moved with keys. */
import { type ComponentProps, type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { type Point, pointOf } from '../../toolkit/point'

interface Draggable {
  /** Called when the pointer starts to move. Returns false if there is nothing to drag now. */
  readonly grab: () => boolean
  /** How far the pointer has moved since it was pressed, in shares of the preview. */
  readonly drag: (dx: number, dy: number) => void
  readonly drop: () => void
}

interface MovableProps extends Omit<ComponentProps<'div'>, 'draggable'> {
  readonly 'data-key': string
  readonly 'aria-label': string
  /** What each key does, by the name of the key. */
  readonly keys: Readonly<Record<string, () => void>>
  readonly draggable: Draggable
}

/** What is known while the pointer is pressed. */
interface Press {
  readonly start: Point
  /** The size of the preview. */
  readonly width: number
  readonly height: number
  /** False until the pointer moves, since a press alone changes nothing. */
  isDragging: boolean
}

export const Movable = ({ keys, draggable, ...rest }: MovableProps) => {
  const press = useRef<Press>(undefined)
  const onPointerDown = (event: PointerEvent<HTMLDivElement>) => {
    const { currentTarget: element, pointerId } = event
    if (event.button !== 0 || press.current || !element.offsetParent) return
    element.focus()
    element.setPointerCapture(pointerId)
    const { width, height } = element.offsetParent.getBoundingClientRect()
    press.current = { start: pointOf(event), width, height, isDragging: false }
  }
  const onPointerMove = (event: PointerEvent) => {
    const { current } = press
    if (!current) return
    current.isDragging ||= draggable.grab()
    if (!current.isDragging) return
    const { x, y } = pointOf(event)
    draggable.drag((x - current.start.x) / current.width, (y - current.start.y) / current.height)
  }
  const onLostPointerCapture = () => {
    if (press.current?.isDragging) draggable.drop()
    press.current = undefined
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const act = event.ctrlKey || event.metaKey || event.altKey ? undefined : keys[event.key]
    if (!act) return
    event.preventDefault()
    act()
  }
  return (
    <div
      // so that screen readers pass on the keys
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it is moved with keys
      tabIndex={0}
      {...rest}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onLostPointerCapture={onLostPointerCapture}
      onKeyDown={onKeyDown}
    />
  )
}
