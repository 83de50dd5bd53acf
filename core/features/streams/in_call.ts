/** The pictures of the call in which the person is now. */
import { part } from '../../../src/platform/part'
import type { ChannelPlace, Session } from '../../page/session'
import type { Stay } from '../voice/stay'
import { voiceOf } from '../voice/voice'
import { Pictures } from './pictures'

const made = part((_stay: Stay) => ({ pictures: undefined as Pictures | undefined }))

const open = (session: Session, stay: Stay, place: ChannelPlace) => {
  const known = made(stay)
  if (!known.pictures) {
    const pictures = new Pictures(session, stay, place, voiceOf(session).films)
    known.pictures = pictures
    stay.own(() => pictures.dispose())
  }
  return known.pictures
}

/** Nothing outside of calls. */
export const picturesOf = (session: Session) => {
  const { stay, place } = voiceOf(session)
  return stay && place && open(session, stay, place)
}
