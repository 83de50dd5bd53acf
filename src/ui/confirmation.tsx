/** The question before something that can't be taken back. */
import Button from '@mui/material/Button'
import { useL } from '../l10n/use_l'
import { showDialog } from '../toolkit/launchers'
import { AppDialog } from './app_dialog'
import style from './confirmation.module.css'

interface Question {
  readonly title: string
  readonly explanation: string
  readonly yes: string
  /** What it does hurts. */
  readonly danger?: boolean
}

interface ConfirmationProps extends Question {
  readonly close: (answer: boolean) => void
}

const Confirmation = ({ title, explanation, yes, danger, close }: ConfirmationProps) => (
  <AppDialog
    title={title}
    actions={
      <>
        <Button data-key="confirm-no" onClick={() => close(false)}>
          {useL().actionCancel}
        </Button>
        <Button
          data-key="confirm-yes"
          variant="contained"
          color={danger ? 'error' : 'primary'}
          autoFocus
          onClick={() => close(true)}
        >
          {yes}
        </Button>
      </>
    }
  >
    <p className={style.explanation}>{explanation}</p>
  </AppDialog>
)

/** True only when the person said yes. */
export const confirm = async (question: Question) =>
  (await showDialog<boolean>((close) => <Confirmation {...question} close={close} />, { floating: true })) === true
