/** A row with the most frequent reactions, and a button that opens all others. */
import AddReactionIcon from '@mui/icons-material/AddReactionOutlined'
import Popover from '@mui/material/Popover'
import { useL } from '../../l10n/use_l'
import { moveInGrid } from '../../toolkit/grid_keys'
import { launch } from '../../toolkit/launchers'
import { motionOf } from '../../toolkit/motion'
import type { Point } from '../../toolkit/point'
import { showEmojiPicker } from '../emoji/emoji_picker'
import { IconAction } from '../parts/icon_action'
import style from './quick_reactions.module.css'

const quickReactions = ['👍', '❤️', '😂', '😮', '😢', '🎉']

/**
 * Returns the chosen emoji, or undefined if the person chose none. Called when the row has closed, because it may open the emoji
 * panel first.
 */
export type PickReaction = () => string | Promise<string | undefined>

interface QuickReactionRowProps {
  readonly communityId: string | undefined
  /** Where the emoji panel opens. */
  readonly at?: Point
  /** Closes the row, then calls `pick`. */
  readonly onChoose: (pick: PickReaction) => void
}

export const QuickReactionRow = ({ communityId, at, onChoose }: QuickReactionRowProps) => {
  const l = useL()
  return (
    <div role="toolbar" aria-label={l.reactionAdd} className={style.row} onKeyDown={moveInGrid}>
      {quickReactions.map((emoji, index) => (
        <button
          key={emoji}
          type="button"
          className={style.emoji}
          // biome-ignore lint/a11y/noAutofocus: it was opened to choose one
          autoFocus={index === 0}
          onClick={() => onChoose(() => emoji)}
        >
          {emoji}
        </button>
      ))}
      <IconAction
        size="medium"
        data-key="reactions-more"
        label={l.reactionsMore}
        onClick={() => onChoose(() => showEmojiPicker(communityId, at))}
      >
        <AddReactionIcon />
      </IconAction>
    </div>
  )
}

/** Shows the row at a point of the window. Returns undefined if the person chose no reaction. */
export const pickReaction = async (at: Point, communityId?: string) => {
  const pick = await launch<PickReaction>((close, open, remove) => (
    <Popover
      open={open}
      onClose={() => close()}
      anchorReference="anchorPosition"
      anchorPosition={{ left: at.x, top: at.y }}
      transitionDuration={motionOf('menu')}
      slotProps={{ transition: { onExited: remove } }}
    >
      <QuickReactionRow communityId={communityId} at={at} onChoose={close} />
    </Popover>
  ))
  return pick?.()
}
