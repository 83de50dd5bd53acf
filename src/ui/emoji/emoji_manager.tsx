/** The dialog that shows a community's own emoji, stickers and sounds, and can add, rename and remove them. */
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import EditIcon from '@mui/icons-material/EditOutlined'
import InfoIcon from '@mui/icons-material/InfoOutlined'
import LockIcon from '@mui/icons-material/LockOutlined'
import PlayIcon from '@mui/icons-material/PlayArrowRounded'
import UploadIcon from '@mui/icons-material/UploadRounded'
import Button from '@mui/material/Button'
import LinearProgress from '@mui/material/LinearProgress'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { observer } from 'mobx-react-lite'
import type { CommunityEmojiView, EmojiItemView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { IconAction } from '../parts/icon_action'
import { WhenFetched } from '../parts/when_fetched'
import { itemsOfKind } from './community_emojis'
import style from './emoji_manager.module.css'
import { type EmojiKind, EmojiManagerState } from './emoji_manager_state'
import { EmojiPicture } from './emoji_picture'

/** Positions in the core's lists `used` and `limits`. */
const countIndex = { emoji: 0, animated: 1, sticker: 2, sound: 3 } as const

const countsOf = ({ used, limits }: CommunityEmojiView, what: keyof typeof countIndex) => ({
  count: used[countIndex[what]] ?? 0,
  limit: limits[countIndex[what]] ?? 0,
})

/** Whether nothing of this kind can be added. An emoji may be a still or an animated one, which have limits of their own. */
const isFull = (view: CommunityEmojiView, kind: EmojiKind) =>
  (kind === 'emoji' ? (['emoji', 'animated'] as const) : [kind]).every((what) => {
    const { count, limit } = countsOf(view, what)
    return count >= limit
  })

const countText = (l: L, view: CommunityEmojiView, kind: EmojiKind) => {
  const { count, limit } = countsOf(view, kind)
  if (kind !== 'emoji') return l.emojiCountOfTotal({ currentCount: count, totalCount: limit })
  const animated = countsOf(view, 'animated')
  return l.emojiCounter({ count, limit, animatedCount: animated.count, animatedLimit: animated.limit })
}

/** The texts of each tab, by their keys. */
const tabs = {
  emoji: { label: 'emojiTab', hint: 'emojiUploadHint', empty: 'emojiNoOwnEmojiYet' },
  sticker: { label: 'stickersTab', hint: 'stickerUploadHint', empty: 'emojiNoStickersYet' },
  sound: { label: 'soundsTab', hint: 'soundUploadHint', empty: 'noSoundsYet' },
} as const

const kinds = ['emoji', 'sticker', 'sound'] as const

interface ItemRowProps {
  readonly communityId: string
  readonly item: EmojiItemView
  readonly state: EmojiManagerState
  readonly canChange: boolean
}

const ItemRow = observer(({ communityId, item, state, canChange }: ItemRowProps) => {
  const l = useL()
  const { kind, name, animated } = item
  return (
    <li data-key={`emoji-row-${name}`} className={style.row}>
      <div className={style.picture}>
        {kind === 'sound' ? (
          <IconAction size="medium" label={l.listenToSound(name)} onClick={() => state.playSound(item)}>
            <PlayIcon />
          </IconAction>
        ) : (
          <EmojiPicture communityId={communityId} item={item} size={kind === 'emoji' ? 28 : 40} />
        )}
      </div>
      <div className={style.texts}>
        <div className={style.itemName}>
          {name === '' ? l.emojiNameUnreadable : kind === 'emoji' ? `:${name}:` : name}
        </div>
        {animated && <div className={style.detail}>{l.emojiAnimated}</div>}
      </div>
      {canChange && (
        <>
          <IconAction size="medium" label={l.renameEmojiItem(name)} onClick={() => state.rename(item)}>
            <EditIcon />
          </IconAction>
          <IconAction size="medium" color="error" label={l.removeEmojiItem(name)} onClick={() => state.remove(item)}>
            <DeleteIcon />
          </IconAction>
        </>
      )}
    </li>
  )
})

interface ItemsProps {
  readonly communityId: string
  readonly state: EmojiManagerState
  readonly view: CommunityEmojiView
}

const Items = observer(({ communityId, state, view }: ItemsProps) => {
  const l = useL()
  const { kind } = state
  const { canManage, available } = view
  const items = itemsOfKind(view, kind)
  const { hint, empty } = tabs[kind]
  const canChange = canManage && available
  return (
    <>
      {!canChange && (
        <p className={style.notice}>
          {available ? <LockIcon fontSize="small" /> : <InfoIcon fontSize="small" />}
          {available ? l.emojiManageOnlyWithPermission : l.emojiServerNeedsUpdate}
        </p>
      )}
      <Tabs
        className={style.tabs}
        value={kind}
        aria-label={l.emojiStickersSounds}
        onChange={(_event, chosen: EmojiKind) => {
          state.kind = chosen
        }}
      >
        {kinds.map((one) => (
          <Tab key={one} value={one} label={l[tabs[one].label]} />
        ))}
      </Tabs>
      <div className={style.header}>
        <div className={style.texts}>
          <div>{countText(l, view, kind)}</div>
          <div className={style.detail}>{l[hint]}</div>
        </div>
        {canChange && (
          <Button
            data-key={`emoji-add-${kind}`}
            variant="contained"
            startIcon={<UploadIcon />}
            disabled={isFull(view, kind)}
            onClick={() => state.add()}
          >
            {l.emojiUpload}
          </Button>
        )}
      </div>
      {items.length === 0 ? (
        <p className={style.empty}>{l[empty]}</p>
      ) : (
        <ul className={style.items}>
          {items.map((item) => (
            <ItemRow key={item.id} communityId={communityId} item={item} state={state} canChange={canChange} />
          ))}
        </ul>
      )}
    </>
  )
})

export interface ManagedCommunity {
  readonly communityId: string
  readonly name: string
}

interface EmojiManagerProps extends ManagedCommunity {
  /** The tab that is open at first. */
  readonly kind: EmojiKind
}

const EmojiManager = observer(({ communityId, name, kind }: EmojiManagerProps) => {
  const state = useViewState(() => new EmojiManagerState(communityId, kind))
  const l = useL()
  const { emojis, busy, error } = state
  return (
    <AppDialog title={l.emojiManagerTitle(name)} width={520} height={480} error={error}>
      {busy && <LinearProgress className={style.progress} />}
      <WhenFetched fetched={emojis}>
        {(view) => <Items communityId={communityId} state={state} view={view} />}
      </WhenFetched>
    </AppDialog>
  )
})

export const showEmojiManager = ({ communityId, name }: ManagedCommunity, kind: EmojiKind = 'emoji') =>
  showDialog(() => <EmojiManager communityId={communityId} name={name} kind={kind} />)
