/** Binds a text field to a text of a state: `<TextField {...bindText(this, 'name')} />`. */
import type { ChangeEvent } from 'react'

type TextNames<S> = { [K in keyof S]: S[K] extends string ? K : never }[keyof S]

export const bindText = <S, K extends TextNames<S>>(state: S, name: K) => ({
  value: state[name] as string,
  onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
    state[name] = target.value as S[K]
  },
})
