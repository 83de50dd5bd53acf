/** Which program's sound a stream carries. It shows only where the system tells which programs play, and while one does. */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'

/** Whoever starts what others are to hear finds it in the list a moment later. */
const programsEvery = 3000

export const noProgram: core.PlayingProgramView = { programId: 0, name: '' }

class PlayingProgramsState extends ViewState {
  @observableRef accessor programs: readonly core.PlayingProgramView[] = []

  override start() {
    this.#list()
    this.every(programsEvery, () => this.#list())
  }

  async #list() {
    this.programs = await core.streamPrograms()
  }
}

interface PlayingProgramsProps {
  readonly chosen: core.PlayingProgramView
  /** What it means that none is chosen. */
  readonly none: string
  readonly explanation?: string
  readonly choose: (program: core.PlayingProgramView) => void
}

export const PlayingPrograms = observer(({ chosen, none, explanation, choose }: PlayingProgramsProps) => {
  const state = useViewState(() => new PlayingProgramsState())
  const l = useL()
  const { programs } = state
  // one that has fallen silent stays chosen: nobody hears more than they were meant to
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
            {name || l.soundProgramChoose}
          </MenuItem>
        ))}
      </TextField>
    </div>
  )
})
