/** Texts about message history that is copied from one of the person's devices to another. */
import type { HistoryProgressView } from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import type { L } from '../../l10n/gen/l'

/**
 * The other states are final: the add-device dialog stops polling on them, and the banner reports
 * the last messages.
 */
export const isHistoryActive = ({ state }: HistoryProgressView) => state === 'waiting' || state === 'running'

/**
 * Rounds down, so 199 of 200 gives 99 and 100 appears only when `done` reaches `total`. The limit
 * holds if `done` exceeds `total`, and the check for 0 avoids a division by zero.
 */
export const historyPercent = ({ done, total }: HistoryProgressView) =>
  total === 0 ? 0 : Math.min(100, Math.floor((done * 100) / total))

export const historyStatusText = (l: L, progress: HistoryProgressView) => {
  const { direction, state, error } = progress
  const sends = direction === 'send'
  // `||` and not `??`, because an unnamed device has an empty string here.
  const device = progress.deviceName || l.historyOtherDevice
  const percent = historyPercent(progress)
  switch (state) {
    case 'waiting':
      return sends ? l.historyWaitingForReceiver : l.historyWaitingForSender(device)
    case 'running':
      return sends ? l.historySending(percent) : l.historyReceiving({ device, percent })
    case 'done':
      return sends ? l.historySent : l.historyReceived
    case 'cancelled':
      return l.historyTransferStopped
    case 'failed':
      return l.historyTransferFailed(errorText(error))
  }
}
