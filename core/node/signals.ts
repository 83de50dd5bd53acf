/** Passes on the signals that pages send to each other. */
import { isInTimeout, presentRights } from '../model/community'
import { parseScope } from '../model/kind'
import { member } from '../model/rows'
import { minuteMs } from '../model/times'
import { passSignals } from '../protocol/node_operations'
import { largestSignal, type SignalKind, signalOf } from '../protocol/signals'
import type { SignedIn } from './connection'
import type { HomeNode } from './home_node'
import { demand, inTimeout, noChannel, refuse } from './rules'

const mostAtOnce = 500
/** Enough for the page that runs a game: it tells twelve people twenty times a second what has moved. */
const signalsAMinute = 20_000
/** For each account, summed over all pages that it reaches. One address may send as much as four accounts, since these are free. */
const bytesAMinute = 256 * 1024 ** 2
const bytesFromAddress = 4 * bytesAMinute
/** In bytes, for a signal to everybody who follows a channel. There may be thousands. */
const largestToAll = 64 * 1024
/** Of its scope and receiver together, which are three ids at most. The node remembers whom invisible people have sent something. */
const longestNames = 100
/** Counts each page that a signal reaches: the more pages there are, the fewer signals can be sent. */
const hearersAMinute = 600_000

export const serveSignals = (node: HomeNode) => {
  const { communities, news, rates } = node

  /**
   * Refuses signals unless the sender is in the community and has the right for them in the channel at this moment. Those that
   * only the node sends need the right 0, which nobody has.
   */
  const check = (scope: string, { right }: SignalKind<unknown>, { accountId }: SignedIn) => {
    const { communityId, channelId } = parseScope(scope)
    const community = communities.find(communityId)
    if (!community?.get(member, accountId)) return refuse('unknown community')
    if (channelId === undefined) return refuse(noChannel)
    const rights = presentRights(community, channelId, accountId, Date.now())
    if (rights & right) return
    refuse(isInTimeout(community, accountId, Date.now()) ? inTimeout : noChannel)
  }

  node.serve(passSignals, ({ signals }, { feed }, who) => {
    const { accountId, deviceId, from } = who
    const isTooLarge = ({ scope, to, content }: (typeof signals)[number]) =>
      content.length > (to === '' ? largestToAll : largestSignal) || scope.length + to.length > longestNames
    demand(signals.length <= mostAtOnce && !signals.some(isTooLarge), 'too large')
    rates.demand(`${accountId} signals`, signalsAMinute, minuteMs, 'too many requests; slow down', signals.length)
    return signals.map(({ number, scope, to, content }) => {
      const kind = signalOf(number) ?? refuse('unsupported request')
      check(scope, kind, who)
      // these count 0 now: how many pages this signal reaches is known, and counted, only when it was sent
      rates.demand(`${accountId} is heard`, hearersAMinute, minuteMs, 'too many requests; slow down', 0)
      rates.demand(`${accountId} signal bytes`, bytesAMinute, minuteMs, 'too many requests; slow down', 0)
      rates.demand(`${from} signal bytes`, bytesFromAddress, minuteMs, 'too many requests; slow down', 0)
      // `to` is empty if the signal is for everybody who has the scope open
      feed?.visibility.sentTo(to || scope)
      const reached = news.signal({ number, scope, from: accountId, device: deviceId, content }, to)
      // `reached` leaves out invisible people: otherwise the sender could find out by the limit how many there are
      rates.count(`${accountId} is heard`, minuteMs, reached)
      const size = content.length * Math.max(reached, 1)
      for (const sender of [accountId, from]) rates.count(`${sender} signal bytes`, minuteMs, size)
      return reached
    })
  })
}
