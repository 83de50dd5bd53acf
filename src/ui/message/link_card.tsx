/** The preview that came with a message. Its picture is asked for when the card is drawn first. */
import { useEffect, useState } from 'react'
import * as core from '../../core_bridge/core'
import { ByteCache } from '../byte_cache'
import { SizedPicture } from '../sized_picture'
import { LinkPreviewBox } from './link_preview_box'

interface LinkCardProps {
  readonly communityId: string
  readonly channelId: string
  readonly messageId: string
  readonly card: core.LinkCardView
}

const linkPictures = new ByteCache(4 * 1024 * 1024, 64)

const usePicture = (wanted: boolean, communityId: string, channelId: string, messageId: string) => {
  const [picture, setPicture] = useState(() => linkPictures.get(messageId))
  useEffect(() => {
    if (!wanted || linkPictures.peek(messageId)) return
    let drawn = true
    const load = async () => {
      const bytes = await core.linkPicture({ communityId, channelId, messageId })
      linkPictures.put(messageId, bytes)
      if (drawn) setPicture(bytes)
    }
    // the card keeps the empty place of its picture; the next card for the message asks again
    load().catch(() => {})
    return () => {
      drawn = false
    }
  }, [wanted, communityId, channelId, messageId])
  return picture
}

export const LinkCard = ({ communityId, channelId, messageId, card }: LinkCardProps) => {
  const picture = usePicture(card.pictureWidth > 0, communityId, channelId, messageId)
  return <LinkPreviewBox page={card} picture={picture?.length ? <SizedPicture bytes={picture} /> : <span />} />
}
