/** Records of the core for tests: everything is empty, off or 0 except what a test is about. */
import { type Codec, decode } from '../src/core_bridge/wire'

const nothingSet = new Uint8Array(1024)

export const make = <T extends object>(record: Codec<T>, known: Partial<T>): T => ({
  ...decode(record, nothingSet),
  ...known,
})
