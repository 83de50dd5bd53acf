/** The title of a screen that takes the place of another one. */
import type { ReactNode } from 'react'

/** Where the focus went with the screen before, the keyboard and whoever listens go on from here. */
const takeLostFocus = (title: HTMLElement | null) => {
  if (document.activeElement === document.body) title?.focus()
}

export const ScreenTitle = ({ className, children }: { readonly className?: string; readonly children: ReactNode }) => (
  <h1 ref={takeLostFocus} tabIndex={-1} className={className}>
    {children}
  </h1>
)
