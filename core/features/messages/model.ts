/** Of one person, at one message. */
export const mostReactions = 20
