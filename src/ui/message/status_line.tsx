/** A text of at most two lines, such as a channel's topic; pressing it shows all of it. */
import Button from '@mui/material/Button'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import style from './status_line.module.css'

interface StatusTextProps {
  readonly text: string
  readonly close: () => void
}

const StatusText = ({ text, close }: StatusTextProps) => (
  <AppDialog title="" actions={<Button onClick={close}>{useL().actionClose}</Button>}>
    <p className={style.whole}>{text}</p>
  </AppDialog>
)

export const StatusLine = ({ text }: { readonly text: string }) => (
  <button
    type="button"
    data-key="status-line"
    className={style.line}
    title={text}
    onClick={() => showDialog((close) => <StatusText text={text} close={close} />, { floating: true })}
  >
    {text}
  </button>
)
