/** One message in the list: its author, its time, and its content. */
import { type FocusEvent, type KeyboardEvent, type MouseEvent, memo, useId, useState } from 'react'
import type { LineView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { isMenuKey } from '../../toolkit/menu'
import { type Point, pointOf } from '../../toolkit/point'
import { BotTag } from '../bots/bot_tag'
import { FollowedBadge } from '../follows/followed_badge'
import { tonedNameColor } from '../palette'
import { Avatar } from '../parts/avatar'
import { DaySeparator } from './day_separator'
import { whileMarked } from './marked_message'
import { ActionBar } from './message_action_bar'
import { MessageBody } from './message_body'
import type { MessageContext } from './message_context'
import { showMessageMenu } from './message_menu'
import style from './message_row.module.css'
import { MessageTime } from './message_time'
import type { Outgoing } from './outgoing'
import { OutgoingBody } from './outgoing_body'

interface MessageRowProps {
  readonly line: LineView
  readonly context: MessageContext
  /** The first of its day. */
  readonly startsDay: boolean
  /** The message before it has the same author, so the name and avatar aren't repeated. */
  readonly continues: boolean
  /** The message was just jumped to. */
  readonly highlighted: boolean
  readonly avatarSize: number
  /** Set until the message is sent. */
  readonly outgoing?: Outgoing
}

interface HeaderProps {
  readonly line: LineView
  readonly onPerson?: () => void
}

const Header = ({ line, onPerson }: HeaderProps) => {
  const l = useL()
  const { authorId, authorName, authorColor, botKind, mine, sentAt } = line
  const name = mine ? l.memberYouSuffix(authorName) : authorName
  const nameStyle = { className: style.name, style: { color: tonedNameColor(authorId, authorColor) } }
  return (
    <header className={style.header}>
      {onPerson ? (
        <button type="button" data-key="message-author" onClick={onPerson} {...nameStyle}>
          {name}
        </button>
      ) : (
        <span {...nameStyle}>{name}</span>
      )}
      <BotTag kind={botKind} />
      {line.fromFollowedChannel && <FollowedBadge />}
      {line.authorIsGone && <span className={style.gone}>{l.authorNotMember}</span>}
      <MessageTime at={sentAt} />
    </header>
  )
}

/** Whether a key opens the message's menu. */
const opensMenuByKey = (event: KeyboardEvent) =>
  isMenuKey(event) || (event.key === 'Enter' && event.target === event.currentTarget)

/** Where a key opens the menu: near the upper right corner of the row. */
const menuPointOf = (row: Element) => {
  const { right, top } = row.getBoundingClientRect()
  return { x: right - 40, y: top + 24 }
}

/** If text is selected, the browser's own menu opens, because that can copy it. */
const isTextSelected = () => getSelection()?.isCollapsed === false

export const MessageRow = memo((props: MessageRowProps) => {
  const { line, context, startsDay, continues, highlighted, avatarSize, outgoing } = props
  const id = useId()
  const [hovered, setHovered] = useState(false)
  const [focused, setFocused] = useState(false)
  /** The message shows its time and the bar with its actions. */
  const isActive = !outgoing && (hovered || focused)
  const { authorId, authorName, sentAt } = line
  const { showPerson } = context
  // the authors of announcements from followed channels are members of another community
  const onPerson = showPerson && !line.fromFollowedChannel ? () => showPerson(authorId) : undefined
  const openMenu = (event: MouseEvent | KeyboardEvent, at: Point) => {
    event.preventDefault()
    whileMarked(event.currentTarget, () => showMessageMenu(line, context, at))
  }
  // also for a message that isn't sent yet: when it is, the pointer may already be there
  const pointerAndFocus = {
    onPointerEnter: () => setHovered(!layout.isNarrow),
    onPointerLeave: () => setHovered(false),
    onFocus: ({ target }: FocusEvent) => setFocused(!layout.isNarrow && target.matches(':focus-visible')),
    // if the focus moves within the row, for example to the bar, the bar stays
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => setFocused(currentTarget.contains(relatedTarget)),
  }
  const menuHandlers = {
    onContextMenu: (event: MouseEvent) => {
      if (!isTextSelected()) openMenu(event, pointOf(event))
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (opensMenuByKey(event)) openMenu(event, menuPointOf(event.currentTarget))
    },
  }
  const isMentionedInText = line.mentionsEveryone || line.mentions.some(({ userId }) => userId === context.me)
  const classes = [
    style.row,
    continues ? style.continued : style.first,
    // `mentionsMe` is also true for replies to the person, which don't stand out in a thread
    line.mentionsMe && (isMentionedInText || !context.isThread) && style.mentionsMe,
    highlighted && style.highlighted,
  ]
  return (
    <>
      {startsDay && (
        <div className={style.day}>
          <DaySeparator at={sentAt} />
        </div>
      )}
      <article
        data-key="message"
        data-message={line.id}
        tabIndex={-1}
        aria-labelledby={`${id}author ${id}when ${id}body`}
        className={classes.filter(Boolean).join(' ')}
        {...pointerAndFocus}
        {...(!outgoing && menuHandlers)}
      >
        {continues ? (
          <div id={`${id}when`} className={style.when}>
            {isActive && <MessageTime at={sentAt} timeOnly />}
          </div>
        ) : (
          // for the keyboard, the name beside it does the same
          <button
            type="button"
            tabIndex={-1}
            aria-hidden="true"
            disabled={!onPerson}
            className={style.picture}
            onClick={onPerson}
          >
            <Avatar id={authorId} name={authorName} size={avatarSize} />
          </button>
        )}
        <div className={style.content}>
          <div id={`${id}author`} className={continues ? 'visually-hidden' : undefined}>
            {continues ? authorName : <Header line={line} onPerson={onPerson} />}
          </div>
          <div id={`${id}body`}>
            {outgoing ? (
              <OutgoingBody outgoing={outgoing} context={context} />
            ) : (
              <MessageBody line={line} context={context} />
            )}
          </div>
        </div>
        {isActive && <ActionBar line={line} context={context} />}
      </article>
    </>
  )
})
