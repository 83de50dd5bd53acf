/** The header of every table: its game, who runs it, whether it is encrypted, and buttons for the whole table. */
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import OpenIcon from '@mui/icons-material/PublicRounded'
import type { ReactNode } from 'react'
import { hostPlayer, type TableView } from '../../games/model/table_view'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { GameIcon } from './game_icon'
import { gameTitleFor } from './game_title'
import type { TableProps } from './table_actions'
import { TableButton } from './table_button'
import style from './table_header.module.css'

interface HeaderChipProps {
  readonly label: string
  /**
   * Also the name of a class in the style sheet, so a new tone needs a class there.
   */
  readonly tone?: 'plain' | 'accent' | 'warning'
  readonly icon?: ReactNode
}

/**
 * The tip repeats the whole label, so it can be read even where the chip has little room.
 */
export const HeaderChip = ({ label, tone = 'plain', icon }: HeaderChipProps) => (
  <span className={`${style.chip} ${style[tone]}`} data-tip={label}>
    {icon}
    <span className={style.chipLabel}>{label}</span>
  </span>
)

/**
 * The person's own table is recognised first, by comparing `host` with `you`, so it gets its own
 * wording and no player is looked up. For other tables the starter's name is added if they are
 * found among the players; otherwise the channel's name stands alone.
 */
const subtitleOf = (l: L, view: TableView, roomTitle: string) => {
  const { host, you } = view
  if (host === you) return l.tableHostedByYou(roomTitle)
  const starter = hostPlayer(view)
  // the starter may have left the table, though their page still runs it
  return starter ? l.tableInChannel({ channel: roomTitle, host: starter.name }) : roomTitle
}

interface TableHeaderProps extends TableProps {
  /**
   * Shown after the chips for encryption and for an absent host, and before the subtitle.
   */
  readonly chips?: ReactNode
  /** Buttons that are shown before the one for leaving. */
  readonly children?: ReactNode
  /**
   * Takes the place of `actions.leave`, so a screen that passes it has to do the leaving itself.
   */
  readonly onLeave?: () => void
  /**
   * Replaces the game's title.
   */
  readonly title?: string
  /**
   * Replaces the whole line about channel and host, so `subtitleOf` isn't called.
   */
  readonly subtitle?: string
}

/**
 * The channel's name comes from the view if it has one, then from `actions`, which `TableCentre`
 * fills from the channel list. If neither has it, the subtitle is built with an empty name. The
 * encryption chip has no condition to hide it: one of its two forms is always shown.
 */
export const TableHeader = ({ view, actions, chips, children, title, subtitle, onLeave }: TableHeaderProps) => {
  const l = useL()
  return (
    <header className={style.header} data-key="table-header">
      <div className={style.lines}>
        {actions.leading}
        <GameIcon kind={view.kind} size={20} />
        <h1 className={style.title}>{title ?? gameTitleFor(l, view.kind, view.name)}</h1>
        <div className={style.about}>
          {view.encrypted ? (
            <HeaderChip label={l.tableHeaderEncrypted} tone="accent" />
          ) : (
            <HeaderChip label={l.tableHeaderOpen} tone="warning" icon={<OpenIcon sx={{ fontSize: 13 }} />} />
          )}
          {view.hostAway && <HeaderChip label={l.gameWaitingForTable} tone="warning" />}
          {chips}
          <span className={style.subtitle}>
            {subtitle ?? subtitleOf(l, view, view.roomTitle || (actions.roomTitle ?? ''))}
          </span>
        </div>
        <div className={style.actions}>
          {children}
          <TableButton
            name="table-leave"
            label={l.tableLeave}
            icon={<LeaveIcon fontSize="small" />}
            danger
            onPress={onLeave ?? actions.leave}
          />
        </div>
      </div>
    </header>
  )
}
