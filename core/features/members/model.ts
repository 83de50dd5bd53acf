/** Limits for nicknames and timeouts. Screens ask for them, and the node refuses more. */
export const longestNickname = 32
/** In seconds. */
export const timeoutChoices = [60, 300, 600, 3600, 86_400, 604_800]
export const longestTimeout = Math.max(...timeoutChoices)
