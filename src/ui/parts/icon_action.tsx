/** A button with only an icon. Its label is its tip, and is read by screen readers. */
import type { ComponentProps } from 'react'
import style from './icon_action.module.css'

interface IconActionProps extends Omit<ComponentProps<'button'>, 'color'> {
  readonly label: string
  readonly size?: 'small' | 'medium'
  readonly color?: 'primary' | 'error'
}

export const IconAction = ({ label, size, color, className, ...button }: IconActionProps) => (
  <button
    type="button"
    aria-label={label}
    data-tip={label}
    className={[style.action, size === 'medium' && style.medium, color && style[color], className]
      .filter(Boolean)
      .join(' ')}
    {...button}
  />
)
