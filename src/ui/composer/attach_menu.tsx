/** The composer's buttons and menu for what can be added to a message, or sent as a message of its own. */
import AddIcon from '@mui/icons-material/AddCircleOutlineRounded'
import FileIcon from '@mui/icons-material/AttachFileRounded'
import GifIcon from '@mui/icons-material/GifBoxOutlined'
import PictureIcon from '@mui/icons-material/ImageOutlined'
import PollIcon from '@mui/icons-material/PollOutlined'
import StickerIcon from '@mui/icons-material/StickyNote2Outlined'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { pickFiles } from '../../platform/pick_files'
import { type Action, actionsOf } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import { layout } from '../../toolkit/layout'
import { showMenu } from '../../toolkit/menu'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { pictureTypes } from '../parts/pictures'
import type { Draft } from './composer_draft'
import type { ComposerText } from './composer_text'

/**
 * Turns a press on one of the composer's buttons into a picker or dialog, and its result into a
 * change of the draft or a message. Pictures, GIFs and files go into the draft's `attachments`.
 * Stickers and polls leave the draft as it is: they are sent at once, and the chat then jumps to
 * its newest message and reloads. `attachActions` builds the menu behind the plus button, while
 * the picture and GIF buttons start their pickers directly.
 */
const addPicture = async (draft: ComposerText) => {
  const [file] = await pickFiles({ accept: pictureTypes })
  if (file) await draft.attachments.attachPicture(file)
  draft.field?.focus()
}

/**
 * The picker's code is loaded when it is first needed. Without a choice the attachments stay as
 * they are, but the field gets the focus back either way.
 */
const addGif = async (draft: ComposerText) => {
  const { showGifPicker } = await import('./gif_picker')
  const gif = await showGifPicker()
  if (gif) draft.attachments.attachGif(gif)
  draft.field?.focus()
}

/**
 * `attachFiles` enforces the limit itself, so more files may be chosen than fit. With 4 of 5
 * attached and 3 chosen, one is added and a notice tells why the others are not.
 */
const addFiles = async (draft: ComposerText) => {
  await draft.attachments.attachFiles(await pickFiles({ multiple: true }))
  draft.field?.focus()
}

/** Shows a message that was sent without the outbox. */
const showPosted = async ({ data, history }: HomeScreenState) => {
  history.toNewest()
  await data.reload()
}

/** Stickers and polls are messages of their own, and are sent at once. */
const sendSticker = async (home: HomeScreenState, { channel }: Draft, community: core.CommunityView) => {
  const { showStickerPicker } = await import('../emoji/sticker_picker')
  const sticker = await showStickerPicker(community)
  if (!sticker) return
  await attempt(() => core.sendSticker({ ...channel, stickerId: sticker.id, text: tr.stickerText(sticker.name) }))
  await showPosted(home)
}

/**
 * The dialog does the posting. Its result only decides whether the chat moves, so closing it
 * without a poll keeps the person's place.
 */
const postPoll = async (home: HomeScreenState, { channel }: Draft) => {
  const { showPollDialog } = await import('./poll_dialog')
  if (await showPollDialog(channel)) await showPosted(home)
}

const attachActions = (home: HomeScreenState, draft: Draft): readonly Action[] => {
  const { currentCommunity, currentChannel } = home.place
  // Also true while no channel is open, because `currentChannel` is undefined then.
  const cantAttach = !currentChannel?.canAttach
  return actionsOf(
    {
      key: 'attach-image',
      label: tr.composerUploadImage,
      icon: <PictureIcon />,
      disabled: cantAttach,
      // Several pictures may be chosen here, and they join those already attached. `addPicture`
      // takes one file and replaces the current picture.
      run: async () => home.composer.attach(await pickFiles({ accept: pictureTypes, multiple: true })),
    },
    layout.isNarrow &&
      draft.gifsOffered && {
        key: 'attach-gif',
        label: tr.mediaGifsAndStickers,
        icon: <GifIcon />,
        disabled: cantAttach,
        run: () => addGif(draft),
      },
    currentCommunity?.kind === 'community' && {
      key: 'attach-sticker',
      label: tr.stickerLabel,
      icon: <StickerIcon />,
      disabled: cantAttach,
      // The community and the draft are those from when the menu was opened, even if another
      // channel is opened before the sticker is chosen.
      run: () => sendSticker(home, draft, currentCommunity),
    },
    {
      key: 'attach-file',
      label: tr.fileUpload,
      icon: <FileIcon />,
      disabled: cantAttach || !draft.attachments.hasRoom,
      run: () => addFiles(draft),
    },
    {
      key: 'attach-poll',
      label: tr.pollCreate,
      icon: <PollIcon />,
      run: () => postPoll(home, draft),
    },
  )
}

interface AttachButtonProps {
  readonly home: HomeScreenState
  readonly draft: Draft
  readonly disabled: boolean
}

/**
 * The entries are built at each press, so they reflect the channel and the number of files at that
 * moment.
 */
export const AttachButton = observer(({ home, draft, disabled }: AttachButtonProps) => (
  <IconAction
    data-key="composer-attach"
    label={useL().composerAdd}
    disabled={disabled}
    onClick={({ currentTarget }) => showMenu(currentTarget, attachActions(home, draft))}
  >
    <AddIcon />
  </IconAction>
))

interface AddToTextProps {
  readonly draft: ComposerText
  readonly disabled: boolean
}

export const PictureButton = ({ draft, disabled }: AddToTextProps) => (
  <IconAction
    data-key="composer-picture"
    label={useL().composerUploadImage}
    disabled={disabled}
    onClick={() => addPicture(draft)}
  >
    <PictureIcon />
  </IconAction>
)

/**
 * An observer, since `gifsOffered` is read while rendering. `useL` is called before that check,
 * because hooks must run in the same order every time.
 */
export const GifButton = observer(({ draft, disabled }: AddToTextProps) => {
  const l = useL()
  return (
    draft.gifsOffered && (
      <IconAction
        data-key="composer-gif"
        label={l.mediaGifsAndStickers}
        disabled={disabled}
        onClick={() => addGif(draft)}
      >
        <GifIcon />
      </IconAction>
    )
  )
})
