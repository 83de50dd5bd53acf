/** Asks for the name of a new community. */
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import style from './dialogs.module.css'

const NewCommunityDialog = ({ close }: { readonly close: (name?: string) => void }) => {
  const l = useL()
  const [typed, setTyped] = useState('')
  const name = typed.trim()
  return (
    <AppDialog
      title={l.communityCreateTitle}
      onSubmit={() => {
        if (name !== '') close(name)
      }}
      actions={
        <>
          <Button onClick={() => close()}>{l.actionCancel}</Button>
          <Button type="submit" data-key="community-create" variant="contained" disabled={name === ''}>
            {l.communityCreateConfirm}
          </Button>
        </>
      }
    >
      <div className={style.narrow}>
        <p className={style.text}>{l.communityCreateExplain}</p>
        <TextField
          data-key="community-name"
          label={l.thingNameLabel}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          autoFocus
          autoComplete="off"
        />
      </div>
    </AppDialog>
  )
}

/** Answers the name. */
export const showNewCommunityDialog = () =>
  showDialog<string>((close) => <NewCommunityDialog close={close} />, { floating: true })
