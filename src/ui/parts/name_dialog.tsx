/** Asks for the name of something. */
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from './app_dialog'
import dialog from './app_dialog.module.css'

interface NameQuestion {
  readonly title: string
  readonly label: string
  /** The present name. */
  readonly name?: string
  readonly longest: number
  readonly hint?: string
  readonly explanation?: string
  /** On the button that gives it. */
  readonly yes?: string
  /** What a name has to be; without it any will do. */
  readonly rule?: { readonly text: string; readonly allows: (name: string) => boolean }
}

interface NameDialogProps extends NameQuestion {
  readonly close: (name: string) => void
}

const NameDialog = (props: NameDialogProps) => {
  const { title, label, name: present = '', longest, hint, rule, explanation, close } = props
  const l = useL()
  const { yes = l.actionSave } = props
  const [typed, setTyped] = useState(present)
  const name = typed.trim()
  const breaksRule = name !== '' && rule?.allows(name) === false
  return (
    <AppDialog
      title={title}
      width={explanation === undefined ? 360 : 420}
      action={{ key: 'name-save', label: yes, run: () => close(name), disabled: name === '' || breaksRule }}
    >
      {explanation !== undefined && <p className={dialog.text}>{explanation}</p>}
      <TextField
        data-key="name"
        label={label}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        error={breaksRule}
        helperText={breaksRule ? rule?.text : hint}
        autoFocus
        // whoever has a better one types it
        onFocus={({ target }) => target.select()}
        slotProps={{ htmlInput: { maxLength: longest, autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
}

/** Nothing when the person gave none. */
export const askName = (question: NameQuestion) =>
  showDialog<string>((close) => <NameDialog {...question} close={close} />, { floating: true })
