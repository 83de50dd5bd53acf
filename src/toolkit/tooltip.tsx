/**
 * The tooltip of a window: there is only one, so that the rows of long lists need none of their own. It shows the `data-tip` of
 * the element under the pointer or with the keyboard's focus, and with `data-tip-side` beside the element, for lists at the
 * left edge.
 */
import { Owner } from '../platform/owner'
import style from './tooltip.module.css'

const hoverDelayMs = 400
const space = 8

const within = (at: number, size: number, room: number) => Math.max(space, Math.min(at, room - size - space))

const position = (tooltip: HTMLElement, target: Element, beside: boolean) => {
  const { left, right, top, bottom } = target.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height, ownerDocument } = tooltip
  const room = ownerDocument.documentElement
  const under = bottom + space + height < room.clientHeight ? bottom + space : top - space - height
  const x = beside ? right + space : within((left + right - width) / 2, width, room.clientWidth)
  const y = beside ? within((top + bottom - height) / 2, height, room.clientHeight) : under
  tooltip.style.translate = `${x}px ${y}px`
}

/** Shows the tooltip as pointer and focus move in its document. Returns a function that ends this. */
const follow = (tooltip: HTMLElement) => {
  const page = tooltip.ownerDocument
  // each window has its own class `Element`, and `instanceof` fails with that of another window
  const { Element } = page.defaultView ?? window
  const owner = new Owner()
  let target: HTMLElement | null = null
  let stopWaiting = () => {}

  const show = () => {
    const text = target?.dataset.tip
    if (!target?.isConnected || !text) return
    tooltip.textContent = text
    tooltip.showPopover()
    position(tooltip, target, target.dataset.tipSide !== undefined)
  }

  const hide = () => {
    stopWaiting()
    target = null
    if (tooltip.matches(':popover-open')) tooltip.hidePopover()
  }

  const showFor = (element: EventTarget | null, delay: number) => {
    const next = element instanceof Element ? element.closest<HTMLElement>('[data-tip]') : null
    if (next === target) return
    hide()
    target = next
    if (next) stopWaiting = owner.after(delay, show)
  }

  owner.listen(page, 'pointerover', (event) => event.pointerType !== 'touch' && showFor(event.target, hoverDelayMs))
  owner.listen(page, 'focusin', ({ target }) => {
    if (target instanceof Element && target.matches(':focus-visible')) showFor(target, 0)
  })
  for (const type of ['pointerdown', 'keydown', 'wheel', 'focusout'] as const) owner.listen(page, type, hide)
  owner.listen(page.documentElement, 'pointerleave', hide)
  return () => owner.dispose()
}

/** Hidden from screen readers: every element with a tip also has a name, which would be read twice. */
export const Tooltip = () => (
  <div
    aria-hidden
    popover="manual"
    className={style.tooltip}
    ref={(tooltip) => (tooltip ? follow(tooltip) : undefined)}
  />
)
