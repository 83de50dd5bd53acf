/** Keeps a message marked while `work` runs, such as an open menu that belongs to it, wherever the pointer is. */
export const whileMarked = async (inside: Element, work: () => unknown) => {
  const message = inside.closest<HTMLElement>('[data-message]')
  message?.toggleAttribute('data-marked', true)
  try {
    await work()
  } finally {
    message?.toggleAttribute('data-marked', false)
  }
}
