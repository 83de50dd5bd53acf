/** The action that starts a table in a voice channel. */
import TableIcon from '@mui/icons-material/CasinoOutlined'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { ChannelContext } from '../channels/channel_context'

/**
 * The dialog's module is imported only when somebody uses the action. If the dialog closes without
 * a result, nothing more happens.
 */
const startTable = async ({ home, community, channel }: ChannelContext) => {
  const { games } = home
  if (!games.controller) return
  const room = { community: community.communityId, channel: channel.channelId }
  const { showStartTableDialog } = await import('./start_table_dialog')
  const result = await showStartTableDialog({
    controller: games.controller,
    room,
    roomTitle: channel.name,
    encrypted: channel.encrypted,
    onRemoved: (gameId) => games.unsavedDocuments.delete(gameId),
  })
  if (!result) return
  // A result has either a `table` or a `builderDoc`. Testing for the key narrows the union, so the
  // other branch can read `builderDoc`.
  if ('table' in result) games.show(result.table)
  else games.openBuilder(result.builderDoc, room)
}

/**
 * The value is false, not an action, if the channel isn't a voice channel or games aren't
 * available in its community.
 */
export const startTableAction = (context: ChannelContext): Action | false =>
  context.channel.isVoice &&
  context.home.games.gamesAvailable(context.community.communityId) && {
    key: 'games-button',
    label: tr.pickerStartTable,
    icon: <TableIcon fontSize="small" />,
    run: () => startTable(context),
  }
