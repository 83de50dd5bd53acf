/** The list of a bot's blocks. They can be selected, edited, moved and indented, with the pointer or the keyboard. */

import { DragDropProvider } from '@dnd-kit/react'
import { isSortable, useSortable } from '@dnd-kit/react/sortable'
import EditIcon from '@mui/icons-material/EditRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import { observer } from 'mobx-react-lite'
import type { KeyboardEvent } from 'react'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { byPointer } from '../../toolkit/dragging'
import { listKeys } from '../../toolkit/list_keys'
import { showMenu } from '../../toolkit/menu'
import { IconAction } from '../parts/icon_action'
import style from './block_list.module.css'
import type { BotEditorState, EditedLine } from './bot_editor_state'
import { blockLabel } from './bot_labels'
import { lineNumberInText } from './flow_document'
import { withNames } from './with_names'

interface BlockListProps {
  readonly state: BotEditorState
}

const blockActions = (state: BotEditorState, index: number): readonly Action[] => [
  { key: 'up', label: tr.botBlockMenuMoveUp, run: () => state.moveBlock(index, index - 1) },
  { key: 'down', label: tr.botBlockMenuMoveDown, run: () => state.moveBlock(index, index + 1) },
  { key: 'in', label: tr.botBlockMenuIndent, run: () => state.indentBlock(index, 1) },
  { key: 'out', label: tr.botBlockMenuOutdent, run: () => state.indentBlock(index, -1) },
  { key: 'delete', label: tr.botBlockMenuDelete, run: () => state.removeBlock(index), danger: true },
]

const keyActions: Readonly<Record<string, string>> = {
  'Alt ArrowUp': 'up',
  'Alt ArrowDown': 'down',
  'Ctrl ]': 'in',
  'Ctrl [': 'out',
  Delete: 'delete',
}

const keyOf = ({ altKey, ctrlKey, metaKey, key }: KeyboardEvent) =>
  `${altKey ? 'Alt ' : ''}${ctrlKey || metaKey ? 'Ctrl ' : ''}${key}`

export const BlockList = observer(({ state }: BlockListProps) => (
  <DragDropProvider
    {...byPointer}
    onDragEnd={({ canceled, operation: { source } }) => {
      if (!canceled && isSortable(source)) state.moveBlock(source.initialIndex, source.index)
    }}
  >
    <ol className={style.lines} {...listKeys}>
      {state.lines.map((line, index) => (
        <BlockRow key={line.id} state={state} line={line} index={index} />
      ))}
    </ol>
  </DragDropProvider>
))

interface BlockRowProps extends BlockListProps {
  readonly line: EditedLine
  readonly index: number
}

const classOf = (kind: string) =>
  kind.startsWith('when') ? style.when : kind === 'if' || kind === 'else' ? style.if : ''

const BlockRow = observer(({ state, line: { id, depth, block }, index }: BlockRowProps) => {
  const l = useL()
  const { ref, handleRef, isDragSource } = useSortable({ id, index })
  const lineNumber = lineNumberInText(index)
  const summary = withNames(core.blockSummary({ block: JSON.stringify(block) }), state.targets)
  const found = state.problems.find((problem) => problem.line === lineNumber)
  const problem = found && errorText(found.message)
  const kindLabel = blockLabel(l, block.kind)
  const isSelected = state.selected === index
  /** In the last test, this trigger fired, or this condition held. */
  const isMatched = state.test.value?.matched.includes(lineNumber) ?? false

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const wanted = keyActions[keyOf(event)]
    const action = blockActions(state, index).find(({ key }) => key === wanted)
    const run = event.key === 'Enter' ? () => state.editBlock(index) : action?.run
    if (!run) return
    event.preventDefault()
    event.stopPropagation()
    const row = event.currentTarget.closest('li')
    const next = row?.nextElementSibling ?? row?.previousElementSibling
    run()
    // after React has removed the row
    if (action?.key === 'delete') setTimeout(() => next?.querySelector<HTMLElement>('[data-row]')?.focus())
  }

  const classes = [
    style.line,
    classOf(block.kind),
    isSelected && style.selected,
    isMatched && style.matched,
    problem && style.faulty,
    isDragSource && style.dragged,
  ]
  return (
    <li ref={ref} className={classes.filter(Boolean).join(' ')} style={{ marginInlineStart: depth * 20 }}>
      <button
        ref={handleRef}
        type="button"
        data-row
        data-key={`bot-line-${index}-${id}`}
        tabIndex={-1}
        aria-current={isSelected}
        aria-label={l.botBlockRowLabel({
          line: lineNumber,
          level: depth,
          kind: kindLabel,
          block: summary,
          problem: problem ?? '',
        })}
        data-tip={l.botBlockRowHint}
        className={style.words}
        onFocus={() => {
          state.selected = index
        }}
        onDoubleClick={() => state.editBlock(index)}
        onKeyDown={onKeyDown}
      >
        <span className={style.kind}>{kindLabel}</span>
        <span className={style.summary}>{summary}</span>
        {problem && <span className={style.problem}>{problem}</span>}
      </button>
      <IconAction
        data-key="bot-edit-block"
        tabIndex={-1}
        label={l.botBlockEditTooltip}
        onClick={() => state.editBlock(index)}
      >
        <EditIcon sx={{ fontSize: 18 }} />
      </IconAction>
      <IconAction
        data-key="bot-block-menu"
        tabIndex={-1}
        label={l.botBlockMenuTooltip}
        onClick={({ currentTarget }) => showMenu(currentTarget, blockActions(state, index))}
      >
        <MoreIcon sx={{ fontSize: 18 }} />
      </IconAction>
    </li>
  )
})
