/** A table as a file: everything that it takes to go on, its pictures included. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { bytes, decode, encode, list, u32, type Value } from '../../../src/core_bridge/wire'
import { mostSeats } from '../../../src/games/model/games'
import { longestText } from '../../../src/games/model/json'
import { field, growing } from '../../model/growing'
import type { Session } from '../../page/session'
import { DiscreetPictures, largestGame } from './game_pictures'
import { gameShelfOf } from './game_shelf'
import { KeptTable } from './hosted_table'

const saveVersion = 1
export const SavedTable = growing({
  version: field(1, u32),
  table: field(2, KeptTable),
  pictures: field(3, list(bytes)),
})

export const packTable = async (session: Session, table: KeptTable) => {
  const shelf = gameShelfOf(session)
  const pictures = await Promise.all(table.game.pictures.map(({ digest }) => shelf.picture(digest)))
  return encode(SavedTable, { version: saveVersion, table, pictures: pictures.map((one) => one ?? new Uint8Array()) })
}

/** A table is kept from now on: one that no screen can show would stand in the way at every start. */
const isSound = ({ table, pictures }: Omit<Value<typeof SavedTable>, 'version'>) =>
  table.seats <= mostSeats && table.name.length <= longestText && pictures.length === table.game.pictures.length

const read = (saved: Uint8Array) => {
  try {
    const { version, ...content } = decode(SavedTable, saved)
    if (version === saveVersion && isSound(content)) return content
  } catch {
    // cut short, or something else altogether
  }
  throw new CoreError('bad file reference')
}

/** Pictures are kept under the names that their content gives them, whatever the file says. */
export const unpackTable = async (session: Session, saved: Uint8Array): Promise<KeptTable> => {
  if (saved.length > largestGame) throw new CoreError('too large')
  const { table, pictures } = read(saved)
  const names = await gameShelfOf(session).keepPictures(await new DiscreetPictures().of(pictures))
  const named = table.game.pictures.map(({ asset }, at) => ({ asset, digest: names[at] ?? '' }))
  return { ...table, game: { ...table.game, pictures: named } }
}
