/**
 * Shows content that can be zoomed with the wheel, two fingers or the keys + and -, and moved by dragging or with the arrow
 * keys.
 */
import { type KeyboardEvent, type PointerEvent, type ReactNode, useEffect } from 'react'
import { Fingers, followWheel } from './fingers'
import { type Point, pointOf } from './point'
import { useViewState, ViewState } from './view_state'
import style from './zoom_surface.module.css'

const largest = 8
const keyFactor = 1.25
const keyStep = 60

const clamp = (value: number, most: number) => Math.max(-most, Math.min(most, value))

/** Not observable: it changes with every movement of a finger, and so writes directly to the element's style. */
class ZoomState extends ViewState {
  surface: HTMLElement | null = null
  content: HTMLElement | null = null
  /** The present or last touch moves the content, so it doesn't count as a press. */
  dragged = false
  #scale = 1
  #x = 0
  #y = 0
  readonly #fingers = new Fingers()

  /** Zooms around a point of the window: the content under it stays there. */
  zoom(factor: number, at?: Point) {
    if (!this.surface) return
    const { left, top, width, height } = this.surface.getBoundingClientRect()
    const x = at ? at.x - left - width / 2 : 0
    const y = at ? at.y - top - height / 2 : 0
    const scale = Math.min(largest, Math.max(1, this.#scale * factor))
    const growth = scale / this.#scale
    this.#scale = scale
    this.#moveTo(x - (x - this.#x) * growth, y - (y - this.#y) * growth)
  }

  move(x: number, y: number) {
    this.#moveTo(this.#x + x, this.#y + y)
  }

  touch(finger: number, at: Point) {
    this.dragged = this.#fingers.count > 0 // a second finger begins to zoom
    this.#fingers.touch(finger, at)
  }

  drag(finger: number, at: Point) {
    const change = this.#fingers.drag(finger, at, this.dragged)
    if (!change) return
    this.dragged = true
    this.move(change.x, change.y)
    this.zoom(change.zoom, change.middle)
  }

  release(finger: number) {
    this.#fingers.release(finger)
  }

  /** Moves the content, but never so far that its edges would leave a gap. */
  #moveTo(x: number, y: number) {
    if (!this.surface || !this.content) return
    const { clientWidth, clientHeight } = this.surface
    this.#x = clamp(x, ((this.#scale - 1) * clientWidth) / 2)
    this.#y = clamp(y, ((this.#scale - 1) * clientHeight) / 2)
    this.content.style.transform = `translate(${this.#x}px, ${this.#y}px) scale(${this.#scale})`
  }
}

const arrows: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [keyStep, 0],
  ArrowRight: [-keyStep, 0],
  ArrowUp: [0, keyStep],
  ArrowDown: [0, -keyStep],
}

interface ZoomSurfaceProps {
  readonly children: ReactNode
  /** Called for a press that neither moved nor zoomed the content. */
  readonly onPress?: () => void
}

export const ZoomSurface = ({ children, onPress }: ZoomSurfaceProps) => {
  const state = useViewState(() => new ZoomState())
  useEffect(() => followWheel(state.surface, (factor, at) => state.zoom(factor, at)), [state])
  const pressKey = (event: KeyboardEvent) => {
    const arrow = arrows[event.key]
    if (arrow) state.move(...arrow)
    else if (event.key === '+' || event.key === '=') state.zoom(keyFactor)
    else if (event.key === '-') state.zoom(1 / keyFactor)
    else return
    event.preventDefault()
  }
  const release = ({ pointerId }: PointerEvent) => state.release(pointerId)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the content has its own role and name; the keys only zoom and move
    <div
      ref={(element) => {
        state.surface = element
      }}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the element needs the focus to get the keys
      tabIndex={0}
      className={style.surface}
      onKeyDown={pressKey}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        state.touch(event.pointerId, pointOf(event))
      }}
      onPointerMove={(event) => state.drag(event.pointerId, pointOf(event))}
      onPointerUp={release}
      onPointerCancel={release}
      onClick={() => !state.dragged && onPress?.()}
    >
      <div
        ref={(element) => {
          state.content = element
        }}
        className={style.content}
      >
        {children}
      </div>
    </div>
  )
}
