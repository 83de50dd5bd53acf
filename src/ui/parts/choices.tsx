/** A choice between a few tiles, side by side or, on small screens, one above the other. */
import ChosenIcon from '@mui/icons-material/RadioButtonCheckedRounded'
import OtherIcon from '@mui/icons-material/RadioButtonUncheckedRounded'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useId } from 'react'
import { layout } from '../../toolkit/layout'
import style from './choices.module.css'

/**
 * One tile. The caller decides which one is `selected` and has to keep that to one per group.
 */
interface Choice {
  /** The tile's `data-key`, for tests. */
  readonly key: string
  readonly selected: boolean
  readonly title: string
  readonly subtitle?: string
  readonly icon?: ReactNode
  /**
   * Counts as true if it is left out. False disables the radio input, so `onTap` can't run.
   */
  readonly enabled?: boolean
  /**
   * Runs when the input changes, so a tap on the tile that is already selected doesn't call it.
   */
  readonly onTap: () => void
}

interface ChoicesProps {
  readonly heading: string
  /** Only screen readers get the heading, because the tiles explain themselves. */
  readonly hideHeading?: boolean
  /**
   * Shown in this order. Each `key` has to be unique here, because React tells the tiles apart by
   * it.
   */
  readonly choices: readonly Choice[]
}

export const Choices = observer(({ heading, hideHeading, choices }: ChoicesProps) => {
  // The shared name makes the inputs one radio group for the browser, with arrow keys moving
  // between them. It differs for each group, so two groups on a page don't uncheck each other.
  const name = useId()
  return (
    <fieldset className={style.choices}>
      <legend className={hideHeading ? 'visually-hidden' : style.heading}>{heading}</legend>
      <div className={`${style.tiles} ${layout.isCompact ? style.stacked : ''}`}>
        {choices.map(({ key, selected, title, subtitle, icon, enabled = true, onTap }) => (
          <label key={key} data-key={key} className={style.choice}>
            <input
              type="radio"
              name={name}
              className="visually-hidden"
              checked={selected}
              disabled={!enabled}
              onChange={onTap}
            />
            <span className={style.title}>
              {selected ? <ChosenIcon className={style.mark} /> : <OtherIcon className={style.mark} />}
              {icon}
              {title}
            </span>
            {subtitle && <span className={style.subtitle}>{subtitle}</span>}
          </label>
        ))}
      </div>
    </fieldset>
  )
})
