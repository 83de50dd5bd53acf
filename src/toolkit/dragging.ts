/**
 * Settings for dragging rows with the mouse or a finger. The library's keyboard control and its texts for screen readers are
 * left out: the rows have their own.
 */
import { Accessibility, PointerActivationConstraints, PointerSensor, StyleInjector } from '@dnd-kit/dom'
import type { DragDropProvider } from '@dnd-kit/react'
import type { ComponentProps } from 'react'
import { startData } from '../platform/start_data'

const { Delay, Distance } = PointerActivationConstraints

// a finger has to rest before it drags, since it may want to scroll; a mouse has to move, since it may only click
const pointer = PointerSensor.configure({
  activationConstraints: ({ pointerType }) =>
    pointerType === 'touch' ? [new Delay({ value: 250, tolerance: 5 })] : [new Distance({ value: 6 })],
  preventActivation: () => false, // so that a row can also be dragged by the buttons in it
})

/** `<DragDropProvider {...byPointer}>` */
export const byPointer: Pick<ComponentProps<typeof DragDropProvider>, 'sensors' | 'plugins'> = {
  sensors: [pointer],
  plugins: (usual) => [
    ...usual.filter((plugin) => plugin !== Accessibility),
    StyleInjector.configure({ nonce: startData().styleNonce }),
  ],
}
