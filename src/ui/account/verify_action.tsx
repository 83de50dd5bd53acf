/** Comparing safety codes with somebody, from wherever people are. */
import VerifyIcon from '@mui/icons-material/GppGoodOutlined'
import type { MemberView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

/**
 * False for the user themselves and for members with a `botKind`, so the caller gets no action to
 * offer for them.
 */
export const verifyAction = ({ userId, name, isSelf, botKind }: MemberView): Action | false =>
  !isSelf &&
  botKind === '' && {
    key: 'verify',
    label: tr.verifyAction,
    icon: <VerifyIcon />,
    run: async () => {
      // The dialog's module is loaded only when the action is run.
      const { showVerifyDialog } = await import('./verify_dialog')
      await showVerifyDialog(userId, name)
    },
  }
