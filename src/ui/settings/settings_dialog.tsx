/**
 * The dialog with all settings. A wide window shows the list of pages next to the open page. A narrow one shows either the list
 * or a page, with a button back to the list.
 */
import BackIcon from '@mui/icons-material/ArrowBackRounded'
import ForwardIcon from '@mui/icons-material/ChevronRightRounded'
import CloseIcon from '@mui/icons-material/CloseRounded'
import CircularProgress from '@mui/material/CircularProgress'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { showDialog, useDismiss } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { listKeys } from '../../toolkit/list_keys'
import { useViewState, ViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { IconAction } from '../parts/icon_action'
import { LazyView } from '../parts/lazy_view'
import style from './settings_dialog.module.css'
import { type SettingsPage, type SettingsPageProps, settingsPages } from './settings_pages'

class SettingsDialogState extends ViewState {
  /** The id of the open page. Undefined while a narrow window shows the list. */
  @observable accessor openId: string | undefined

  constructor(firstId: string | undefined) {
    super()
    const [first] = settingsPages
    this.openId = (settingsPages.find(({ id }) => id === firstId) ?? (layout.isNarrow ? undefined : first))?.id
  }

  /** While a narrow window shows the list: the page that appears if the window becomes wide. */
  get page() {
    return settingsPages.find(({ id }) => id === this.openId) ?? settingsPages[0]
  }

  back() {
    this.openId = undefined
  }
}

interface HeaderProps {
  readonly title: string
  readonly onBack?: () => void
}

const Header = ({ title, onBack }: HeaderProps) => {
  const l = useL()
  return (
    <header className={style.header}>
      {onBack && (
        <IconAction data-key="settings-back" label={l.settingsTitle} onClick={onBack}>
          <BackIcon />
        </IconAction>
      )}
      <h2 className={style.title}>{title}</h2>
      <IconAction data-key="settings-close" label={l.actionClose} onClick={useDismiss()}>
        <CloseIcon />
      </IconAction>
    </header>
  )
}

interface PageRowProps {
  readonly page: SettingsPage
  readonly selected: boolean
  readonly onOpen: () => void
}

const PageRow = observer(({ page, selected, onOpen }: PageRowProps) => {
  const { id, title, subtitle, Icon, key = `settings-${id}` } = page
  const chosen = layout.isNarrow && subtitle?.()
  return (
    <button
      type="button"
      data-row
      data-key={key}
      tabIndex={-1}
      aria-current={selected ? 'page' : undefined}
      className={style.row}
      onClick={onOpen}
    >
      <Icon />
      <span className={style.words}>
        {useL()[title]}
        {chosen && <span className={dialog.note}>{chosen}</span>}
      </span>
      {layout.isNarrow && <ForwardIcon />}
    </button>
  )
})

const PageList = observer(({ state }: { readonly state: SettingsDialogState }) => (
  <nav aria-label={useL().settingsTitle} className={style.list} {...listKeys}>
    {settingsPages.map((page) => (
      <PageRow
        key={page.id}
        page={page}
        selected={!layout.isNarrow && page === state.page}
        onOpen={() => {
          state.openId = page.id
        }}
      />
    ))}
  </nav>
))

interface OpenPageProps extends SettingsPageProps {
  readonly page: SettingsPage
  readonly onBack?: () => void
}

const OpenPage = ({ page: { id, title, View }, onBack, ...props }: OpenPageProps) => (
  <section className={style.page}>
    <Header title={useL()[title]} onBack={onBack} />
    <div key={id} data-key={`settings-page-${id}`} className={style.content}>
      <div>
        <LazyView fallback={<CircularProgress className={style.waiting} />}>
          <View {...props} />
        </LazyView>
      </div>
    </div>
  </section>
)

interface SettingsDialogProps extends SettingsPageProps {
  /** The id of the page to open first. */
  readonly section?: string
}

/**
 * The open page is always at the same position of the React tree. So it keeps its state when the window becomes narrow or wide.
 */
const SettingsDialog = observer(({ section, ...props }: SettingsDialogProps) => {
  const state = useViewState(() => new SettingsDialogState(section))
  const l = useL()
  const screen = useRef<HTMLDivElement>(null)
  const { isNarrow } = layout
  const { page, openId } = state
  const isList = isNarrow && openId === undefined
  useEffect(() => {
    // the pressed row had the focus and has disappeared
    if (layout.isNarrow && openId !== undefined) screen.current?.focus()
  }, [openId])
  const back = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !isNarrow || isList) return
    // Escape first returns to the list; pressed again, it closes the settings
    event.stopPropagation()
    state.back()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a key that works wherever the focus is
    <div
      ref={screen}
      tabIndex={-1}
      className={isList ? `${style.screen} ${style.alone}` : style.screen}
      onKeyDown={back}
    >
      {!isNarrow && (
        <div className={style.pages}>
          <h1 className={style.title}>{l.settingsTitle}</h1>
          <PageList state={state} />
        </div>
      )}
      {isList && (
        <>
          <Header title={l.settingsTitle} />
          <PageList state={state} />
        </>
      )}
      {!isList && page && <OpenPage page={page} onBack={isNarrow ? () => state.back() : undefined} {...props} />}
    </div>
  )
})

export const showSettings = (props: SettingsDialogProps) =>
  showDialog<void>(() => <SettingsDialog {...props} />, { full: true, label: tr.settingsTitle })
