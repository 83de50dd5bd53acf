/**
 * Fetches the banner of a person's profile card. Returns undefined if there is none or it can't be fetched: the card then shows
 * a colour.
 */
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { isHarmlessPicture } from '../../platform/picture_header'

export const bannerOf = async ({ id, hasBanner }: core.ProfileView) => {
  const picture = hasBanner ? await quietly(core.bannerPicture({ userId: id })) : undefined
  return picture && isHarmlessPicture(picture) ? picture : undefined
}
