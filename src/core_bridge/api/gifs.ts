/** GIFs: finding and sending them. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, type Value } from '../wire'

export const GifItemView = record('GifItemView', {
  id: text,
  title: text, // title, shown as tooltip
  address: text, // address of the GIF itself
  preview: text, // address of the small preview
  width: u32, // width in pixels
  height: u32, // height in pixels
})
export type GifItemView = Value<typeof GifItemView>

export const GifPage = record('GifPage', {
  items: list(GifItemView), // the GIFs found
  more: bool, // a further page exists; no screen uses it
})
export type GifPage = Value<typeof GifPage>

export const GifView = record('GifView', {
  address: text,
  width: u32, // width in pixels
  height: u32, // height in pixels
  title: text, // title, shown as tooltip
})
export type GifView = Value<typeof GifView>

export const gifBytes = asyncOperation(131, { address: text }, bytes)
export const gifsOffered = asyncOperation(411, {}, bool)
export const gifSearch = asyncOperation(132, { stickers: bool, query: text, page: u32 }, GifPage)
export const sendGif = asyncOperation(
  248,
  { communityId: text, channelId: text, gif: GifItemView, text: text, threadId: optional(text) },
  nothing,
)
