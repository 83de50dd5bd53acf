/** What can be done with a community or conversation as a whole. */
import CategoryIcon from '@mui/icons-material/CreateNewFolderOutlined'
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import MoveIcon from '@mui/icons-material/DnsOutlined'
import PictureIcon from '@mui/icons-material/ImageOutlined'
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import BellIcon from '@mui/icons-material/NotificationsNoneRounded'
import MuteIcon from '@mui/icons-material/NotificationsOffOutlined'
import EmojiIcon from '@mui/icons-material/SentimentSatisfiedAltRounded'
import StorageIcon from '@mui/icons-material/StorageRounded'
import { communityMuteKey, isMuted } from '../../background/mutes'
import { Background, setCommunityNotify } from '../../background/notify_prefs'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { type Point, showDialog, showMenu } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import dialog from '../app_dialog.module.css'
import { confirmDeleteCommunity } from '../community/delete_community_dialog'
import { showMoveDialog } from '../community/move_dialog'
import { showMuteMenu } from '../community/mutes'
import { confirm } from '../confirmation'
import { Pictures, pickImageBytes } from '../pictures'
import { serverName } from '../server_name'
import { createCategory } from './channel_categories'
import { runChange } from './home_change'
import type { HomeScreenState } from './home_screen_state'

export const showCommunityMenu = (home: HomeScreenState, community: core.CommunityView, at: Point | Element) =>
  showMenu(at, communityActions(home, community, at), community.name)

export const communityActions = (
  home: HomeScreenState,
  community: core.CommunityView,
  at: Point | Element,
): readonly Action[] => {
  const { communityId, name, kind, canManage, isOwner } = community
  const isCommunity = kind === 'community'
  const muteKey = communityMuteKey(communityId)
  const actions: readonly (Action | false | undefined)[] = [
    {
      key: 'notify',
      label: tr.notifySettingsTitle,
      icon: <BellIcon fontSize="small" />,
      run: () => showNotifyLevels(community, at),
    },
    {
      key: 'mute',
      label: isMuted(muteKey) ? tr.muteUnmute : isCommunity ? tr.muteCommunity : tr.muteTarget(name),
      icon: <MuteIcon fontSize="small" />,
      run: () => showMuteMenu(muteKey, name),
    },
    isCommunity &&
      canManage && {
        key: 'category',
        label: tr.categoryCreate,
        icon: <CategoryIcon fontSize="small" />,
        run: () => createCategory(home, communityId),
      },
    isCommunity &&
      canManage && {
        key: 'picture',
        label: tr.communityPicture,
        icon: <PictureIcon fontSize="small" />,
        run: () => changePicture(home, communityId),
      },
    isCommunity && {
      key: 'emoji',
      label: tr.emojiStickersSounds,
      icon: <EmojiIcon fontSize="small" />,
      run: async () => {
        const { showEmojiManager } = await import('../emoji/emoji_manager')
        await showEmojiManager(community)
      },
    },
    isCommunity &&
      canManage && {
        key: 'storage',
        label: tr.storageTitle,
        icon: <StorageIcon fontSize="small" />,
        run: async () => {
          const { showStorageDialog } = await import('../community/storage_dialog')
          if (await showStorageDialog(community)) home.say(tr.communityStorageSaved)
        },
      },
    isCommunity &&
      isOwner && {
        key: 'move',
        label: tr.communityMove,
        icon: <MoveIcon fontSize="small" />,
        run: () => move(home, community),
      },
    isCommunity && {
      key: 'menu-leave-community',
      label: tr.communityLeave,
      icon: <LeaveIcon fontSize="small" />,
      run: () => leave(home, community),
      danger: true,
      startsGroup: true,
    },
    isCommunity &&
      isOwner && {
        key: 'delete',
        label: tr.communityDelete,
        icon: <DeleteIcon fontSize="small" />,
        run: () => remove(home, community),
        danger: true,
      },
  ]
  return actions.filter((action) => !!action)
}

const levelText = (level: string) =>
  level === 'all' ? tr.notifyLevelAll : level === 'off' ? tr.notifyLevelNothing : tr.notifyLevelMentions

/** Which of its messages notify: as everywhere, or differently here. */
const showNotifyLevels = ({ communityId, name }: core.CommunityView, at: Point | Element) => {
  const { level: general, communities } = Background.prefs
  const own = communities.get(communityId)
  const levels = [undefined, 'all', 'mentions', 'off'] as const
  return showMenu(
    at,
    levels.map((level) => ({
      key: `notify-${level ?? 'default'}`,
      label: level ? levelText(level) : tr.notifyAsInSettings(levelText(general)),
      checked: level === own,
      run: () => setCommunityNotify(communityId, level),
    })),
    tr.notifyCommunityTitle(name),
  )
}

const changePicture = async (home: HomeScreenState, communityId: string) => {
  const picture = await pickImageBytes()
  if (!picture) return
  home.say(tr.communityPictureSaving)
  await runChange(
    home,
    async () => {
      await core.setCommunityIcon({ communityId, picture })
      Pictures.forget({ community: communityId })
      return tr.communityPictureChanged
    },
    tr.communityPictureFailed,
  )
}

const move = async (home: HomeScreenState, { communityId, name: community, serverAddress }: core.CommunityView) => {
  const target = await showMoveDialog(community, serverAddress)
  if (target === undefined) return
  const server = serverName(target)
  home.say(tr.communityMoving({ community, server }))
  await runChange(
    home,
    async () => {
      await core.moveCommunity({ communityId, serverAddress: target })
      return tr.communityMoved({ community, server })
    },
    tr.communityMoveFailed,
  )
}

/** An owner can't go: somebody else has to own it first. */
const leave = async (home: HomeScreenState, { communityId, name, isOwner }: core.CommunityView) => {
  if (isOwner) {
    await showDialog(
      () => (
        <AppDialog title={tr.communityLeaveConfirm(name)} width={420} focusButton>
          <p className={dialog.text}>{tr.communityLeaveOwner(name)}</p>
        </AppDialog>
      ),
      { floating: true },
    )
    return
  }
  const sure = await confirm({
    title: tr.communityLeaveConfirm(name),
    explanation: tr.communityLeaveExplain,
    yes: tr.communityLeave,
    danger: true,
  })
  if (!sure) return
  await runChange(
    home,
    async () => {
      await core.leaveCommunity({ communityId })
      return tr.communityLeft(name)
    },
    (error) => tr.communityLeaveFailed({ community: name, error }),
  )
}

const remove = async (home: HomeScreenState, { communityId, name, memberCount }: core.CommunityView) => {
  if (!(await confirmDeleteCommunity({ name, memberCount }))) return
  await runChange(
    home,
    async () => {
      await core.deleteCommunity({ communityId })
      return tr.communityDeleted(name)
    },
    (error) => tr.communityDeleteFailed({ community: name, error }),
  )
}
