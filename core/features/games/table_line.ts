/**
 * An encrypted line between the device that runs a table and a visitor's device. Each message can be opened only by the other
 * end, only once, and only for the same table and visit.
 */
import { type Codec, decode, encode } from '../../../src/core_bridge/wire'
import { type Bytes, derive, seal, unseal } from '../../model/keys'
import { activeDevices } from '../../model/profile'
import { profile } from '../../model/rows'
import type { CommunityPlace, Session } from '../../page/session'
import type { TableBox } from './model'

interface LineEnds {
  readonly scope: string
  readonly id: number
  readonly run: string
  readonly visit: string
  /** Whether this device runs the table. */
  readonly isStarter: boolean
}

export class TableLine {
  #sent = 0
  #received = 0
  /** Opens boxes one after the other, in the order in which they came. */
  #opening: Promise<unknown> = Promise.resolve()

  private constructor(
    private readonly ends: LineEnds,
    private readonly secret: Promise<Bytes>,
  ) {}

  /** Undefined if the device doesn't belong to the account. */
  static to(
    { device: own }: Pick<Session['account'], 'device'>,
    { community }: Pick<CommunityPlace, 'community'>,
    accountId: string,
    deviceId: string,
    ends: LineEnds,
  ) {
    const known = community.get(profile, accountId)?.profile
    const device = known && activeDevices(known).find(({ id }) => id === deviceId)
    return device && new TableLine(ends, own.receiver.agree(device.sealKey))
  }

  async seal<T>(codec: Codec<T>, value: T): Promise<TableBox> {
    const number = ++this.#sent
    const { id, visit, isStarter } = this.ends
    return { id, visit, number, box: await seal(await this.#key(isStarter), encode(codec, value), `${number}`) }
  }

  /**
   * Opens a box and passes its content to `take`. Ignores a box that came before. `missed` is true if earlier boxes were lost.
   */
  open<T>({ number, box }: TableBox, codec: Codec<T>, take: (value: T, missed: boolean) => unknown) {
    this.#opening = this.#opening
      .then(async () => {
        if (number <= this.#received) return
        const value = decode(codec, await unseal(await this.#key(!this.ends.isStarter), box, `${number}`))
        const missed = number !== this.#received + 1
        this.#received = number
        await take(value, missed)
      })
      // a box that can't be opened must not stop the next ones
      .catch(console.error)
  }

  readonly #keys = new Map<boolean, Promise<Bytes>>()

  #key(fromStarter: boolean) {
    const { scope, id, run, visit } = this.ends
    const direction = fromStarter ? 'from' : 'to'
    const key =
      this.#keys.get(fromStarter) ??
      this.secret.then((secret) => derive(secret, `velwyn table ${scope} ${id} ${run} ${visit} ${direction}`))
    this.#keys.set(fromStarter, key)
    return key
  }
}
