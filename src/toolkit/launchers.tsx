/**
 * Opens layers above the window's content: dialogs, sheets at the bottom edge, short notices and banners. Opening a dialog or
 * sheet returns a promise of the value that it is closed with, or of undefined.
 */
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import Drawer from '@mui/material/Drawer'
import LinearProgress from '@mui/material/LinearProgress'
import Snackbar from '@mui/material/Snackbar'
import { observable, observableRef, observableShallow, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { createContext, type ReactElement, type ReactNode, useContext } from 'react'
import { flushSync } from 'react-dom'
import { tr } from '../l10n/locales'
import type { Action } from './actions'
import { Guarded } from './guarded'
import { keepFocus } from './keep_focus'
import style from './launchers.module.css'
import { layout } from './layout'
import { motionOf } from './motion'
import { StoredFields } from './stored_fields'
import { Tooltip } from './tooltip'
import { TypedText } from './typed_text'
import { underWay } from './under_way'
import { useViewState } from './view_state'

type Close<T> = (value?: T) => void

interface DialogOptions {
  /** On small screens the dialog keeps its size instead of becoming a full page. */
  readonly floating?: boolean
  /** The name for screen readers, if the dialog has no title. */
  readonly label?: string
  /** The dialog may be wider than a form. */
  readonly wide?: boolean
  /** The dialog is a full page on large screens too. */
  readonly full?: boolean
  /** Neither a tap beside the dialog nor Escape closes it, because its content would be lost. */
  readonly stays?: boolean
}

interface LayerOptions {
  /** The layer covers the content below, which therefore doesn't count as read. */
  readonly coversWindow?: boolean
  /** The layer's content would be lost if it were closed by mistake. */
  readonly stays?: boolean
}

class Layer {
  /** False while the layer closes. It is removed when its animation has ended. */
  @observable accessor open = true
  /** The text fields in the layer. */
  readonly typed = new TypedText()

  constructor(
    readonly id: number,
    readonly options: LayerOptions,
    readonly draw: (open: boolean, remove: () => void) => ReactNode,
    /** Closes the layer without an answer. */
    readonly dismiss: () => void,
    /** Resolves the layer's promise with undefined. */
    readonly answerNothing: () => void,
    /** The element that had the focus when the layer was opened. */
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

interface NoticeContent {
  readonly text: string
  /** A button in the notice, such as "Undo". */
  readonly action?: Action
}

/** The layers above one window. */
export class Layers {
  @observableShallow accessor layers: Layer[] = []
  @observableRef accessor notice: Notice<NoticeContent> | undefined = undefined
  @observableRef accessor banner: Notice<ReactElement> | undefined = undefined
}

const aboveMainWindow = new Layers()

class Pages {
  @observableRef accessor head: ReactNode = undefined
}

const pages = new Pages()

/** Shows `head`, such as the line of a call, on top of every dialog that is a full page. Returns a function that removes it. */
export const showOnPages = (head: ReactNode) => {
  pages.head = head
  return () => {
    pages.head = undefined
  }
}

/** The layers above the window that the person is using. New ones open there. */
let activeLayers = aboveMainWindow

/** Chooses the window above which new layers open: the one that the person is using now. */
export const openDialogsIn = (layers = aboveMainWindow) => {
  activeLayers = layers
}

/** Whether a dialog, sheet or menu is open. */
export const isAnythingOpen = () => activeLayers.layers.some(({ open }) => open)

/** Whether a dialog or sheet covers the main window, so that the person doesn't see new messages there. */
export const isCovered = () => aboveMainWindow.layers.some(({ open, options }) => open && options.coversWindow)

/** Whether a layer above a window has unsaved content. */
export const holdsUnsaved = (above = aboveMainWindow) => above.layers.some((layer) => layer.open && layer.holdsUnsaved)

// the browser asks the person before it closes a page with unsaved content
window.addEventListener('beforeunload', (event) => {
  if (holdsUnsaved()) event.preventDefault()
})

/** Closes all dialogs, sheets and menus without an answer, the newest first. */
export const dismissLayers = (above = aboveMainWindow) => {
  for (const layer of above.layers.toReversed()) if (layer.open) layer.dismiss()
}

let lastId = 0

/**
 * A button that is disabled while its dialog is open can't get the focus when the dialog closes. This gives it the focus as
 * soon as it is enabled.
 */
const giveBackFocus = (opener: Element | null) => {
  if (!(opener instanceof HTMLElement) || !opener.matches(':disabled')) return
  const focusedBefore = document.activeElement
  const enabled = new MutationObserver(() => {
    if (opener.matches(':disabled')) return
    enabled.disconnect()
    const { activeElement } = document
    // not if the person has moved the focus in the meantime; if the button is in another dialog, that has taken it by itself
    if (activeElement === focusedBefore || activeElement?.contains(opener)) opener.focus()
  })
  enabled.observe(opener, { attributes: true, attributeFilter: ['disabled'] })
}

/** Whether the button was pressed a second time before its layer had opened and taken the focus. */
const isPressedTwice = (opener: Element | null) =>
  opener?.matches('button') && activeLayers.layers.some((layer) => layer.open && layer.opener === opener)

/**
 * Opens a layer. `draw` gets a function that closes it, whether it is still open, and `remove`, to call when its closing
 * animation has ended.
 */
export const launch = <T,>(
  draw: (close: Close<T>, open: boolean, remove: () => void) => ReactNode,
  options: LayerOptions = {},
) =>
  new Promise<T | undefined>((resolve) => {
    const opener = document.activeElement
    if (isPressedTwice(opener)) {
      resolve(undefined)
      return
    }
    const close: Close<T> = (value) => {
      // closes the layer before the promise resolves: closing returns the focus to where it was, and the caller may then move
      // it
      flushSync(() => {
        layer.open = false
      })
      giveBackFocus(opener)
      resolve(value)
    }
    const layer = new Layer(
      ++lastId,
      options,
      (open, remove) => draw(close, open, remove),
      () => close(),
      () => resolve(undefined),
      opener,
    )
    activeLayers.layers.push(layer)
  })

export const showDialog = <T,>(render: (close: Close<T>) => ReactNode, options: DialogOptions = {}) =>
  launch<T>(
    (close, open, remove) => (
      <DialogLayer open={open} remove={remove} {...options}>
        <Guarded>{render(close)}</Guarded>
      </DialogLayer>
    ),
    { coversWindow: true, stays: options.stays },
  )

const LayerContext = createContext<Layer | undefined>(undefined)

const nothing = () => {}

/** Returns a function that closes the dialog around a view without an answer. */
export const useDismiss = () => useContext(LayerContext)?.dismiss ?? nothing

/**
 * For a dialog that stays open after saving. Returns a function that marks the texts in its fields as saved: the dialog then
 * closes without protecting them.
 */
export const useMarkSaved = () => useContext(LayerContext)?.typed.markSaved ?? nothing

/**
 * For a dialog with long texts: stores these fields of its state, so that they survive a restart until the dialog is sent or
 * closed. `key` names what is written and where, so that the texts appear only there.
 */
export const useStored = <S extends object>(state: S, key: string, names: readonly (keyof S)[]) => {
  const layer = useContext(LayerContext)
  const isClosed = () => layer?.open === false
  useViewState(() => {
    const fields = new StoredFields(state, key, names, isClosed)
    if (layer) layer.typed.stored = fields
    return fields
  })
}

const IsPage = createContext(false)

/** Whether the dialog around a view is a full page. */
export const useIsPage = () => useContext(IsPage)

interface LayerProps {
  readonly open: boolean
  readonly remove: () => void
  readonly children: ReactNode
}

const DialogLayer = observer(({ open, remove, floating, label, wide, full, children }: LayerProps & DialogOptions) => {
  const page = full || (layout.isCompact && !floating)
  const layer = useContext(LayerContext)
  return (
    <Dialog
      open={open}
      ref={layer?.typed.watch}
      // a tap beside the dialog or Escape may be a mistake, and unsaved text would be lost
      onClose={() => layer?.holdsUnsaved || layer?.dismiss()}
      fullScreen={page}
      maxWidth={false}
      transitionDuration={page ? 0 : motionOf('dialog')}
      slotProps={{
        transition: { onExited: remove },
        paper: {
          ref: keepFocus,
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

/** Opens a sheet at the bottom edge. `label` is its name for screen readers. */
export const showSheet = <T,>(render: (close: Close<T>) => ReactNode, label?: string) =>
  launch<T>(
    (close, open, remove) => (
      <Drawer
        className={style.sheetLayer}
        anchor="bottom"
        open={open}
        onClose={() => close()}
        transitionDuration={motionOf('sheet')}
        slotProps={{ transition: { onExited: remove }, paper: { 'aria-label': label, className: style.sheet } }}
      >
        <Guarded>{render(close)}</Guarded>
      </Drawer>
    ),
    { coversWindow: true },
  )

/** Shows a short notice for as long as it takes to read it. A new notice replaces the current one. */
export const showNotice = (text: string, action?: Action) => {
  activeLayers.notice = { id: ++lastId, content: { text, action }, seconds: Math.max(action ? 8 : 4, text.length / 15) }
}

/** Shows a view as a banner for a few seconds. Returns a function that removes it, unless a newer banner has replaced it. */
export const showBanner = (banner: ReactElement) => {
  const above = activeLayers
  const id = ++lastId
  above.banner = { id, content: banner, seconds: 4 }
  return () => {
    if (above.banner?.id === id) closeBanner(above)
  }
}

export const closeBanner = (above = activeLayers) => {
  above.banner = undefined
}

/** Removes all layers without animation, as when the account is removed. Their promises resolve with undefined. */
export const removeLayers = (above = aboveMainWindow) => {
  const { layers } = above
  runInAction(() => {
    above.layers = []
    above.notice = undefined
    above.banner = undefined
  })
  for (const layer of layers) layer.answerNothing()
}

/** The common settings of notices and banners. */
const barOf = (seconds: number, close: () => void) =>
  ({
    anchorOrigin: { vertical: 'top', horizontal: 'center' },
    autoHideDuration: seconds * 1000,
    transitionDuration: motionOf('menu'),
    onClose: (_event: unknown, reason: string) => {
      if (reason !== 'clickaway') close()
    },
  }) as const

/** Draws all layers of a window. Each window has one. */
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
          // in the corner below the headers, where it covers neither titles nor buttons
          anchorOrigin={{ vertical: 'top', horizontal: 'right' }}
          className={style.banner}
        >
          {banner.content}
        </Snackbar>
      )}
      {underWay.isAnything && <LinearProgress aria-label={tr.actionLoading} className={style.underWay} />}
      <Tooltip />
    </>
  )
})

const LayerFrame = observer(({ layer, above }: { readonly layer: Layer; readonly above: Layers }) => (
  <LayerContext value={layer}>
    {layer.draw(layer.open, () => {
      above.layers = above.layers.filter((other) => other !== layer)
    })}
  </LayerContext>
))
