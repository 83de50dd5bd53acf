/** Finds the `Pictures` of the call in which the person is now. */
import { part } from '../../../src/platform/part'
import type { ChannelPlace, Session } from '../../page/session'
import { voiceOf } from '../voice/voice'
import type { VoiceConnection } from '../voice/voice_connection'
import { Pictures } from './pictures'

/** Where a connection's `Pictures` are stored, once something has needed them. */
const slotOf = part((_connection: VoiceConnection) => ({ pictures: undefined as Pictures | undefined }))

const open = (session: Session, connection: VoiceConnection, place: ChannelPlace) => {
  const slot = slotOf(connection)
  if (!slot.pictures) {
    const runningStreams = voiceOf(session).films
    const pictures = new Pictures(session, connection, place, runningStreams)
    slot.pictures = pictures
    connection.own(() => pictures.dispose())
  }
  return slot.pictures
}

/** Undefined if the person isn't in a call. */
export const picturesOf = (session: Session) => {
  const { connection, place } = voiceOf(session)
  return connection && place && open(session, connection, place)
}
