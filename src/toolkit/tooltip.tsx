/**
 * The one tooltip of a window. It shows the `data-tip` of whatever a pointer rests on or the keyboard reaches, so that a row
 * of a long list pays nothing for it. `data-tip-side` is for lists along the left edge.
 */
import { Owner } from '../platform/owner'
import style from './tooltip.module.css'

const restsAfter = 400
const space = 8

const within = (at: number, size: number, room: number) => Math.max(space, Math.min(at, room - size - space))

const put = (tooltip: HTMLElement, target: Element, beside: boolean) => {
  const { left, right, top, bottom } = target.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height, ownerDocument } = tooltip
  const room = ownerDocument.documentElement
  const under = bottom + space + height < room.clientHeight ? bottom + space : top - space - height
  const x = beside ? right + space : within((left + right - width) / 2, width, room.clientWidth)
  const y = beside ? within((top + bottom - height) / 2, height, room.clientHeight) : under
  tooltip.style.translate = `${x}px ${y}px`
}

/** Follows pointer and keyboard in the tooltip's own document; the answer ends it. */
const follow = (tooltip: HTMLElement) => {
  const page = tooltip.ownerDocument
  // a second window has classes of its own
  const { Element } = page.defaultView ?? window
  const owner = new Owner()
  let target: HTMLElement | null = null
  let stopWaiting = () => {}

  const show = () => {
    const text = target?.dataset.tip
    if (!target?.isConnected || !text) return
    tooltip.textContent = text
    tooltip.showPopover()
    put(tooltip, target, target.dataset.tipSide !== undefined)
  }

  const hide = () => {
    stopWaiting()
    target = null
    if (tooltip.matches(':popover-open')) tooltip.hidePopover()
  }

  const lookAt = (element: EventTarget | null, delay: number) => {
    const next = element instanceof Element ? element.closest<HTMLElement>('[data-tip]') : null
    if (next === target) return
    hide()
    target = next
    if (next) stopWaiting = owner.after(delay, show)
  }

  owner.listen(page, 'pointerover', (event) => event.pointerType !== 'touch' && lookAt(event.target, restsAfter))
  owner.listen(page, 'focusin', ({ target }) => {
    if (target instanceof Element && target.matches(':focus-visible')) lookAt(target, 0)
  })
  for (const type of ['pointerdown', 'keydown', 'wheel', 'focusout'] as const) owner.listen(page, type, hide)
  owner.listen(page.documentElement, 'pointerleave', hide)
  return () => owner.dispose()
}

/** Nobody is read the same twice: what has a tip has a name, too. */
export const Tooltip = () => (
  <div
    aria-hidden
    popover="manual"
    className={style.tooltip}
    ref={(tooltip) => (tooltip ? follow(tooltip) : undefined)}
  />
)
