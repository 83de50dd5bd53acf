/** The dialog in which the person chooses one of a community's stickers. */
import { observer } from 'mobx-react-lite'
import type { EmojiItemView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import { CommunityEmojiGrid } from './community_emoji_grid'
import { CommunityEmojis } from './community_emojis'
import type { ManagedCommunity } from './emoji_manager'

interface StickerPickerProps {
  readonly community: ManagedCommunity
  readonly close: (sticker: EmojiItemView) => void
}

const StickerPicker = observer(({ community, close }: StickerPickerProps) => {
  const l = useL()
  const { communityId } = community
  const view = CommunityEmojis.view(communityId)
  const isEmpty = CommunityEmojis.usableItems(communityId, 'sticker').length === 0
  const offersUpload = isEmpty && view?.canManage && view.available
  const openManager = async () => {
    const { showEmojiManager } = await import('./emoji_manager')
    await showEmojiManager(community, 'sticker')
  }
  return (
    <AppDialog
      title={l.stickersTab}
      width={420}
      height={360}
      closeLabel={l.actionCancel}
      action={offersUpload ? { key: 'stickers-add', label: l.emojiUpload, run: openManager } : undefined}
    >
      <CommunityEmojiGrid communityId={communityId} kind="sticker" tileSize={110} onPick={close} />
    </AppDialog>
  )
})

/** Returns undefined if the person chose none. */
export const showStickerPicker = (community: ManagedCommunity) => {
  // the dialog opens with the stickers that were loaded before, and is redrawn when the core has answered
  CommunityEmojis.fetchedFor(community.communityId).refresh()
  return showDialog<EmojiItemView>((close) => <StickerPicker community={community} close={close} />)
}
