/** How many different reactions a message can have, and how many one person can add. */
export const mostReactions = 20
