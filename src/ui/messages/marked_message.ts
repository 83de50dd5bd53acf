/** The message that a menu or a choice is about stays marked as long as that is open, wherever the pointer goes. */
export const whileMarked = async (inside: Element, work: () => unknown) => {
  const message = inside.closest<HTMLElement>('[data-message]')
  message?.toggleAttribute('data-marked', true)
  try {
    await work()
  } finally {
    message?.toggleAttribute('data-marked', false)
  }
}
