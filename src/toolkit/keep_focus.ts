/**
 * Keeps the keyboard's focus when the focused element is removed, as a button is with the row that it deletes: the next element
 * then gets the focus.
 */
const focusable = 'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'

/** For the `ref` of the element in which the focus stays. */
export const keepFocus = (around: HTMLElement | null) => {
  if (!around) return
  /** Which elements get the focus if the focused one is removed: those after it, then those before it. */
  let successors: readonly HTMLElement[] = []
  around.addEventListener('focusin', () => {
    const all = [...around.querySelectorAll<HTMLElement>(focusable)]
    const focusedAt = all.findIndex((element) => element.matches(':focus'))
    successors = [...all.slice(focusedAt + 1), ...all.slice(0, Math.max(0, focusedAt)).reverse()]
  })
  const watch = new MutationObserver(() => {
    const { activeElement, body } = around.ownerDocument
    if (activeElement === body) successors.find((element) => element.isConnected && element.checkVisibility())?.focus()
  })
  watch.observe(around, { childList: true, subtree: true })
  return () => watch.disconnect()
}
