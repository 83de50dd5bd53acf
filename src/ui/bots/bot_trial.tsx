/** Tries a bot with a test event, and shows what it would do. */
import RestartIcon from '@mui/icons-material/RestartAltRounded'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import type { TestRunView } from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { bringIntoView } from '../../toolkit/bring_into_view'
import dialog from '../parts/app_dialog.module.css'
import { Failure } from '../parts/failure'
import { IconAction } from '../parts/icon_action'
import type { BotEditorState } from './bot_editor_state'
import { testEvents } from './bot_labels'
import style from './bot_trial.module.css'
import { withNames } from './with_names'

interface BotTrialProps {
  readonly state: BotEditorState
}

/** Events that need a text: for "time" it is the time of day. */
const eventsWithText: ReadonlySet<string> = new Set(['message', 'reaction', 'button', 'time'])

const Outcome = observer(({ state, result }: BotTrialProps & { readonly result: TestRunView }) => {
  const l = useL()
  const { actions, note } = result
  return (
    <div ref={bringIntoView} role="status" className={style.outcome}>
      {actions.length === 0 && note === undefined && <p className={dialog.note}>{l.botTestNothingWouldHappen}</p>}
      {actions.length > 0 && (
        <ul className={style.actions}>
          {actions.map((action, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a bot may do the same twice
            <li key={index} data-key="bot-test-action">
              {withNames(action, state.targets)}
            </li>
          ))}
        </ul>
      )}
      {note !== undefined && <p className={dialog.error}>{l.botTestStoppedByLimit(errorText(note))}</p>}
    </div>
  )
})

export const BotTrial = observer(({ state }: BotTrialProps) => {
  const l = useL()
  const { test, testEvent } = state
  return (
    <section className={style.trial}>
      <div>
        <h3 className={dialog.heading}>{l.botTestMode}</h3>
        <p className={dialog.note}>{l.botTestIntro}</p>
      </div>
      <div className={style.event}>
        <TextField
          select
          size="small"
          data-key="bot-test-event"
          className={style.kind}
          {...bindText(state, 'testEvent')}
          slotProps={{ htmlInput: { 'aria-label': l.botTestMode } }}
        >
          {testEvents(l).map(([event, label]) => (
            <MenuItem key={event} value={event}>
              {label}
            </MenuItem>
          ))}
        </TextField>
        {eventsWithText.has(testEvent) && (
          <TextField
            size="small"
            data-key="bot-test-text"
            className={style.text}
            label={l.botTestEventTextLabel}
            {...bindText(state, 'testText')}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              // otherwise Enter would submit the dialog and save the bot
              event.preventDefault()
              state.runTest()
            }}
          />
        )}
        <Button data-key="bot-test-run" variant="outlined" onClick={() => state.runTest()}>
          {l.botTestTry}
        </Button>
        <IconAction data-key="bot-test-reset" label={l.botTestForgetValues} onClick={() => state.forgetTestValues()}>
          <RestartIcon />
        </IconAction>
      </div>
      <Failure text={test.error} />
      {test.value && <Outcome state={state} result={test.value} />}
    </section>
  )
})
