/** The dialog for choosing what the studio shows instead. The stream goes on. */
import ScreenIcon from '@mui/icons-material/DesktopWindowsOutlined'
import WindowIcon from '@mui/icons-material/WebAssetRounded'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import { SourceTile } from '../streams/source_tile'
import { sharedSource } from './setups_card'
import type { StudioState } from './studio_state'
import style from './switch_dialog.module.css'

/**
 * The interval between rounds of thumbnails. Only the sources of the open tab are asked for.
 */
const thumbnailsEveryMs = 1000

type Group = 'windows' | 'screens'
type TabName = Group | 'setups'

/**
 * Also the order in which the dialog looks for a tab with something in it, so windows win over
 * screens.
 */
const groups: readonly Group[] = ['windows', 'screens']

/**
 * Any kind other than "screen" lands among the windows, so no source is lost from both tabs.
 */
const groupOf = ({ kind }: core.StreamSourceView): Group => (kind === 'screen' ? 'screens' : 'windows')

/**
 * Holds the list of sources, the open tab and the thumbnails. The list is fetched once when the
 * dialog starts, while the thumbnails are renewed for as long as it is open.
 */
class SwitchDialogState extends FormState {
  readonly sources = new Fetched(() => core.streamSources())
  @observable accessor tab: TabName = 'windows'
  /** The current pictures of screens and windows, by source id. */
  @observableRef accessor thumbnails: ReadonlyMap<string, Uint8Array> = new Map()

  constructor(
    readonly studio: StudioState,
    private readonly close: () => void,
  ) {
    super()
  }

  /**
   * Opens the tab of the source now in the picture. If that isn't in the list, the first group
   * that has sources is taken, and windows if both are empty. With only screens listed and nothing
   * chosen, the dialog opens on screens. The timer may tick before the list has arrived; it then
   * finds no sources and does nothing.
   */
  override async start() {
    this.every(thumbnailsEveryMs, () => this.#loadThumbnails())
    const sources = (await this.sources.load()) ?? []
    const current = sources.find(({ sourceId }) => sourceId === this.studio.sourceId)
    const notEmpty = groups.find((group) => this.sourcesOf(group).length > 0)
    this.open(current ? groupOf(current) : (notEmpty ?? 'windows'))
  }

  /**
   * Empty until the list has been fetched, so callers needn't wait for it.
   */
  sourcesOf(group: Group) {
    return this.sources.value?.filter((source) => groupOf(source) === group) ?? []
  }

  /**
   * Loads the thumbnails at once, as the new tab would otherwise stay without pictures until the
   * next tick.
   */
  open(tab: TabName) {
    this.tab = tab
    this.#loadThumbnails()
  }

  /**
   * Closes the dialog if the source has changed or is the one asked for. With "screen:1" shown,
   * choosing "window:1" and cancelling the picker leaves "screen:1", so the dialog stays. Choosing
   * "screen:1" again closes it although nothing changed. If the core rejects the request, the rest
   * is skipped and the dialog stays too.
   */
  chooseSource(sourceId: string) {
    return this.run(async () => {
      const before = this.studio.sourceId
      await core.streamChangeSource({ sourceId })
      // Reads the status right away, since sourceId comes from it and would still be the old one
      // until the studio's timer ticks.
      this.studio.readStatus()
      const { sourceId: now } = this.studio
      // if the person closed the browser's picker without a choice, the dialog stays open
      if (now !== before || now === sourceId) this.close()
    })
  }

  /**
   * Closes only after the core has applied the setup. An error skips the closing.
   */
  chooseSetup(setupId: string) {
    return this.run(async () => {
      await core.studioApplySetup({ setupId })
      this.close()
    })
  }

  /**
   * Fetches one picture after another, so that each appears as soon as it is there. The setups
   * have no thumbnails.
   */
  async #loadThumbnails() {
    if (this.tab === 'setups') return
    for (const { sourceId } of this.sourcesOf(this.tab)) {
      const picture = await quietly(core.streamThumbnail({ sourceId }))
      // The dialog may have been closed during the request, and then the remaining pictures aren't
      // needed.
      if (this.ended) return
      // Makes a new map because only a new reference is observed; changing the old one wouldn't
      // redraw the tiles. A source without a new picture keeps its last one.
      if (picture) this.thumbnails = new Map(this.thumbnails).set(sourceId, picture)
    }
  }
}

