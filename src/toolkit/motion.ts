/** How long things take to open and close, in milliseconds; nothing moves for people who asked for that. */
import { observable } from 'mobx'

const systemAsks = window.matchMedia('(prefers-reduced-motion: reduce)')

let personAsks = false

const reduced = observable.box(systemAsks.matches)

/** Set from the appearance settings. */
export const setReduceMotion = (reduce: boolean) => {
  personAsks = reduce
  reduced.set(personAsks || systemAsks.matches)
  document.documentElement.toggleAttribute('data-still', reduced.get())
}

/** Observers follow it. */
export const motionReduced = () => reduced.get()

systemAsks.addEventListener('change', () => setReduceMotion(personAsks))

const times = {
  dialog: { enter: 100, exit: 70 },
  menu: { enter: 120, exit: 80 },
  sheet: { enter: 160, exit: 110 },
} as const

export const motionOf = (kind: keyof typeof times) => (motionReduced() ? 0 : times[kind])
