/**
 * The column next to the community rail: the open community's channels, or the person's conversations. `children` are shown at
 * the bottom.
 */
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import InviteIcon from '@mui/icons-material/PersonAddAltOutlined'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { CommunityView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { invite } from '../communities/community_dialogs'
import { showCommunityMenu } from '../communities/community_menu'
import type { HomeScreenState } from '../home/home_screen_state'
import list from '../parts/home_list.module.css'
import { IconAction } from '../parts/icon_action'
import { serverName } from '../parts/server_name'
import { ConversationList } from '../people/home_conversations'
import { ChannelTree } from './channel_tree'

interface PanelProps {
  readonly home: HomeScreenState
}

/**
 * Direct messages are tested first, so the conversations win even if a community is set as well.
 * The header and the tree both get the same `currentCommunity`, which the condition has already
 * shown to exist. `children` stand outside the choice and therefore appear in all three cases.
 */
export const ChannelPanel = observer(({ home, children }: PanelProps & { readonly children: ReactNode }) => {
  const { inDirect, currentCommunity } = home.place
  const l = useL()
  return (
    <nav
      className={list.panel}
      data-key="channel-panel"
      aria-label={inDirect ? l.conversationsDirectMessages : l.channelListTitle}
    >
      {inDirect ? (
        <ConversationList home={home} />
      ) : currentCommunity ? (
        <>
          <CommunityHeader home={home} community={currentCommunity} />
          <ChannelTree home={home} community={currentCommunity} />
        </>
      ) : (
        <NoCommunity home={home} />
      )}
      {children}
    </nav>
  )
})

/**
 * Says that the person is in no community yet. Waits until the account is synced, so that this is certain, and says nothing if
 * the person has communities but none is open.
 */
const NoCommunity = observer(({ home }: PanelProps) => {
  const l = useL()
  // Conversations are in the same array as communities. Testing its length would therefore count
  // somebody with two conversations and no community as a member.
  const hasOne = home.data.communities.some(({ kind }) => kind === 'community')
  // The filler element is rendered here as well as below the hint, so the panel's `children`
  // follow the same element whether or not the hint is shown.
  if (hasOne || !home.sync.synced) return <div className={list.rest} />
  return (
    <>
      <header className={list.header}>
        <div className={list.titles}>
          <h2 className={list.title}>{l.communitiesEmpty}</h2>
          <p className={list.hint}>{l.communitiesEmptyHint}</p>
        </div>
      </header>
      <div className={list.rest} />
    </>
  )
})

/**
 * The two buttons follow different rules: inviting needs the `invite` permission, while the menu
 * button is shown to everyone. `invite` gets just `home`, not the community, so this header
 * belongs only where `community` is the one open in `home`, as in `ChannelPanel`. The menu also
 * gets the clicked button, as the element at which to open.
 */
const CommunityHeader = observer(({ home, community }: PanelProps & { readonly community: CommunityView }) => {
  const l = useL()
  return (
    <header className={list.header}>
      <div className={list.titles}>
        <h2 className={list.title} data-tip={community.name}>
          {community.name}
        </h2>
        <p className={list.subtitle}>{l.communityHostedOn(serverName(community.serverAddress))}</p>
      </div>
      {community.perms.invite && (
        <IconAction data-key="community-invite" label={l.communityInvitePeople} onClick={() => invite(home)}>
          <InviteIcon />
        </IconAction>
      )}
      <IconAction
        data-key="community-menu"
        label={l.communitySettings}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => showCommunityMenu(home, community, currentTarget)}
      >
        <MoreIcon />
      </IconAction>
    </header>
  )
})
