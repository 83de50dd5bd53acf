/** The scroll position of a message list, and which message has the focus. */
import { observable } from 'mobx'
import type { VirtualizerHandle } from 'virtua'
import { ViewState } from '../../toolkit/view_state'
import { keyOf, type Row } from './message_rows'

/** How long a message is highlighted after a jump to it. */
export const highlightMs = 1600

export interface MessageListEvents {
  /** The person has scrolled near the oldest message. */
  readonly onOldest?: () => void
  /** The list is back at the newest message, and much longer than its visible part: fewer messages would do. */
  readonly onNewest?: () => void
  /** The focus should move to the composer. */
  readonly onLeave: () => void
}

/** At this distance from its end, in pixels, the list counts as being at the newest message. */
const nearEnd = 40

const frameMs = 16

export class MessageListState extends ViewState {
  /** The key of the message that has the focus, or had it last. */
  @observable accessor current: string | undefined = undefined
  /**
   * How far beyond the visible part rows are drawn, in pixels. Little at first, so that the list opens fast, then enough for
   * fast scrolling.
   */
  @observable accessor margin = 200
  /** The newest message is in view. The list then follows new messages. */
  @observable accessor atNewest: boolean
  /** Rows were added or removed at the start, and the virtual list still measures its position from the end. */
  @observable accessor settling = false
  rows: readonly Row[] = []
  scroller: HTMLElement | null = null
  list: VirtualizerHandle | null = null
  /**
   * Elements before and after the list. Tab puts the focus on one of them, so that the browser's next stop is outside of the
   * list, and not a button in another message.
   */
  edgeAbove: HTMLElement | null = null
  edgeBelow: HTMLElement | null = null
  /** The list is scrolling to a message. It doesn't count as being at the newest one until it has stopped. */
  #jumping = false
  /** The list's `scrollTop` and `scrollHeight` after its last movement. */
  #offset = 0
  #height = 0
  /** A key or a jump has led to `current`, but it isn't drawn yet, so it doesn't have the focus. */
  #focusing = false
  /** The focus is leaving the list through `edgeBelow`, which must not lead back into the list then. */
  #leavingBelow = false

  constructor(
    readonly events: MessageListEvents,
    { atNewest }: { readonly atNewest: boolean },
  ) {
    super()
    this.atNewest = atNewest
  }

  override start() {
    this.after(300, () => {
      this.margin = 1200
    })
  }

  setRows(rows: readonly Row[]) {
    this.rows = rows
    this.keepAtNewest()
  }

  /** Called when the rows or their sizes have changed. A list that was at the newest message stays there. */
  keepAtNewest() {
    const { scroller } = this
    if (!scroller) return
    // the browser reports scrolling only with the next frame: a person who has just scrolled up must not be pulled back
    if (this.#hasScrolledUp(scroller)) this.atNewest = false
    if (this.atNewest) {
      scroller.scrollTop = scroller.scrollHeight
      this.#rememberPosition(scroller)
    }
    // makes the virtual list read its position now: the browser reports this movement too late, or not at all if a row was
    // removed above and one of the same height was added below
    queueMicrotask(() => scroller.dispatchEvent(new Event('scroll')))
    // a list that fits into the window can't be scrolled to its oldest message
    if (scroller.scrollHeight <= scroller.clientHeight) this.events.onOldest?.()
  }

  /** The list only leaves the newest message if the person scrolls up, not if the list grows. */
  onScroll() {
    if (!this.scroller) return
    const { scrollTop, scrollHeight, clientHeight } = this.scroller
    if (scrollTop + clientHeight >= scrollHeight - nearEnd) this.atNewest = !this.#jumping
    else if (this.#hasScrolledUp(this.scroller)) this.atNewest = false
    else if (this.atNewest) this.scroller.scrollTop = scrollHeight
    this.#rememberPosition(this.scroller)
    if (!this.atNewest && scrollTop < clientHeight) this.events.onOldest?.()
    if (this.atNewest && scrollHeight > 3 * clientHeight) this.events.onNewest?.()
  }

  #rememberPosition({ scrollTop, scrollHeight }: Element) {
    this.#offset = scrollTop
    this.#height = scrollHeight
  }

  /**
   * Whether the person has scrolled up from the list's last position. A list that gets lower, as on a phone that is turned, moves
   * up by itself.
   */
  #hasScrolledUp({ scrollTop, scrollHeight, clientHeight }: Element) {
    const hasMoved = scrollTop < this.#offset && scrollHeight >= this.#height
    return hasMoved && scrollTop + clientHeight < scrollHeight - nearEnd
  }

