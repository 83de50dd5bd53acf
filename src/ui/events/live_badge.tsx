/** Marks an event that takes place now. */
import { useL } from '../../l10n/use_l'
import style from './live_badge.module.css'

export const LiveBadge = () => <span className={style.live}>{useL().eventLive}</span>
