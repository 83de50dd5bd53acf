/** What a person can do with a message: the bar over a row, its menus and the tests read this one list. */
import AddReactionIcon from '@mui/icons-material/AddReactionOutlined'
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import EditIcon from '@mui/icons-material/EditOutlined'
import ThreadIcon from '@mui/icons-material/ForumOutlined'
import PinIcon from '@mui/icons-material/PushPinOutlined'
import UnpinIcon from '@mui/icons-material/PushPinRounded'
import ReplyIcon from '@mui/icons-material/ReplyRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import type { Point } from '../../toolkit/point'
import type { EmojiOf } from '../emoji/emoji_token'
import { confirm } from '../parts/confirmation'
import { showEditDialog } from './edit_dialog'
import { nameMentions } from './mentions'
import type { ChannelIds } from './message_ids'
import { pickReaction } from './quick_reactions'

/** Where messages stand and what can be done there. */
export interface MessagePlace extends ChannelIds {
  /** The signed-in person. */
  readonly me: string
  readonly canReact: boolean
  /** Draws the community's own emoji. */
  readonly emojiOf?: EmojiOf
  /** Shows what has changed. */
  readonly refresh: () => unknown
  readonly reply?: (line: core.LineView) => void
  readonly openThread?: (messageId: string) => void
  readonly jumpTo?: (messageId: string) => void
}

const change = async (place: MessagePlace, work: () => Promise<unknown>, failed: (error: string) => string) => {
  if (await attempt(work, failed)) await place.refresh()
}

const idsOf = (line: core.LineView, { communityId, channelId }: MessagePlace) => ({
  communityId,
  channelId,
  messageId: line.id,
})

export const react = (line: core.LineView, place: MessagePlace, emoji: string, added: boolean) =>
  change(place, () => core.react({ ...idsOf(line, place), emoji, added }), tr.reactionFailed)

/** Joins a reaction, or takes the person's own one back. */
export const toggleReaction = async (line: core.LineView, place: MessagePlace, emoji: string | undefined) => {
  if (emoji === undefined) return
  const mine = line.reactions.some((reaction) => reaction.emoji === emoji && reaction.mine)
  await react(line, place, emoji, !mine)
}

const pin = (line: core.LineView, place: MessagePlace, pinned: boolean) =>
  change(place, () => core.pinMessage({ ...idsOf(line, place), pinned }), tr.pinChangeFailed)

const edit = async (line: core.LineView, place: MessagePlace) => {
  const { communityId, channelId } = place
  if (await showEditDialog({ communityId, channelId, message: line })) await place.refresh()
}

const confirmDeleteMessage = ({ mine }: core.LineView) =>
  confirm({
    title: tr.messageDeleteAsk,
    explanation: mine ? tr.messageDeleteOwnExplain : tr.messageDeleteOthersExplain,
    yes: tr.messageDelete,
    danger: true,
  })

const remove = async (line: core.LineView, place: MessagePlace) => {
  if (!(await confirmDeleteMessage(line))) return
  await change(place, () => core.deleteMessage(idsOf(line, place)), tr.messageDeleteFailed)
}

/** `at` tells where the choice of a reaction opens. */
export const messageActions = (line: core.LineView, place: MessagePlace, at: () => Point): readonly Action[] => {
  const { reply, openThread } = place
  return actionsOf(
    !line.withdrawn &&
      place.canReact && {
        key: 'react',
        label: tr.reactionAdd,
        icon: <AddReactionIcon />,
        run: async () => toggleReaction(line, place, await pickReaction(at(), place.communityId)),
      },
    !line.withdrawn &&
      reply && {
        key: 'reply',
        label: tr.messageReply,
        icon: <ReplyIcon />,
        run: () => reply(line),
      },
    openThread && {
      key: 'thread',
      label: tr.messageReplyInThread,
      icon: <ThreadIcon />,
      run: () => openThread(line.id),
    },
    line.canEdit &&
      (line.text !== '' || line.image || line.gif || line.files.length > 0) && {
        key: 'edit',
        label: tr.messageEdit,
        icon: <EditIcon />,
        run: () => edit(line, place),
      },
    line.canPin && {
      key: line.pinned ? 'unpin' : 'pin',
      label: line.pinned ? tr.pinsUnpin : tr.pinAction,
      icon: line.pinned ? <UnpinIcon fontSize="small" /> : <PinIcon fontSize="small" />,
      run: () => pin(line, place, !line.pinned),
    },
    line.text !== '' && {
      key: 'copy',
      label: tr.messageCopyText,
      icon: <CopyIcon />,
      run: () => attempt(() => navigator.clipboard.writeText(nameMentions(line.text, line.mentions))),
    },
    line.canDelete && {
      key: 'delete',
      label: tr.messageDelete,
      icon: <DeleteIcon />,
      run: () => remove(line, place),
      danger: true,
    },
  )
}
