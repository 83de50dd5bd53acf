/**
 * Shown while no channel is open: the communities are still loading, there are none yet, the open one has no channel that the
 * person can read, or what was open is gone.
 */
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { discover, joinByLink, newCommunity, openInvites } from '../communities/community_dialogs'
import type { HomeScreenState } from '../home/home_screen_state'
import { ScreenTitle } from '../parts/screen_title'
import style from './chat_start.module.css'
import { PlaceGone } from './place_gone'

interface StartProps {
  readonly home: HomeScreenState
}

const Welcome = ({ home }: StartProps) => {
  const l = useL()
  return (
    <>
      <ScreenTitle className={style.title}>{l.welcomeTitle}</ScreenTitle>
      <p className={style.text}>{l.welcomeExplain}</p>
      <CommunityButtons home={home} />
    </>
  )
}

const CommunityButtons = observer(({ home }: StartProps) => {
  const l = useL()
  // Read inside the observer, so the label follows the invitations as they arrive: 0 shows
  // `invitesCheck`, 3 shows `invitesCount(3)`. The button stays at 0 because `openInvites` loads
  // the list again before it shows it.
  const { length } = home.sync.invites
  return (
    <div className={style.actions}>
      <Button data-key="welcome-new" variant="contained" onClick={() => newCommunity(home)}>
        {l.communityCreate}
      </Button>
      <Button data-key="welcome-join" variant="outlined" onClick={() => joinByLink(home)}>
        {l.communityAddByLink}
      </Button>
      <Button data-key="welcome-discover" variant="outlined" onClick={() => discover(home)}>
        {l.discoverCommunities}
      </Button>
      <Button data-key="welcome-invites" variant="outlined" onClick={() => openInvites(home)}>
        {length === 0 ? l.invitesCheck : l.invitesCount(length)}
      </Button>
    </div>
  )
})

/**
 * The order of the checks matters. A place that is gone comes first, then a community that is open
 * without a readable channel, and only then the general start page. That page depends on
 * `sync.synced`: before it is set, an empty screen can't be told from an account without
 * communities, so the spinner shows instead of the welcome.
 */
export const ChatStart = observer(({ home }: StartProps) => {
  const l = useL()
  const { gone } = home.place
  if (gone) {
    // Only a lost community gets the buttons for finding another one. For a channel or
    // conversation `next` is `false`, which React renders as nothing.
    const next = gone.kind === 'community' && <CommunityButtons home={home} />
    return <PlaceGone home={home} gone={gone} next={next} />
  }
  if (home.place.currentCommunity) return <p className={style.start}>{l.communityNoReadableChannel}</p>
  return (
    <div className={style.start}>
      {home.sync.synced ? (
        <Welcome home={home} />
      ) : (
        <>
          <CircularProgress size={28} />
          <p className={style.text}>{l.communitiesLoading}</p>
        </>
      )}
    </div>
  )
})
