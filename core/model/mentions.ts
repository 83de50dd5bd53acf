/** How a text mentions people, by their id, or everyone. */
export const mentionToken = /<@([a-z2-7]{26}|everyone)>/g

export const mentionedIn = (text: string) => [...text.matchAll(mentionToken)].map(([, id = '']) => id)

/** Counts each person once, however often a text mentions them. */
export const countMentions = (text: string) => new Set(mentionedIn(text)).size
