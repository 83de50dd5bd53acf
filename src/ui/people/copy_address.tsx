/** The signed-in person's address for whoever wants to invite them. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { accountAddress } from '../account/account_address'
import type { HomeScreenState } from '../home/home_screen_state'

export const copyAddressAction = ({ props }: HomeScreenState): Action => ({
  key: 'copy-address',
  label: tr.accountAddressCopy,
  icon: <CopyIcon />,
  run: () =>
    attempt(async () => {
      await navigator.clipboard.writeText(accountAddress(props.account.id, props.account.serverAddress))
      showNotice(tr.accountAddressCopied)
    }),
})
