/**
 * A table as a file, with its pictures. The state contains hidden cards, so it is encrypted for the devices of those who sat
 * there, and of the starter.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import { bytes, decode, encode, list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { mostSeats } from '../../../src/games/model/games'
import { longestText } from '../../../src/games/model/json'
import { field, growing } from '../../model/growing'
import { randomBytes, seal, unseal } from '../../model/keys'
import { parseScope } from '../../model/kind'
import { activeDevices } from '../../model/profile'
import { profile } from '../../model/rows'
import { openSealedTo, SealedTo, sealTo } from '../../model/sealed_to'
import type { Session } from '../../page/session'
import { CleanedPictures, largestGame } from './game_pictures'
import { gameShelfOf } from './game_shelf'
import { type HostedTable, StoredTable } from './hosted_table'

/** In version 1 the state wasn't encrypted. */
const saveVersion = 2
export const SavedTable = growing({
  version: field(1, u32),
  /** Without its state, which is encrypted in the field of that name. */
  table: field(2, StoredTable),
  pictures: field(3, list(bytes)),
  state: field(4, bytes),
  stateKey: field(5, SealedTo),
})
type SavedTable = Value<typeof SavedTable>

const purpose = 'velwyn saved table'

export const packTable = async (session: Session, { table, owners }: ReturnType<HostedTable['saveForFile']>) => {
  const shelf = gameShelfOf(session)
  const pictures = await Promise.all(table.game.pictures.map(({ digest }) => shelf.picture(digest)))
  const { community } = session.community(parseScope(table.scope).communityId)
  const devices = [...owners].flatMap((accountId) => {
    const known = community.get(profile, accountId)?.profile
    return known ? activeDevices(known) : []
  })
  const key = randomBytes(32)
  return encode(SavedTable, {
    version: saveVersion,
    table: { ...table, state: '' },
    pictures: pictures.map((one) => one ?? new Uint8Array()),
    state: await seal(key, encode(text, table.state)),
    stateKey: await sealTo(devices, key, purpose),
  })
}

/** Whether screens can show the table. After loading it is stored, so a broken one would fail at each start. */
const isValid = ({ version, table, pictures }: SavedTable) =>
  version <= saveVersion &&
  table.seats <= mostSeats &&
  table.name.length <= longestText &&
  pictures.length === table.game.pictures.length

/** Throws if the file is incomplete, or isn't a saved table. */
const openFile = async ({ account }: Session, saved: Uint8Array) => {
  const content = decode(SavedTable, saved)
  if (!isValid(content)) throw new CoreError('bad file reference')
  const { version, table, state, stateKey, pictures } = content
  if (version < saveVersion) return { table, pictures }
  const { deviceId, receiver } = account.device
  const key = await openSealedTo({ id: deviceId, receiver }, stateKey, purpose)
  if (!key) throw new CoreError('Only people who sat at this table can load it.')
  return { table: { ...table, state: decode(text, await unseal(key, state)) }, pictures }
}

/** Reads a file, and stores its pictures under their true digests, whatever the file says. */
export const unpackTable = async (session: Session, saved: Uint8Array): Promise<StoredTable> => {
  if (saved.length > largestGame) throw new CoreError('too large')
  const { table, pictures } = await openFile(session, saved).catch((error) => {
    throw error instanceof CoreError ? error : new CoreError('bad file reference')
  })
  const digests = await gameShelfOf(session).storePictures(await new CleanedPictures().of(pictures))
  const stored = table.game.pictures.map(({ asset }, at) => ({ asset, digest: digests[at] ?? '' }))
  return { ...table, game: { ...table.game, pictures: stored } }
}
