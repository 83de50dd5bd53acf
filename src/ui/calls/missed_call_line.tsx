/** What a call that nobody answered leaves in the conversation. */
import MissedIcon from '@mui/icons-material/PhoneMissedRounded'
import { useL } from '../../l10n/use_l'
import style from './calls.module.css'

interface MissedCallProps {
  /** The person called, and others missed it. */
  readonly mine: boolean
}

export const MissedCallLine = ({ mine }: MissedCallProps) => {
  const l = useL()
  return (
    <p data-key="missed-call" className={style.missed}>
      <MissedIcon />
      {mine ? l.callNoAnswer : l.callMissed}
    </p>
  )
}
