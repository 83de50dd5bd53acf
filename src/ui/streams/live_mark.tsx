/** The badge for people who are sharing something now. */
import { useL } from '../../l10n/use_l'
import style from './live_mark.module.css'

export const LiveMark = () => {
  const l = useL()
  return (
    <span role="img" aria-label={l.streamSharingScreen} className={style.mark}>
      {l.liveBadge}
    </span>
  )
}
