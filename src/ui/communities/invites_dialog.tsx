/**
 * The dialog with open invitations. Each can be accepted, or its sender blocked. There is no button to decline: invitations
 * expire.
 */
import BlockIcon from '@mui/icons-material/BlockRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import Button from '@mui/material/Button'
import type { InviteView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { formatDate } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { showMenu } from '../../toolkit/menu'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { Avatar } from '../parts/avatar'
import { IconAction } from '../parts/icon_action'
import { serverName } from '../parts/server_name'
import style from './invites_dialog.module.css'

const wordsFor = (l: L, { kind, inviterName, serverAddress, serverReads }: InviteView) => {
  const detail = serverReads ? l.conversationServerCanRead : l.inviteEncryptedConversation
  switch (kind) {
    case 'direct':
      return {
        title: l.inviteWantsToMessage(inviterName),
        detail,
        accept: l.friendAccept,
      }
    case 'group':
      return { title: l.inviteGroupChat(inviterName), detail, accept: l.friendAccept }
    // Takes communities, and also a kind that has no case of its own above.
    default:
      return {
        title: l.inviteFrom(inviterName),
        detail: l.inviteCommunityOn(serverName(serverAddress)),
        accept: l.communityJoin,
      }
  }
}

/** What the person has chosen: to accept an invitation, to see the inviter's profile, or to block inviters. */
type Choice = { readonly accepted: number } | { readonly inviter: string } | { readonly blocked: readonly InviteView[] }

interface InvitesProps {
  readonly invites: readonly InviteView[]
  /** People whose profile can be opened. */
  readonly knownPeople: ReadonlySet<string>
}

/**
 * Adds `close`, which `showDialog` supplies: calling it ends the dialog with the given choice.
 */
interface InvitesDialogProps extends InvitesProps {
  readonly close: (choice: Choice) => void
}

/**
 * Only collects the choice: nothing here accepts or blocks, so whoever opened the dialog has to
 * act on the value it returns.
 */
const InvitesDialog = ({ invites, knownPeople, close }: InvitesDialogProps) => {
  const l = useL()
  // A menu entry for one row. It returns the whole invitation in a list of one, so the caller can
  // treat it like the result of `blockAll`.
  const blockInviter = (invite: InviteView) => ({
    key: 'block',
    label: l.memberBlock,
    icon: <BlockIcon />,
    run: () => close({ blocked: [invite] }),
    danger: true,
  })
  // Only direct messages count as requests, so blocking all doesn't return invitations to groups
  // or communities.
  const requests = invites.filter(({ kind }) => kind === 'direct')
  const blockAll = {
    key: 'block-all',
    label: l.inviteBlockAll,
    icon: <BlockIcon />,
    run: () => close({ blocked: requests }),
    danger: true,
  }
  // Offers to block all just on a direct request, and when there are at least two. With one
  // community invitation and two direct ones, the menu has one entry on the first row and two on
  // each of the others. With a single request, `blockAll` would return the same as `blockInviter`.
  const actionsFor = (invite: InviteView) => [
    blockInviter(invite),
    ...(invite.kind === 'direct' && requests.length > 1 ? [blockAll] : []),
  ]
  return (
    <AppDialog title={l.invitesTitle} width={460}>
      {invites.length === 0 ? (
        <p className={dialog.text}>{l.invitesEmpty}</p>
      ) : (
        <ul className={style.invites}>
          {invites.map((invite) => {
            const { title, detail, accept } = wordsFor(l, invite)
            // `present` is a text with names, not a list; when it is empty, its line is left out
            // below.
            const { inviterId, inviterName, present: memberNames } = invite
            // Used by both branches: inside a button that opens the profile for known people, and
            // bare for others.
            const picture = <Avatar id={inviterId} name={inviterName} size={40} />
            return (
              <li key={invite.id} data-key={`invite-${invite.id}`} className={style.invite}>
                {knownPeople.has(inviterId) ? (
                  <button
                    type="button"
                    aria-label={l.profileNamed(inviterName)}
                    data-tip={l.profileNamed(inviterName)}
                    className={style.picture}
                    onClick={() => close({ inviter: inviterId })}
                  >
                    {picture}
                  </button>
                ) : (
                  picture
                )}
                <div className={style.words} id={`invite-words-${invite.id}`}>
                  <strong className={style.title}>{title}</strong>
                  <span className={style.detail}>{detail}</span>
                  {memberNames !== '' && <span className={style.detail}>{l.inviteAlreadyThere(memberNames)}</span>}
                  <span className={style.detail}>{l.inviteOpenUntil(formatDate(invite.until, l))}</span>
                </div>
                <div className={style.answers}>
                  <Button
                    variant="contained"
                    aria-describedby={`invite-words-${invite.id}`}
                    onClick={() => close({ accepted: invite.id })}
                  >
                    {accept}
                  </Button>
                  <IconAction
                    data-key="invite-more"
                    label={l.personMoreActions(inviterName)}
                    aria-haspopup="menu"
                    onClick={({ currentTarget }) => showMenu(currentTarget, actionsFor(invite), inviterName)}
                  >
                    <MoreIcon />
                  </IconAction>
                </div>
              </li>
            )
          })}
        </ul>
      )}
    </AppDialog>
  )
}

/**
 * Opens the dialog and gives the `Choice` that it was closed with. An empty list is fine: a text
 * then takes the place of the rows.
 */
export const showInvitesDialog = (invites: InvitesProps) =>
  showDialog<Choice>((close) => <InvitesDialog {...invites} close={close} />)
