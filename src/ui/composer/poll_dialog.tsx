/** The dialog that creates a poll. */
import AddIcon from '@mui/icons-material/AddRounded'
import CloseIcon from '@mui/icons-material/CloseRounded'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import InputAdornment from '@mui/material/InputAdornment'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import { observable, observableShallow } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindChecked, bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import { AppDialog } from '../parts/app_dialog'
import { IconAction } from '../parts/icon_action'
import style from './poll_dialog.module.css'

/**
 * Also the first id that `add` gives out: the two options of a new poll have the ids 0 and 1. If
 * this number changes, the initial list in `PollDialogState` must change with it.
 */
const fewestOptions = 2
const mostOptions = 10

/** A possible answer. Its id is the key of its field, so that the field stays when others are added or removed. */
class Option {
  @observable accessor text = ''
  constructor(readonly id: number) {}
}

class PollDialogState extends FormState {
  @observable accessor question = ''
  /**
   * Shallow is enough, because each `Option` makes its own text observable. Adding, removing or
   * replacing an option is noticed here.
   */
  @observableShallow accessor options = [new Option(0), new Option(1)]
  @observable accessor multiple = false
  /**
   * Only counts up, so that an id isn't used again while the dialog is open. After option 1 of 0,
   * 1 and 2 is removed, the next one gets 3, and no field inherits the state of a removed one.
   */
  #nextId = fewestOptions

  constructor(
    private readonly channel: ChannelIds,
    private readonly close: (posted: boolean) => void,
  ) {
    super()
  }

  /** The texts of the options, as they are stored until the poll is posted. */
  get answers() {
    return this.options.map(({ text }) => text)
  }

  /**
   * Fits the rows to the stored texts, but never takes rows away. Four texts make two more rows,
   * with the ids 2 and 3. With fewer texts than rows the rest become empty, so a new poll keeps
   * its two rows even if the list is empty.
   */
  set answers(texts: readonly string[]) {
    while (this.options.length < texts.length) this.add()
    for (const [i, option] of this.options.entries()) option.text = texts[i] ?? ''
  }

  /**
   * Doesn't check the upper limit itself: the dialog stops offering the button at `mostOptions`.
   */
  add() {
    this.options.push(new Option(this.#nextId++))
  }

  /**
   * Compares the objects and not their texts, since two answers may read the same, for example
   * while both are empty. The lower limit is kept by the dialog, which shows the remove buttons
   * only above `fewestOptions`.
   */
  remove(option: Option) {
    this.options = this.options.filter((other) => other !== option)
  }

  /** The core checks the poll, and refuses one that isn't complete. */
  post() {
    // Empty answers are sent too, not filtered out here. `close(true)` comes after the wait, so a
    // refusal skips it, and the dialog stays open with everything that was written.
    const { question, answers: options, multiple, channel } = this
    return this.run(async () => {
      await core.sendPoll({ ...channel, question, options, multiple })
      this.close(true)
    })
  }
}

interface PollDialogProps {
  readonly channel: ChannelIds
  readonly close: (posted: boolean) => void
}

const PollDialog = observer(({ channel, close }: PollDialogProps) => {
  const state = useViewState(() => new PollDialogState(channel, close))
  const l = useL()
  // The names refer to properties of `PollDialogState`. `answers` stands in for `options`, because
  // it is a plain list of texts and its setter builds the rows again. The channel in the key keeps
  // the polls of different channels apart.
  useStored(state, `poll:${channelKey(channel)}`, ['question', 'answers', 'multiple'])
  const { options } = state
  return (
    <AppDialog
      title={l.pollNewTitle}
      width={440}
      action={{ key: 'poll-post', label: l.pollPost, run: () => state.post() }}
      {...state.progress}
    >
      <TextField data-key="poll-question" label={l.botFieldQuestion} {...bindText(state, 'question')} autoFocus />
      {options.map((option, index) => (
        <TextField
          key={option.id}
          data-key={`poll-answer-${index + 1}`}
          label={l.pollAlternative(index + 1)}
          {...bindText(option, 'text')}
          // only fields that the person has added get the focus
          autoFocus={option.id >= fewestOptions}
          slotProps={{
            input: {
              endAdornment: options.length > fewestOptions && (
                <InputAdornment position="end">
                  <IconAction label={l.pollRemoveAlternative} onClick={() => state.remove(option)}>
                    <CloseIcon />
                  </IconAction>
                </InputAdornment>
              ),
            },
          }}
        />
      ))}
      {options.length < mostOptions && (
        <Button data-key="poll-add" className={style.add} startIcon={<AddIcon />} onClick={() => state.add()}>
          {l.pollAddAlternative}
        </Button>
      )}
      <FormControlLabel label={l.pollAllowSeveral} control={<Switch {...bindChecked(state, 'multiple')} />} />
    </AppDialog>
  )
})

/** Returns true if the poll was posted. */
export const showPollDialog = (channel: ChannelIds) =>
  showDialog<boolean>((close) => <PollDialog channel={channel} close={close} />)
