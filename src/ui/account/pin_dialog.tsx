/**
 * Asks for the PIN or passphrase of this device before an action that reveals the keys to the account or deletes it. If there
 * is none yet, the person chooses one. A forgotten one is replaced with the recovery words.
 */
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { RecoveryWordsField } from './account_fields'
import style from './pin_dialog.module.css'

type Mode = 'enter' | 'choose' | 'forgot'

const pinLength = 4
const shortestPassphrase = 8
const longestPassphrase = 200

interface PinDialogProps {
  /** Shown to the person: why the PIN is needed. */
  readonly purpose: string
  /** False if neither a PIN nor a passphrase is set yet: the person then chooses one. */
  readonly hasPin: boolean
  /** True if a passphrase is set, false for a PIN. */
  readonly isPassphrase: boolean
  /** The key to the stored messages is in a file, not protected by a keychain. Only people who choose a PIN are told. */
  readonly keyInFile: boolean
  readonly close: (passed: boolean) => void
}

class PinDialogState extends FormState {
  @observable accessor mode: Mode
  @observable accessor isPassphrase: boolean
  @observable accessor secret = ''
  @observable accessor repeated = ''
  @observable accessor words = ''
  /**
   * How often the fields were emptied. It is part of their React key, so that new fields appear and the first gets the focus.
   */
  @observable accessor emptied = 0

  constructor(private readonly props: PinDialogProps) {
    super()
    this.mode = props.hasPin ? 'enter' : 'choose'
    this.isPassphrase = props.isPassphrase
  }

  get isNew() {
    return this.mode !== 'enter'
  }

  /** False if a new PIN or passphrase is too short. */
  get isComplete() {
    if (!this.isNew) return this.secret !== ''
    return this.secret.length >= (this.isPassphrase ? shortestPassphrase : pinLength)
  }

  type(name: 'secret' | 'repeated', typed: string) {
    this[name] = this.isPassphrase ? typed : typed.replace(/\D/g, '').slice(0, pinLength)
  }

  switchKind() {
    this.isPassphrase = !this.isPassphrase
    this.secret = ''
    this.repeated = ''
    this.error = undefined
  }

  forget() {
    this.mode = 'forgot'
    this.secret = ''
    this.error = undefined
  }

  async submit() {
    if (this.busy || !this.isComplete) return
    if (this.isNew && this.secret !== this.repeated) {
      this.error = this.isPassphrase ? tr.pinPassphraseMismatch : tr.pinMismatch
    } else if (await this.run(() => this.#send())) {
      this.props.close(true)
      return
    }
    this.secret = ''
    this.emptied++
  }

  #send() {
    const { mode, secret, isPassphrase } = this
    if (mode === 'enter') return core.checkPin({ secret })
    if (mode === 'choose') return core.setPin({ secret, isPassphrase })
    return core.resetPin({ recoveryWords: this.words.trim(), secret, isPassphrase })
  }
}

interface SecretFieldProps {
  readonly state: PinDialogState
  readonly name: 'secret' | 'repeated'
  readonly label: string
  readonly hint?: string
}

const SecretField = observer(({ state, name, label, hint }: SecretFieldProps) => (
  <TextField
    data-key={`pin-${name}`}
    type="password"
    label={label}
    helperText={hint}
    // if the PIN was forgotten, the focus goes to the recovery words first, unless they are typed already
    autoFocus={name === 'secret' && (state.mode !== 'forgot' || state.words !== '')}
    value={state[name]}
    onChange={({ target }) => state.type(name, target.value)}
    slotProps={{
      htmlInput: {
        className: state.isPassphrase ? undefined : style.pin,
        inputMode: state.isPassphrase ? 'text' : 'numeric',
        maxLength: state.isPassphrase ? longestPassphrase : undefined,
        autoComplete: 'off',
      },
    }}
  />
))

const textsFor = (l: L, { mode, isPassphrase }: PinDialogState, purpose: string) => {
  if (mode === 'enter') {
    return isPassphrase
      ? { title: l.passphraseEnterTitle, text: purpose, label: l.passphraseLabel, go: l.pinOk }
      : { title: l.pinEnterTitle, text: purpose, label: l.pinLabel, go: l.pinOk }
  }
  const fields = isPassphrase
    ? { label: l.passphraseNewLabel, go: l.passphraseSave }
    : { label: l.pinNewLabel, go: l.pinSave }
  if (mode === 'forgot') {
    return { title: l.pinResetTitle, text: isPassphrase ? l.passphraseResetExplain : l.pinResetExplain, ...fields }
  }
  return isPassphrase
    ? { title: l.passphraseChooseTitle, text: purpose, ...fields }
    : { title: l.pinChooseTitle, text: l.pinChooseExplain(purpose), ...fields }
}

const PinDialog = observer((props: PinDialogProps) => {
  const state = useViewState(() => new PinDialogState(props))
  const l = useL()
  const { mode, isPassphrase, isNew } = state
  const { title, text, label, go } = textsFor(l, state, props.purpose)
  return (
    <AppDialog
      title={title}
      width={380}
      action={{ key: 'pin-go', label: go, run: () => state.submit(), disabled: !state.isComplete }}
      {...state.progress}
    >
      <p className={dialog.text}>{text}</p>
      {mode === 'choose' && (
        <p className={dialog.note}>
          {props.keyInFile
            ? `${l.pinKeepsOthersOut} ${l.pinLimits} ${l.databaseKeyInFileExplain}`
            : `${l.pinProtectionExplain} ${l.pinLimits}`}
        </p>
      )}
      {mode === 'forgot' && <RecoveryWordsField state={state} autoFocus />}
      <SecretField
        key={`${mode} ${isPassphrase} ${state.emptied}`}
        state={state}
        name="secret"
        label={label}
        hint={isNew && isPassphrase ? l.passphraseMinimumLength : undefined}
      />
      {isNew && (
        <SecretField state={state} name="repeated" label={isPassphrase ? l.passphraseRepeatLabel : l.pinRepeatLabel} />
      )}
      {isNew ? (
        <Button data-key="pin-switch" sx={{ alignSelf: 'start' }} onClick={() => state.switchKind()}>
          {isPassphrase ? l.passphraseUsePin : l.pinUsePassphrase}
        </Button>
      ) : (
        <Button data-key="pin-forgot" sx={{ alignSelf: 'start' }} onClick={() => state.forget()}>
          {isPassphrase ? l.passphraseForgot : l.pinForgot}
        </Button>
      )}
    </AppDialog>
  )
})

/**
 * Returns true if the person has entered the right PIN or passphrase, or has just chosen one. `purpose` tells them why it is
 * needed.
 */
export const confirmWithPin = async (purpose: string) => {
  const hasPin = await core.hasPin()
  const isPassphrase = hasPin && (await core.usesPassphrase())
  const keyInFile = !hasPin && (await core.accountInfo()).keyStorage === 'file'
  const passed = await showDialog<boolean>((close) => (
    <PinDialog purpose={purpose} hasPin={hasPin} isPassphrase={isPassphrase} keyInFile={keyInFile} close={close} />
  ))
  return passed === true
}
