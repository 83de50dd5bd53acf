/**
 * Copies the message history to a new device. The nodes have the messages, but the new device lacks their keys: the old one
 * gives it these before the new one signs in. Then the new device copies as far back as the old one has. Both show its progress.
 */
import type { HistoryProgressView } from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { messageOf } from '../../../src/core_bridge/native_core'
import { bool, text, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { parseScope } from '../../model/kind'
import type { Device } from '../../model/profile'
import { DeliveryQueue } from '../../page/delivery_queue'
import { giveKeys } from '../../page/giving_keys'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { put } from '../../page/store'
import { type ChannelHistory, type HistoryTask, historyTask, isActive, offerHistory, tellHistory } from './model'

/** Messages that are copied in one step. Small steps leave room for other news and for reports of the progress. */
const copiedAtOnce = 100
const dismissedKey = 'history-dismissed'
const reportEveryMs = 1000
const retryMs = 5000

/** The history that a new device still has to get from a node, which was away when it was added, or got new keys then. */
const QueuedHistory = growing({
  deviceId: field(1, text),
  address: field(2, text),
  fromName: field(3, text),
  withPictures: field(4, bool),
})
type QueuedHistory = Value<typeof QueuedHistory>

export type HistoryAbout = Pick<QueuedHistory, 'fromName' | 'withPictures'>

interface GiveOptions extends HistoryAbout {
  /** The node that was away when the device was added, if its history is given now. */
  readonly lateNode?: string
}

interface Offer {
  readonly channels: readonly ChannelHistory[]
  readonly messageCount: number
  readonly messageBytes: number
  readonly pictureBytes: number
}

const none: HistoryProgressView = { direction: '', state: 'done', done: 0, total: 0, deviceName: '', error: '' }

class History {
  /** The task whose progress the person has hidden (`#taskId`). */
  #dismissed = ''
  #copying = false
  /** Messages that this page has copied. The node's own count lags behind. */
  #done = 0

  readonly #queue: DeliveryQueue<QueuedHistory>
  /** One node after the other: a device has one task at a time, and a second one would replace the first. */
  #givenLate: Promise<void> = Promise.resolve()

  constructor(private readonly session: Session) {
    const nameOf = ({ deviceId, address }: QueuedHistory) => `${deviceId} ${address}`
    this.#queue = new DeliveryQueue(session, 'history-owed/', QueuedHistory, nameOf, (owed) => {
      const given = this.#givenLate.then(() => this.#giveLate(owed))
      this.#givenLate = given.catch(() => {})
      return given
    })
    session.store.read(dismissedKey, text).then(
      (stored = '') => {
        // the person may have hidden another one before this was read
        this.#dismissed ||= stored
      },
      () => {},
    )
    session.onChanged(historyTask, ({ id }) => id === this.#thisDevice && this.receive())
    // continues a copy that was interrupted
    session.onHomeReturned(() => this.receive())
  }

  get #thisDevice() {
    return this.session.account.device.deviceId
  }

  get progress(): HistoryProgressView {
    const latest = this.#latest
    if (!latest || this.#taskId(latest) === this.#dismissed) return none
    const [deviceId, { state, done, total, fromName, error }] = latest
    const receives = deviceId === this.#thisDevice
    return {
      direction: receives ? 'receive' : 'send',
      state,
      done: receives ? Math.max(done, this.#done) : done,
      total,
      deviceName: receives ? fromName : '',
      error,
    }
  }

  /** What can be copied to a new device now: everything from nodes that can be reached. */
  async offer(nodes: readonly NodeClient[] = this.#currentNodes): Promise<Offer> {
    const channels: ChannelHistory[] = []
    let messageBytes = 0
    for (const { copy } of nodes) {
      for (const [scope, channel] of copy.channels) {
        const { count, bytes } = await channel.size()
        if (count === 0) continue
        channels.push({ scope, from: channel.copiedRange.from, upTo: channel.copiedRange.newest, count })
        messageBytes += bytes
      }
    }
    const messageCount = channels.reduce((sum, { count }) => sum + count, 0)
    const { picture } = await this.session.fileCache.sizes()
    return { channels, messageCount, messageBytes, pictureBytes: picture }
  }

  /** Gives this device's keys to a new device, before that signs in. Returns the nodes whose keys it got. */
  async giveKeys(device: Device) {
    const nodes = this.#currentNodes
    for (const { copy } of nodes) await giveKeys(copy, this.session.account.connections, device)
    return nodes
  }

  /**
   * Gives a new device the keys that were made while it joined. It has copied without them already, so it copies the nodes that
   * have such keys once more.
   */
  async giveMissedKeys(device: Device, about: HistoryAbout) {
    for (const { copy } of this.#currentNodes) {
      const missed = await giveKeys(copy, this.session.account.connections, device, 'missing')
      if (missed > 0) await this.#queue.add({ deviceId: device.id, address: copy.address, ...about })
    }
  }

  /** Tells a new device what to copy. The history from nodes that are away follows when these are back. */
  async give(deviceId: string, nodes: readonly NodeClient[], { fromName, withPictures, lateNode = '' }: GiveOptions) {
    const { channels, messageCount, pictureBytes } = await this.offer(nodes)
    const task: HistoryTask = {
      from: this.#thisDevice,
      fromName,
      state: 'waiting',
      done: 0,
      total: messageCount,
      error: '',
      channels,
      pictureBytes: withPictures ? pictureBytes : 0,
      startedAt: Date.now(),
      lateNode,
    }
    await this.session.home.change(offerHistory, { deviceId, copy: task })
    if (lateNode !== '') return
    const away = [...this.session.nodes.values()].filter((node) => !nodes.includes(node))
    await this.#queue.add(...away.map(({ copy: { address } }) => ({ deviceId, address, fromName, withPictures })))
  }

  async #giveLate(queued: QueuedHistory) {
    const { account, home, nodes } = this.session
    // the device may have been removed, or added through another device: ask the home node for the present list
    await account.connections.syncProfile(home.copy.address)
    const task = home.copy.accountRows.get(historyTask, queued.deviceId)
    // the queue tries again later
    if (task && isActive(task)) throw new Error('it still copies something else')
    const device = account.devices.find(({ id }) => id === queued.deviceId)
    const node = nodes.get(queued.address)
    if (!device || !node) return
    await giveKeys(node.copy, account.connections, device)
    await this.give(device.id, [node], { ...queued, lateNode: queued.address })
  }

  async cancel() {
    const [deviceId, task] = this.#latest ?? []
    if (!deviceId || !task || !isActive(task)) return
    await this.#report(deviceId, { ...task, state: 'cancelled' })
  }

  dismiss() {
    const latest = this.#latest
    if (!latest) return
    this.#dismissed = this.#taskId(latest)
    this.session.store.write([put(dismissedKey, text, this.#dismissed)]).catch(() => {})
  }

  /** Copies the history that was offered to this device, from where it stopped. */
  async receive() {
    if (this.#copying) return
    this.#copying = true
    try {
      // another offer may have come meanwhile
      while (this.#isWanted) await this.#copyAll()
    } catch (error) {
      // a node is away: try again later, and keep what was copied
      if (error instanceof ConnectionLost) this.session.after(retryMs, () => this.receive())
      else await this.#fail(error)
    } finally {
      this.#copying = false
    }
  }

  /** The nodes whose copies are up to date. */
  get #currentNodes() {
    return [...this.session.nodes.values()].filter(({ sync }) => sync.isCurrent)
  }

  /** What this device has to copy. */
  get #ownTask() {
    return this.session.home.copy.accountRows.get(historyTask, this.#thisDevice)
  }

  get #isWanted() {
    const task = this.#ownTask
    return task !== undefined && isActive(task)
  }

  /** The task that began last among those that this device gives or receives. */
  get #latest() {
    const concerned = [...this.session.home.copy.accountRows.all(historyTask)].filter(
      ([deviceId, { from }]) => deviceId === this.#thisDevice || from === this.#thisDevice,
    )
    return concerned.sort(([, a], [, b]) => b.startedAt - a.startedAt)[0]
  }

  #taskId([deviceId, { startedAt }]: readonly [string, HistoryTask]) {
    return `${deviceId} ${startedAt}`
  }

  async #copyAll() {
    const { session } = this
    await session.home.sync.caughtUp()
    const wanted = this.#ownTask
    if (!wanted) return
    this.#done = 0
    // this device got the rows of such a node before their keys: get them again, once
    const lateNode = wanted.state === 'waiting' ? session.nodes.get(wanted.lateNode) : undefined
    if (lateNode) await lateNode.resync()
    let reportedAt = 0
    for (const wantedChannel of wanted.channels) {
      const found = await this.#find(wantedChannel.scope)
      // left or deleted since
      if (!found) continue
      const { node, channel } = found
      // copying goes backwards: count the messages that are there, then after each step the older ones that it has added
      let uncountedUpTo = wantedChannel.upTo
      do {
        const { from } = channel.copiedRange
        this.#done += (await channel.size(Math.max(from, wantedChannel.from), uncountedUpTo)).count
        uncountedUpTo = from - 1
        if (Date.now() - reportedAt > reportEveryMs) {
          reportedAt = Date.now()
          await this.#report(this.#thisDevice, { ...wanted, state: 'running', done: this.#done })
        }
        if (!this.#isWanted) return
      } while (await node.copyTowards(channel, wantedChannel.from, copiedAtOnce))
    }
    await this.#copyPictures(wanted)
    if (this.#isWanted) await this.#report(this.#thisDevice, { ...wanted, state: 'done', done: this.#done })
  }

  /** Finds a channel. If it isn't known yet, first waits until the copies of all nodes are complete. */
  async #find(scope: string) {
    const { communityId } = parseScope(scope)
    const find = () => {
      const node = this.session.nodeOf(communityId)
      const channel = node?.copy.channels.get(scope)
      return node && channel && { node, channel }
    }
    if (!find()) await Promise.all([...this.session.nodes.values()].map(({ sync }) => sync.caughtUp()))
    return find()
  }

  /** Copies pictures, the newest first, until they have the size that the other device had. */
  async #copyPictures({ channels, pictureBytes }: HistoryTask) {
    const { fileCache, files } = this.session
    for (const { scope } of channels) {
      const found = await this.#find(scope)
      if (!found) continue
      const { node, channel } = found
      const ids = { communityId: channel.community.id, channelId: channel.channelId }
      for await (const messages of channel.stored()) {
        for (const { id: messageId, content } of messages) {
          if (!content.picture) continue
          if ((await fileCache.sizes()).picture >= pictureBytes || !this.#isWanted) return
          // skip pictures that their node no longer has
          await files.open(node, { ...ids, messageId }, content.picture, 'picture').catch(() => {})
        }
      }
    }
  }

  async #fail(error: unknown) {
    const task = this.#ownTask
    if (task)
      await this.#report(this.#thisDevice, { ...task, state: 'failed', error: messageOf(error) }).catch(() => {})
  }

  #report(deviceId: string, { state, done, error }: HistoryTask) {
    return this.session.home.change(tellHistory, { deviceId, state, done, error })
  }
}

export const historyOf = part((session: Session) => new History(session))
