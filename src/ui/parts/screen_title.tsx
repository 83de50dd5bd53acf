/** The title of a screen that replaces another one. */
import type { ReactNode } from 'react'

/**
 * If the focus was lost with the previous screen, moves it here, so that the keyboard and screen readers continue from the
 * title.
 */
const takeLostFocus = (title: HTMLElement | null) => {
  if (document.activeElement === document.body) title?.focus()
}

export const ScreenTitle = ({ className, children }: { readonly className?: string; readonly children: ReactNode }) => (
  <h1 ref={takeLostFocus} tabIndex={-1} className={className}>
    {children}
  </h1>
)
