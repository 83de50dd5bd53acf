/**
 * The largest messages that a node and its relay take on a WebSocket, and in how many parts. Each part takes some hundred bytes of
 * memory beside its content: with the usual limits, a message of a hundred kilobytes could fill megabytes. Browsers send parts of
 * many kilobytes.
 */
export const socketLimits = { maxPayload: 2 * 1024 ** 2, maxFragments: 256, maxBufferedChunks: 10_000 }
