/** Asks before a community is deleted, and wants its name typed. */
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import style from '../confirmation.module.css'

interface DoomedCommunity {
  readonly name: string
  readonly memberCount: number
}

interface DeleteCommunityDialogProps extends DoomedCommunity {
  readonly close: (confirmed: boolean) => void
}

const DeleteCommunityDialog = ({ name, memberCount, close }: DeleteCommunityDialogProps) => {
  const l = useL()
  const [typed, setTyped] = useState('')
  const confirmed = typed.trim() === name.trim()
  return (
    <AppDialog
      title={l.communityDeleteAsk(name)}
      onSubmit={() => confirmed && close(true)}
      actions={
        <>
          <Button onClick={() => close(false)}>{l.actionCancel}</Button>
          <Button type="submit" data-key="community-delete" variant="contained" color="error" disabled={!confirmed}>
            {l.communityDelete}
          </Button>
        </>
      }
    >
      <p className={style.explanation}>{l.communityDeleteExplain(memberCount)}</p>
      <TextField
        className={style.field}
        label={l.communityDeleteTypeConfirm(name)}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        autoFocus
        slotProps={{ htmlInput: { autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
}

export const confirmDeleteCommunity = async (community: DoomedCommunity) =>
  (await showDialog<boolean>((close) => <DeleteCommunityDialog {...community} close={close} />)) === true
