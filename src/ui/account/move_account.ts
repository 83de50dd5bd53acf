/** Moves the account to another home node, and confirms it with a notice. */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { isOnThisMachine } from '../../platform/this_machine'
import { showNotice } from '../../toolkit/launchers'
import { serverName } from '../parts/server_name'

export const moveAccount = async (serverAddress: string) => {
  await core.moveAccount({ serverAddress })
  showNotice(tr.accountMoved(serverName(serverAddress)))
}

/** Lets the person choose another home node. Returns true if the account has moved. */
export const chooseHomeNode = async () => {
  const { serverAddress } = await core.accountInfo()
  const { showMoveDialog } = await import('../parts/move_dialog')
  return showMoveDialog({
    title: tr.accountMoveTitle,
    explain: isOnThisMachine(serverAddress) ? tr.accountOnlyHere : undefined,
    presentAddress: serverAddress,
    move: moveAccount,
  })
}
