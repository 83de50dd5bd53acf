/** The tables of a voice channel, below its row in the channel list. */
import { observer } from 'mobx-react-lite'
import type { RoomKey, TableSummary } from '../../games/model/games'
import { useL } from '../../l10n/use_l'
import { listKeys } from '../../toolkit/list_keys'
import type { ChannelContext } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'
import { gameTitleFor } from './game_title'
import { DieFace } from './pieces/die_face'
import style from './table_list.module.css'

interface TableRowProps {
  readonly table: TableSummary
  readonly onOpen: (watch: boolean) => void
}

const TableRow = ({ table, onOpen }: TableRowProps) => {
  const l = useL()
  const { key, kind, name, players, maxPlayers, hostName, joined } = table
  const game = gameTitleFor(l, kind, name)
  const text = l.tableListPlaying({ game, count: players })
  const textWithoutGame = l.tableListPlaying({ game: '', count: players })
  const button = (action: 'open' | 'join' | 'watch', label: string) => (
    <button
      type="button"
      role="treeitem"
      data-row
      data-key={`table-${action}-${key.id}`}
      tabIndex={-1}
      className={style.button}
      aria-label={`${label}, ${text}`}
      onClick={() => onOpen(action === 'watch')}
    >
      {label}
    </button>
  )
  return (
    <div role="none" data-key={`table-row-${key.id}`} className={style.row}>
      <span className={style.die} aria-hidden="true">
        <DieFace sides={6} value={5} size={15} />
      </span>
      <span aria-hidden="true" className={style.name} data-tip={hostName && l.tableListHost(hostName)}>
        <span className={style.game}>{game}</span>
        {/* an element of its own, so that it isn't cut off if the game's name is long */}
        <span>{textWithoutGame}</span>
      </span>
      <span className={style.buttons}>
        {joined && button('open', l.tableListOpen)}
        {!joined && players < maxPlayers && button('join', l.tableListJoin)}
        {!joined && button('watch', l.tableListWatch)}
      </span>
    </div>
  )
}

/** Shows how many tables a channel has. */
const TablesMark = ({ count }: { readonly count: number }) => (
  <span role="img" aria-label={useL().gameTablesCount(count)} className={style.mark}>
    <DieFace sides={6} value={5} size={15} />
    {count}
  </span>
)

interface ChannelTablesProps {
  readonly home: HomeScreenState
  /** A voice channel, or the one of a conversation's call. */
  readonly channel: RoomKey
}

export const ChannelTables = observer(({ home: { games }, channel }: ChannelTablesProps) =>
  games
    .tablesIn(channel)
    .map((table) => <TableRow key={table.key.id} table={table} onOpen={(watch) => games.enterTable(table, watch)} />),
)

/** Above the messages of a voice channel while the channel list, which has the same tables, is hidden. */
export const TablesNotice = observer(({ home, community, channel }: ChannelContext) => {
  const l = useL()
  const room = { community: community.communityId, channel: channel.channelId }
  const { length } = home.games.tablesIn(room)
  if (home.panels.channelsShown || !channel.isVoice || length === 0) return null
  return (
    <div role="tree" aria-label={l.gameTablesCount(length)} className={style.notice} {...listKeys}>
      <ChannelTables home={home} channel={room} />
    </div>
  )
})

export const ChannelTablesMark = observer(({ home, channel }: ChannelTablesProps) => {
  const people = home.voiceRooms.peopleIn({ communityId: channel.community, channelId: channel.channel })
  // Until the list of tables is loaded, the channel's people report at how many each of them plays. These numbers aren't added,
  // because several people may play at the same table.
  const count = Math.max(home.games.tablesIn(channel).length, ...people.map(({ games }) => games))
  return count > 0 && <TablesMark count={count} />
})
