/** The badge of whoever shares something now. */
import { useL } from '../../l10n/use_l'
import style from './live_mark.module.css'

interface LiveMarkProps {
  /** It leads to what is shared. */
  readonly onWatch?: () => void
}

export const LiveMark = ({ onWatch }: LiveMarkProps) => {
  const l = useL()
  if (!onWatch) {
    return (
      <span role="img" aria-label={l.streamSharingScreen} className={style.mark}>
        {l.liveBadge}
      </span>
    )
  }
  return (
    <button
      type="button"
      data-key="stream-live-mark"
      aria-label={l.streamSharingWatch}
      data-tip={l.streamSharingWatch}
      className={style.mark}
      onClick={onWatch}
    >
      {l.liveBadge}
    </button>
  )
}
