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
  readonly keys: Readonly<Record<string, () => void>>
  readonly draggable: Draggable
}

interface Grip {
  readonly start: Point
  readonly width: number
  readonly height: number
  /** False until the pointer moves, since a press alone changes nothing. */
  moved: boolean
}

export const Movable = ({ keys, draggable, ...rest }: MovableProps) => {
  const grip = useRef<Grip>(undefined)
  const grab = (event: PointerEvent<HTMLDivElement>) => {
    const { currentTarget: thing, pointerId } = event
    if (event.button !== 0 || grip.current || !thing.offsetParent) return
    thing.focus()
    thing.setPointerCapture(pointerId)
    const { width, height } = thing.offsetParent.getBoundingClientRect()
    grip.current = { start: pointOf(event), width, height, moved: false }
  }
  const move = (event: PointerEvent) => {
    const { current } = grip
    if (!current || (!current.moved && !draggable.grab())) return
    current.moved = true
    const { x, y } = pointOf(event)
    draggable.drag((x - current.start.x) / current.width, (y - current.start.y) / current.height)
  }
  const drop = () => {
    if (grip.current?.moved) draggable.drop()
    grip.current = undefined
  }
  const press = (event: KeyboardEvent) => {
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
      onPointerDown={grab}
      onPointerMove={move}
      onLostPointerCapture={drop}
      onKeyDown={press}
    />
  )
}
