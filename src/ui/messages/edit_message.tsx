/** The menu entry that edits a sent message. */
import EditIcon from '@mui/icons-material/EditOutlined'
import type { LineView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { MessageContext } from './message_context'

const holdsMore = ({ image, gif, files }: LineView) => Boolean(image || gif) || files.length > 0

export const editAction = (line: LineView, context: MessageContext): Action | false =>
  line.canEdit &&
  (line.text !== '' || holdsMore(line)) && {
    key: 'edit',
    label: tr.messageEdit,
    icon: <EditIcon />,
    run: async () => {
      const { communityId, channelId } = context
      const { showEditDialog } = await import('./edit_dialog')
      if (await showEditDialog({ communityId, channelId, message: line, holdsMore: holdsMore(line) }))
        await context.refresh()
    },
  }
