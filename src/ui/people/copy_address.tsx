/** The action that copies the person's own address, which others need to invite them. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import { tr } from '../../l10n/locales'
import { isOnThisMachine } from '../../platform/this_machine'
import type { Action } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { accountAddress } from '../account/account_address'
import type { HomeScreenState } from '../home/home_screen_state'

export const copyAddressAction = ({ me, ownHome }: HomeScreenState): Action => ({
  key: 'copy-address',
  label: tr.accountAddressCopy,
  icon: <CopyIcon />,
  run: () =>
    attempt(async () => {
      // Awaited before the notice: if the browser refuses access to the clipboard, the error skips
      // the rest, so a failed copy isn't reported as done. For a server on this machine, the
      // notice gets a second sentence, joined by a space.
      await navigator.clipboard.writeText(accountAddress(me, ownHome.server))
      const warning = isOnThisMachine(ownHome.server) ? ` ${tr.accountOnlyHere}` : ''
      showNotice(tr.accountAddressCopied + warning)
    }),
})
