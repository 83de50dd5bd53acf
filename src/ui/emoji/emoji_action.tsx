/** Opens a community's own emoji, stickers and sounds. */
import EmojiIcon from '@mui/icons-material/SentimentSatisfiedAltRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

export const emojiAction = (community: CommunityView): Action | false =>
  community.kind === 'community' && {
    key: 'emoji',
    label: tr.emojiStickersSounds,
    icon: <EmojiIcon />,
    run: async () => {
      const { showEmojiManager } = await import('./emoji_manager')
      await showEmojiManager(community)
    },
  }
