/** The dialog that edits a bot's rules, as blocks or as text. Lists errors and missing permissions, and can try the bot out. */
import AddIcon from '@mui/icons-material/AddRounded'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import Switch from '@mui/material/Switch'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { errorText } from '../../l10n/errors'
import { needLabel } from '../../l10n/need_label'
import { useL } from '../../l10n/use_l'
import { bindChecked } from '../../toolkit/bind'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { LimitedField } from '../parts/limited_field'
import { BlockList } from './block_list'
import style from './bot_editor.module.css'
import { BotEditorState, type EditedBot } from './bot_editor_state'
import { BotTrial } from './bot_trial'

const longestName = 32

interface TabProps {
  readonly state: BotEditorState
}

const BlocksTab = observer(({ state }: TabProps) => {
  const l = useL()
  if (state.isTextOnly) return <p className={style.unreadable}>{l.botBlocksUnreadable}</p>
  return (
    <>
      <div className={style.about}>
        <LimitedField
          data-key="bot-name"
          label={l.fieldName}
          value={state.name}
          onChange={({ target }) => state.describe({ name: target.value })}
          longest={longestName}
        />
        <TextField
          data-key="bot-about"
          label={l.botWhatItDoes}
          value={state.about}
          onChange={({ target }) => state.describe({ about: target.value })}
        />
      </div>
      <BlockList state={state} />
      <Button data-key="bot-add-block" className={style.add} startIcon={<AddIcon />} onClick={() => state.addBlock()}>
        {l.botAddBlock}
      </Button>
      <p className={`${dialog.note} ${style.keys}`}>{l.botBlocksKeysLegend}</p>
    </>
  )
})

const TextTab = observer(({ state }: TabProps) => {
  const l = useL()
  return (
    <>
      <p className={dialog.note}>{l.botTextExplanation}</p>
      <TextField
        data-key="bot-text"
        label={l.botTextFieldLabel}
        value={state.rules}
        onChange={({ target }) => state.typeRules(target.value)}
        multiline
        minRows={10}
        slotProps={{ htmlInput: { className: style.rules, spellCheck: false } }}
      />
    </>
  )
})

/** Errors in the rules, and permissions that the bot still needs. */
const Findings = observer(({ state }: TabProps) => {
  const l = useL()
  const { problems, missingPermissions } = state
  const named = problems.slice(0, 3).map(({ line, message }) => l.botProblemLine({ line, problem: errorText(message) }))
  if (problems.length > named.length) named.push('…')
  return (
    <>
      {problems.length > 0 && (
        <p data-key="bot-problems" role="status" className={`${dialog.error} ${style.small}`}>
          {l.botProblemCount({ count: problems.length, problems: named.join('\n') })}
        </p>
      )}
      {missingPermissions.length > 0 && (
        <p className={dialog.note}>
          {l.botNeedsRole([...new Set(missingPermissions.map((need) => needLabel(l, need)))].join(', '))}
        </p>
      )}
    </>
  )
})

interface BotEditorProps extends EditedBot {
  readonly close: () => void
}

const BotEditor = observer(({ close, ...edited }: BotEditorProps) => {
  const state = useViewState(() => new BotEditorState(edited, close))
  const l = useL()
  // unsaved rules survive a restart
  useStored(state, `bot:${edited.bot.id}`, ['written'])
  const { name, error } = edited.bot
  const { tab, busy } = state
  return (
    <AppDialog
      title={l.botEditorTitle(name)}
      width={820}
      action={{
        key: 'bot-save',
        label: busy ? l.actionSaving : l.actionSave,
        run: () => state.save(),
        disabled: !state.canSave,
      }}
      {...state.progress}
    >
      <div className={style.header}>
        <Tabs value={tab} onChange={(_event, opened) => state.openTab(opened)}>
          <Tab data-key="bot-tab-blocks" value="blocks" label={l.botEditorTabBlocks} />
          <Tab data-key="bot-tab-text" value="text" label={l.botEditorTabText} />
        </Tabs>
        <FormControlLabel
          label={l.botRunning}
          labelPlacement="start"
          control={<Switch data-key="bot-enabled" {...bindChecked(state, 'enabled')} />}
        />
      </div>
      {error !== '' && <p className={`${dialog.error} ${style.small}`}>{l.botPausedReason(errorText(error))}</p>}
      {tab === 'blocks' ? <BlocksTab state={state} /> : <TextTab state={state} />}
      <Findings state={state} />
      <BotTrial state={state} />
    </AppDialog>
  )
})

export const showBotEditor = (edited: EditedBot) =>
  showDialog<void>((close) => <BotEditor {...edited} close={close} />, { wide: true, stays: true })
