/** What can be added to a message, or posted instead of one: the composer's buttons and their menu. */
import AddIcon from '@mui/icons-material/AddCircleOutlineRounded'
import FileIcon from '@mui/icons-material/AttachFileRounded'
import GifIcon from '@mui/icons-material/GifBoxOutlined'
import PictureIcon from '@mui/icons-material/ImageOutlined'
import PollIcon from '@mui/icons-material/PollOutlined'
import StickerIcon from '@mui/icons-material/StickyNote2Outlined'
import IconButton from '@mui/material/IconButton'
import { observer } from 'mobx-react-lite'
import type { MouseEvent, ReactNode } from 'react'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { pickFiles } from '../../platform/pick_files'
import { type Action, actionsOf } from '../../toolkit/actions'
import { layout } from '../../toolkit/layout'
import { showMenu } from '../../toolkit/menu'
import { pictureTypes } from '../pictures'
import type { Draft } from './composer_draft'
import type { ComposerText } from './composer_text'
import type { HomeScreenState } from './home_screen_state'

const addPicture = async (text: ComposerText) => {
  const [file] = await pickFiles({ accept: pictureTypes })
  if (file) await text.attachments.attachPicture(file)
  text.field?.focus()
}

const addGif = async (text: ComposerText) => {
  const { showGifPicker } = await import('../message/gif_picker')
  const gif = await showGifPicker()
  if (gif) text.attachments.attachGif(gif)
  text.field?.focus()
}

const addFiles = async (text: ComposerText) => {
  await text.attachments.attachFiles(await pickFiles({ multiple: true }))
  text.field?.focus()
}

const showPosted = async ({ data, place }: HomeScreenState) => {
  place.list?.rest()
  await data.reload()
}

/** Stickers and polls are messages of their own and go at once. */
const sendSticker = async (home: HomeScreenState, { channel }: Draft) => {
  const { showStickerPicker } = await import('../emoji/sticker_picker')
  const sticker = await showStickerPicker(channel.communityId)
  if (!sticker) return
  try {
    await core.sendSticker({ ...channel, stickerId: sticker.id, text: tr.stickerText(sticker.name) })
  } catch (error) {
    home.say(errorText(error))
  }
  await showPosted(home)
}

const postPoll = async (home: HomeScreenState, { channel }: Draft) => {
  const { showPollDialog } = await import('../message/poll_dialog')
  if (await showPollDialog(channel)) await showPosted(home)
}

const attachActions = (home: HomeScreenState, draft: Draft): readonly Action[] => {
  const { currentCommunity, currentChannel } = home.place
  const disabled = !currentChannel?.canAttach
  return actionsOf(
    {
      key: 'attach-image',
      label: tr.composerUploadImage,
      icon: <PictureIcon />,
      disabled,
      run: () => addPicture(draft),
    },
    layout.isNarrow && {
      key: 'attach-gif',
      label: tr.mediaGifsAndStickers,
      icon: <GifIcon />,
      disabled,
      run: () => addGif(draft),
    },
    currentCommunity?.kind === 'community' && {
      key: 'attach-sticker',
      label: tr.stickerLabel,
      icon: <StickerIcon />,
      disabled,
      run: () => sendSticker(home, draft),
    },
    {
      key: 'attach-file',
      label: tr.fileUpload,
      icon: <FileIcon />,
      disabled: disabled || !draft.attachments.hasRoom,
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

interface AddButtonProps {
  readonly dataKey: string
  readonly label: string
  readonly icon: ReactNode
  readonly disabled: boolean
  readonly onClick: (event: MouseEvent<HTMLElement>) => void
}

const AddButton = ({ dataKey, label, icon, disabled, onClick }: AddButtonProps) => (
  <IconButton data-key={dataKey} size="small" aria-label={label} title={label} disabled={disabled} onClick={onClick}>
    {icon}
  </IconButton>
)

export const AttachButton = observer(
  ({
    home,
    draft,
    disabled,
  }: {
    readonly home: HomeScreenState
    readonly draft: Draft
    readonly disabled: boolean
  }) => (
    <AddButton
      dataKey="composer-attach"
      label={useL().composerAdd}
      icon={<AddIcon />}
      disabled={disabled}
      onClick={({ currentTarget }) => showMenu(currentTarget, attachActions(home, draft))}
    />
  ),
)

interface AddToTextProps {
  readonly text: ComposerText
  readonly disabled: boolean
}

export const PictureButton = ({ text, disabled }: AddToTextProps) => (
  <AddButton
    dataKey="composer-picture"
    label={useL().composerUploadImage}
    icon={<PictureIcon />}
    disabled={disabled}
    onClick={() => addPicture(text)}
  />
)

export const GifButton = ({ text, disabled }: AddToTextProps) => (
  <AddButton
    dataKey="composer-gif"
    label={useL().mediaGifsAndStickers}
    icon={<GifIcon />}
    disabled={disabled}
    onClick={() => addGif(text)}
  />
)
