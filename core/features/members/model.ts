/** What may be given to a member: screens ask for it, the node refuses more. */
export const longestNickname = 32
/** In seconds. */
export const timeoutChoices = [60, 300, 600, 3600, 86_400, 604_800]
export const longestTimeout = Math.max(...timeoutChoices)
