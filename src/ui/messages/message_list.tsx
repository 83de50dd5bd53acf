/**
 * A scrolling list of messages, in which only the rows near the visible part exist. It stays at the newest message, and keeps
 * its position while the person reads further up.
 */
import { observer } from 'mobx-react-lite'
import { type Ref, useImperativeHandle, useLayoutEffect, useReducer, useRef } from 'react'
import { Virtualizer } from 'virtua'
import { Guarded } from '../../toolkit/guarded'
import { useViewState } from '../../toolkit/view_state'
import { appearance } from '../settings/appearance_prefs'
import type { MessageContext } from './message_context'
import { continuesGroup, isNewDay } from './message_groups'
import style from './message_list.module.css'
import { type MessageListEvents, MessageListState } from './message_list_state'
import { MessageRow } from './message_row'
import { keyOf, lineOf, nextStep, type Row } from './message_rows'
import { Outgoing } from './outgoing'

interface MessageListProps extends MessageListEvents {
  readonly rows: readonly Row[]
  readonly context: MessageContext
  /** The list's name for screen readers. */
  readonly label: string
  /** The first message is the one that the others reply to. The list is scrolled to it at first. */
  readonly startsThread?: boolean
  /** Shown above the first message. */
  readonly beginning?: string
  /** The message that was jumped to. */
  readonly highlight?: { readonly messageId: string }
  readonly ref?: Ref<MessageListState>
}

/**
 * Returns the rows to draw now. The virtual list can't follow changes at both ends at once: the start changes first, and the end
 * in a second step before the next paint. While the person reads further up, the end waits until the list has settled, which
 * would otherwise mistake the height of new rows for a change above.
 */
const useSteps = (rows: readonly Row[], state: MessageListState) => {
  const shown = useRef(rows)
  const [, drawNextStep] = useReducer((steps: number) => steps + 1, 0)
  const next = nextStep(shown.current, rows)
  const mustWait = state.settling && !state.atNewest && !next.changesStart
  const step = mustWait ? { rows: shown.current, changesStart: false } : next
  useLayoutEffect(() => {
    shown.current = step.rows
    if (step.changesStart) state.settling = true
    if (step.rows !== rows && !mustWait) drawNextStep()
  })
  return step
}

export const MessageList = observer((props: MessageListProps) => {
  const { rows: wanted, context, label, startsThread = false, beginning, highlight, ref } = props
  const state = useViewState(() => new MessageListState(props, { atNewest: !startsThread }))
  const { rows, changesStart } = useSteps(wanted, state)
  const { current } = state
  useImperativeHandle(ref, () => state, [state])
  useLayoutEffect(() => state.setRows(rows), [state, rows])
  useLayoutEffect(() => state.focusOn(current), [state, current])
  useLayoutEffect(() => {
    if (highlight) state.jumpTo(highlight.messageId)
  }, [state, highlight])
  const focusedIndex = current === undefined ? -1 : rows.findIndex((row) => keyOf(row) === current)

  const drawRow = (row: Row, index: number) => {
    const line = lineOf(row)
    const previous = rows[index - 1]
    const above = previous && lineOf(previous)
    const message = (
      <Guarded key={keyOf(row)}>
        <MessageRow
          line={line}
          context={context}
          startsDay={isNewDay(above, line) && !(startsThread && index === 0)}
          continues={continuesGroup(above, line) && !(startsThread && index === 1)}
          highlighted={line.id === highlight?.messageId}
          avatarSize={appearance.compact ? 24 : 40}
          outgoing={row instanceof Outgoing ? row : undefined}
        />
      </Guarded>
    )
    if (index > 0 || !(startsThread || beginning)) return message
    return (
      <div key={keyOf(row)} className={startsThread ? style.root : undefined}>
        {beginning && <p className={style.beginning}>{beginning}</p>}
        {message}
      </div>
    )
  }

  const listStyle = appearance.compact ? `${style.list} ${style.compact}` : style.list
  return (
    <>
      <span
        ref={(element) => {
          state.edgeAbove = element
        }}
        tabIndex={-1}
      />
      <div
        ref={(element) => {
          state.scroller = element
        }}
        role="log"
        aria-live="off"
        aria-label={label}
        data-key="chat-list"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard enters here, and moves on by arrow keys
        tabIndex={0}
        className={listStyle}
        // only one action bar is visible: after a key that of the focused message, otherwise that under the pointer
        onKeyDown={({ nativeEvent, currentTarget }) => {
          currentTarget.toggleAttribute('data-pointing', false)
          state.pressKey(nativeEvent)
        }}
        onPointerMove={({ currentTarget }) => currentTarget.toggleAttribute('data-pointing', true)}
        onFocus={({ target, currentTarget }) => {
          if (target === currentTarget && target.matches(':focus-visible')) state.focus()
        }}
      >
        {!startsThread && <div className={style.space} />}
        <Virtualizer
          ref={(list) => {
            state.list = list
          }}
          data={rows}
          shift={changesStart}
          bufferSize={state.margin}
          // a row that is removed from the page would lose the focus
          keepMounted={focusedIndex < 0 ? undefined : [focusedIndex]}
          onScroll={() => state.onScroll()}
          onScrollEnd={() => state.onScrollEnd()}
          onResize={() => state.keepAtNewest()}
        >
          {drawRow}
        </Virtualizer>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only passes the focus on */}
      <span
        ref={(element) => {
          state.edgeBelow = element
        }}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it only passes the focus on
        tabIndex={0}
        onFocus={() => state.enterFromBelow()}
      />
    </>
  )
})