interface SwitchDialogProps {
  readonly studio: StudioState
  readonly close: () => void
}

const SwitchDialog = observer(({ studio, close }: SwitchDialogProps) => {
  const state = useViewState(() => new SwitchDialogState(studio, close))
  const l = useL()
  return (
    <AppDialog title={l.switchTitle} width={640} closeLabel={l.actionCancel} {...state.progress}>
      {studio.share.status?.live && <p className={dialog.text}>{l.switchExplain}</p>}
      <Tabs
        variant="scrollable"
        value={state.tab}
        onChange={(_event, chosen: TabName) => state.open(chosen)}
        aria-label={l.switchTitle}
      >
        <Tab value="windows" data-key="switch-tab-windows" label={l.switchWindowsTab} />
        <Tab value="screens" data-key="switch-tab-screens" label={l.switchScreensTab} />
        <Tab value="setups" data-key="switch-tab-setups" label={l.studioSetups} />
      </Tabs>
      <div className={style.page}>
        {state.tab === 'setups' ? <Setups state={state} /> : <Sources state={state} group={state.tab} />}
      </div>
      <p className={dialog.note}>{l.switchGameHint}</p>
    </AppDialog>
  )
})

const Sources = observer(({ state, group }: { readonly state: SwitchDialogState; readonly group: Group }) => {
  const l = useL()
  const empty = { windows: l.switchNoWindows, screens: l.switchNoScreens }
  return (
    <WhenFetched fetched={state.sources}>
      {() => {
        // Asked for inside the callback, which runs once the list is there. An empty result
        // therefore means that there are no such sources, not that they are still loading.
        const sources = state.sourcesOf(group)
        if (sources.length === 0) return <p className={style.empty}>{empty[group]}</p>
        return (
          <div className={style.sources}>
            {sources.map((source) => (
              <SourceTile
                key={source.sourceId}
                data-key={`switch-source-${source.sourceId}`}
                label={sourceName(l, source)}
                thumbnail={state.thumbnails.get(source.sourceId)}
                icon={source.kind === 'screen' ? <ScreenIcon /> : <WindowIcon />}
                selected={source.sourceId === state.studio.sourceId}
                onTap={() => state.chooseSource(source.sourceId)}
              />
            ))}
          </div>
        )
      }}
    </WhenFetched>
  )
})

/**
 * A window without a title gets a general name. A screen of known size is told apart from others
 * by its number and size.
 */
const sourceName = (l: L, { kind, title, screenNumber, width, height }: core.StreamSourceView) => {
  if (kind === 'window') return title || l.studioWindow
  // its size is unknown until it has been picked
  if (width === 0) return l.phoneShareScreen
  return l.switchScreenEntry({ screenNumber, screenWidth: width, screenHeight: height })
}

/**
 * The setups come from the studio's loaded settings, not from a request of the dialog. Until those
 * are loaded the list counts as empty.
 */
const Setups = observer(({ state }: { readonly state: SwitchDialogState }) => {
  const l = useL()
  const { setups = [] } = state.studio.studio ?? {}
  if (setups.length === 0) return <p className={style.empty}>{l.studioNoSetupsYet}</p>
  return setups.map((setup) => (
    <button
      key={setup.setupId}
      type="button"
      data-key={`switch-setup-${setup.name}`}
      className={style.setup}
      onClick={() => state.chooseSetup(setup.setupId)}
    >
      {setup.name}
      <span className={dialog.note}>{sharedSource(l, setup)}</span>
    </button>
  ))
})

/** Also reloads the studio after the dialog. */
export const showSwitchDialog = async (studio: StudioState) => {
  // Waits until the dialog has closed, however that happened, so that the reload below picks up a
  // setup or source chosen in it.
  await showDialog<void>((close) => <SwitchDialog studio={studio} close={() => close()} />, { wide: true })
  await studio.refresh()
}
