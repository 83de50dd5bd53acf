/** The content of a message: its text and attachments, reactions, and the link to its replies. */
import PinIcon from '@mui/icons-material/PushPinRounded'
import { observer } from 'mobx-react-lite'
import type { LineView } from '../../core_bridge/core'
import { formatDateTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { BotButtons } from '../bots/bot_buttons'
import { MissedCallLine } from '../calls/missed_call_line'
import { MessageSticker } from '../emoji/message_sticker'
import { VoiceMessageCard } from '../voice_notes/voice_message_card'
import { FileCard } from './file_card'
import { FormattedText } from './formatted_text'
import { MessageGif } from './gif_picture'
import { LinkCard } from './link_card'
import style from './message_body.module.css'
import type { MessageContext } from './message_context'
import { MessageImage } from './message_image'
import { PollCard } from './poll_card'
import { react, reactionsTo } from './react_to_message'
import { ReactionBar } from './reaction_bar'
import { RepliesLink } from './replies_link'
import { ReplyQuote } from './reply_quote'

interface MessageBodyProps {
  readonly line: LineView
  readonly context: MessageContext
  /** Undefined for a sent message. False if an attempt to send it has failed. */
  readonly sending?: boolean
}

/**
 * Shows the parts of a message in a fixed order, each only if the line has it. In a forum's post
 * the first line becomes a heading: 'Title\nText' gives a titleEnd of 5, so the heading is 'Title'
 * and the rest, trimmed at its start, is 'Text'. The added line break makes a post of a single
 * line all title, with no text below. For other messages titleEnd is 0, which means no heading and
 * the whole text as the body.
 */
export const MessageBody = observer(({ line, context, sending }: MessageBodyProps) => {
  const l = useL()
  const { communityId, channelId, me, canReact, openThread, jumpTo, showPerson, emojiOf } = context
  const { id, reply, text, image, gif, sticker, files, linkCard, poll, replyCount } = line
  const reactions = reactionsTo(line, context)
  // Spread into the parts that need to name the message to the core. It holds the ids only, so
  // each part gets its own data as separate props.
  const message = { communityId, channelId, messageId: id }
  // Compared with undefined because `sending` has three states. A test such as `!sending` would
  // count a message whose sending failed as sent.
  const isSent = sending === undefined
  const isEdited = line.edited && !line.withdrawn
  // An edited message can have an editedAt of 0. It still gets the mark, but without the tip,
  // which would show a meaningless date.
  const isEditTimeKnown = line.editedAt > 0
  // a forum post's first line is its title
  const titleEnd = id === context.postId ? `${text}\n`.indexOf('\n') : 0
  // a missed call has a text only for versions that can't show its notice
  const bodyText = line.missedCall ? '' : text.slice(titleEnd).trimStart()
  // Used for the title and the body alike, so mentions and emoji work the same in both. The
  // mentions belong to the whole line, so they can be passed along with either part.
  const formatted = (part: string) => (
    <FormattedText
      text={part}
      emojiOf={emojiOf}
      mentions={line.mentions}
      highlightEveryone={line.mentionsEveryone}
      ownId={me}
      onPerson={showPerson}
    />
  )
  // A deleted message shows its notice but not the one for hidden messages, the edited mark or the
  // bot's buttons. Files and voice messages get ids only once the message is sent, and a file also
  // gets its index, as the message's ids don't tell its files apart. Abilities that the context
  // lacks are passed on as undefined: without canReact the reactions are shown with no way to
  // toggle them, and without openThread the link to the replies is left out.
  return (
    <>
      {reply && (
        <ReplyQuote
          reply={reply}
          isBlocked={context.blocked?.has(reply.authorId)}
          onJump={jumpTo && (() => jumpTo(reply.messageId))}
          onPerson={showPerson}
        />
      )}
      {line.withdrawn && <p className={style.notice}>{l.messageDeleted}</p>}
      {line.unreadable && <p className={style.notice}>{l.pinsMessageMissing}</p>}
      {line.hidden && !line.withdrawn && <p className={style.notice}>{l.filterHiddenMessage}</p>}
      {titleEnd > 0 && <h3 className={style.title}>{formatted(text.slice(0, titleEnd))}</h3>}
      {image && <MessageImage {...message} image={image} sending={sending} />}
      {gif && <MessageGif gif={gif} />}
      {sticker && <MessageSticker communityId={communityId} sticker={sticker} />}
      {files.map((file, fileIndex) => (
        <FileCard
          // biome-ignore lint/suspicious/noArrayIndexKey: a message's files keep their places
          key={fileIndex}
          file={file}
          sent={isSent ? { ...message, fileIndex } : undefined}
          sending={sending}
        />
      ))}
      {line.voice && <VoiceMessageCard voice={line.voice} sent={isSent ? message : undefined} />}
      {line.missedCall && <MissedCallLine mine={line.mine} />}
      <div className={style.said}>
        {bodyText && formatted(bodyText)}
        {(isEdited || line.pinned) && (
          <div className={style.marks}>
            {isEdited && (
              <span data-tip={isEditTimeKnown ? l.timeEdited(formatDateTime(line.editedAt)) : undefined}>
                {l.messageEditedMark}
              </span>
            )}
            {line.pinned && (
              <span>
                <PinIcon />
                {l.pinnedMark}
              </span>
            )}
          </div>
        )}
      </div>
      {/* the names of those who joined after the message was written, but before it was sent */}
      {line.newcomers !== '' && <p className={style.notice}>{l.messageReadByNewcomers(line.newcomers)}</p>}
      {linkCard && <LinkCard {...message} card={linkCard} />}
      {poll && <PollCard {...message} poll={poll} onVoted={context.refresh} />}
      {reactions.length > 0 && (
        <ReactionBar
          reactions={reactions}
          emojiOf={emojiOf}
          onPerson={showPerson}
          onToggle={canReact ? (emoji, added) => react(line, context, emoji, added) : undefined}
        />
      )}
      {line.buttons.length > 0 && !line.withdrawn && <BotButtons {...message} buttons={line.buttons} />}
      {replyCount > 0 && openThread && (
        <RepliesLink count={replyCount} calls={context.callsIn?.(id)} onOpen={() => openThread(id)} />
      )}
    </>
  )
})
