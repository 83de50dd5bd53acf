/** The icon buttons of the panels' headers, and the two that show and hide the panels themselves. */
import OpenPanelIcon from '@mui/icons-material/MenuOpenRounded'
import ClosedPanelIcon from '@mui/icons-material/MenuRounded'
import NoMembersIcon from '@mui/icons-material/PeopleAltOutlined'
import MembersIcon from '@mui/icons-material/PeopleAltRounded'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import { observer } from 'mobx-react-lite'
import type { MouseEvent, ReactNode } from 'react'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import type { HomeScreenState } from './home_screen_state'

interface PanelButtonProps {
  readonly dataKey: string
  /** Read aloud, and shown to a pointer. */
  readonly label: string
  readonly icon: ReactNode
  readonly onClick: (event: MouseEvent<HTMLElement>) => void
  /** What it shows or hides is there now. */
  readonly pressed?: boolean
  readonly opensMenu?: boolean
}

export const PanelButton = ({ dataKey, label, icon, onClick, pressed, opensMenu }: PanelButtonProps) => (
  <Tooltip title={label}>
    <IconButton
      data-key={dataKey}
      aria-label={label}
      aria-pressed={pressed}
      aria-haspopup={opensMenu ? 'menu' : undefined}
      size="small"
      onClick={onClick}
    >
      {icon}
    </IconButton>
  </Tooltip>
)

/** Folds the channel panel away and brings it back; on narrow screens it opens the drawer with it. */
export const ChannelsToggle = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const shown = !layout.isNarrow && !home.channelsFolded
  return (
    <PanelButton
      dataKey="fold-channels"
      label={l.channelListTitle}
      icon={shown ? <OpenPanelIcon fontSize="small" /> : <ClosedPanelIcon fontSize="small" />}
      pressed={shown}
      onClick={() => home.toggleChannels()}
    />
  )
})

export const MembersButton = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const shown = home.membersShown
  return (
    <PanelButton
      dataKey="members-button"
      label={l.membersTitle}
      icon={shown ? <MembersIcon fontSize="small" /> : <NoMembersIcon fontSize="small" />}
      pressed={shown}
      onClick={() => home.toggleMembers()}
    />
  )
})
