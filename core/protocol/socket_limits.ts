/** What a node and its relay take on a WebSocket. */
export const socketLimits = {
  maxPayload: 2 * 1024 ** 2,
  /**
   * In how many parts a message may come. Each takes some hundred bytes of memory beside its content: with the usual limits, a
   * message of a hundred kilobytes could fill megabytes. Browsers send parts of many kilobytes.
   */
  maxFragments: 500,
  maxBufferedChunks: 10_000,
  /** After one message of a socket others have their turn, even if it has sent a thousand. */
  allowSynchronousEvents: false,
}
