/** The line that a call leaves in the conversation if nobody answered. */
import MissedIcon from '@mui/icons-material/PhoneMissedRounded'
import { useL } from '../../l10n/use_l'
import style from './calls.module.css'

interface MissedCallProps {
  /** The user was the caller. */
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
