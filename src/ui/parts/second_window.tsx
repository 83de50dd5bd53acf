/**
 * A second window, which the main one draws and shares its core with. It never loads the application's address, because the
 * host would take that for a second start. It closes with the main window. Code runs in the main window, where
 * `instanceof HTMLElement` is false for elements of this one: each window has its own `HTMLElement`.
 */
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { IdleWatch } from '../../background/idle_watch'
import { addWindow } from '../../platform/own_windows'
import { Owner } from '../../platform/owner'
import { Layers, openDialogsIn, removeLayers } from '../../toolkit/launchers'
import { WindowFrame } from './window_frame'

interface WindowOptions {
  readonly width: number
  readonly height: number
  /** Called however the window is closed. */
  readonly onClosed?: () => void
}

/** Copies the main window's style sheets, including those that views add later. */
const copyStyles = (sheets: Iterable<Node>, page: Document) => {
  for (const sheet of sheets) {
    // the styles of the controls are created by `WindowFrame`, for each window
    if (!(sheet instanceof HTMLElement) || sheet.dataset.emotion !== undefined) continue
    if (!sheet.matches('style, link[rel=stylesheet]')) continue
    const copy = page.importNode(sheet, true)
    if (sheet instanceof HTMLLinkElement) copy.setAttribute('href', sheet.href)
    page.head.append(copy)
  }
}

/** Copies the attributes and styles of the root element, such as colours, text size and language. */
const copyRootStyle = ({ documentElement: to }: Document) => {
  const { documentElement: from } = document
  for (const { name, value } of from.attributes) if (name !== 'style') to.setAttribute(name, value)
  for (const name of to.getAttributeNames()) if (!from.hasAttribute(name)) to.removeAttribute(name)
  // copied as properties, because the page's security policy refuses a style attribute
  to.style.cssText = from.style.cssText
}

export class SecondWindow extends Owner {
  static readonly #all = new Set<SecondWindow>()
  readonly #layers = new Layers()

  private constructor(
    private readonly opened: Window,
    view: ReactNode,
    { onClosed }: WindowOptions,
  ) {
    super()
    const page = opened.document
    copyStyles(document.head.children, page)
    copyRootStyle(page)
    const styles = new MutationObserver((changes) => {
      for (const { addedNodes } of changes) copyStyles(addedNodes, page)
    })
    styles.observe(document.head, { childList: true })
    this.own(() => styles.disconnect())
    const rootStyle = new MutationObserver(() => copyRootStyle(page))
    rootStyle.observe(document.documentElement, { attributes: true })
    this.own(() => rootStyle.disconnect())

    // dialogs and menus open in the window that the person has used last: this one or the main one
    for (const use of ['focus', 'pointerdown', 'keydown'] as const) {
      this.listen(opened, use, () => openDialogsIn(this.#layers))
      this.listen(window, use, () => openDialogsIn())
    }
    this.own(IdleWatch.watch(opened))
    // so that shortcuts such as push-to-talk work here too
    this.own(addWindow(opened))
    SecondWindow.#all.add(this)
    this.own(() => SecondWindow.#all.delete(this))
    this.listen(window, 'pagehide', () => this.close())
    this.listen(opened, 'pagehide', () => this.close())

    const container = page.createElement('div')
    container.id = 'root'
    page.body.append(container)
    const root = createRoot(container)
    root.render(
      <WindowFrame page={page} layers={this.#layers}>
        {view}
      </WindowFrame>,
    )
    this.own(() => {
      openDialogsIn()
      removeLayers(this.#layers)
      root.unmount()
      opened.close()
      onClosed?.()
    })
  }

  /** The person can see a second window, whether or not the main one is hidden. */
  static get isAnyVisible() {
    return [...SecondWindow.#all].some(({ opened }) => opened.document.visibilityState === 'visible')
  }

  /** Draws a view in a window of its own, its `<title>` included. Returns undefined if the browser allows no second window. */
  static open(view: ReactNode, options: WindowOptions) {
    const { width, height } = options
    const opened = window.open('', '', `popup,width=${width},height=${height}`)
    return opened ? new SecondWindow(opened, view, options) : undefined
  }

  /** Brings the window to the front. */
  focus() {
    this.opened.focus()
  }

  close() {
    this.dispose()
  }

  /** Closes the window when `owner` is disposed. */
  closeWith(owner: Owner) {
    this.own(owner.own(() => this.close()))
  }
}
