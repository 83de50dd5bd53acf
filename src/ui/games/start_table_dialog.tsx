/** The dialog for starting a table: with a game from the lists, from a saved file, or with a new game from the builder. */

import AddIcon from '@mui/icons-material/AddRounded'
import LockIcon from '@mui/icons-material/LockOutlined'
import OpenIcon from '@mui/icons-material/PublicRounded'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { observer } from 'mobx-react-lite'
import type { GameInfo } from '../../games/model/games'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { showMenu } from '../../toolkit/menu'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { BusyButton } from '../parts/busy_button'
import { SearchField } from '../parts/search_field'
import { GameTile } from './game_tile'
import { gameTitle } from './game_title'
import { DashedBox } from './pieces/dashed_box'
import style from './start_table_dialog.module.css'
import { type PickResult, type StartTableProps, StartTableState } from './start_table_state'

/** Has the builder begin a new document. */
const newDocument = ''

interface DialogProps extends StartTableProps {
  /**
   * Ends the dialog with a started table or a document for the builder, which `startTable` then
   * opens.
   */
  readonly close: (result: PickResult) => void
}

/**
 * What is chosen, searched and filtered lives in `StartTableState`; this component only draws it.
 * Being an observer, it is drawn again when the category, the query or the choice changes. A press
 * on the main button starts `chosen`, whichever way it was chosen: by default, by a tile, by Enter
 * or by an import.
 */
const StartTableDialog = observer(({ close, ...props }: DialogProps) => {
  // The state gets `close` too, because it is the one that knows when a table has really started.
  const state = useViewState(() => new StartTableState(props, close))
  const l = useL()
  const { builtIn, myGames, chosen } = state
  // The heading of the built-in games disappears when none of them match. The one for the person's
  // own games stays, since its tiles end with the button for making or importing a game. The note
  // about no match therefore appears only if both lists are empty.
  return (
    <AppDialog
      title={l.pickerStartTableIn(props.roomTitle)}
      width={600}
      action={{
        key: 'picker-start',
        label: l.pickerStartGame(chosen ? gameTitle(l, chosen) : ''),
        // `startGame` takes a game as an optional parameter. The arrow function passes none, so
        // the chosen game is started and no argument of the caller can take its place.
        run: () => state.startGame(),
      }}
      {...state.progress}
    >
      <div className={style.filters}>
        <ToggleButtonGroup
          exclusive
          size="small"
          value={state.category ?? 'all'}
          onChange={(_event, category) => {
            // An exclusive group reports null when the selected button is pressed again. Ignoring
            // that keeps one category selected. 'all' is stored as undefined, which `#matches`
            // takes as no restriction.
            if (category) state.category = category === 'all' ? undefined : category
          }}
        >
          {(
            [
              ['all', l.pickerAllGames],
              ['cards', l.pickerCardGames],
              ['board', l.pickerBoardGames],
            ] as const
          ).map(([category, label]) => (
            <ToggleButton key={category} value={category} data-key={`picker-tab-${category}`}>
              {label}
            </ToggleButton>
          ))}
        </ToggleButtonGroup>
        <SearchField
          hint={l.pickerSearch}
          size="small"
          data-key="picker-search"
          className={style.search}
          {...bindText(state, 'query')}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            // Without this, Enter would also submit a form around the field. Here it only chooses
            // the first match, and starting it remains a separate step.
            event.preventDefault()
            state.chooseFirst()
          }}
        />
      </div>
      <Encryption encrypted={props.encrypted} />
      {builtIn.length > 0 && (
        <>
          <h3 className={style.heading}>{l.pickerBuiltIn}</h3>
          <Tiles games={builtIn} state={state} />
        </>
      )}
      <h3 className={style.heading}>
        {l.pickerMyGames}
        <span className={style.headingNote}>{l.pickerSavedHereOnly}</span>
      </h3>
      <Tiles games={myGames} state={state} areMine />
      {builtIn.length + myGames.length === 0 && <p className={style.nothing}>{l.pickerNoMatch}</p>}
      {state.note && (
        <p role="status" data-key="picker-note">
          {state.note}
        </p>
      )}
      <BusyButton
        data-key="picker-load-save"
        className={style.load}
        busy={state.busy}
        onClick={() => state.openSavedTable()}
      >
        {l.pickerLoadSave}
      </BusyButton>
    </AppDialog>
  )
})

interface TilesProps {
  readonly games: readonly GameInfo[]
  readonly state: StartTableState
  /** The games that are stored on this device. They can be removed, and others can be added. */
  readonly areMine?: boolean
}

/**
 * This is an observer of its own because it reads `state.chosen` while drawing. The choice is
 * compared by id, so a tile stays marked even if reloading the list brings a new object for the
 * same game.
 */
const Tiles = observer(({ games, state, areMine = false }: TilesProps) => (
  <div className={areMine ? `${style.tiles} ${style.mine}` : style.tiles}>
    {games.map((game) => (
      <GameTile
        key={game.id}
        game={game}
        chosen={game.id === state.chosen?.id}
        choose={() => {
          // Only marks the game. `start` below passes its game directly to `startGame`, so it
          // doesn't depend on what is marked.
          state.chosen = game
        }}
        start={() => state.startGame(game)}
        edit={game.mine && (() => state.close({ builderDoc: game.id }))}
        remove={areMine && (() => state.remove(game))}
      />
    ))}
    {areMine && <MakeOrImport state={state} />}
  </div>
))

/**
 * Making a game ends the dialog, and the builder takes over. Importing one leaves the dialog open,
 * so that the new game can be chosen and started there.
 */
const MakeOrImport = ({ state }: Pick<TilesProps, 'state'>) => {
  const l = useL()
  const actions = [
    { key: 'picker-make', label: l.pickerMakeGame, run: () => state.close({ builderDoc: newDocument }) },
    { key: 'picker-import', label: l.pickerImportGame, run: () => state.importGame() },
  ]
  // A press may land on the icon inside the button. The menu is therefore given `currentTarget`,
  // which is the button itself.
  return (
    <DashedBox height={84} color="var(--strong-outline)" cornerRadius={12}>
      <button
        type="button"
        data-key="picker-make-or-import"
        className={style.add}
        onClick={({ currentTarget }) => showMenu(currentTarget, actions)}
      >
        <AddIcon fontSize="small" />
        {l.gamePickerEmpty}
      </button>
    </DashedBox>
  )
}

const Encryption = ({ encrypted }: Pick<StartTableProps, 'encrypted'>) => {
  const l = useL()
  return (
    <p className={style.encryption}>
      {encrypted ? <LockIcon fontSize="small" color="primary" /> : <OpenIcon fontSize="small" color="warning" />}
      {encrypted ? l.pickerEncryptedNote : l.pickerOpenChannelNote}
    </p>
  )
}

/**
 * The caller can await the result. It has to expect none as well, as `startTable` does.
 */
export const showStartTableDialog = (props: StartTableProps) =>
  showDialog<PickResult>((close) => <StartTableDialog {...props} close={close} />)