  /** Called when the list has stopped moving. This ends a jump. */
  onScrollEnd() {
    this.#jumping = false
    this.settling = false
    this.onScroll()
  }

  /** Scrolls to the newest message, as after sending one. The next `focus` begins there too. */
  toNewest() {
    this.atNewest = true
    // otherwise `keepAtNewest` would take this for a list that the person has just scrolled up
    this.#offset = 0
    this.current = undefined
    this.keepAtNewest()
  }

  /** Scrolls to a message and gives it the focus, so that arrow keys continue from there. */
  jumpTo(messageId: string) {
    const index = this.rows.findIndex((row) => keyOf(row) === messageId)
    if (index < 0) return
    this.atNewest = false
    this.#jumping = true
    this.#focusing = true
    this.current = messageId
    this.list?.scrollToIndex(index, { align: 'center' })
    // a list that needs no scrolling wouldn't report that it has stopped
    queueMicrotask(() => this.scroller?.dispatchEvent(new Event('scroll')))
  }

  /** Called when the focus comes from below. It goes to a message, not to the last visible button. */
  enterFromBelow() {
    if (!this.#leavingBelow) this.focus()
    this.#leavingBelow = false
  }

  /** Moves the focus to the message that had it last, at first to the newest. */
  focus() {
    const index = this.rows.findIndex((row) => keyOf(row) === this.current)
    this.#goTo(index < 0 ? this.rows.length - 1 : index)
  }

  /** Gives a message the focus if a key or a jump has led to it. Tries again in each frame until the row is drawn. */
  focusOn(key: string | undefined) {
    if (!this.#focusing || key !== this.current) return
    const message = this.scroller?.querySelector<HTMLElement>(`[data-message="${CSS.escape(key ?? '')}"]`)
    // the list hides a row until it has measured it, and hidden elements can't get the focus
    const isHidden = !message?.checkVisibility({ visibilityProperty: true })
    this.#focusing = isHidden && this.rows.some((row) => keyOf(row) === key)
    if (this.#focusing) this.after(frameMs, () => this.focusOn(key))
    else message?.focus({ preventScroll: true })
  }

  /** Arrow keys move from message to message. Tab moves through the buttons of one message, and then out of the list. */
  pressKey(event: KeyboardEvent) {
    const { target, key, shiftKey } = event
    const message = target instanceof Element ? target.closest<HTMLElement>('[data-message]') : null
    if (!message) return
    // if keys are pressed faster than rows are drawn, continue from the row that the last key has led to
    const from = this.#focusing ? this.current : message.dataset.message
    const index = this.rows.findIndex((row) => keyOf(row) === from)
    const goal = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: this.rows.length - 1 }[key]
    if (goal !== undefined) {
      event.preventDefault()
      if (goal < this.rows.length) this.#goTo(goal)
      else this.events.onLeave()
    } else if (key === 'Escape') {
      event.preventDefault()
      this.events.onLeave()
    } else if (key === 'Tab') {
      const inside = message.querySelectorAll('a, button:not([tabindex="-1"], :disabled), [tabindex="0"]')
      if (target === (shiftKey ? message : (inside.item(inside.length - 1) ?? message))) {
        // only the edge below leads back into the list
        this.#leavingBelow = !shiftKey
        ;(shiftKey ? this.edgeAbove : this.edgeBelow)?.focus()
      }
    } else if (typesCharacter(event)) this.events.onLeave()
  }

  #goTo(index: number) {
    const row = this.rows[Math.max(0, index)]
    if (!row) return
    this.#focusing = true
    this.list?.scrollToIndex(Math.max(0, index), { align: 'nearest' })
    if (this.current === keyOf(row)) this.focusOn(this.current)
    else this.current = keyOf(row)
  }
}

/** Whether a key types a character, which then goes to the composer. The space bar presses buttons. */
export const typesCharacter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
