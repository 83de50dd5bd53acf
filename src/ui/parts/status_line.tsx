/** Says in at most two lines what is wrong, such as that a node can't be reached. A click shows the whole text. */
import Button from '@mui/material/Button'
import DialogActions from '@mui/material/DialogActions'
import DialogTitle from '@mui/material/DialogTitle'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import style from './status_line.module.css'

interface StatusTextProps {
  readonly text: string
  readonly close: () => void
}

/** The text is the dialog's title, so that screen readers read it. */
const StatusText = ({ text, close }: StatusTextProps) => (
  <>
    <DialogTitle component="p" className={style.whole}>
      {text}
    </DialogTitle>
    <DialogActions className={style.actions}>
      <Button autoFocus onClick={close}>
        {useL().actionClose}
      </Button>
    </DialogActions>
  </>
)

export const StatusLine = ({ text }: { readonly text: string }) => (
  <button
    type="button"
    data-key="status-line"
    className={style.line}
    data-tip={text}
    onClick={() => showDialog((close) => <StatusText text={text} close={close} />, { floating: true })}
  >
    {text}
  </button>
)
