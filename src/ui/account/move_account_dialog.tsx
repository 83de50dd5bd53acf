/**
 * Shown if somebody enters recovery words together with another node than the account's home node: asks whether the account
 * should move there.
 */
import Button from '@mui/material/Button'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

interface MoveAccountProps {
  /** The account's present home node. */
  readonly home: string
  /** The node that was entered with the recovery words. */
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

/** Returns the node that the account should use from now on, or undefined if the person cancels. */
export const askWhereToLive = (home: string, server: string) =>
  showDialog<string>((close) => <MoveAccountDialog home={home} server={server} close={close} />)
