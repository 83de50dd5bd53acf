/**
 * Opens what lies above the screen: dialogs, sheets from the bottom edge, short notices and banners. A dialog or sheet
 * answers a promise with the value it was closed with, or with nothing.
 */
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import Drawer from '@mui/material/Drawer'
import Snackbar from '@mui/material/Snackbar'
import { observable, observableRef, observableShallow, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { createContext, type ReactElement, type ReactNode, useContext } from 'react'
import { flushSync } from 'react-dom'
import type { Action } from './actions'
import { Guarded } from './guarded'
import { keepPlace } from './keep_place'
import style from './launchers.module.css'
import { layout } from './layout'
import { motionOf } from './motion'
import { StoredFields } from './stored_fields'
import { Tooltip } from './tooltip'
import { TypedText } from './typed_text'
import { useViewState } from './view_state'

type Close<T> = (value?: T) => void

interface DialogOptions {
  /** It keeps its own size instead of becoming a page on small screens. */
  readonly floating?: boolean
  /** What a screen reader calls it, where no title stands in it. */
  readonly label?: string
  /** For what needs more room than a form. */
  readonly wide?: boolean
  /** A page of its own on large screens too. */
  readonly full?: boolean
  /** Neither a tap beside it nor Escape closes it: what it shows or holds would be lost. */
  readonly stays?: boolean
}

interface LayerOptions {
  /** Whoever looks at it doesn't read what lies below. */
  readonly covers?: boolean
  /** What it shows or holds would be lost with it. */
  readonly stays?: boolean
}

class Layer {
  /** One that closes stays until it has left the screen. */
  @observable accessor open = true
  /** What is written in it. */
  readonly typed = new TypedText()

  constructor(
    readonly id: number,
    readonly options: LayerOptions,
    readonly draw: (open: boolean, gone: () => void) => ReactNode,
    /** Closes it without an answer. */
    readonly dismiss: () => void,
    /** Whoever waits for an answer gets nothing. */
    readonly answerNothing: () => void,
    /** What had the focus before. */
    readonly opener: Element | null,
  ) {}

  get holdsUnsaved() {
    return this.options.stays === true || this.typed.isChanged
  }
}

interface Notice<T> {
  readonly id: number
  readonly content: T
  readonly seconds: number
}

interface Told {
  readonly text: string
  /** What the person can do about it. */
  readonly action?: Action
}

/** What lies above one window. */
export class Layers {
  @observableShallow accessor layers: Layer[] = []
  @observableRef accessor notice: Notice<Told> | undefined = undefined
  @observableRef accessor banner: Notice<ReactElement> | undefined = undefined
}

const aboveMainWindow = new Layers()

class Pages {
  @observableRef accessor head: ReactNode = undefined
}

const pages = new Pages()

/** From now on this stands at the top of every page that covers the screen. Answers what takes it away. */
export const showOnPages = (head: ReactNode) => {
  pages.head = head
  return () => {
    pages.head = undefined
  }
}

let shown = aboveMainWindow

/** From now on everything opens above this window: the one in which the person is at work. */
export const openAbove = (window = aboveMainWindow) => {
  shown = window
}

/** A dialog, sheet or menu waits for an answer. */
export const isAnythingOpen = () => shown.layers.some(({ open }) => open)

/** Something lies above the main window that whoever looks at it reads instead. */
export const isCovered = () => aboveMainWindow.layers.some(({ open, options }) => open && options.covers)

/** Something above a window would be lost with its dialog. */
export const holdsUnsaved = (above = aboveMainWindow) => above.layers.some((layer) => layer.open && layer.holdsUnsaved)

// the browser asks before a dialog with something unsaved goes with the page
window.addEventListener('beforeunload', (event) => {
  if (holdsUnsaved()) event.preventDefault()
})

/** Closes all dialogs, sheets and menus, as each of them would without an answer. */
export const dismissLayers = (above = aboveMainWindow) => {
  for (const layer of above.layers.toReversed()) if (layer.open) layer.dismiss()
}

let lastId = 0

/** A button that waits for the answer takes no focus; it has it again as soon as it can. */
const giveBackFocus = (opener: Element | null) => {
  if (!(opener instanceof HTMLElement) || !opener.matches(':disabled')) return
  const leftAt = document.activeElement
  const enabled = new MutationObserver(() => {
    if (opener.matches(':disabled')) return
    enabled.disconnect()
    const { activeElement } = document
    // else the person has gone on elsewhere
    if (activeElement === leftAt || activeElement?.contains(opener)) opener.focus()
  })
  enabled.observe(opener, { attributes: true, attributeFilter: ['disabled'] })
}

/** The button was pressed once more before its layer was there to take the focus. */
const isPressedTwice = (opener: Element | null) =>
  opener?.matches('button') && shown.layers.some((layer) => layer.open && layer.opener === opener)

/**
 * Puts up a layer until it is closed. `draw` gets the function that closes it, whether it is still open, and what to call
 * when it has left the screen.
 */
export const launch = <T,>(
  draw: (close: Close<T>, open: boolean, gone: () => void) => ReactNode,
  options: LayerOptions = {},
) =>
  new Promise<T | undefined>((resolve) => {
    const opener = document.activeElement
    if (isPressedTwice(opener)) {
      resolve(undefined)
      return
    }
    const close: Close<T> = (value) => {
      // a layer gives the focus back where it was: whoever waits for the answer may then take it elsewhere
      flushSync(() => {
        layer.open = false
      })
      giveBackFocus(opener)
      resolve(value)
    }
    const layer = new Layer(
      ++lastId,
      options,
      (open, gone) => draw(close, open, gone),
      () => close(),
      () => resolve(undefined),
      opener,
    )
    shown.layers.push(layer)
  })

export const showDialog = <T,>(render: (close: Close<T>) => ReactNode, options: DialogOptions = {}) =>
  launch<T>(
    (close, open, gone) => (
      <DialogLayer open={open} gone={gone} {...options}>
        <Guarded>{render(close)}</Guarded>
      </DialogLayer>
    ),
    { covers: true, stays: options.stays },
  )

const AroundView = createContext<Layer | undefined>(undefined)

const nothing = () => {}

/** Closes the dialog around a view as its own button does. */
export const useDismiss = () => useContext(AroundView)?.dismiss ?? nothing

/** For a dialog that stays open when it has saved what was written: from then on it closes as if nothing had been. */
export const useKeepTyped = () => useContext(AroundView)?.typed.keep ?? nothing

/**
 * For a dialog that takes long to write: these fields of its state stay over restarts, until it is sent or closed. `key` says
 * what is written there, and where, so that it comes back in no other place.
 */
export const useStored = <S extends object>(state: S, key: string, names: readonly (keyof S)[]) => {
  const layer = useContext(AroundView)
  useViewState(() => {
    const fields = new StoredFields(state, key, names, () => layer?.open !== false)
    if (layer) layer.typed.stored = fields
    return fields
  })
}

const IsPage = createContext(false)

/** The dialog around a view is a page of its own. */
export const useIsPage = () => useContext(IsPage)

interface LayerProps {
  readonly open: boolean
  readonly gone: () => void
  readonly children: ReactNode
}

const DialogLayer = observer(({ open, gone, floating, label, wide, full, children }: LayerProps & DialogOptions) => {
  const page = full || (layout.isCompact && !floating)
  const layer = useContext(AroundView)
  return (
    <Dialog
      open={open}
      ref={layer?.typed.watch}
      // a tap beside it or Escape may be a mistake, and would throw away what was written
      onClose={() => layer?.holdsUnsaved || layer?.dismiss()}
      fullScreen={page}
      maxWidth={false}
      transitionDuration={page ? 0 : motionOf('dialog')}
      slotProps={{
        transition: { onExited: gone },
        paper: {
          ref: keepPlace,
          'aria-label': label,
          className: page ? style.page : `${style.dialog} ${wide ? style.wide : ''}`,
        },
      }}
    >
      {page && pages.head}
      <IsPage value={page}>{children}</IsPage>
    </Dialog>
  )
})

/** A sheet stands on the bottom edge and is at most 90 % high. The label is read aloud. */
export const showSheet = <T,>(render: (close: Close<T>) => ReactNode, label?: string) =>
  launch<T>(
    (close, open, gone) => (
      <Drawer
        className={style.sheetLayer}
        anchor="bottom"
        open={open}
        onClose={() => close()}
        transitionDuration={motionOf('sheet')}
        slotProps={{ transition: { onExited: gone }, paper: { 'aria-label': label, className: style.sheet } }}
      >
        <Guarded>{render(close)}</Guarded>
      </Drawer>
    ),
    { covers: true },
  )

/** A short notice, there for as long as it takes to read it; a new one takes the place of the one that is shown. */
export const showNotice = (text: string, action?: Action) => {
  shown.notice = { id: ++lastId, content: { text, action }, seconds: Math.max(action ? 8 : 4, text.length / 15) }
}

/** The same at the top, with a view of its own. Answers what takes it away, and no other that came after it. */
export const showBanner = (banner: ReactElement) => {
  const above = shown
  const id = ++lastId
  above.banner = { id, content: banner, seconds: 4 }
  return () => {
    if (above.banner?.id === id) closeBanner(above)
  }
}

export const closeBanner = (above = shown) => {
  above.banner = undefined
}

/** Takes everything down at once, as when the account goes; whoever waits for an answer gets nothing. */
export const closeLayers = (above = aboveMainWindow) => {
  const { layers } = above
  runInAction(() => {
    above.layers = []
    above.notice = undefined
    above.banner = undefined
  })
  for (const layer of layers) layer.answerNothing()
}

/** What notices and banners have in common. */
const barOf = (seconds: number, close: () => void) =>
  ({
    anchorOrigin: { vertical: 'top', horizontal: 'center' },
    autoHideDuration: seconds * 1000,
    transitionDuration: motionOf('menu'),
    onClose: (_event: unknown, reason: string) => {
      if (reason !== 'clickaway') close()
    },
  }) as const

/** Drawn once in each window, above everything else. */
export const LayerHost = observer(({ above = aboveMainWindow }: { readonly above?: Layers }) => {
  const { layers, notice, banner } = above
  const closeNotice = () => {
    above.notice = undefined
  }
  const { text, action } = notice?.content ?? {}
  const act = () => {
    closeNotice()
    action?.run()
  }
  return (
    <>
      {layers.map((layer) => (
        <LayerFrame key={layer.id} layer={layer} above={above} />
      ))}
      <Snackbar
        key={notice?.id}
        open={notice !== undefined}
        message={text}
        action={
          action && (
            <Button size="small" data-key={action.key} onClick={act}>
              {action.label}
            </Button>
          )
        }
        className={style.notice}
        slotProps={{ content: { className: style.noticeText } }}
        {...barOf(notice?.seconds ?? 0, closeNotice)}
      />
      {banner && (
        <Snackbar
          key={banner.id}
          open
          {...barOf(banner.seconds, () => closeBanner(above))}
          // in the corner, under the headers, it covers no title and no button of theirs
          anchorOrigin={{ vertical: 'top', horizontal: 'right' }}
          className={style.banner}
        >
          {banner.content}
        </Snackbar>
      )}
      <Tooltip />
    </>
  )
})

const LayerFrame = observer(({ layer, above }: { readonly layer: Layer; readonly above: Layers }) => (
  <AroundView value={layer}>
    {layer.draw(layer.open, () => {
      above.layers = above.layers.filter((other) => other !== layer)
    })}
  </AroundView>
))
