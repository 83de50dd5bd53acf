/** The frame of the screens that a person sees before the home screen: one form under the word mark and a title. */
import type { FormEvent, ReactNode } from 'react'
import { ScreenTitle } from '../parts/screen_title'
import { VelwynBrand } from '../velwyn_brand'
import style from './first_screen.module.css'

interface FirstScreenProps {
  readonly title: string
  /** Runs on Enter in a field, and on a click on a button of the type "submit". */
  readonly onSubmit: () => void
  readonly children: ReactNode
}

export const FirstScreen = ({ title, onSubmit, children }: FirstScreenProps) => {
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <main>
      <form className={style.screen} onSubmit={submit} noValidate>
        <VelwynBrand size={28} />
        <ScreenTitle className={style.title}>{title}</ScreenTitle>
        {children}
      </form>
    </main>
  )
}
