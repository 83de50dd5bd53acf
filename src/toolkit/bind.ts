/** Binds a control to a field of a state: `<TextField {...bindText(state, 'name')} />`. */
import type { ChangeEvent } from 'react'

type NamesOf<S, T> = { [K in keyof S]: S[K] extends T ? K : never }[keyof S]

export const bindText = <S, K extends NamesOf<S, string>>(state: S, name: K) => ({
  value: state[name] as string,
  onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
    state[name] = target.value as S[K]
  },
})

/** For a switch or a checkbox. */
export const bindChecked = <S, K extends NamesOf<S, boolean>>(state: S, name: K) => ({
  checked: state[name] as boolean,
  onChange: ({ target }: ChangeEvent<HTMLInputElement>) => {
    state[name] = target.checked as S[K]
  },
})
