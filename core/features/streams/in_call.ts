/** Finds the `Pictures` of the call in which the person is now. */
import { part } from '../../../src/platform/part'
import type { ChannelPlace, Session } from '../../page/session'
import { voiceOf } from '../voice/voice'
import type { VoiceConnection } from '../voice/voice_connection'
import { Pictures } from './pictures'

const picturesIn = part((_stay: VoiceConnection) => ({ pictures: undefined as Pictures | undefined }))

const open = (session: Session, connection: VoiceConnection, place: ChannelPlace) => {
  const known = picturesIn(connection)
  if (!known.pictures) {
    const pictures = new Pictures(session, connection, place, voiceOf(session).films)
    known.pictures = pictures
    connection.own(() => pictures.dispose())
  }
  return known.pictures
}

/** Undefined if the person isn't in a call. */
export const picturesOf = (session: Session) => {
  const { connection, place } = voiceOf(session)
  return connection && place && open(session, connection, place)
}
