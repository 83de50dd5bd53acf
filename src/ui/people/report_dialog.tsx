/** The dialog that reports a person to those who run the community's node, with a reason and a free text. */
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

/**
 * The name is shown only in the dialog's title. The report itself carries the two ids, together
 * with the reason and the text.
 */
interface Reported {
  readonly userId: string
  readonly name: string
  /** The community in which the person is reported. */
  readonly communityId: string
}

class ReportDialogState extends FormState {
  /** One of a few fixed English texts, because operators read it, not the reporter. */
  @observable accessor reason = 'Spam'
  /**
   * Kept exactly as typed. Spaces at the ends are cut off only in the report, so the field doesn't
   * change under the person's cursor.
   */
  @observable accessor text = ''

  constructor(
    private readonly reported: Reported,
    private readonly close: (sent: boolean) => void,
  ) {
    super()
  }

  /**
   * Closes the dialog with true only after the core has accepted the report. If `core.report`
   * rejects, the line that closes is skipped, so the dialog never gives true for a report that
   * failed.
   */
  send() {
    const { userId, communityId } = this.reported
    return this.run(async () => {
      await core.report({ userId, communityId, reason: this.reason, text: this.text.trim() })
      this.close(true)
    })
  }
}

interface ReportDialogProps {
  readonly reported: Reported
  readonly close: (sent: boolean) => void
}

const ReportDialog = observer(({ reported, close }: ReportDialogProps) => {
  const state = useViewState(() => new ReportDialogState(reported, close))
  const l = useL()
  // The listed names must match the fields of `ReportDialogState`. The key contains the user id,
  // so what is kept for one reported person doesn't turn up in a report about another.
  useStored(state, `report:${reported.userId}`, ['reason', 'text'])
  // The first text of each pair is the radio button's value: it goes into `state.reason` and from
  // there into the report. The second is only its translated label. The initial reason, 'Spam',
  // has to be among the first texts, or no button would be selected when the dialog opens.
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
      width={372}
      action={{ key: 'report-send', label: l.reportSend, run: () => state.send() }}
      {...state.progress}
    >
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
      <p className={dialog.note}>{l.reportExplain}</p>
    </AppDialog>
  )
})

/** Returns true if the report was sent. */
export const showReportDialog = (reported: Reported) =>
  showDialog<boolean>((close) => <ReportDialog reported={reported} close={close} />)
