/** The button for people who watch: it gives them a free seat, or their own if they had gone. */
import { hasFreeSeat, isGone, mySeatIndex } from '../../games/model/table_view'
import { useL } from '../../l10n/use_l'
import { useAttempt } from '../../toolkit/attempt'
import { BusyButton } from '../parts/busy_button'
import type { TableProps } from './table_actions'

export const TakeSeat = ({ view, actions: { controller } }: TableProps) => {
  const l = useL()
  const { busy, run } = useAttempt()
  const seat = mySeatIndex(view)
  const canSit = seat === undefined ? hasFreeSeat(view) : isGone(view, view.seats[seat])
  if (!canSit) return null
  return (
    <BusyButton
      variant="contained"
      data-key="take-seat"
      busy={busy}
      disabled={view.hostAway}
      onClick={() => run(() => controller.join(view.key))}
    >
      {l.pokerTakeSeat}
    </BusyButton>
  )
}
