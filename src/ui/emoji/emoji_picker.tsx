/** A panel of emoji in groups. In a community, the community's own emoji come first. */
import CommunityIcon from '@mui/icons-material/StarBorderRounded'
import Popover from '@mui/material/Popover'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { moveInGrid } from '../../toolkit/grid_keys'
import { launch, showDialog } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { motionOf } from '../../toolkit/motion'
import type { Point } from '../../toolkit/point'
import { CommunityEmojiGrid } from './community_emoji_grid'
import { CommunityEmojis } from './community_emojis'
import style from './emoji_picker.module.css'
import { emojiGroups } from './emoji_table'

interface EmojiPickerProps {
  /** Gets an emoji, or the ":name:" of a community's own. */
  readonly onPick: (emoji: string) => void
  /** Empty if there is no community whose own emoji could be chosen. */
  readonly communityId?: string
}

const communityTab = 'community'

export const EmojiPicker = observer(({ onPick, communityId = '' }: EmojiPickerProps) => {
  const l = useL()
  const hasCommunityTab = CommunityEmojis.view(communityId) !== undefined
  const [openTab, setOpenTab] = useState(() =>
    CommunityEmojis.usableItems(communityId, 'emoji').length > 0 ? communityTab : emojiGroups[0]?.key,
  )
  const group = emojiGroups.find(({ key }) => key === openTab)
  const tabs = emojiGroups.map(({ key, label, Icon }) => ({ key, label: l[label], Icon }))
  if (hasCommunityTab) tabs.unshift({ key: communityTab, label: l.thisCommunity, Icon: CommunityIcon })
  return (
    <div data-key="emoji-picker" className={style.picker}>
      <Tabs
        className={style.tabs}
        variant="fullWidth"
        value={openTab}
        onChange={(_event, chosen: string) => setOpenTab(chosen)}
        aria-label={l.composerEmoji}
      >
        {tabs.map(({ key, label, Icon }) => (
          <Tab
            key={key}
            value={key}
            data-key={`emoji-tab-${key}`}
            className={style.tab}
            icon={<Icon sx={{ fontSize: '1.125rem' }} />}
            aria-label={label}
            data-tip={label}
          />
        ))}
      </Tabs>
      {group ? (
        // biome-ignore lint/a11y/noStaticElementInteractions: its buttons get the keys
        <div key={group.key} className={style.emoji} onKeyDown={moveInGrid}>
          {group.emoji.map((emoji, index) => (
            <button key={emoji} type="button" tabIndex={index === 0 ? 0 : -1} onClick={() => onPick(emoji)}>
              {emoji}
            </button>
          ))}
        </div>
      ) : (
        <CommunityEmojiGrid
          communityId={communityId}
          kind="emoji"
          tileSize={40}
          onPick={({ name }) => onPick(`:${name}:`)}
        />
      )}
    </div>
  )
})

/**
 * Shows the panel at a point of the window, or in a dialog if the screen is narrow. Returns undefined if no emoji was chosen.
 */
export const showEmojiPicker = (communityId?: string, at?: Point) =>
  at && !layout.isNarrow
    ? launch<string>((close, open, onExited) => (
        <Popover
          open={open}
          onClose={() => close()}
          anchorReference="anchorPosition"
          anchorPosition={{ left: at.x, top: at.y }}
          transitionDuration={motionOf('menu')}
          slotProps={{ transition: { onExited }, paper: { 'aria-label': tr.composerEmoji } }}
        >
          <EmojiPicker communityId={communityId} onPick={close} />
        </Popover>
      ))
    : showDialog<string>((close) => <EmojiPicker communityId={communityId} onPick={close} />, {
        floating: true,
        label: tr.composerEmoji,
      })
