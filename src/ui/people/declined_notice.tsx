/**
 * The notice that says which bots haven't joined a conversation, and why. If nobody has joined, it offers to close the
 * conversation.
 */
import BlockIcon from '@mui/icons-material/BlockRounded'
import Button from '@mui/material/Button'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { ChannelContext } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'
import { Banner } from '../parts/banner'
import style from './declined_notice.module.css'

/**
 * Any reason but the two named ones gets the text for a missing answer, so a reason that is new in
 * the core still gives a readable line. 'deleted' would end there too, which is why
 * `DeclinedNotice` filters with `hasAccount` first.
 */
const reasonFor = (l: L, { name, reason }: core.DeclinedView) => {
  switch (reason) {
    case 'no_dms':
      return l.botJoinNoDirectMessages(name)
    case 'busy':
      return l.botJoinBusy(name)
    default:
      return l.botJoinNoAnswer(name)
  }
}

/** Deleted accounts aren't listed here: the conversation says that they have left. */
export const hasAccount = ({ reason }: core.DeclinedView) => reason !== 'deleted'

/** Deletes the conversation, unlike `ClosedConversations`, which only hides it. */
const closeForGood = (home: HomeScreenState, conversationId: string) =>
  home.place.leave(conversationId, () =>
    home.change(() => core.closeConversation({ conversationId }), tr.conversationCloseFailed, tr.conversationClosed),
  )

/**
 * The reload waits until the core has been told. The notice keeps no state of its own: it goes
 * away when the fetched community has no entry in `declined` left to show.
 */
const dismiss = async (home: HomeScreenState, conversationId: string) => {
  await quietly(core.dismissDeclined({ conversationId }))
  await home.data.reload()
}

export const DeclinedNotice = ({ home, community }: ChannelContext) => {
  const l = useL()
  const { communityId, memberCount, isOwner } = community
  // Counted after filtering: if every entry is a deleted account, nothing is rendered, not even an
  // empty banner.
  const declined = community.declined.filter(hasAccount)
  if (declined.length === 0) return null
  // With a `memberCount` of 1, the owner is alone and is offered to close the conversation. With 2
  // somebody has joined, so the button only dismisses the notice, as it does for anybody who isn't
  // the owner.
  const canClose = memberCount <= 1 && isOwner
  return (
    <Banner
      icon={<BlockIcon />}
      color="var(--danger)"
      text={
        <>
          {declined.map((one) => (
            <span key={one.id} className={style.reason}>
              {reasonFor(l, one)}
            </span>
          ))}
          {canClose ? (
            <Button data-key="close-conversation" size="small" onClick={() => closeForGood(home, communityId)}>
              {l.conversationClose}
            </Button>
          ) : (
            <Button data-key="dismiss-declined" size="small" onClick={() => dismiss(home, communityId)}>
              {l.actionClose}
            </Button>
          )}
        </>
      }
    />
  )
}
