/**
 * Covers a spoiler until the person clicks it. The cover breaks over lines as the text would, but contains none of it, so the
 * text can't be selected, copied or found.
 */
import type { KeyboardEvent } from 'react'
import { useL } from '../../l10n/use_l'
import style from './formatted_text.module.css'

interface HiddenSpoilerProps {
  readonly text: string
  readonly show: () => void
}

export const HiddenSpoiler = ({ text, show }: HiddenSpoilerProps) => {
  const l = useL()
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    show()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a real button can't break over lines
    <span
      role="button"
      tabIndex={0}
      aria-label={l.spoilerShow}
      data-tip={l.spoilerShow}
      className={style.hiddenSpoiler}
      onClick={show}
      onKeyDown={pressKey}
    >
      {text.replace(/\S/gu, 'n')}
    </span>
  )
}
