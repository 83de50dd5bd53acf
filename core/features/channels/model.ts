/** How large the parts of a channel's settings may be: screens ask for it, the node refuses more. */
export const longestCategoryName = 40
export const longestTopic = 1024
/** In seconds. */
export const longestSlowMode = 21_600

/** Of a community: whoever opens it has the node look at each. */
export const mostChannels = 1000
