/** The actions on a person's profile card. */

import MessageIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import CloseIcon from '@mui/icons-material/CloseRounded'
import VerifyIcon from '@mui/icons-material/GppGoodOutlined'
import AddIcon from '@mui/icons-material/PersonAddAltOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { ProfileCardState } from './profile_card'
import { messagePerson } from './start_conversation'

interface ProfileAction extends Action {
  /** A likely action: its button is highlighted. */
  readonly isMain?: boolean
}

/** Bots have no address. */
const isBot = ({ address }: core.ProfileView) => address === ''

const friendActions = (state: ProfileCardState, profile: core.ProfileView): readonly ProfileAction[] => {
  const { id: userId, address } = profile
  const drop = () => state.act(() => core.dropFriend({ userId }))
  switch (profile.relation) {
    case 'friend':
      return [{ key: 'friend-remove', label: tr.friendRemove, run: drop }]
    case 'outgoing':
      return [
        {
          key: 'friend-cancel',
          label: tr.friendCancelRequest,
          detail: tr.friendRequestSent,
          icon: <CloseIcon />,
          run: drop,
        },
      ]
    case 'incoming':
      return [
        {
          key: 'friend-accept',
          label: tr.friendAccept,
          run: () => state.act(() => core.acceptFriend({ userId })),
          isMain: true,
        },
        { key: 'friend-decline', label: tr.friendDecline, run: drop },
      ]
    case 'blocked':
      return [
        {
          key: 'unblock',
          label: tr.memberUnblock,
          run: () => state.act(() => core.setBlocked({ userId, blocked: false })),
        },
      ]
    case 'none':
      return isBot(profile)
        ? []
        : [
            {
              key: 'friend-add',
              label: tr.friendAdd,
              icon: <AddIcon />,
              run: () => state.act(() => core.addFriend({ address })),
            },
          ]
  }
}

const verifyAction = (state: ProfileCardState, { id, name }: core.ProfileView): ProfileAction => ({
  key: 'verify',
  label: tr.verifyAction,
  icon: <VerifyIcon />,
  run: async () => {
    const { showVerifyDialog } = await import('../account/verify_dialog')
    if (await showVerifyDialog(id, name)) await state.profile.refresh()
  },
})

export const profileActions = (state: ProfileCardState, profile: core.ProfileView): readonly ProfileAction[] => {
  if (profile.isSelf) return []
  const message = () => {
    state.close()
    messagePerson(state.home, profile.id)
  }
  // webhooks can't receive messages
  const canReceive = state.home.data.members.find(({ userId }) => userId === profile.id)?.botKind !== 'webhook'
  const messageAction = {
    key: 'profile-message',
    label: tr.profileMessage,
    icon: <MessageIcon />,
    run: message,
    isMain: true,
  }
  return [
    ...(canReceive ? [messageAction] : []),
    ...friendActions(state, profile),
    // safety codes are compared by two people
    ...(isBot(profile) ? [] : [verifyAction(state, profile)]),
  ]
}
