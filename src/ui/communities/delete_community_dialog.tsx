/** Asks before a community is deleted: its name has to be typed. */
import TextField from '@mui/material/TextField'
import { useId, useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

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
  const field = useId()
  return (
    <AppDialog
      title={l.communityDeleteAsk(name)}
      width={420}
      action={{
        key: 'community-delete',
        label: l.communityDelete,
        run: () => close(true),
        disabled: typed.trim() !== name.trim(),
        danger: true,
      }}
    >
      <p className={dialog.text}>{l.communityDeleteExplain(memberCount)}</p>
      {/* not the field's own label, which would cut off a long name */}
      <label htmlFor={field} className={dialog.text}>
        {l.communityDeleteTypeConfirm(name)}
      </label>
      <TextField
        id={field}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        autoFocus
        slotProps={{ htmlInput: { autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
}

/** Returns true if the person has typed the name and confirmed. */
export const confirmDeleteCommunity = (community: DoomedCommunity) =>
  showDialog<boolean>((close) => <DeleteCommunityDialog {...community} close={close} />)
