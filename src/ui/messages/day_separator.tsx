/** The date between the messages of two days. */
import { formatDate } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import style from './day_separator.module.css'

export const DaySeparator = ({ at }: { readonly at: number }) => (
  <h2 className={style.separator}>{formatDate(at, useL())}</h2>
)
