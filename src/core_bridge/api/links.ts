/** Links in messages, and previews of the pages they lead to. */
import { asyncOperation, syncOperation } from '../operations'
import { bytes, optional, record, text, u32, type Value } from '../wire'

export const LinkCardView = record('LinkCardView', {
  address: text,
  title: text, // the page's title
  description: text, // the page's description
  siteName: text,
  pictureWidth: u32, // width of the picture in pixels; 0: no picture
  pictureHeight: u32, // height of the picture in pixels
})
export type LinkCardView = Value<typeof LinkCardView>

export const LinkPreviewView = record('LinkPreviewView', {
  address: text,
  title: text, // the page's title
  description: text, // the page's description
  siteName: text,
  picture: bytes, // the preview picture; empty: none
  pictureWidth: u32, // width of the picture in pixels
  pictureHeight: u32, // height of the picture in pixels
})
export type LinkPreviewView = Value<typeof LinkPreviewView>

export const findLink = syncOperation(96, { text: text }, optional(text))
export const linkPicture = asyncOperation(153, { communityId: text, channelId: text, messageId: text }, bytes)
export const linkPreview = asyncOperation(154, { address: text }, optional(LinkPreviewView))
