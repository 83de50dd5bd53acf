/** The dialog in which managers see the announcement channels that a community follows, and how many follow its own ones. */
import FollowsIcon from '@mui/icons-material/CampaignOutlined'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import style from './follows_dialog.module.css'

/**
 * Fetches in one request both what the community follows and how many follow its own channels, and
 * shows them as two separate lists. Either can be empty without the other: the explanation of how
 * to follow depends on `following` alone, and the second list is left out if there are no
 * followers. Removing an entry goes through the state, which fetches both lists again.
 */
class FollowsDialogState extends ViewState {
  readonly view = new Fetched(() => core.follows({ communityId: this.communityId }))

  constructor(private readonly communityId: string) {
    super()
  }

  override start() {
    this.view.load()
  }

  /**
   * The core needs the id of the entry and also the channel it belongs to, so both are taken from
   * the same `FollowingView`. The refresh waits for the removal, as otherwise the removed entry
   * could come back with the new list. No confirmation is asked for.
   */
  async unfollow({ id: followId, channelId }: core.FollowingView) {
    await attempt(() => core.unfollow({ communityId: this.communityId, channelId, followId }))
    await this.view.refresh()
  }
}

/**
 * Followers come with only a channel's id, so the name is looked up in the community given when
 * the dialog opened. An id that isn't found is cut to its first six characters: 'a1b2c3d4' is
 * shown as '#a1b2c3'. An entry of `following` brings its own names, and one with an empty title
 * gets a general text instead.
 */
const FollowsDialog = observer(({ community }: { readonly community: core.CommunityView }) => {
  const state = useViewState(() => new FollowsDialogState(community.communityId))
  const l = useL()
  // a channel that was made after the dialog opened isn't in `community`
  const nameOf = (id: string) => community.channels.find(({ channelId }) => channelId === id)?.name ?? id.slice(0, 6)
  return (
    <AppDialog title={l.followsTitle} width={480}>
      <WhenFetched fetched={state.view}>
        {({ following, followers }) => (
          <>
            {following.length === 0 && (
              <>
                <p className={dialog.text}>{l.followsEmpty}</p>
                <p className={dialog.text}>{l.followsHowTo(l.channelFollow)}</p>
              </>
            )}
            <ul className={style.follows}>
              {following.map((follow) => (
                <li key={follow.id} className={style.follow}>
                  <FollowsIcon className={style.icon} />
                  <span className={style.words}>
                    {follow.title || l.channelFollowed}
                    <span className={dialog.note}>
                      {l.followsInto({ channel: follow.channelName, name: follow.followedBy })}
                    </span>
                    {follow.hasEnded && <span className={dialog.note}>{l.followsEnded}</span>}
                  </span>
                  <Button data-key={`unfollow-${follow.id}`} onClick={() => state.unfollow(follow)}>
                    {l.followsRemove}
                  </Button>
                </li>
              ))}
            </ul>
            {followers.length > 0 && (
              <ul className={style.followers}>
                {followers.map(({ channelId, count }) => (
                  <li key={channelId}>
                    {l.labelValue({ label: `#${nameOf(channelId)}`, value: l.followsCount(count) })}
                  </li>
                ))}
              </ul>
            )}
          </>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/**
 * The promise carries no result that callers could use: changes are made while the dialog is open.
 */
export const showFollowsDialog = (community: core.CommunityView) =>
  showDialog(() => <FollowsDialog community={community} />)
