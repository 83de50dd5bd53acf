/** Shows how many people are watching. */
import ViewersIcon from '@mui/icons-material/VisibilityOutlined'
import { useL } from '../../l10n/use_l'
import style from './viewers.module.css'

/**
 * The hook may be called inside the JSX, because it runs unconditionally on each drawing.
 */
export const Viewers = ({ count }: { readonly count: number }) => (
  <span className={style.viewers}>
    <ViewersIcon />
    {useL().liveWatchers(count)}
  </span>
)
