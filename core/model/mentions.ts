/** How a text names people: by their ids, or everyone. */
export const mentionToken = /<@([a-z2-7]{26}|everyone)>/g

export const mentionedIn = (text: string) => [...text.matchAll(mentionToken)].map(([, id = '']) => id)

/** However often a text names somebody, it calls them once. */
export const countMentions = (text: string) => new Set(mentionedIn(text)).size
