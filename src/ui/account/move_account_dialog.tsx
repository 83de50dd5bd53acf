/** Asks whether an account comes to live at the node that was typed with its recovery words. */
import Button from '@mui/material/Button'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

interface MoveAccountProps {
  /** Where the account lives. */
  readonly home: string
  readonly server: string
  readonly close: (address: string) => void
}

const MoveAccountDialog = ({ home, server, close }: MoveAccountProps) => {
  const l = useL()
  return (
    <AppDialog
      title={l.accountMoveTitle}
      width={440}
      action={{ key: 'account-move', label: l.accountMoveYes, run: () => close(server) }}
      focusButton
    >
      <p className={dialog.text}>{l.accountMoveExplain({ home, server })}</p>
      <Button data-key="account-stay" variant="outlined" sx={{ alignSelf: 'start' }} onClick={() => close(home)}>
        {l.accountMoveNo}
      </Button>
    </AppDialog>
  )
}

/** Answers the node at which the account is to live; nothing when the person wants neither. */
export const askWhereToLive = (home: string, server: string) =>
  showDialog<string>((close) => <MoveAccountDialog home={home} server={server} close={close} />)
