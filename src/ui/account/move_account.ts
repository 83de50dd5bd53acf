/** Moves the account to another node, where others may reach the person better. */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { isOnThisMachine } from '../../platform/this_machine'
import { showNotice } from '../../toolkit/launchers'
import { serverName } from '../parts/server_name'

export const moveAccount = async (serverAddress: string) => {
  await core.moveAccount({ serverAddress })
  showNotice(tr.accountMoved(serverName(serverAddress)))
}

/** Lets the person choose where their account lives; true when it has moved. */
export const chooseHome = async () => {
  const { serverAddress } = await core.accountInfo()
  const { showMoveDialog } = await import('../parts/move_dialog')
  return showMoveDialog({
    title: tr.accountMoveTitle,
    explain: isOnThisMachine(serverAddress) ? tr.accountOnlyHere : undefined,
    serverAddress,
    move: moveAccount,
  })
}
