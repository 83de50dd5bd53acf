/** The picture across the top of somebody's card. Without it the card has their colour, so nobody hears of a failure. */
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { isHarmlessPicture } from '../../platform/picture_header'

export const bannerOf = async ({ id, hasBanner }: core.ProfileView) => {
  const picture = hasBanner ? await quietly(core.bannerPicture({ userId: id })) : undefined
  return picture && isHarmlessPicture(picture) ? picture : undefined
}
