/** All actions of a message. The bar over a row and the menus show them. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import ThreadIcon from '@mui/icons-material/ForumOutlined'
import ReplyIcon from '@mui/icons-material/ReplyRounded'
import type { LineView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import type { Point } from '../../toolkit/point'
import { deleteAction } from './delete_message'
import { editAction } from './edit_message'
import { nameMentions } from './mentions'
import type { MessageContext } from './message_context'
import { pinAction } from './pin_message'
import { reactAction } from './react_to_message'

/** `at` returns the point at which an action opens something, such as the emoji panel. */
export const messageActions = (line: LineView, context: MessageContext, at: () => Point): readonly Action[] =>
  actionsOf(
    reactAction(line, context, at),
    replyAction(line, context),
    threadAction(line, context),
    editAction(line, context),
    pinAction(line, context),
    copyAction(line),
    deleteAction(line, context),
  )

const replyAction = (line: LineView, { reply }: MessageContext) =>
  !line.withdrawn &&
  reply && {
    key: 'reply',
    label: tr.messageReply,
    icon: <ReplyIcon />,
    run: () => reply(line),
  }

/** If the person can't write here, a thread is only offered if it has replies. */
const threadAction = ({ id, replyCount }: LineView, { openThread, reply }: MessageContext) =>
  openThread &&
  (reply || replyCount > 0) && {
    key: 'thread',
    label: tr.messageReplyInThread,
    icon: <ThreadIcon />,
    run: () => openThread(id),
  }

const copyAction = ({ text, mentions }: LineView) =>
  text !== '' && {
    key: 'copy',
    label: tr.messageCopyText,
    icon: <CopyIcon />,
    run: () => attempt(() => navigator.clipboard.writeText(nameMentions(text, mentions))),
  }
