/**
 * Chooses the program whose sound a stream carries. It is only shown if the system can list the programs that play sound, and
 * one does.
 */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'

/** How often the list is updated, so that it soon contains a program that was just started. */
const programsEveryMs = 3000

export const noProgram: core.PlayingProgramView = { programId: 0, name: '' }

class PlayingProgramsState extends ViewState {
  @observableRef accessor programs: readonly core.PlayingProgramView[] = []

  override start() {
    this.#list()
    this.every(programsEveryMs, () => this.#list())
  }

  async #list() {
    this.programs = await core.streamPrograms()
  }
}

interface PlayingProgramsProps {
  readonly chosen: core.PlayingProgramView
  /** The text for choosing no program. */
  readonly none: string
  readonly explanation?: string
  readonly choose: (program: core.PlayingProgramView) => void
}

export const PlayingPrograms = observer(({ chosen, none, explanation, choose }: PlayingProgramsProps) => {
  const state = useViewState(() => new PlayingProgramsState())
  const l = useL()
  const { programs } = state
  // a chosen program stays in the list while it is silent; otherwise viewers would hear other programs too
  const isListed = [noProgram, ...programs].some(({ programId }) => programId === chosen.programId)
  const entries = isListed ? programs : [chosen, ...programs]
  if (entries.length === 0) return null
  return (
    <div>
      {explanation && <p className={dialog.note}>{explanation}</p>}
      <TextField
        select
        data-key="sound-program"
        sx={{ marginBlock: 1 }}
        label={l.soundProgramLabel}
        value={chosen.programId}
        onChange={({ target }) => {
          const programId = Number(target.value)
          choose(entries.find((program) => program.programId === programId) ?? noProgram)
        }}
      >
        <MenuItem value={noProgram.programId}>{none}</MenuItem>
        {entries.map(({ programId, name }) => (
          <MenuItem key={programId} value={programId}>
            {/* of a program that was chosen earlier, only the id is known until it plays */}
            {name || l.soundProgramChoose}
          </MenuItem>
        ))}
      </TextField>
    </div>
  )
})
