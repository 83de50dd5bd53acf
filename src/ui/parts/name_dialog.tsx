/** The dialog that asks for a name. It stays open until the name is saved. */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { useAnswer } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from './app_dialog'
import dialog from './app_dialog.module.css'
import { LimitedField } from './limited_field'

interface NameQuestion<R> {
  readonly title: string
  readonly label: string
  /** The present name. */
  readonly name?: string
  readonly longest: number
  readonly hint?: string
  readonly explanation?: string
  /** The text of the button that saves the name; by default "Save". */
  readonly yes?: string
  /** Which names are allowed. Without a rule all are. */
  readonly rule?: { readonly text: string; readonly allows: (name: string) => boolean }
  readonly save: (name: string) => Promise<R>
}

interface NameDialogProps<R> extends NameQuestion<R> {
  readonly close: (saved: R) => void
}

const NameDialog = observer(<R,>(props: NameDialogProps<R>) => {
  const { title, label, name: present = '', longest, hint, rule, explanation, yes, save, close } = props
  const l = useL()
  const answer = useAnswer(save, close)
  const [typed, setTyped] = useState(present)
  const name = typed.trim()
  const breaksRule = name !== '' && rule?.allows(name) === false
  return (
    <AppDialog
      title={title}
      width={explanation === undefined ? 360 : 420}
      action={{
        key: 'name-save',
        label: yes ?? l.actionSave,
        run: () => answer.give(name),
        disabled: name === '' || breaksRule,
      }}
      {...answer.progress}
    >
      {explanation !== undefined && <p className={dialog.text}>{explanation}</p>}
      <LimitedField
        data-key="name"
        label={label}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        error={breaksRule}
        helperText={breaksRule ? rule?.text : hint}
        autoFocus
        // selected, so that typing replaces it
        onFocus={({ target }) => target.select()}
        longest={longest}
        slotProps={{ htmlInput: { spellCheck: false } }}
      />
    </AppDialog>
  )
})

/** Returns the result of `save`, or undefined if the person gave no name. */
export const askName = <R,>(question: NameQuestion<R>) =>
  showDialog<R>((close) => <NameDialog {...question} close={close} />, { floating: true })
