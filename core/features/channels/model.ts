/** Limits for the settings of channels. Screens ask for them, and the node refuses more. */
export const longestCategoryName = 40
export const longestTopic = 1024
/** In seconds. */
export const longestSlowMode = 21_600

/** Channels of one community. The node looks at each of them whenever somebody opens the community. */
export const mostChannels = 1000
