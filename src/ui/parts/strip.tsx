/** A strip at the top of the home screen: it says what has happened, and what the person can do about it. */
import type { ComponentProps, ReactNode } from 'react'
import style from './strip.module.css'

interface StripProps extends ComponentProps<'div'> {
  readonly tone?: 'accent' | 'warning'
  readonly icon?: ReactNode
  /** Buttons, which are below the text where there is no room beside it. */
  readonly actions?: ReactNode
}

export const Strip = ({ tone = 'accent', icon, actions, children, ...more }: StripProps) => (
  <div role="status" className={`${style.strip} ${style[tone]}`} {...more}>
    <div className={style.about}>
      {icon}
      <div className={style.text}>{children}</div>
    </div>
    {actions && <div className={style.actions}>{actions}</div>}
  </div>
)
