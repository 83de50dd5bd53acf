/** Marks a message that was copied from a followed channel of another community. */
import { useL } from '../../l10n/use_l'
import style from './followed_badge.module.css'

export const FollowedBadge = () => {
  const l = useL()
  return (
    <span role="img" aria-label={l.followCopiedNotice} data-tip={l.followCopiedNotice} className={style.badge}>
      {l.followedMark}
    </span>
  )
}
