/** Checks and prepares what a person attaches to a message. */
import type { GifItemView, LinkPreviewView, NewFileView } from '../../src/core_bridge/core'
import { CoreError, type Refusal } from '../../src/core_bridge/native_core'
import { readPictureHeader } from '../../src/platform/picture_header'
import {
  type Attached,
  type AttachedPicture,
  type AttachedVoice,
  type Gif,
  type LinkCard,
  longestInLink,
  mostFileBytes,
  mostFiles,
} from '../model/attached'
import { ChannelRight, presentRights } from '../model/community'
import { fitPicture, type PictureNeeds } from './fit_picture'
import { gifOf } from './gifs'
import type { ChannelPlace, Session } from './session'

/**
 * Counts the bytes of a preview's picture, so 262,144 still pass. `linkCard` refuses a bigger one
 * instead of shrinking it.
 */
const mostLinkBytes = 256 * 1024
const longestVoiceMs = 5 * 60_000
/** The bars of a voice message's waveform. */
const mostLevels = 1000

/**
 * Drafts and sent pictures share these limits, so a draft is already fitted to what
 * `attachedPicture` asks for when the message goes out.
 */
const messagePictures: PictureNeeds = {
  mostWidth: 2560,
  mostHeight: 2560,
  mostBytes: 1024 ** 2,
  unreadable: "That isn't an image Velwyn can read (use PNG, JPEG, WebP or GIF).",
  tooBig: "That image can't be made small enough.",
}

/**
 * Throws `refusal` unless the person has the right to attach in this channel. One right covers
 * pictures, GIFs, files and voice messages, so the caller supplies the wording that suits what was
 * attached.
 */
export const demandAttaching = (session: Session, { community, channel }: ChannelPlace, refusal: Refusal) => {
  const rights = presentRights(community, channel.channelId, session.me, session.now(community.id))
  // The rights are bits of one number. The inner parentheses are needed because `===` binds more
  // tightly than `&`.
  if ((rights & ChannelRight.attach) === 0) throw new CoreError(refusal)
}

/** Makes the pictures of a draft as small as they are sent, to save room on the device. */
export const draftPictures = (pictures: readonly Uint8Array[]) =>
  Promise.all(pictures.map(async (picture) => (await fitPicture(picture, messagePictures)).content))

/**
 * The width and height are those after fitting, so they match the stored bytes and not necessarily
 * the picture that was passed in. Rights aren't checked here; `attachAll` does that first.
 */
export const attachedPicture = async (session: Session, picture: Uint8Array): Promise<AttachedPicture> => {
  const { content, width, height } = await fitPicture(picture, messagePictures)
  return { ...(await session.files.add(content)), width, height }
}

/** Fetches the GIF and attaches it as a file, so that readers don't have to fetch it from the GIF service. */
export const attachedGif = async (session: Session, { address, width, height, title }: GifItemView): Promise<Gif> => ({
  ...(await session.files.add(await gifOf(session, address))),
  width,
  height,
  title,
})

const linkCard = async (session: Session, { picture, ...link }: LinkPreviewView): Promise<LinkCard> => {
  const { address, title, description, siteName } = link
  if (address.length > longestInLink.address || picture.length > mostLinkBytes)
    throw new CoreError('The link preview is too big.')
  // The picture is stored just as it came, without `fitPicture`. If its header can't be read,
  // nothing is stored and the card goes out with its text alone.
  const header = readPictureHeader(picture)
  const shown = header && { ...(await session.files.add(picture)), width: header.width, height: header.height }
  return { address, title, description, siteName, picture: shown }
}

/**
 * One unsuitable file refuses the whole message. An empty list passes.
 */
const checkFiles = (files: readonly NewFileView[]) => {
  if (files.length > mostFiles) throw new CoreError('Up to 5 files can go with one message.')
  if (files.some(({ bytes }) => bytes.length === 0)) throw new CoreError('That file is empty.')
  if (files.some(({ bytes }) => bytes.length > mostFileBytes)) throw new CoreError('Files can be at most 5 MB.')
}

interface VoiceNote {
  readonly audio: Uint8Array
  readonly durationMs: number
  readonly levels: Uint8Array
  readonly text: string
}

/**
 * Every check comes before `files.add`, so a refused recording is never stored. A recording of
 * exactly 300,000 ms is still accepted.
 */
export const attachVoice = async (session: Session, place: ChannelPlace, note: VoiceNote): Promise<AttachedVoice> => {
  const { audio, durationMs, levels, text } = note
  demandAttaching(session, place, "You can't attach files in this channel.")
  if (audio.length === 0) throw new CoreError('That recording is empty.')
  if (durationMs > longestVoiceMs) throw new CoreError('Voice messages can be at most 5 minutes.')
  if (audio.length > mostFileBytes) throw new CoreError('Files can be at most 5 MB.')
  // Surplus levels are cut off at the end, not averaged: of 1,200 levels the first 1,000 stay.
  return { ...(await session.files.add(audio)), durationMs, levels: levels.slice(0, mostLevels), label: text }
}

interface Added {
  readonly picture?: Uint8Array
  readonly gif?: GifItemView
  readonly linkPreview?: LinkPreviewView
  readonly files: readonly NewFileView[]
}

/**
 * Rights and files are checked before anything is stored. Then picture, GIF and link are handled
 * one after the other, and the files all at once, keeping their order. Parts that weren't added
 * stay undefined, while `files` becomes an empty list.
 */
export const attachAll = async (session: Session, place: ChannelPlace, added: Added): Promise<Partial<Attached>> => {
  const { picture, gif, linkPreview, files } = added
  if (picture || gif) demandAttaching(session, place, "You can't post pictures in this channel.")
  if (files.length > 0) demandAttaching(session, place, "You can't attach files in this channel.")
  checkFiles(files)
  return {
    picture: picture && (await attachedPicture(session, picture)),
    gif: gif && (await attachedGif(session, gif)),
    link: linkPreview && (await linkCard(session, linkPreview)),
    files: await Promise.all(
      files.map(async ({ name, bytes }) => ({ ...(await session.files.add(bytes)), name, size: bytes.length })),
    ),
  }
}
