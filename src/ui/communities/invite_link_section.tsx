/** Creates and copies an invite link, which anybody can use until it expires. */
import CheckIcon from '@mui/icons-material/CheckRounded'
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { isOnThisMachine } from '../../platform/this_machine'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { Failure } from '../parts/failure'
import style from './invite_link_section.module.css'
import { showMoveCommunity } from './move_community'

/**
 * The initial expiryDays has to be one of these, or the selection would start without a matching
 * entry.
 */
const validities = [1, 7, 30] as const

/**
 * Keeps the link together with the choices it depends on. Creating and copying both go through
 * run, so they share one busy state and one error.
 */
class InviteLinkSectionState extends FormState {
  @observable accessor expiryDays = 7
  /**
   * Undefined until a link was created for the current choice. The view then offers to create the
   * first link, and hides the parts for copying and moving.
   */
  @observable accessor link: string | undefined = undefined
  @observable accessor copied = false
  /** The community takes no new members at the moment, so links don't work yet. */
  @observable accessor isClosed = false

  constructor(private readonly community: core.CommunityView) {
    super()
  }

  /**
   * Without an answer about the protection, the community counts as open. A raid or a pause is
   * enough to show the notice, which doesn't disable creating links.
   */
  override async start() {
    const protection = await quietly(core.protection(this.community))
    this.isClosed = protection?.raid === true || protection?.paused === true
  }

  /** Removes the link that is shown, since it expires after another time than the one chosen now. */
  chooseExpiry(days: number) {
    this.expiryDays = days
    this.link = undefined
  }

  /**
   * A new link hasn't been copied yet, so the mark is reset first. The link is replaced only once
   * the core has answered: if that fails, the one shown before stays.
   */
  createLink() {
    this.copied = false
    return this.run(async () => {
      const { communityId } = this.community
      this.link = await core.createInvite({ communityId, validDays: this.expiryDays })
    })
  }

  /** Moves the community from this computer to a node that others can reach, then creates a link there. */
  async move() {
    // A link is created only if the move was confirmed as done. It replaces the old one, so the
    // note about this computer goes away once the new link points elsewhere.
    if (await showMoveCommunity(this.community)) await this.createLink()
  }

  /**
   * The mark is set after the clipboard has accepted the text, so a refused write shows an error
   * and not a success. The empty fallback only satisfies the type, as the button exists only while
   * there is a link.
   */
  copy() {
    return this.run(async () => {
      await navigator.clipboard.writeText(this.link ?? '')
      this.copied = true
    })
  }
}

/**
 * A link to this computer is still shown and can be copied, but with a note that it works only
 * here. Just the owner is also offered the move, which leads to a new link. The error below
 * belongs to this section, not to inviting a person by address.
 */
export const InviteLinkSection = observer(({ community }: { readonly community: core.CommunityView }) => {
  const state = useViewState(() => new InviteLinkSectionState(community))
  const l = useL()
  const validityLabel = useId()
  const { link, copied, busy, error } = state
  return (
    <section className={style.section}>
      <div>
        <h3 className={dialog.heading}>{l.inviteLinkTitle}</h3>
        <p className={dialog.note}>{l.inviteLinkExplain}</p>
      </div>
      {state.isClosed && (
        <Failure text={errorText("this community isn't taking new members right now; try again later")} />
      )}
      <div className={style.row}>
        <div className={style.validity}>
          <span id={validityLabel}>{l.inviteLinkWorksFor}</span>
          <Select
            data-key="invite-link-days"
            labelId={validityLabel}
            size="small"
            value={state.expiryDays}
            onChange={({ target }) => state.chooseExpiry(Number(target.value))}
          >
            {validities.map((days) => (
              <MenuItem key={days} value={days}>
                {l.inviteLinkDays(days)}
              </MenuItem>
            ))}
          </Select>
        </div>
        <BusyButton
          data-key="invite-link-create"
          variant={link === undefined ? 'contained' : 'outlined'}
          busy={busy}
          onClick={() => state.createLink()}
        >
          {link === undefined ? l.inviteLinkCreate : l.inviteLinkNew}
        </BusyButton>
      </div>
      {link !== undefined && (
        <>
          <p data-key="invite-link" className={dialog.toCopy}>
            {link}
          </p>
          {isOnThisMachine(link) && (
            <>
              <p className={dialog.note}>{l.inviteOnlyHere}</p>
              {community.isOwner && (
                <Button data-key="invite-move" variant="outlined" className={style.copy} onClick={() => state.move()}>
                  {l.communityMove}
                </Button>
              )}
            </>
          )}
          <Button
            data-key="invite-link-copy"
            variant="contained"
            className={style.copy}
            startIcon={copied ? <CheckIcon /> : <CopyIcon />}
            onClick={() => state.copy()}
          >
            {copied ? l.inviteLinkCopied : l.botCopyAction}
          </Button>
        </>
      )}
      <Failure text={error} />
    </section>
  )
})
