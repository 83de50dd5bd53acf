/** Reports a person to those who run the server: a reason, and what the reporter wants to add. */
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { runBusy } from '../../toolkit/busy'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../app_dialog'
import style from '../dialogs.module.css'

interface Reported {
  readonly userId: string
  readonly name: string
  /** Where the reporter met them. */
  readonly communityId: string
}

class ReportDialogState extends ViewState {
  /** One of the fixed words that operators read, whatever language the reporter speaks. */
  @observable accessor reason = 'Spam'
  @observable accessor text = ''
  @observable accessor busy = false
  @observable accessor error: string | undefined = undefined

  constructor(
    private readonly reported: Reported,
    private readonly close: (sent: boolean) => void,
  ) {
    super()
  }

  async send() {
    const { userId, communityId } = this.reported
    const report = { userId, communityId, reason: this.reason, text: this.text.trim() }
    if (await runBusy(this, () => core.report(report))) this.close(true)
  }
}

interface ReportDialogProps {
  readonly reported: Reported
  readonly close: (sent: boolean) => void
}

const ReportDialog = observer(({ reported, close }: ReportDialogProps) => {
  const state = useViewState(() => new ReportDialogState(reported, close))
  const l = useL()
  const { busy, error } = state
  const reasons = [
    ['Spam', l.reportReasonSpam],
    ['Harassment', l.reportReasonHarassment],
    ['Scam or fraud', l.reportReasonScam],
    ['Illegal content', l.reportReasonIllegal],
    ['Something else', l.reportReasonOther],
  ] as const
  const title = l.reportTitle(reported.name)
  return (
    <AppDialog
      title={title}
      actions={
        <>
          <Button onClick={() => close(false)}>{l.actionCancel}</Button>
          <Button data-key="report-send" variant="contained" disabled={busy} onClick={() => state.send()}>
            {l.reportSend}
          </Button>
        </>
      }
    >
      <div className={style.narrow}>
        <RadioGroup aria-label={title} {...bindText(state, 'reason')}>
          {reasons.map(([key, label]) => (
            <FormControlLabel key={key} value={key} label={label} control={<Radio />} />
          ))}
        </RadioGroup>
        <TextField
          data-key="report-text"
          label={l.reportWhatHappened}
          placeholder={l.reportPasteHint}
          {...bindText(state, 'text')}
          multiline
          minRows={2}
          maxRows={5}
        />
        <p className={style.note}>{l.reportExplain}</p>
        {error !== undefined && (
          <p role="alert" className={style.error}>
            {error}
          </p>
        )}
      </div>
    </AppDialog>
  )
})

/** True when the report was sent. */
export const showReportDialog = async (reported: Reported) =>
  (await showDialog<boolean>((close) => <ReportDialog reported={reported} close={close} />)) === true
