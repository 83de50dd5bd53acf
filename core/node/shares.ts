/**
 * Shares of what is scarce at a node, such as memory or sockets, so that nobody takes what others need. If there is too little
 * for all, the largest share is taken back: that of the account with the most, at the address with the most. Disk space isn't
 * shared this way, since what is stored can't be taken back.
 */

export interface Holder {
  /** The address that somebody comes from. */
  readonly from: string
  /** Undefined for somebody who hasn't signed in. */
  readonly accountId?: string
}

interface Sized {
  readonly size: number
}

/** Several shares or sums together. */
class Sum<T extends Sized> implements Sized {
  size = 0
  readonly parts = new Map<unknown, T>()

  /** The largest part; of several equal ones the oldest. */
  get largest() {
    let largest: T | undefined
    for (const part of this.parts.values()) if (part.size > (largest?.size ?? 0)) largest = part
    return largest
  }
}

const sumIn = <T extends Sized>(within: Sum<Sum<T>>, name: string) => {
  const known = within.parts.get(name) ?? new Sum<T>()
  within.parts.set(name, known)
  return known
}

interface Bounds {
  readonly whole: number
  /** For one account at one address, and for all people there together who haven't signed in. */
  readonly each?: number
  /** Shares up to this size count as 0. */
  readonly uncountedUpTo?: number
}

export class Shares {
  /** By address, and there by account. */
  readonly #all = new Sum<Sum<Sum<Share>>>()

  constructor(private readonly bounds: Bounds) {}

  get size() {
    return this.#all.size
  }

  /** Creates an empty share. If it is taken back later, it is empty again, and `onRevoked` is called. */
  share(holder: Holder, onRevoked: () => void) {
    return new Share(holder, onRevoked, (share, size) => this.#change(share, size))
  }

  #change(share: Share, wanted: number) {
    const { whole, each = whole, uncountedUpTo = 0 } = this.bounds
    const size = wanted > uncountedUpTo ? wanted : 0
    if (size === share.size) return true
    const { from, accountId = '' } = share.holder
    const grown = size - share.size
    const address = sumIn(this.#all, from)
    const account = sumIn(address, accountId)
    for (const sum of [this.#all, address, account]) sum.size += grown
    share.size = size
    if (size > 0) account.parts.set(share, share)
    else account.parts.delete(share)
    if (account.size === 0) address.parts.delete(accountId)
    if (address.size === 0) this.#all.parts.delete(from)
    while (grown > 0 && account.size > each) this.#takeBack(account)
    while (grown > 0 && this.#all.size > whole) this.#takeBack(this.#all.largest?.largest)
    return size === share.size
  }

  #takeBack(account: Sum<Share> | undefined) {
    const share = account?.largest
    share?.resize(0)
    share?.onRevoked()
  }
}

export class Share implements Sized {
  size = 0

  constructor(
    private current: Holder,
    readonly onRevoked: () => void,
    private readonly change: (share: Share, size: number) => boolean,
  ) {}

  get holder() {
    return this.current
  }

  /** Changes the size. Returns false if that was too much, and the share was taken back. */
  resize(size: number) {
    return this.change(this, size)
  }

  /** Gives the share to another holder, for example when somebody has signed in. */
  passTo(holder: Holder) {
    const { size } = this
    this.resize(0)
    this.current = holder
    this.resize(size)
  }
}
