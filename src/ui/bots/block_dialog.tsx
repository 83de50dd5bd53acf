/** The dialog that edits one block of a bot: its fields and, for an "if", its conditions. */
import AddIcon from '@mui/icons-material/AddRounded'
import CloseIcon from '@mui/icons-material/CloseRounded'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import { observable, observableRef, observableShallow } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { bindChecked } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { IconAction } from '../parts/icon_action'
import style from './block_dialog.module.css'
import { BlockFields, type BotTargets } from './block_fields'
import { blockLabel, conditionLabels } from './bot_labels'
import {
  type BotBlock,
  type BotCondition,
  type BotTest,
  type ConditionKind,
  conditionKinds,
  conditionsOf,
  newTest,
} from './flow_document'

/** A condition of an "if". Its id is a React key: its fields keep their state while other conditions are added or removed. */
class Condition {
  @observable accessor not: boolean
  @observableRef accessor test: BotTest

  constructor(
    readonly id: number,
    { not, test }: BotCondition,
  ) {
    this.not = not
    this.test = test
  }

  set(name: string, value: unknown) {
    this.test = { ...this.test, [name]: value }
  }
}

class BlockDialogState extends ViewState {
  @observableRef accessor block: BotBlock
  @observableShallow accessor conditions: Condition[]
  #nextId = 0

  constructor(block: BotBlock) {
    super()
    this.block = block
    this.conditions = conditionsOf(block).map((condition) => new Condition(this.#nextId++, condition))
  }

  set(name: string, value: unknown) {
    this.block = { ...this.block, [name]: value }
  }

  add() {
    this.conditions.push(new Condition(this.#nextId++, { not: false, test: newTest('text_contains') }))
  }

  remove(condition: Condition) {
    this.conditions = this.conditions.filter((other) => other !== condition)
  }

  get edited(): BotBlock {
    const { block, conditions } = this
    return block.kind === 'if' ? { ...block, conds: conditions.map(({ not, test }) => ({ not, test })) } : block
  }
}

interface TargetsProps {
  readonly targets: BotTargets
}

const ConditionCard = observer(
  ({
    state,
    condition,
    targets,
  }: TargetsProps & { readonly state: BlockDialogState; readonly condition: Condition }) => {
    const l = useL()
    const { test } = condition
    const labels = conditionLabels(l)
    return (
      <li className={style.condition}>
        <div className={style.kind}>
          <TextField
            select
            data-key="bot-condition"
            label={l.botCondField}
            // conditions that only a newer core knows aren't in the list: they are shown as its last one
            value={test.test in labels ? test.test : 'chance'}
            onChange={({ target }) => {
              condition.test = newTest(target.value as ConditionKind)
            }}
          >
            {conditionKinds.map((kind) => (
              <MenuItem key={kind} value={kind}>
                {labels[kind]}
              </MenuItem>
            ))}
          </TextField>
          <IconAction
            data-key="bot-condition-remove"
            label={l.botCondRemove}
            disabled={state.conditions.length < 2}
            onClick={() => state.remove(condition)}
          >
            <CloseIcon />
          </IconAction>
        </div>
        <FormControlLabel
          label={l.botCondNot}
          control={<Switch size="small" data-key="bot-condition-not" {...bindChecked(condition, 'not')} />}
        />
        {/* the key makes new fields for each kind of condition, even if their names are the same */}
        <BlockFields
          key={test.test}
          fields={test}
          targets={targets}
          onChange={(name, value) => condition.set(name, value)}
        />
      </li>
    )
  },
)

const Conditions = observer(({ state, targets }: TargetsProps & { readonly state: BlockDialogState }) => {
  const l = useL()
  return (
    <>
      <FormControlLabel
        label={l.botCondAnyOfThese}
        control={
          <Switch
            data-key="bot-any"
            checked={state.block.any === true}
            onChange={({ target }) => state.set('any', target.checked)}
          />
        }
      />
      <ul className={style.conditions}>
        {state.conditions.map((condition) => (
          <ConditionCard key={condition.id} state={state} condition={condition} targets={targets} />
        ))}
      </ul>
      <Button data-key="bot-condition-add" className={style.add} startIcon={<AddIcon />} onClick={() => state.add()}>
        {l.botCondAdd}
      </Button>
    </>
  )
})

interface BlockDialogProps extends TargetsProps {
  readonly block: BotBlock
  readonly close: (edited: BotBlock) => void
}

const BlockDialog = observer(({ block, targets, close }: BlockDialogProps) => {
  const state = useViewState(() => new BlockDialogState(block))
  const l = useL()
  return (
    <AppDialog
      title={blockLabel(l, block.kind)}
      width={460}
      action={{ key: 'bot-block-ok', label: l.actionDone, run: () => close(state.edited) }}
    >
      <BlockFields fields={state.block} targets={targets} onChange={(name, value) => state.set(name, value)} />
      {block.kind === 'if' && <Conditions state={state} targets={targets} />}
    </AppDialog>
  )
})

/** Returns the edited block, or undefined if the person cancels. */
export const showBlockDialog = (block: BotBlock, targets: BotTargets) =>
  showDialog<BotBlock>((close) => <BlockDialog block={block} targets={targets} close={close} />)
