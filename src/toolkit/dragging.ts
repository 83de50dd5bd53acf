/** How rows are dragged: by a pointer alone. The keyboard moves them in a way of its own, and rows say what they are. */
import { Accessibility, PointerActivationConstraints, PointerSensor, StyleInjector } from '@dnd-kit/dom'
import type { DragDropProvider } from '@dnd-kit/react'
import type { ComponentProps } from 'react'
import { startData } from '../platform/start_data'

const { Delay, Distance } = PointerActivationConstraints

// a finger scrolls first; a mouse has to move before a click becomes a drag
const pointer = PointerSensor.configure({
  activationConstraints: ({ pointerType }) =>
    pointerType === 'touch' ? [new Delay({ value: 250, tolerance: 5 })] : [new Distance({ value: 6 })],
  preventActivation: () => false,
})

/** `<DragDropProvider {...byPointer}>` */
export const byPointer: Pick<ComponentProps<typeof DragDropProvider>, 'sensors' | 'plugins'> = {
  sensors: [pointer],
  plugins: (usual) => [
    ...usual.filter((plugin) => plugin !== Accessibility),
    StyleInjector.configure({ nonce: startData().styleNonce }),
  ],
}
