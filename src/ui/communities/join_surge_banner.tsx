/**
 * The banner for a community's managers. It asks whether there is a raid when many people join at once, and reminds them while
 * nobody can join.
 */
import WarningIcon from '@mui/icons-material/WarningAmberRounded'
import Button from '@mui/material/Button'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { BusyButton } from '../parts/busy_button'
import { Strip } from '../parts/strip'
import { spamProtectionAction } from './protect_action'

/**
 * How often the banner is updated: a surge ends by itself, and another manager may let people in again. The core answers
 * from its copy, without asking the node.
 */
const refreshEveryMs = 5000

/**
 * Keeps two separate facts about one community: whether joining is blocked, and whether there is a
 * surge. Both are undefined until the first refresh, so the banner shows nothing before.
 */
class JoinSurgeState extends FormState {
  @observableRef accessor surge: core.JoinSurgeView | undefined = undefined
  @observableRef accessor protection: core.ProtectionView | undefined = undefined

  constructor(
    private readonly home: HomeScreenState,
    private readonly communityId: string,
  ) {
    super()
  }

  /**
   * Refreshes at once, then on a timer and whenever the list of communities changes.
   */
  override start() {
    this.every(refreshEveryMs, () => this.refresh())
    // a new member changes the list of communities
    this.react(
      () => this.home.data.communities,
      () => this.refresh(),
      { fireImmediately: true },
    )
  }

  async refresh() {
    const { communityId } = this
    const protection = await quietly(core.protection({ communityId }))
    // The person may have switched to another community during the wait. Then this state is no
    // longer in use, and the rest is skipped.
    if (this.ended) return
    this.protection = protection
    try {
      this.surge = core.joinSurge({ communityId })
    } catch {
      // the person has just left the community, and the banner is about to disappear
      this.surge = undefined
    }
  }

  /**
   * The refresh reads the surge again straight away, so the strip needn't wait up to 5 seconds for
   * the timer.
   */
  dismiss() {
    core.dismissJoinSurge({ communityId: this.communityId })
    this.refresh()
  }

  /**
   * The order matters: the communities are reloaded and the protection is read after the core has
   * turned raid mode on. Once `protection.raid` is true, `Banner` swaps the question for the
   * reminder. If the request fails, neither step happens, and the error takes the place of the
   * question.
   */
  turnOnRaidMode() {
    return this.run(async () => {
      await core.setRaidMode({ communityId: this.communityId, raid: true })
      await this.home.data.reload()
      this.refresh()
    })
  }
}

interface BannerProps {
  readonly home: HomeScreenState
  readonly communityId: string
}

const Banner = observer(({ home, communityId }: BannerProps) => {
  const state = useViewState(() => new JoinSurgeState(home, communityId))
  const l = useL()
  const { surge, protection, busy, error } = state
  // Comes before the surge, so nobody is asked about raid mode while joining is already blocked.
  if (protection?.raid || protection?.paused) {
    const { currentCommunity } = home.place
    // Without a current community there is no action, and the strip appears without its button.
    const protect = currentCommunity && spamProtectionAction(home, currentCommunity)
    const change = async () => {
      if (protect) await protect.run()
      await state.refresh()
    }
    // With both set, raid mode gives the label.
    const label = protection.raid ? l.raidModeTitle : l.protectionPauseInvites
    return (
      <Strip
        tone="warning"
        data-key="nobody-joins"
        icon={<WarningIcon fontSize="small" />}
        actions={
          protect && (
            <Button size="small" data-key="nobody-joins-change" onClick={change}>
              {protect.label}
            </Button>
          )
        }
      >
        {l.labelValue({ label, value: l.protectionPauseInvitesExplain })}
      </Strip>
    )
  }
  if (!surge) return null
  return (
    <Strip
      tone="warning"
      data-key="join-surge"
      icon={<WarningIcon fontSize="small" />}
      actions={
        <>
          <BusyButton size="small" data-key="surge-dismiss" busy={busy} onClick={() => state.dismiss()}>
            {l.actionClose}
          </BusyButton>
          <BusyButton
            size="small"
            variant="contained"
            data-key="surge-raid"
            busy={busy}
            onClick={() => state.turnOnRaidMode()}
          >
            {l.raidModeTurnOn}
          </BusyButton>
        </>
      }
    >
      {error ?? l.raidAsk({ count: surge.joinCount, minutes: surge.minutes })}
    </Strip>
  )
})

/**
 * Shows the banner to those who may manage the current community. The key makes React build a new
 * `Banner`, with a new state, when the community changes; without it, the old state would go on
 * asking about the community it was made for.
 */
export const JoinSurgeBanner = observer(({ home }: { readonly home: HomeScreenState }) => {
  const community = home.place.currentCommunity
  if (!community?.canManage) return null
  return <Banner key={community.communityId} home={home} communityId={community.communityId} />
})
