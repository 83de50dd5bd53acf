/** The panel beside a poker table: its blinds, and everything that happened in this hand. */
import MoreIcon from '@mui/icons-material/MoreHoriz'
import SaveIcon from '@mui/icons-material/SaveOutlined'
import { observer } from 'mobx-react-lite'
import type { PokerLog } from '../../../games/model/poker_view'
import { formatDuration } from '../../../l10n/times'
import { useL } from '../../../l10n/use_l'
import { showMenu } from '../../../toolkit/menu'
import { IconAction } from '../../parts/icon_action'
import { formatChips } from '../pieces/chip_amount'
import { CardsInline } from '../pieces/playing_card'
import { saveTableFile } from '../save_file'
import { TableButton } from '../table_button'
import { leavePoker } from './leave_poker'
import style from './poker_side_panel.module.css'
import type { PokerTableState } from './poker_table_state'
import { logText } from './poker_texts'

/**
 * Only the flop, turn and river lines draw cards after their text. The other kinds are text alone,
 * and a win is marked for the style sheet.
 */
const LogLine = ({ line }: { readonly line: PokerLog }) => {
  const l = useL()
  const { kind, cards } = line
  // These three kinds are the ones whose text from logText names just the street, so the cards
  // have to complete the line.
  const isDealt = kind === 'flop' || kind === 'turn' || kind === 'river'
  return (
    <li className={isDealt ? style.dealt : style.line} data-wins={kind === 'wins'}>
      {logText(l, line)}
      {isDealt && <CardsInline codes={cards} />}
    </li>
  )
}

/**
 * Takes the state and not a view, because it is used both beside the felt and inside a sheet. As
 * an observer that reads state.view, it draws again when the table puts a new view there, so an
 * open sheet follows the hand too.
 */
export const PokerSidePanel = observer(({ state }: { readonly state: PokerTableState }) => {
  const l = useL()
  // Read from the state during rendering, which is what makes MobX track them. Saving therefore
  // gets the view that was last drawn.
  const { view, poker, actions } = state
  const blinds = l.pokerBlinds({ smallBlind: formatChips(poker.small), bigBlind: formatChips(poker.big) })
  // Milliseconds until the blinds rise, measured when the panel is drawn. Without a time for the
  // rise, 0 stands in and the result is far below zero, so the text is left out, as it is once the
  // time has passed. A rise 90000 ms ahead is shown as a duration of 90 seconds.
  const risesIn = (poker.blindsRiseAt ?? 0) - Date.now()
  return (
    <aside className={style.panel} data-key="poker-side-panel">
      <h2 className={style.title}>{l.pokerTableLabel}</h2>
      <div className={style.body}>
        <div>
          {blinds}
          {risesIn > 0 && ` · ${l.pokerBlindsRise(formatDuration(risesIn))}`}
        </div>
        <div>
          {poker.hand > 0 && `${l.pokerHandNumber(poker.hand)} · `}
          {poker.omaha ? l.pokerPotLimit : l.pokerNoLimit}
        </div>
        <h3 className={style.heading}>{l.pokerHand}</h3>
        <div className={style.log}>
          <ol>
            {poker.log.map((line, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the log only grows
              <LogLine key={at} line={line} />
            ))}
          </ol>
        </div>
      </div>
      <div className={style.foot}>
        {view.host === view.you && (
          <TableButton
            name="table-save"
            label={l.tableSave}
            icon={<SaveIcon />}
            onPress={() => saveTableFile({ view, actions })}
          />
        )}
        <IconAction
          data-key="table-more"
          label={l.tableMore}
          className={style.more}
          onClick={({ currentTarget }) =>
            showMenu(currentTarget, [{ key: 'table-leave', label: l.tableLeave, run: () => leavePoker(state) }])
          }
        >
          <MoreIcon />
        </IconAction>
      </div>
    </aside>
  )
})
