/** A small icon that shows how good the connection to the open community's node is, with the figures in its tip. */
import SignalIcon from '@mui/icons-material/SignalCellularAltRounded'
import { observable, observableRef, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from './home_screen_state'
import style from './user_bar.module.css'

const askEveryMs = 10_000

/** The last figures of each node, shown at once when one of its communities is opened again. */
const lastFigures = new Map<string, core.LatencyView>()

class LatencyState extends ViewState {
  @observableRef accessor figures: core.LatencyView | undefined = undefined
  @observable accessor failed = false

  constructor(private readonly home: HomeScreenState) {
    super()
  }

  override start() {
    // also when the node goes away or comes back
    this.react(
      () => `${this.home.place.currentCommunity?.serverAddress} ${this.home.sync.notice}`,
      () => {
        this.failed = false
        this.#refresh()
      },
      { fireImmediately: true },
    )
    this.every(askEveryMs, () => this.#refresh())
  }

  async #refresh() {
    const { communityId, serverAddress = '' } = this.home.place.currentCommunity ?? {}
    this.figures = lastFigures.get(serverAddress)
    if (communityId === undefined) return
    const isCurrent = () => !this.ended && this.home.place.currentCommunity?.serverAddress === serverAddress
    try {
      const figures = await core.latency({ communityId })
      lastFigures.set(serverAddress, figures)
      if (!isCurrent()) return
      runInAction(() => {
        this.figures = figures
        this.failed = false
      })
    } catch {
      if (isCurrent()) this.failed = true
    }
  }
}

/** In a call a delay of 250 ms can be heard, and lost packets even sooner. */
const colorOf = ({ averageMs, latestMs, lossPercent }: core.LatencyView) => {
  const time = averageMs ?? latestMs
  if (time === undefined) return 'var(--muted-text)'
  if (lossPercent >= 10 || time >= 250) return 'var(--error)'
  return lossPercent > 0 || time >= 100 ? 'var(--warning)' : 'var(--accent)'
}

export const LatencyIndicator = observer(({ home }: { readonly home: HomeScreenState }) => {
  const state = useViewState(() => new LatencyState(home))
  const l = useL()
  const { figures, failed } = state
  const { currentCommunity } = home.place
  if (!currentCommunity) return null
  const { connecting = false, communityId } = home.voice.status ?? {}
  const isConnected = figures && !(connecting && communityId === currentCommunity.communityId)
  const stateText = failed ? l.connectionReconnecting : isConnected ? l.connectionConnected : l.connectionConnecting
  const milliseconds = (value: number | undefined) =>
    value === undefined ? '–' : l.unitMilliseconds(Math.round(value))
  const details = figures &&
    !failed && {
      heading: figures.heading,
      latest: milliseconds(figures.latestMs),
      average: milliseconds(figures.averageMs),
      loss: Math.round(figures.lossPercent),
    }
  return (
    <span
      role="img"
      data-key="connection"
      aria-label={`${l.connectionLabel}: ${stateText}`}
      data-tip={details ? `${stateText}\n${l.connectionFigures(details)}` : stateText}
      className={style.connection}
      style={{ color: failed || !figures ? 'var(--error)' : colorOf(figures) }}
    >
      <SignalIcon fontSize="inherit" />
    </span>
  )
})
