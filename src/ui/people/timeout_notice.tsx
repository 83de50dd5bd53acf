/** Shown instead of the text field while the person is in a timeout: says until when, and why. */
import TimeoutIcon from '@mui/icons-material/TimerOutlined'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { formatEnd } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import style from './timeout_notice.module.css'

interface TimeoutNoticeProps {
  readonly home: HomeScreenState
  readonly communityId: string
  /** Milliseconds since 1970. */
  readonly until: number
}

/** The node's clock may be a little behind: the timeout has ended there too when this has passed. */
const clockDifferenceMs = 500

class TimeoutNoticeState extends ViewState {
  @observable accessor reason = ''

  constructor(private readonly props: TimeoutNoticeProps) {
    super()
  }

  override start() {
    const { home, until } = this.props
    this.after(Math.max(0, until - Date.now()) + clockDifferenceMs, () => home.data.reload())
    this.#findReason()
  }

  async #findReason() {
    const { home, communityId } = this.props
    const timeout = await quietly(core.memberTimeout({ communityId, userId: home.me }))
    this.reason = timeout?.reason ?? ''
  }
}

const TimeoutText = observer((props: TimeoutNoticeProps) => {
  const state = useViewState(() => new TimeoutNoticeState(props))
  const l = useL()
  const { until } = props
  return (
    <div role="status" data-key="timeout-banner" className={style.notice}>
      <TimeoutIcon />
      <div>
        {l.timeoutBanner(formatEnd(until, l))}
        {state.reason !== '' && <p className={style.reason}>{l.timeoutReason(state.reason)}</p>}
      </div>
    </div>
  )
})

/** The key makes a new view for each timeout, so that its end and reason are read again. */
export const TimeoutNotice = (props: TimeoutNoticeProps) => (
  <TimeoutText key={`${props.communityId} ${props.until}`} {...props} />
)
