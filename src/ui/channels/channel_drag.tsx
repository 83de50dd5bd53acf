/** Lets people who manage a community drag channels and categories to other positions of the channel list. */
import { DragDropProvider, DragOverlay, useDraggable, useDragOperation, useDroppable } from '@dnd-kit/react'
import type { ReactNode } from 'react'
import { byPointer } from '../../toolkit/dragging'
import style from './channel_drag.module.css'

/** A row of the list. The heading can't be dragged. Categories can only be dropped on other categories. */
export interface ListItem {
  readonly kind: 'heading' | 'category' | 'channel'
  readonly id: string
  readonly name: string
  /** The list that the row is part of, and its position there. */
  readonly list: string
  readonly position: number
  /** Called when another row was dropped on this one. */
  readonly onDrop: (dropped: ListItem) => void
}

export const ChannelDragArea = ({ children }: { readonly children: ReactNode }) => (
  <DragDropProvider<ListItem>
    {...byPointer}
    onDragEnd={({ canceled, operation: { source, target } }) => {
      if (!canceled && source && target && source.id !== target.id) target.data.onDrop(source.data)
    }}
  >
    {children}
    <DragOverlay dropAnimation={null}>{(source) => <span className={style.card}>{source.data.name}</span>}</DragOverlay>
  </DragDropProvider>
)

interface DragItemProps {
  readonly item: ListItem
  readonly children: ReactNode
}

/** Makes a row draggable, and lets other rows be dropped on it. */
export const DragItem = ({ item, children }: DragItemProps) => {
  const { id, kind } = item
  const { ref: source, isDragSource } = useDraggable({ id, type: kind, data: item, disabled: kind === 'heading' })
  const { ref: target, isDropTarget } = useDroppable({
    id,
    accept: kind === 'category' ? ['channel', 'category'] : 'channel',
    data: item,
  })
  const dragged = useDragOperation<ListItem>().source?.data
  // the dragged row takes the position of the row it is dropped on: below that one if it comes from above
  const fromAbove = dragged?.list === item.list && dragged.position < item.position
  const insertLine = isDropTarget && !isDragSource ? (fromAbove ? style.below : style.above) : ''
  return (
    <div
      ref={(element) => {
        source(element)
        target(element)
      }}
      className={`${style.item} ${isDragSource ? style.source : ''} ${insertLine}`}
    >
      {children}
    </div>
  )
}
