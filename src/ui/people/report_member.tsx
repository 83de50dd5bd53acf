/** The action that reports a member to those who run the community's node. */
import ReportIcon from '@mui/icons-material/FlagOutlined'
import type { CommunityView, MemberView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'

export const reportAction = ({ communityId }: CommunityView, { userId, name }: MemberView): Action => ({
  key: 'report',
  label: tr.reportSend,
  icon: <ReportIcon />,
  run: async () => {
    const { showReportDialog } = await import('./report_dialog')
    if (await showReportDialog({ userId, name, communityId })) showNotice(tr.memberReported(name))
  },
})
