/** The buttons that show and hide the panels beside the centre. */
import OpenPanelIcon from '@mui/icons-material/MenuOpenRounded'
import ClosedPanelIcon from '@mui/icons-material/MenuRounded'
import NoMembersIcon from '@mui/icons-material/PeopleAltOutlined'
import MembersIcon from '@mui/icons-material/PeopleAltRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { UnreadBadge } from '../parts/unread_badge'
import style from './panel_toggles.module.css'

/** Shows or hides the channel panel; on narrow screens that is a drawer. */
export const ChannelsToggle = observer(({ home }: { readonly home: HomeScreenState }) => {
  // The label stays the same in both states, and `aria-pressed` tells screen readers which one
  // applies. The icon and the badge follow the same `shown` value, so they can't disagree.
  const l = useL()
  const shown = home.panels.channelsShown
  // The counts appear only while the panel is hidden, so with 3 unread messages the badge shows up
  // on closing the panel and goes on opening it.
  const { unread, mentions } = home.data.unreadTotal
  return (
    <IconAction
      data-key="fold-channels"
      label={l.channelListTitle}
      className={style.toggle}
      aria-pressed={shown}
      onClick={() => home.panels.toggleChannels()}
    >
      {shown ? <OpenPanelIcon /> : <ClosedPanelIcon />}
      {!shown && (
        <span className={style.badge}>
          <UnreadBadge dataKey="waiting" count={unread} mentions={mentions} />
        </span>
      )}
    </IconAction>
  )
})

/**
 * Works like `ChannelsToggle` but has no badge. It has to stay an observer, so that it redraws
 * when the panel is toggled from elsewhere.
 */
export const MembersButton = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const shown = home.panels.membersShown
  return (
    <IconAction
      data-key="members-button"
      label={l.membersTitle}
      aria-pressed={shown}
      onClick={() => home.panels.toggleMembers()}
    >
      {shown ? <MembersIcon /> : <NoMembersIcon />}
    </IconAction>
  )
})
