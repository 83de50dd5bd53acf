/** The banner that shows how much message history has been copied from one of the person's devices to another. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import DownloadIcon from '@mui/icons-material/DownloadRounded'
import UploadIcon from '@mui/icons-material/UploadRounded'
import Button from '@mui/material/Button'
import LinearProgress from '@mui/material/LinearProgress'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { IconAction } from '../parts/icon_action'
import { Strip } from '../parts/strip'
import style from './history_banner.module.css'
import { historyPercent, historyStatusText, isHistoryActive } from './history_text'

const pollEveryMs = 1000
/** While messages arrive, `onReceived` is called this often at most. The last ones are reported immediately. */
const reportEveryMs = 4000

/**
 * Polls the core for the progress in both directions, and tells the owner of the banner when
 * received messages have come in, but not at every poll.
 */
class HistoryBannerState extends ViewState {
  @observableRef accessor progress: core.HistoryProgressView | undefined = undefined
  /**
   * The value of `done` at the last report. It is compared for equality, so a later transfer that
   * counts from a lower number is noticed too.
   */
  #reportedCount = 0
  /**
   * Starting at 0 puts the last report far in the past, so the first messages are reported without
   * delay.
   */
  #reportedAt = 0

  constructor(private readonly onReceived: () => void) {
    super()
  }

  override start() {
    // Fills `progress` at once instead of leaving the banner empty until the timer first fires.
    this.poll()
    this.every(pollEveryMs, () => this.poll())
  }

  poll() {
    const progress = core.historyProgress()
    this.progress = progress
    if (progress.direction !== 'receive' || progress.done === this.#reportedCount) return
    // Skipping loses nothing: `#reportedCount` stays as it was, so the next poll sees the
    // difference again. After a report at 0 ms, polls at 1000, 2000 and 3000 ms are held back, and
    // the first one past 4000 ms reports. A transfer that has ended doesn't wait.
    if (isHistoryActive(progress) && Date.now() - this.#reportedAt <= reportEveryMs) return
    this.#reportedCount = progress.done
    this.#reportedAt = Date.now()
    this.onReceived()
  }

  dismiss() {
    core.dismissHistoryBanner()
    // Reads the progress again right away, so that the banner needn't wait for the next poll to
    // follow.
    this.poll()
  }
}

interface HistoryBannerProps {
  /** Called when messages have arrived. */
  readonly onReceived: () => void
}

export const HistoryBanner = observer(({ onReceived }: HistoryBannerProps) => {
  // The state is created once and keeps the `onReceived` of the first drawing; a different
  // function passed later isn't used.
  const state = useViewState(() => new HistoryBannerState(onReceived))
  const l = useL()
  const { progress } = state
  // empty: nothing is copied
  if (!progress || progress.direction === '') return null
  const Icon = progress.direction === 'send' ? UploadIcon : DownloadIcon
  // Decides which button is shown: cancelling a transfer that still runs, or dismissing the result
  // of one that has ended.
  const isActive = isHistoryActive(progress)
  return (
    <Strip
      tone={progress.state === 'failed' ? 'warning' : 'accent'}
      icon={<Icon fontSize="small" />}
      actions={
        isActive ? (
          <>
            {progress.total > 0 && (
              <LinearProgress
                className={style.bar}
                variant="determinate"
                value={historyPercent(progress)}
                aria-hidden
              />
            )}
            <Button size="small" data-key="history-cancel" onClick={() => quietly(core.cancelHistory())}>
              {l.actionCancel}
            </Button>
          </>
        ) : (
          <IconAction data-key="history-dismiss" label={l.actionClose} onClick={() => state.dismiss()}>
            <CloseIcon />
          </IconAction>
        )
      }
    >
      <span data-key="history-banner">{historyStatusText(l, progress)}</span>
    </Strip>
  )
})
