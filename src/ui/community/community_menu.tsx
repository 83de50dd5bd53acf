/** What can be done with a community or conversation as a whole. */
import CategoryIcon from '@mui/icons-material/CreateNewFolderOutlined'
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import MoveIcon from '@mui/icons-material/DnsOutlined'
import PictureIcon from '@mui/icons-material/ImageOutlined'
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import BellIcon from '@mui/icons-material/NotificationsNoneRounded'
import EmojiIcon from '@mui/icons-material/SentimentSatisfiedAltRounded'
import StorageIcon from '@mui/icons-material/StorageRounded'
import { communityMuteKey } from '../../background/mutes'
import { Background, setCommunityNotify } from '../../background/notify_prefs'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import { createCategory } from '../channel/channel_categories'
import { runChange } from '../home/home_change'
import type { HomeScreenState } from '../home/home_screen_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { confirm } from '../parts/confirmation'
import { muteAction } from '../parts/mutes'
import { Pictures, pickImageBytes } from '../parts/pictures'
import { serverName } from '../parts/server_name'
import { confirmDeleteCommunity } from './delete_community_dialog'
import { showMoveDialog } from './move_dialog'

export const showCommunityMenu = (home: HomeScreenState, community: core.CommunityView, at: Point | Element) =>
  showMenu(at, communityActions(home, community, at), community.name)

const communityActions = (
  home: HomeScreenState,
  community: core.CommunityView,
  at: Point | Element,
): readonly Action[] => {
  const { communityId, name, kind, canManage, isOwner } = community
  const isCommunity = kind === 'community'
  return actionsOf(
    {
      key: 'notify',
      label: tr.notifySettingsTitle,
      icon: <BellIcon />,
      run: () => showNotifyLevels(community, at),
    },
    muteAction(communityMuteKey(communityId), name, isCommunity ? tr.muteCommunity : undefined),
    isCommunity &&
      canManage && {
        key: 'category',
        label: tr.categoryCreate,
        icon: <CategoryIcon />,
        run: () => createCategory(home, communityId),
      },
    isCommunity &&
      canManage && {
        key: 'picture',
        label: tr.communityPicture,
        icon: <PictureIcon />,
        run: () => changePicture(home, communityId),
      },
    isCommunity && {
      key: 'emoji',
      label: tr.emojiStickersSounds,
      icon: <EmojiIcon />,
      run: async () => {
        const { showEmojiManager } = await import('../emoji/emoji_manager')
        await showEmojiManager(community)
      },
    },
    isCommunity &&
      canManage && {
        key: 'storage',
        label: tr.storageTitle,
        icon: <StorageIcon />,
        run: async () => {
          const { showStorageDialog } = await import('./storage_dialog')
          if (await showStorageDialog(community)) showNotice(tr.communityStorageSaved)
        },
      },
    isCommunity &&
      isOwner && {
        key: 'move',
        label: tr.communityMove,
        icon: <MoveIcon />,
        run: () => move(home, community),
      },
    isCommunity && {
      key: 'menu-leave-community',
      label: tr.communityLeave,
      icon: <LeaveIcon />,
      run: () => leave(home, community),
      danger: true,
      startsGroup: true,
    },
    isCommunity &&
      isOwner && {
        key: 'delete',
        label: tr.communityDelete,
        icon: <DeleteIcon />,
        run: () => remove(home, community),
        danger: true,
      },
  )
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
  showNotice(tr.communityPictureSaving)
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
  showNotice(tr.communityMoving({ community, server }))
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
