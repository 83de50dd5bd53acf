/** Where a message list stands: at the newest message, at one that somebody reads, or at one that a key leads to. */
import { observable } from 'mobx'
import type { VirtualizerHandle } from 'virtua'
import { ViewState } from '../../toolkit/view_state'
import { keyOf, type Row } from './message_rows'

/** How long a message is marked to which somebody was led. */
export const markedFor = 1600

export interface MessageListEvents {
  /** The reader comes near the oldest message. */
  readonly onOldest?: () => void
  /** The reader is back at the newest one. */
  readonly onNewest?: () => void
  /** The keyboard goes back to the writing. */
  readonly onLeave: () => void
}

/** So near to its end a list counts as standing there, in pixels. */
const nearEnd = 40

const frameMs = 16

export class MessageListState extends ViewState {
  /** The message that the keyboard stands on. */
  @observable accessor current: string | undefined = undefined
  /** How far beyond the view rows are drawn, in pixels: at first little, to open at once, then enough to scroll fast. */
  @observable accessor margin = 200
  /** The newest message is in sight, and stays so when others come. */
  @observable accessor atNewest: boolean
  /** Rows have come or gone at the start, and the virtual list still measures everything from its end. */
  @observable accessor settling = false
  rows: readonly Row[] = []
  scroller: HTMLElement | null = null
  list: VirtualizerHandle | null = null
  /** From here the browser's own Tab goes on, past all that can be focused inside of the messages. */
  edgeAbove: HTMLElement | null = null
  edgeBelow: HTMLElement | null = null
  /** On the way to a message, which may begin at the newest one. */
  #jumping = false
  #offset = 0
  #focusing = false
  /** The keyboard is on its way past an edge, not into the list. */
  #goingOut = false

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

  follow(rows: readonly Row[]) {
    this.rows = rows
    this.keepAtNewest()
  }

  /** The rows or their sizes have changed: whoever is at the newest message stays there. */
  keepAtNewest() {
    const { scroller } = this
    if (!scroller) return
    // the browser tells only with the next frame that somebody has scrolled up: they aren't pulled back
    if (this.#isAbove(scroller)) this.atNewest = false
    if (this.atNewest) {
      scroller.scrollTop = scroller.scrollHeight
      this.#offset = scroller.scrollTop
    }
    // the virtual list moves on from where it last heard it was, and the browser tells it too late that this moved it, or not
    // at all where a row left above and a like one came below
    queueMicrotask(() => scroller.dispatchEvent(new Event('scroll')))
    if (scroller.scrollHeight <= scroller.clientHeight) this.events.onOldest?.()
  }

  /** Only somebody who scrolls up leaves the newest message; a list that grows doesn't take them away from it. */
  scrolled() {
    if (!this.scroller) return
    const { scrollTop, scrollHeight, clientHeight } = this.scroller
    if (scrollTop + clientHeight >= scrollHeight - nearEnd) this.atNewest = !this.#jumping
    else if (this.#isAbove(this.scroller)) this.atNewest = false
    this.#offset = scrollTop
    if (!this.atNewest && scrollTop < clientHeight) this.events.onOldest?.()
    if (this.atNewest && scrollHeight > 3 * clientHeight) this.events.onNewest?.()
  }

  /** The person has gone up from where the list last was. */
  #isAbove({ scrollTop, scrollHeight, clientHeight }: Element) {
    return scrollTop < this.#offset && scrollTop + clientHeight < scrollHeight - nearEnd
  }

  /** A jump is over when the list stands still. */
  stopped() {
    this.#jumping = false
    this.settling = false
    this.scrolled()
  }

  /** Goes to the newest message, as after sending one; so does the keyboard when it comes back. */
  toNewest() {
    this.atNewest = true
    this.#offset = 0
    this.current = undefined
    this.keepAtNewest()
  }

  show(messageId: string) {
    const index = this.rows.findIndex((row) => keyOf(row) === messageId)
    if (index < 0) return
    this.atNewest = false
    this.#jumping = true
    // the keyboard goes on from there
    this.#focusing = true
    this.current = messageId
    this.list?.scrollToIndex(index, { align: 'center' })
    // a list that is there already, or needs no scrolling, wouldn't say that it has stopped
    queueMicrotask(() => this.scroller?.dispatchEvent(new Event('scroll')))
  }

  /** Whoever comes from below comes to a message, not to the last of all buttons in view. */
  enterFromBelow() {
    if (!this.#goingOut) this.focus()
    this.#goingOut = false
  }

  /** Puts the keyboard on the message where it last was, at first on the newest. */
  focus() {
    const index = this.rows.findIndex((row) => keyOf(row) === this.current)
    this.#goTo(index < 0 ? this.rows.length - 1 : index)
  }

  /** The keyboard goes to the message, if that is why it is the current one. */
  focusOn(key: string | undefined) {
    if (!this.#focusing || key !== this.current) return
    const message = this.scroller?.querySelector<HTMLElement>(`[data-message="${key}"]`)
    // the list shows a row once it has measured it, and nothing hidden takes the focus
    const isHidden = !message?.checkVisibility({ visibilityProperty: true })
    this.#focusing = isHidden && this.rows.some((row) => keyOf(row) === key)
    if (this.#focusing) this.after(frameMs, () => this.focusOn(key))
    else message?.focus({ preventScroll: true })
  }

  /** Arrow keys go through the messages, Tab through what is inside of one and then out of the list. */
  pressKey(event: KeyboardEvent) {
    const { target, key, shiftKey } = event
    const message = target instanceof Element ? target.closest<HTMLElement>('[data-message]') : null
    if (!message) return
    // whoever presses keys faster than rows are drawn goes on from where the last one led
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
        // only the edge below leads into the list
        this.#goingOut = !shiftKey
        ;(shiftKey ? this.edgeAbove : this.edgeBelow)?.focus()
      }
    } else if (isWriting(event)) this.events.onLeave()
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

/** A letter typed on a message is meant for the composer. */
export const isWriting = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
