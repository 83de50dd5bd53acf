/** In bytes. Nodes disconnect pages that send 2 MB at once, and a slow line takes a while for much less. */
const mostInMessage = 128 * 1024
/** Each item counts as this many bytes more than its content, because nodes accept only some hundreds together. */
const bytesForItem = 300

/** Divides what a page sends at the same moment into messages. Other people can make some of it large, or cause a lot of it. */
export const inMessages = <T>(items: readonly T[], sizeOf: (item: T) => number) => {
  const messages: T[][] = []
  let room = 0
  for (const item of items) {
    if (room <= 0) {
      messages.push([])
      room = mostInMessage
    }
    messages.at(-1)?.push(item)
    room -= bytesForItem + sizeOf(item)
  }
  return messages
}
