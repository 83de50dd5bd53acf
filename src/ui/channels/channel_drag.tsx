/** Dragging channels and categories to other places of the channel list, for those who may arrange it. */
import { DragDropProvider, DragOverlay, useDraggable, useDragOperation, useDroppable } from '@dnd-kit/react'
import type { ReactNode } from 'react'
import { byPointer } from '../../toolkit/dragging'
import style from './channel_drag.module.css'

/** A row of the list. The heading stays where it is; categories only take the places of other categories. */
export interface ListItem {
  readonly kind: 'heading' | 'category' | 'channel'
  readonly id: string
  readonly name: string
  /** The rows among which it stands, and where. */
  readonly list: string
  readonly position: number
  /** Another one was dropped on it. */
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

/** Makes a row one that can be dragged, and that others can be dropped on. */
export const DragItem = ({ item, children }: DragItemProps) => {
  const { id, kind } = item
  const { ref: source, isDragSource } = useDraggable({ id, type: kind, data: item, disabled: kind === 'heading' })
  const { ref: target, isDropTarget } = useDroppable({
    id,
    accept: kind === 'category' ? ['channel', 'category'] : 'channel',
    data: item,
  })
  const dragged = useDragOperation<ListItem>().source?.data
  // it takes the place of the row it is dropped on: coming from above, that is below it
  const fromAbove = dragged?.list === item.list && dragged.position < item.position
  const place = isDropTarget && !isDragSource ? (fromAbove ? style.below : style.above) : ''
  return (
    <div
      ref={(element) => {
        source(element)
        target(element)
      }}
      className={`${style.item} ${isDragSource ? style.source : ''} ${place}`}
    >
      {children}
    </div>
  )
}
