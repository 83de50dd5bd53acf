/** Draws the text of a message with everything its markup can hold. */
import { Fragment, memo, type ReactNode, useMemo, useState } from 'react'
import type { MentionView } from '../../core_bridge/core'
import { type EmojiOf, emojiToken } from '../emoji/emoji_token'
import style from './formatted_text.module.css'
import { type Block, type Inline, parseBlocks } from './markup'
import { mentionText, mentionToken, nameMentions } from './mentions'
import { webLink } from './open_link'
import { rawInlineText } from './plain_text'
import { HiddenSpoiler } from './spoiler'

interface FormattedTextProps {
  readonly text: string
  /** The people that the text mentions. */
  readonly mentions?: readonly MentionView[]
  /** An @everyone in the text is highlighted. False if its author may not notify everyone. */
  readonly highlightEveryone?: boolean
  /** Mentions of this person are highlighted. */
  readonly ownId?: string
  readonly selectable?: boolean
  readonly emojiOf?: EmojiOf
  /** Called when a mentioned person is clicked. */
  readonly onPerson?: (userId: string) => void
}

interface DrawContext extends FormattedTextProps {
  readonly spoilersShown: boolean
  readonly showSpoilers: () => void
}

const elements = { bold: 'strong', italic: 'em', underline: 'u', strike: 's', spoiler: 'mark' } as const

const emojiSize = 22

const mentionOrEmoji = new RegExp(`${mentionToken.source}|${emojiToken.source}`, 'g')

const inOrder = (nodes: readonly ReactNode[]) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no ids
  nodes.map((node, index) => <Fragment key={index}>{node}</Fragment>)

const drawMention = (id: string, { mentions, highlightEveryone, ownId, onPerson }: DrawContext) => {
  const name = mentionText(id, mentions)
  if (id === 'everyone' && !highlightEveryone) return name
  const className = id === 'everyone' || id === ownId ? style.mentionOfMe : style.mention
  if (id === 'everyone' || !onPerson) return <span className={className}>{name}</span>
  return (
    <button type="button" className={className} onClick={() => onPerson(id)}>
      {name}
    </button>
  )
}

const drawPlain = (text: string, context: DrawContext) => {
  const parts: ReactNode[] = []
  let end = 0
  for (const { 0: token, 1: mentioned, 2: emoji = '', index } of text.matchAll(mentionOrEmoji)) {
    const drawn = mentioned ? drawMention(mentioned, context) : context.emojiOf?.(emoji, emojiSize)
    // an emoji that the community doesn't have stays text
    if (!drawn) continue
    parts.push(text.slice(end, index), drawn)
    end = index + token.length
  }
  return inOrder([...parts, text.slice(end)])
}

const drawRun = (run: Inline, context: DrawContext): ReactNode => {
  switch (run.kind) {
    case 'plain':
      return drawPlain(run.text, context)
    case 'link':
      // written from left to right even if the text before it changes that: the address would look like another one
      return (
        <a dir="ltr" {...webLink(run.url)}>
          {run.url}
        </a>
      )
    case 'code':
      return <code>{run.text}</code>
    case 'styled': {
      if (run.mark === 'spoiler' && !context.spoilersShown) {
        return <HiddenSpoiler text={nameMentions(rawInlineText(run), context.mentions)} show={context.showSpoilers} />
      }
      const Element = elements[run.mark]
      return <Element>{drawRuns(run.children, context)}</Element>
    }
  }
}

const drawRuns = (runs: readonly Inline[], context: DrawContext) => inOrder(runs.map((run) => drawRun(run, context)))

const drawBlock = (block: Block, context: DrawContext) => {
  switch (block.kind) {
    case 'codeBlock':
      // can have the focus, so that long lines can be scrolled with the keyboard
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
      return <pre tabIndex={0}>{block.code}</pre>
    case 'quote':
      return <blockquote>{drawRuns(block.runs, context)}</blockquote>
    case 'paragraph':
      return <p>{drawRuns(block.runs, context)}</p>
  }
}

export const FormattedText = memo((props: FormattedTextProps) => {
  const { text, selectable = true } = props
  const [spoilersShown, setSpoilersShown] = useState(false)
  const blocks = useMemo(() => parseBlocks(text), [text])
  const context = { ...props, spoilersShown, showSpoilers: () => setSpoilersShown(true) }
  if (blocks.length === 0) return null
  return (
    <div className={selectable ? style.text : `${style.text} ${style.notSelectable}`}>
      {inOrder(blocks.map((block) => drawBlock(block, context)))}
    </div>
  )
})
