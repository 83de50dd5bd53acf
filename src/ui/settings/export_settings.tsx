/** Exports all data of the account on this device into one file. */
import DownloadIcon from '@mui/icons-material/DownloadRounded'
import LinearProgress from '@mui/material/LinearProgress'
import { observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { downloadsDirectory } from '../../platform/host'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { Failure } from '../parts/failure'
import style from './export_settings.module.css'
import { SettingsView } from './settings_parts'

/**
 * Exports the account's data into a zip file in the downloads directory and shows the progress
 * meanwhile. While core.exportData() runs, export() polls core.exportProgress() at this interval
 * and stores the answer in `exported`, from which Progress derives its text and bar. At the end
 * `doneText` takes over with the number of messages and the path.
 */
const pollEveryMs = 250

/**
 * Uses the local date. getMonth() counts from 0, so March gives 2, plus 1 makes 3, and the padding
 * makes it "03". Two exports on the same day get the same name.
 */
const exportFileName = (day = new Date()) => {
  const twoDigits = (number: number) => String(number).padStart(2, '0')
  return `velwyn-export-${day.getFullYear()}-${twoDigits(day.getMonth() + 1)}-${twoDigits(day.getDate())}.zip`
}

class ExportSettingsState extends FormState {
  @observable accessor doneText: string | undefined = undefined
  /**
   * A poll replaces the whole object, so observing the reference is enough to redraw the progress.
   */
  @observableRef accessor exported: core.ExportProgress | undefined = undefined

  export() {
    // Both are cleared before the run, so that neither the last message nor the last progress
    // appears next to a new export.
    this.doneText = undefined
    this.exported = undefined
    return this.run(async () => {
      const stop = this.every(pollEveryMs, () => {
        this.exported = core.exportProgress()
      })
      // The polling has to stop after a failure too; the error still goes on to `run`.
      try {
        const path = `${await downloadsDirectory()}/${exportFileName()}`
        const messageCount = await core.exportData({ filePath: path })
        this.doneText = tr.exportSaved({ count: messageCount, path })
      } finally {
        stop()
      }
    })
  }
}

const Progress = observer(({ state: { exported } }: { readonly state: ExportSettingsState }) => {
  const l = useL()
  // Until the first poll there is no progress: the defaults then give the collecting text and a
  // bar without a value.
  const { done = 0, total = 0, stage } = exported ?? {}
  const text =
    stage === 'files'
      ? l.exportFilesProgress({ done, total })
      : stage === 'writing'
        ? l.exportWriting
        : l.messagesCollecting
  // Without a total above 0 the division would give NaN. With 3 of 8 files the bar stands at 38,
  // rounded from 37.5.
  const hasTotal = stage === 'files' && total > 0
  return (
    <div>
      <LinearProgress
        aria-label={text}
        variant={hasTotal ? 'determinate' : 'indeterminate'}
        value={hasTotal ? Math.round((done / total) * 100) : undefined}
      />
      <p className={dialog.note}>{text}</p>
    </div>
  )
})

const ExportSettings = observer(() => {
  const state = useViewState(() => new ExportSettingsState())
  const l = useL()
  const { busy, doneText, error } = state
  return (
    <SettingsView>
      <p className={dialog.text}>{l.exportExplain}</p>
      {busy && <Progress state={state} />}
      {doneText !== undefined && (
        <p role="status" data-key="export-done" className={style.done}>
          {doneText}
        </p>
      )}
      <Failure text={error} />
      <BusyButton
        data-key="export-start"
        variant="contained"
        startIcon={<DownloadIcon />}
        sx={{ alignSelf: 'start' }}
        busy={busy}
        onClick={() => state.export()}
      >
        {l.exportTitle}
      </BusyButton>
    </SettingsView>
  )
})

export default ExportSettings
