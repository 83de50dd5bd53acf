/** The person's saved setups, each of which they can apply again with one click. */
import AddIcon from '@mui/icons-material/AddRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import dialog from '../parts/app_dialog.module.css'
import { IconAction } from '../parts/icon_action'
import { askName } from '../parts/name_dialog'
import style from './setups_card.module.css'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'

/**
 * From this many setups on, the button for saving a new one is disabled.
 */
const mostSetups = 20
const longestName = 40

/** What a setup shares; empty if that isn't known. */
export const sharedSource = (l: L, { description, screenNumber }: core.SetupView) =>
  description || (screenNumber > 0 ? l.studioScreenNumbered(screenNumber) : '')

/**
 * Shared by saving and renaming. The write happens inside `save`, with the name that `askName`
 * hands over, so the refresh has to come after `askName` has finished; earlier it could miss the
 * new name.
 */
const nameSetup = async (state: StudioState, title: string, name: string, save: (name: string) => Promise<unknown>) => {
  await askName({ title, label: tr.setupNameLabel, name, longest: longestName, save })
  await state.refresh()
}

const saveSetup = async (state: StudioState, setups: readonly core.SetupView[]) => {
  // Looks for a free number to suggest, starting after the count. If the second of three setups
  // was deleted, numbers 1 and 3 are left: the search starts at 2 + 1 = 3, finds it taken and
  // suggests 4. Gaps aren't filled.
  let number = setups.length + 1
  // this number may be in use, if an earlier setup was deleted
  while (setups.some(({ name }) => name === tr.setupNumbered(number))) number++
  await nameSetup(state, tr.setupSaveNew, tr.setupNumbered(number), (name) => core.studioSaveSetup({ name }))
}

const renameSetup = (state: StudioState, { setupId, name: present }: core.SetupView) =>
  nameSetup(state, tr.setupRename, present, async (name) => {
    // The core answers with a false value when it hasn't renamed the setup. Throwing makes `save`
    // fail, so that `askName` doesn't take the refusal for a success.
    if (!(await core.studioRenameSetup({ setupId, name }))) throw new Error(tr.setupNameTaken)
  })

/**
 * Builds the menu of one setup. This runs outside of rendering, where hooks can't be called, so
 * the texts come from `tr`. Positions count from 0: with three setups, the middle one has index 1,
 * and moves up to 0 or down to 2. The first has no "up" and the last no "down", so a position
 * outside the list is never sent.
 */
const setupActions = (state: StudioState, setup: core.SetupView, index: number, count: number): readonly Action[] => {
  const { setupId } = setup
  const move = (position: number) => state.run(() => core.studioMoveSetup({ setupId, position }))
  return actionsOf(
    { key: 'rename', label: tr.setupRename, run: () => renameSetup(state, setup) },
    { key: 'update', label: tr.setupReplace, run: () => state.run(() => core.studioUpdateSetup({ setupId })) },
    index > 0 && { key: 'up', label: tr.setupMoveUp, run: () => move(index - 1) },
    index < count - 1 && { key: 'down', label: tr.setupMoveDown, run: () => move(index + 1) },
    {
      key: 'delete',
      label: tr.setupDelete,
      danger: true,
      run: () => state.run(() => core.studioDeleteSetup({ setupId })),
    },
  )
}

/**
 * Tiles are keyed by `setupId`, so a tile keeps its identity when its setup is renamed or moved.
 * Until the studio has loaded, the list is empty and the note for having no setups is shown.
 */
export const SetupsCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  const { setups = [], currentSetupId } = state.studio ?? {}
  return (
    <StudioCard title={l.studioSetups}>
      {setups.length === 0 && <p className={dialog.note}>{l.studioNoSetupsYet}</p>}
      {setups.map((setup, index) => (
        <SetupTile
          key={setup.setupId}
          setup={setup}
          current={setup.setupId === currentSetupId}
          apply={() => state.run(() => core.studioApplySetup({ setupId: setup.setupId }))}
          actions={() => setupActions(state, setup, index, setups.length)}
        />
      ))}
      <Button
        data-key="studio-save-setup"
        variant="outlined"
        startIcon={<AddIcon />}
        disabled={setups.length >= mostSetups}
        onClick={() => saveSetup(state, setups)}
      >
        {l.setupSaveNew}
      </Button>
      {setups.length > 0 && <p className={dialog.note}>{l.setupsExplain}</p>}
      {setups.length > 0 && core.streamRestoreLimited() && (
        <p data-key="studio-no-restore" className={dialog.note}>
          {l.studioSetupSourceForgotten}
        </p>
      )}
    </StudioCard>
  )
})

interface TileProps {
  readonly setup: core.SetupView
  readonly current: boolean
  readonly apply: () => void
  /**
   * A function, so that the actions are put together when the menu is opened and not each time the
   * tile is drawn.
   */
  readonly actions: () => readonly Action[]
}

const SetupTile = ({ setup, current, apply, actions }: TileProps) => {
  const l = useL()
  const { name, withCamera } = setup
  // `filter` drops an unknown source and a missing webcam, so the dot appears just between two
  // details. A setup without a description but with screen number 2 and a webcam shows the
  // numbered screen, the dot and the webcam text; with neither a source nor a webcam, the line is
  // empty.
  const details = [sharedSource(l, setup), withCamera && l.setupWithWebcam].filter(Boolean).join(' · ')
  const more = l.setupMore(name)
  return (
    <div className={`${style.tile} ${current ? style.current : ''}`}>
      <button
        type="button"
        data-key={`studio-setup-${name}`}
        aria-current={current || undefined}
        className={style.setup}
        onClick={apply}
      >
        <span className={style.name}>{name}</span>
        <span className={style.details}>{details}</span>
      </button>
      <IconAction
        data-key={`studio-setup-menu-${name}`}
        label={more}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => showMenu(currentTarget, actions(), more)}
      >
        <MoreIcon />
      </IconAction>
    </div>
  )
}
