/** The menu of one's own picture: what others see of one's presence, and the ways to change name and picture. */
import EditIcon from '@mui/icons-material/EditRounded'
import HideImageIcon from '@mui/icons-material/HideImageOutlined'
import ImageIcon from '@mui/icons-material/ImageOutlined'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import { StatusDot, statusText } from './presence'

const statuses = ['online', 'idle', 'dnd', 'invisible'] as const

/** A status to set, or what else the person wants to change. */
type StatusChoice = (typeof statuses)[number] | 'name' | 'picture' | 'nopicture'

const explanations = () => ({
  online: undefined,
  idle: tr.statusIdleExplain,
  dnd: tr.statusDndExplain,
  invisible: tr.statusInvisibleExplain,
})

interface OwnLook {
  readonly status: string
  readonly hasPicture: boolean
}

export const showStatusMenu = async (at: Point | Element, { status: current, hasPicture }: OwnLook) => {
  let chosen: StatusChoice | undefined
  const entry = (key: StatusChoice, look: Omit<Action, 'key' | 'run'>): Action => ({
    key,
    ...look,
    run: () => {
      chosen = key
    },
  })
  const explain = explanations()
  await showMenu(
    at,
    [
      ...statuses.map((status) =>
        entry(status, {
          label: statusText(tr, status),
          detail: explain[status],
          icon: <StatusDot status={status === 'invisible' ? 'offline' : status} size={12} />,
          checked: status === current,
        }),
      ),
      entry('name', { label: tr.displayNameChange, icon: <EditIcon />, startsGroup: true }),
      entry('picture', { label: tr.ownPictureChange, icon: <ImageIcon /> }),
      ...(hasPicture ? [entry('nopicture', { label: tr.ownPictureRemove, icon: <HideImageIcon /> })] : []),
    ],
    tr.profileSetStatus,
  )
  return chosen
}
