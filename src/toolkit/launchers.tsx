/**
 * Opens what lies above the screen: dialogs, menus at a point, sheets from the bottom edge, short notices and banners. A
 * dialog or sheet answers a promise with the value it was closed with, or with nothing.
 */
import CheckIcon from '@mui/icons-material/CheckRounded'
import Dialog from '@mui/material/Dialog'
import Drawer from '@mui/material/Drawer'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import ListSubheader from '@mui/material/ListSubheader'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import MenuList from '@mui/material/MenuList'
import Snackbar from '@mui/material/Snackbar'
import { action, observableRef, observableShallow, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { createContext, type ReactElement, type ReactNode, useContext } from 'react'
import { flushSync } from 'react-dom'
import type { Action } from './actions'
import style from './launchers.module.css'
import { layout } from './layout'
import { motionOf } from './motion'

type Close<T> = (value?: T) => void

export interface DialogOptions {
  /** Neither a tap outside nor Escape closes it: the dialog itself decides. */
  readonly persistent?: boolean
  /** It keeps its own size instead of becoming a page on small screens. */
  readonly floating?: boolean
  /** What a screen reader calls it, where no title stands in it. */
  readonly label?: string
  /** For dialogs that show things side by side. */
  readonly wide?: boolean
}

export interface Point {
  readonly x: number
  readonly y: number
}

interface Layer {
  readonly id: number
  readonly draw: (open: boolean, gone: () => void) => ReactNode
}

interface Notice<T> {
  readonly id: number
  readonly content: T
  readonly seconds: number
}

class Layers {
  @observableShallow accessor open: Layer[] = []
  @observableShallow accessor closing = new Set<number>()
  @observableRef accessor notice: Notice<string> | undefined = undefined
  @observableRef accessor banner: Notice<ReactElement> | undefined = undefined
  #next = 1

  nextId() {
    return this.#next++
  }

  @action add(draw: Layer['draw']) {
    const layer = { id: this.nextId(), draw }
    this.open.push(layer)
    return () => runInAction(() => this.closing.add(layer.id))
  }

  @action remove(id: number) {
    this.open = this.open.filter((layer) => layer.id !== id)
    this.closing.delete(id)
  }

  @action say(text: string, seconds: number) {
    this.notice = { id: this.nextId(), content: text, seconds }
  }

  @action endNotice() {
    this.notice = undefined
  }

  @action announce(banner: ReactElement, seconds: number) {
    this.banner = { id: this.nextId(), content: banner, seconds }
  }

  @action endBanner() {
    this.banner = undefined
  }

  @action clear() {
    this.open = []
    this.closing.clear()
    this.notice = undefined
    this.banner = undefined
  }
}

const layers = new Layers()

/**
 * Puts up a layer until it is closed. `draw` gets the function that closes it, whether it is still open, and what to call
 * when it has left the screen.
 */
export const launch = <T,>(draw: (close: Close<T>, open: boolean, gone: () => void) => ReactNode) =>
  new Promise<T | undefined>((resolve) => {
    const close: Close<T> = (value) => {
      // a layer gives the focus back where it was: whoever waits for the answer may then take it elsewhere
      flushSync(hide)
      resolve(value)
    }
    const hide = layers.add((open, gone) => draw(close, open, gone))
  })

export const showDialog = <T,>(render: (close: Close<T>) => ReactNode, options: DialogOptions = {}) =>
  launch<T>((close, open, gone) => (
    <DialogLayer open={open} gone={gone} dismiss={() => close()} {...options}>
      {render(close)}
    </DialogLayer>
  ))

const Dismiss = createContext<(() => void) | undefined>(undefined)

/** Closes the dialog around a view as Escape does; nothing where the dialog can't be closed so. */
export const useDismiss = () => useContext(Dismiss)

const IsPage = createContext(false)

/** The dialog around a view is a page of its own. */
export const useIsPage = () => useContext(IsPage)

interface LayerProps {
  readonly open: boolean
  readonly gone: () => void
  readonly dismiss: () => void
  readonly children: ReactNode
}

const DialogLayer = observer(
  ({ open, gone, dismiss, persistent, floating, label, wide, children }: LayerProps & DialogOptions) => {
    const page = layout.isCompact && !floating
    return (
      <Dialog
        open={open}
        onClose={persistent ? undefined : dismiss}
        fullScreen={page}
        maxWidth={false}
        transitionDuration={page ? 0 : motionOf('dialog')}
        slotProps={{
          transition: { onExited: gone },
          paper: { 'aria-label': label, className: page ? style.page : wide ? style.wideDialog : style.dialog },
        }}
      >
        <Dismiss value={persistent ? undefined : dismiss}>
          <IsPage value={page}>{children}</IsPage>
        </Dismiss>
      </Dialog>
    )
  },
)

/** A sheet stands on the bottom edge and is at most 90 % high. */
export const showSheet = <T,>(render: (close: Close<T>) => ReactNode) =>
  launch<T>((close, open, gone) => (
    <Drawer
      anchor="bottom"
      open={open}
      onClose={() => close()}
      transitionDuration={motionOf('sheet')}
      slotProps={{ transition: { onExited: gone }, paper: { className: style.sheet } }}
    >
      {render(close)}
    </Drawer>
  ))

const menuEntries = (actions: readonly Action[], choose: (action: Action) => void) =>
  actions.map((entry) => (
    <MenuItem
      key={entry.key}
      data-key={entry.key}
      disabled={entry.disabled}
      selected={entry.checked}
      role={entry.checked === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={entry.checked}
      onClick={() => choose(entry)}
      className={[entry.danger && style.danger, entry.startsGroup && style.startsGroup].filter(Boolean).join(' ')}
    >
      {entry.icon && <ListItemIcon>{entry.icon}</ListItemIcon>}
      <ListItemText primary={entry.label} secondary={entry.detail} />
      {entry.checked && <CheckIcon fontSize="small" color="primary" sx={{ marginInlineStart: 2 }} />}
    </MenuItem>
  ))

/**
 * Shows actions and runs the chosen one: at a point of the window or below an element, on narrow screens as a sheet. The
 * label stands above them.
 */
export const showMenu = async (at: Point | Element, actions: readonly Action[], label?: string) => {
  if (actions.length === 0) return
  const list = {
    'aria-label': label,
    subheader: label && (
      <ListSubheader component="div" aria-hidden="true" className={style.menuLabel}>
        {label}
      </ListSubheader>
    ),
  }
  const place =
    at instanceof Element
      ? ({ anchorEl: at } as const)
      : ({ anchorReference: 'anchorPosition', anchorPosition: { left: at.x, top: at.y } } as const)
  const chosen = layout.isNarrow
    ? await showSheet<Action>((close) => (
        <MenuList autoFocusItem {...list}>
          {menuEntries(actions, close)}
        </MenuList>
      ))
    : await launch<Action>((close, open, gone) => (
        <Menu
          open={open}
          onClose={() => close()}
          transitionDuration={motionOf('menu')}
          slotProps={{ transition: { onExited: gone }, list: { dense: true, ...list } }}
          {...place}
        >
          {menuEntries(actions, close)}
        </Menu>
      ))
  chosen?.run()
}

/** A short notice; a new one takes the place of the one that is shown. */
export const showNotice = (text: string, seconds = 4) => layers.say(text, seconds)

/** The same at the top, with a view of its own. */
export const showBanner = (banner: ReactElement, seconds = 4) => layers.announce(banner, seconds)

export const closeBanner = () => layers.endBanner()

/** Takes everything down at once, as when the account goes. */
export const closeLayers = () => layers.clear()

/** Drawn once, by the root, above everything else. */
export const LayerHost = observer(() => {
  const { notice, banner } = layers
  return (
    <>
      {layers.open.map((layer) => (
        <LayerFrame key={layer.id} layer={layer} />
      ))}
      <Snackbar
        key={notice?.id}
        open={notice !== undefined}
        message={notice?.content}
        autoHideDuration={(notice?.seconds ?? 0) * 1000}
        transitionDuration={motionOf('menu')}
        anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
        className={style.notice}
        slotProps={{ content: { className: style.noticeText } }}
        onClose={(_event, reason) => {
          if (reason !== 'clickaway') layers.endNotice()
        }}
      />
      {banner && (
        <Snackbar
          key={banner.id}
          open
          anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
          autoHideDuration={banner.seconds * 1000}
          transitionDuration={motionOf('menu')}
          onClose={(_event, reason) => {
            if (reason !== 'clickaway') layers.endBanner()
          }}
        >
          {banner.content}
        </Snackbar>
      )}
    </>
  )
})

const LayerFrame = observer(({ layer }: { layer: Layer }) =>
  layer.draw(!layers.closing.has(layer.id), () => layers.remove(layer.id)),
)
