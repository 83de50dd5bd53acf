/** One message: who wrote it and when, what it answers, its text and what others made of it. */
import MoreIcon from '@mui/icons-material/MoreHorizRounded'
import PinIcon from '@mui/icons-material/PushPinRounded'
import { observer } from 'mobx-react-lite'
import { type FocusEvent, type KeyboardEvent, type MouseEvent, useId, useRef, useState } from 'react'
import type { LineView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import type { Point } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { Avatar } from '../avatar'
import { MessageSticker } from '../emoji/message_sticker'
import { DaySeparator } from '../message/day_separator'
import { FileCard } from '../message/file_card'
import { FormattedText } from '../message/formatted_text'
import { MessageGif } from '../message/gif_picture'
import { LinkCard } from '../message/link_card'
import { MessageImage } from '../message/message_image'
import { MessageTime } from '../message/message_time'
import { PollCard } from '../message/poll_card'
import { ReactionBar } from '../message/reaction_bar'
import { RepliesLink } from '../message/replies_link'
import { ReplyQuote } from '../message/reply_quote'
import { formatDateTime } from '../message/times'
import { colorFromRgb, tonedNameColor } from '../palette'
import { appearance } from '../settings/appearance_prefs'
import { type MessagePlace, messageActions, react } from './message_actions'
import { showMessageMenu } from './message_menu'
import style from './message_row.module.css'
import type { Outgoing } from './outgoing'
import { OutgoingStatus } from './outgoing_status'

export interface MessageRowProps {
  readonly line: LineView
  readonly place: MessagePlace
  /** The first of its day. */
  readonly startsDay: boolean
  /** It follows a message of the same author: no name, no picture. */
  readonly continues: boolean
  /** A jump has just led here. */
  readonly highlighted: boolean
  /** It is still on its way. */
  readonly outgoing?: Outgoing
}

interface RowPartProps {
  readonly line: LineView
  readonly place: MessagePlace
}

const Author = observer(({ line, place }: RowPartProps) => {
  const { authorId, authorName } = line
  const avatar = <Avatar id={authorId} name={authorName} size={appearance.compact ? 24 : 40} />
  const { openProfile } = place
  if (!openProfile) return avatar
  return (
    // the name beside it does the same and is read aloud
    <button
      type="button"
      tabIndex={-1}
      aria-hidden="true"
      className={style.avatar}
      onClick={({ currentTarget }) => openProfile(authorId, currentTarget)}
    >
      {avatar}
    </button>
  )
})

const inBar: readonly string[] = ['react', 'reply', 'thread']

const ActionBar = ({ line, place }: RowPartProps) => {
  const l = useL()
  const bar = useRef<HTMLDivElement>(null)
  const below = () => {
    const { left = 0, bottom = 0 } = bar.current?.getBoundingClientRect() ?? {}
    return { x: left, y: bottom }
  }
  const more = {
    key: 'more',
    label: l.messageMore,
    icon: <MoreIcon fontSize="small" />,
    run: () => showMessageMenu(line, place, below()),
  }
  const actions = messageActions(line, place, below).filter(({ key }) => inBar.includes(key))
  return (
    <div ref={bar} role="toolbar" aria-label={l.messageMore} className={style.bar}>
      {[...actions, more].map(({ key, label, icon, run }) => (
        <button key={key} type="button" data-key={`bar-${key}`} aria-label={label} title={label} onClick={run}>
          {icon}
        </button>
      ))}
    </div>
  )
}

interface BodyProps extends RowPartProps {
  readonly outgoing?: Outgoing
}

const Body = observer(({ line, place, outgoing }: BodyProps) => {
  const l = useL()
  const { communityId, channelId, me, canReact, openThread, emojiOf } = place
  const { id, text, image, gif, sticker, files, linkCard, poll, reactions, replyCount } = line
  const message = { communityId, channelId, messageId: id }
  const isEdited = line.edited && !line.withdrawn
  return (
    <>
      {line.withdrawn && <p className={style.notice}>{l.messageDeleted}</p>}
      {line.hidden && !line.withdrawn && <p className={style.notice}>{l.filterHiddenMessage}</p>}
      {image && <MessageImage {...message} image={image} sending={outgoing?.sending} />}
      {gif && <MessageGif gif={gif} />}
      {sticker && <MessageSticker communityId={communityId} sticker={sticker} />}
      {files.map((file, fileIndex) => (
        <FileCard
          // biome-ignore lint/suspicious/noArrayIndexKey: a message's files keep their places
          key={fileIndex}
          file={file}
          sent={outgoing ? undefined : { ...message, fileIndex }}
          sending={outgoing?.sending}
        />
      ))}
      {text !== '' && (
        <FormattedText
          text={text}
          emojiOf={emojiOf}
          mentions={line.mentions}
          highlightEveryone={line.mentionsEveryone}
          ownId={me}
          selectable={!layout.isNarrow}
        />
      )}
      {(isEdited || line.pinned) && (
        <div className={style.marks}>
          {isEdited && (
            <span title={line.editedAt > 0 ? l.timeEdited(formatDateTime(line.editedAt)) : undefined}>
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
      {linkCard && <LinkCard {...message} card={linkCard} />}
      {poll && <PollCard {...message} poll={poll} onVoted={place.refresh} />}
      {reactions.length > 0 && (
        <ReactionBar
          reactions={reactions}
          emojiOf={emojiOf}
          onToggle={canReact ? (emoji, added) => react(line, place, emoji, added) : undefined}
        />
      )}
      {replyCount > 0 && openThread && <RepliesLink count={replyCount} onOpen={() => openThread(id)} />}
    </>
  )
})

const Header = ({ line, place }: RowPartProps) => {
  const l = useL()
  const { authorId, authorName, authorColor, mine, sentAt } = line
  const { openProfile } = place
  const name = mine ? l.memberYouSuffix(authorName) : authorName
  const color = colorFromRgb(authorColor) ?? tonedNameColor(authorId)
  return (
    <header className={style.header}>
      {openProfile ? (
        <button
          type="button"
          className={style.name}
          style={{ color }}
          onClick={({ currentTarget }) => openProfile(authorId, currentTarget)}
        >
          {name}
        </button>
      ) : (
        <span className={style.name} style={{ color }}>
          {name}
        </span>
      )}
      <MessageTime at={sentAt} />
    </header>
  )
}

/** Keys that open the menu, near the end of the row's first line. */
const asksForMenu = ({ key, shiftKey, target, currentTarget }: KeyboardEvent) =>
  key === 'ContextMenu' || (key === 'F10' && shiftKey) || (key === 'Enter' && target === currentTarget)

const cornerOf = (row: Element) => {
  const { right, top } = row.getBoundingClientRect()
  return { x: right - 40, y: top + 24 }
}

/** Selected text and links keep the browser's own menu, which copies them. */
const isBrowsersMenu = ({ target }: MouseEvent) =>
  getSelection()?.isCollapsed === false || (target instanceof Element && target.closest('a') !== null)

export const MessageRow = observer((props: MessageRowProps) => {
  const { line, place, startsDay, continues, highlighted, outgoing } = props
  const id = useId()
  const [hovered, setHovered] = useState(false)
  const [focused, setFocused] = useState(false)
  const { reply } = line
  const { jumpTo } = place
  const openMenu = (event: MouseEvent | KeyboardEvent, at: Point) => {
    event.preventDefault()
    showMessageMenu(line, place, at)
  }
  const reactsTo = {
    onPointerEnter: () => setHovered(true),
    onPointerLeave: () => setHovered(false),
    onFocus: ({ target }: FocusEvent) => setFocused(target.matches(':focus-visible')),
    onBlur: () => setFocused(false),
    onContextMenu: (event: MouseEvent) => {
      if (!isBrowsersMenu(event)) openMenu(event, { x: event.clientX, y: event.clientY })
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (asksForMenu(event)) openMenu(event, cornerOf(event.currentTarget))
    },
  }
  const classes = [
    style.row,
    continues ? style.continued : style.first,
    line.mentionsMe && style.mentionsMe,
    highlighted && style.highlighted,
  ]
  return (
    <>
      {startsDay && (
        <div className={style.day}>
          <DaySeparator at={line.sentAt} />
        </div>
      )}
      <article
        data-key="message"
        data-message={line.id}
        tabIndex={-1}
        aria-labelledby={`${id}author ${id}body`}
        className={classes.filter(Boolean).join(' ')}
        {...(!outgoing && reactsTo)}
      >
        {continues ? (
          <div className={style.when}>
            <MessageTime at={line.sentAt} timeOnly />
          </div>
        ) : (
          <Author line={line} place={place} />
        )}
        <div className={style.content}>
          <div id={`${id}author`} className={continues ? 'visually-hidden' : undefined}>
            {continues ? line.authorName : <Header line={line} place={place} />}
          </div>
          <div id={`${id}body`} className={outgoing?.error === undefined ? undefined : style.unsent}>
            {reply && <ReplyQuote reply={reply} onJump={jumpTo && (() => jumpTo(reply.messageId))} />}
            <Body line={line} place={place} outgoing={outgoing} />
          </div>
          {outgoing && <OutgoingStatus outgoing={outgoing} />}
        </div>
        {(hovered || focused) && !layout.isNarrow && <ActionBar line={line} place={place} />}
      </article>
    </>
  )
})
