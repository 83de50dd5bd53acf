/** Asks for a sticker of a community. */
import type { EmojiItemView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import { CommunityEmojiGrid } from './community_emoji_grid'
import { CommunityEmojis } from './community_emojis'

interface StickerPickerProps {
  readonly communityId: string
  readonly close: (sticker: EmojiItemView) => void
}

const StickerPicker = ({ communityId, close }: StickerPickerProps) => {
  const l = useL()
  return (
    <AppDialog title={l.stickersTab} width={420} height={360} closeLabel={l.actionCancel}>
      <CommunityEmojiGrid communityId={communityId} kind="sticker" tile={110} onPick={close} />
    </AppDialog>
  )
}

/** Nothing when the person chose none. */
export const showStickerPicker = (communityId: string) => {
  // what is known shows at once, and is right soon after
  CommunityEmojis.of(communityId).refresh()
  return showDialog<EmojiItemView>((close) => <StickerPicker communityId={communityId} close={close} />)
}
