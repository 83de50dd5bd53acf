/** Asks under which name a community has an emoji, a sticker or a sound. */
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import style from './emoji_manager.module.css'

interface EmojiNameDialogProps {
  readonly title: string
  readonly initialName: string
  readonly close: (name?: string) => void
}

const EmojiNameDialog = ({ title, initialName, close }: EmojiNameDialogProps) => {
  const l = useL()
  const [name, setName] = useState(initialName)
  const isValid = core.emojiNameOk({ name })
  return (
    <AppDialog
      title={title}
      onSubmit={() => isValid && close(name.trim())}
      actions={
        <>
          <Button onClick={() => close()}>{l.actionCancel}</Button>
          <Button type="submit" data-key="emoji-name-save" variant="contained" disabled={!isValid}>
            {l.actionSave}
          </Button>
        </>
      }
    >
      <TextField
        data-key="emoji-name-field"
        className={style.name}
        label={l.emojiNewName}
        value={name}
        onChange={({ target }) => setName(target.value)}
        error={name !== '' && !isValid}
        helperText={name !== '' && !isValid ? l.emojiNameRule : l.emojiNameHint}
        autoFocus
        slotProps={{ htmlInput: { maxLength: core.maxEmojiName(), autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
}

/** Nothing when the person gave none. */
export const askEmojiName = (title: string, initialName: string) =>
  showDialog<string>((close) => <EmojiNameDialog title={title} initialName={initialName} close={close} />, {
    floating: true,
  })
