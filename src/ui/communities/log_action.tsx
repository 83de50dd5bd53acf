/** The action that opens a community's moderation log, for people who may read it. */
import LogIcon from '@mui/icons-material/HistoryRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

export const logAction = (community: CommunityView): Action | false =>
  community.canReadLog && {
    key: 'log',
    label: tr.modLogTitle,
    icon: <LogIcon />,
    run: async () => {
      const { showLogDialog } = await import('./log_dialog')
      showLogDialog(community)
    },
  }
