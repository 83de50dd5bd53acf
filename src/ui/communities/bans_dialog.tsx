/** The dialog that lists people who are banned from a community, and can lift their bans. */
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { whenWithinText } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { Fetched } from '../../toolkit/fetched'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { Avatar } from '../parts/avatar'
import { confirm } from '../parts/confirmation'
import { ListDialog } from '../parts/list_dialog'
import style from './bans_dialog.module.css'

/**
 * Holds the list for as long as the dialog is open. `start` loads it, and `lift` loads it again
 * after a change; rows aren't removed by hand, so what is shown is what the core last answered.
 */
class BansDialogState extends ViewState {
  /**
   * The function reads `communityId` when it is called, not when the field is set up, so it may
   * stand before the constructor.
   */
  readonly bans = new Fetched(() => core.bans({ communityId: this.communityId }), tr.loadFailed)

  constructor(private readonly communityId: string) {
    super()
  }

  override start() {
    this.bans.load()
  }

  /**
   * Asks first, and a no leaves everything as it is, without a reload. The ban's `memberId` is the
   * `userId` that `unban` expects, hence the renaming.
   */
  async lift({ memberId: userId, name }: core.BanView) {
    const { communityId } = this
    const sure = await confirm({ title: tr.banLiftAsk(name), explanation: tr.banLiftExplain, yes: tr.banLift })
    if (!sure) return
    // The notice appears only if `attempt` reports success; `banLiftFailed` is the text for the
    // other case.
    if (await attempt(() => core.unban({ communityId, userId }), tr.banLiftFailed)) showNotice(tr.banLifted(name))
    // Outside the condition, so the list is loaded again after a failed attempt too, for instance
    // when the ban has changed in the meantime.
    await this.bans.refresh()
  }
}

interface BanRowProps {
  readonly state: BansDialogState
  readonly ban: core.BanView
  /**
   * Opens nothing itself: it closes the dialog with the person's id, and the caller of
   * `showBansDialog` opens the profile.
   */
  readonly openProfile: () => void
}

const BanRow = ({ state, ban, openProfile }: BanRowProps) => {
  const l = useL()
  const { memberId, name, bannedBy, bannedAt } = ban
  return (
    <div data-key={`ban-${memberId}`} className={style.ban}>
      <Avatar id={memberId} name={name} size={32} />
      <div className={style.words}>
        <button type="button" className={style.name} onClick={openProfile}>
          {name}
        </button>
        <span className={dialog.note}>{l.banMadeBy({ name: bannedBy, time: whenWithinText(l, bannedAt) })}</span>
      </div>
      <Button data-key="unban" onClick={() => state.lift(ban)}>
        {l.banLift}
      </Button>
    </div>
  )
}

interface BansDialogProps {
  readonly community: core.CommunityView
  /**
   * Takes the id that becomes the result of `showBansDialog`.
   */
  readonly close: (userId: string) => void
}

/**
 * `ListDialog` gets the whole `Fetched` object rather than its value, along with the text for an
 * empty list. The children function makes one row per ban, with `memberId` as the key.
 */
const BansDialog = observer(({ community, close }: BansDialogProps) => {
  const state = useViewState(() => new BansDialogState(community.communityId))
  const l = useL()
  return (
    <ListDialog
      title={l.bansTitle}
      fetched={state.bans}
      empty={l.bansEmpty}
      above={<p className={dialog.note}>{community.name}</p>}
    >
      {(ban) => <BanRow key={ban.memberId} state={state} ban={ban} openProfile={() => close(ban.memberId)} />}
    </ListDialog>
  )
})

/** Returns the id of the person whose profile should be opened, or undefined. */
export const showBansDialog = (community: core.CommunityView) =>
  showDialog<string>((close) => <BansDialog community={community} close={close} />)
