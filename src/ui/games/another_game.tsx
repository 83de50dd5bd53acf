/** The button for starting another game at the same table after one has ended. Only players see it. */
import Button from '@mui/material/Button'
import { mySeatIndex } from '../../games/model/table_view'
import { useL } from '../../l10n/use_l'
import { gameTitleFor } from './game_title'
import { sendIntent, type TableProps } from './table_actions'

export const AnotherGame = ({ view, actions }: TableProps) => {
  const l = useL()
  if (!view.over || mySeatIndex(view) === undefined) return null
  return (
    <Button
      variant="contained"
      size="large"
      data-key="table-again"
      onClick={() => sendIntent(actions, view, { t: 'again' })}
    >
      {l.pickerStartGame(gameTitleFor(l, view.kind, view.name))}
    </Button>
  )
}
