/** The action that opens a community's storage settings, for people who manage it. */
import StorageIcon from '@mui/icons-material/StorageRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'

/**
 * False for other kinds of community and for people who can't manage this one.
 */
export const storageAction = (community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.canManage && {
    key: 'storage',
    label: tr.storageTitle,
    icon: <StorageIcon />,
    run: async () => {
      const { showStorageDialog } = await import('./storage_dialog')
      // The dialog's code is imported only when the action runs. A dismissed dialog gives no true,
      // so the notice appears only after a save.
      if (await showStorageDialog(community)) showNotice(tr.communityStorageSaved)
    },
  }
