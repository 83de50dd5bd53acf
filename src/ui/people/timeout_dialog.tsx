/** The dialog that gives a member a timeout, during which they can't write. */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { LimitedField } from '../parts/limited_field'
import { timeoutLengthLabel } from './timeout_length'

/**
 * In characters of the reason field, which gets it as its `longest`.
 */
const longestReason = 200
/**
 * In seconds, like the choices. The select can show it at first only if `core.timeoutChoices`
 * contains the same number.
 */
const tenMinutes = 600

interface TimedOutMember {
  readonly communityId: string
  readonly userId: string
  readonly name: string
}

class TimeoutDialogState extends FormState {
  /**
   * Read once, when the state is made, so the list stays the same while the dialog is open.
   */
  readonly choices = core.timeoutChoices()
  @observable accessor seconds = tenMinutes
  @observable accessor reason = ''

  constructor(
    private readonly member: TimedOutMember,
    private readonly close: (notice: string) => void,
  ) {
    super()
  }

  /**
   * Sets the timeout, then closes the dialog with the notice. Length and reason are copied before
   * the request starts, so the notice names the length that was sent even if the field changes
   * meanwhile: 3600 is sent and gives the label for one hour. If the request rejects, the dialog
   * isn't closed and no notice is returned.
   */
  save() {
    const { seconds, reason } = this
    const { communityId, userId, name } = this.member
    return this.run(async () => {
      await core.setTimeout({ communityId, userId, seconds, reason })
      this.close(tr.timeoutActive({ name, duration: timeoutLengthLabel(tr, seconds) }))
    })
  }
}

interface TimeoutDialogProps {
  readonly member: TimedOutMember
  readonly close: (notice: string) => void
}

const TimeoutDialog = observer(({ member, close }: TimeoutDialogProps) => {
  const state = useViewState(() => new TimeoutDialogState(member, close))
  const l = useL()
  // Both ids are in the key, because the same person can be a member of several communities and a
  // timeout belongs to one of them. The listed names must match fields of the state.
  useStored(state, `timeout:${member.communityId}/${member.userId}`, ['seconds', 'reason'])
  return (
    <AppDialog
      title={l.timeoutTitle(member.name)}
      width={440}
      action={{ key: 'timeout-save', label: l.timeoutAction, run: () => state.save() }}
      {...state.progress}
    >
      <p className={dialog.text}>{l.timeoutExplain(member.name)}</p>
      <TextField
        select
        data-key="timeout-length"
        label={l.timeoutHowLong}
        value={state.seconds}
        onChange={({ target }) => {
          // Keeps the field a number whatever type the event's value has: the menu's values are
          // numbers, and `save` passes it on as seconds.
          state.seconds = Number(target.value)
        }}
      >
        {state.choices.map((seconds) => (
          <MenuItem key={seconds} value={seconds}>
            {timeoutLengthLabel(l, seconds)}
          </MenuItem>
        ))}
      </TextField>
      <LimitedField
        data-key="timeout-reason"
        label={l.timeoutReasonLabel}
        longest={longestReason}
        {...bindText(state, 'reason')}
      />
    </AppDialog>
  )
})

/** Returns a notice for the moderator, or undefined if they cancel. */
export const showTimeoutDialog = (member: TimedOutMember) =>
  showDialog<string>((close) => <TimeoutDialog member={member} close={close} />)
