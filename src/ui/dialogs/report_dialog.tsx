/** Reports a person to those who run the server: a reason, and what the reporter wants to add. */
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import style from './dialogs.module.css'

export interface Report {
  /** One of the fixed words that operators read, whatever language the reporter speaks. */
  readonly reason: string
  readonly text: string
}

interface ReportDialogProps {
  readonly name: string
  readonly close: (report?: Report) => void
}

const ReportDialog = ({ name, close }: ReportDialogProps) => {
  const l = useL()
  const [reason, setReason] = useState('Spam')
  const [text, setText] = useState('')
  const reasons = [
    ['Spam', l.reportReasonSpam],
    ['Harassment', l.reportReasonHarassment],
    ['Scam or fraud', l.reportReasonScam],
    ['Illegal content', l.reportReasonIllegal],
    ['Something else', l.reportReasonOther],
  ] as const
  const title = l.reportTitle(name)
  return (
    <AppDialog
      title={title}
      actions={
        <>
          <Button onClick={() => close()}>{l.actionCancel}</Button>
          <Button data-key="report-send" variant="contained" onClick={() => close({ reason, text: text.trim() })}>
            {l.reportSend}
          </Button>
        </>
      }
    >
      <div className={style.narrow}>
        <RadioGroup aria-label={title} value={reason} onChange={({ target }) => setReason(target.value)}>
          {reasons.map(([key, label]) => (
            <FormControlLabel key={key} value={key} label={label} control={<Radio />} />
          ))}
        </RadioGroup>
        <TextField
          data-key="report-text"
          label={l.reportWhatHappened}
          placeholder={l.reportPasteHint}
          value={text}
          onChange={({ target }) => setText(target.value)}
          multiline
          minRows={2}
          maxRows={5}
        />
        <p className={style.note}>{l.reportExplain}</p>
      </div>
    </AppDialog>
  )
}

export const showReportDialog = (name: string) =>
  showDialog<Report>((close) => <ReportDialog name={name} close={close} />)
