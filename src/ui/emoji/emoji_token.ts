/** The form in which texts and reactions contain the emoji of a community, such as ":wave:". */
import type { ReactNode } from 'react'

export const emojiToken = /:([A-Za-z0-9_]{2,32}):/

export const isWholeEmojiToken = (text: string) => emojiToken.exec(text)?.[0] === text

/** Draws the emoji of that name, `size` pixels wide. Draws nothing if the community has none: its token then stays as text. */
export type EmojiOf = (name: string, size: number) => ReactNode
