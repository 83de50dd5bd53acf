/** The link preview of a sent message. Its picture is fetched when the card is first drawn. */
import * as core from '../../core_bridge/core'
import { FetchedPictures, useFetchedPicture } from '../parts/fetched_pictures'
import { SizedPicture } from '../parts/sized_picture'
import { LinkPreviewBox } from './link_preview_box'
import { type MessageIds, messageKey } from './message_ids'

interface LinkCardProps extends MessageIds {
  readonly card: core.LinkCardView
}

/** By message. */
const linkPictures = new FetchedPictures({ maxBytes: 4 * 1024 * 1024, maxEntries: 64 })

/** If the picture can't be fetched, its place stays empty. */
const LinkPicture = (message: MessageIds) => {
  const { bytes } = useFetchedPicture(linkPictures, messageKey(message), () => core.linkPicture(message))
  return bytes ? <SizedPicture bytes={bytes} /> : null
}

export const LinkCard = ({ card, ...message }: LinkCardProps) => (
  <LinkPreviewBox page={card} picture={<LinkPicture {...message} />} />
)
