/** How long dialogs, menus and sheets take to open and close, in milliseconds. It is 0 for people who don't want animations. */
import { observable } from 'mobx'

const systemSetting = window.matchMedia('(prefers-reduced-motion: reduce)')

let personReduces = false

const reduced = observable.box(systemSetting.matches)

/** Called with the setting of the application. The system's own setting counts too. */
export const setReduceMotion = (reduce: boolean) => {
  personReduces = reduce
  reduced.set(personReduces || systemSetting.matches)
  document.documentElement.toggleAttribute('data-still', reduced.get())
}

/** Observable: views that read this are drawn again when it changes. */
export const motionReduced = () => reduced.get()

systemSetting.addEventListener('change', () => setReduceMotion(personReduces))

const times = {
  dialog: { enter: 100, exit: 70 },
  menu: { enter: 120, exit: 80 },
  sheet: { enter: 160, exit: 110 },
} as const

export const motionOf = (kind: keyof typeof times) => (motionReduced() ? 0 : times[kind])
