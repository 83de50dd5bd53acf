/** The panel beside a role-play map: whose turn it is, and everybody's dice. */
import LockIcon from '@mui/icons-material/LockOutlined'
import PlayIcon from '@mui/icons-material/PlayArrowRounded'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { parseDiceFormula } from '../../../games/model/dice'
import { isKind } from '../../../games/model/objects'
import type { DiceRoll, DndView, InitiativeEntry } from '../../../games/model/role_play_view'
import { useL } from '../../../l10n/use_l'
import { showDialog } from '../../../toolkit/launchers'
import { AppDialog } from '../../parts/app_dialog'
import { Avatar } from '../../parts/avatar'
import { TokenDisc } from '../pieces/token_disc'
import { sendIntent, type TableProps } from '../table_actions'
import { TableButton } from '../table_button'
import style from './role_play_panel.module.css'

interface PanelProps extends TableProps {
  readonly dnd: DndView
}

/**
 * The place of an entry in `initiative` is its identity for the rest of the panel: it is compared
 * with `dnd.turn` to mark who acts, and the "hp" intent names the entry by it.
 */
export const RolePlayPanel = (props: PanelProps) => {
  const { view, actions, dnd } = props
  const l = useL()
  const { initiative, round, youGm, log } = dnd
  return (
    <aside className={style.panel} data-key="dnd-panel">
      <div className={style.head}>
        <h2 className={style.heading}>{l.dndInitiative}</h2>
        <span className={style.muted}>{l.dndRound(round)}</span>
      </div>
      {initiative.map((entry, index) => (
        <InitiativeRow key={`${entry.name}-${entry.token}`} {...props} entry={entry} index={index} />
      ))}
      <Button
        variant="contained"
        data-key="dnd-next-turn"
        startIcon={<PlayIcon />}
        disabled={!youGm || view.hostAway}
        onClick={() => sendIntent(actions, view, { t: 'next' })}
      >
        {l.dndNextTurn}
      </Button>
      <h2 className={style.heading}>{l.dndDice}</h2>
      <ol
        // drawn anew with each roll, so that it scrolls to the newest
        key={log.length}
        ref={(list) => list?.scrollTo({ top: list.scrollHeight })}
        className={style.log}
        data-key="dnd-dice-log"
      >
        {log.map((roll, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a roll is its place in the log
          <LogEntry key={at} roll={roll} />
        ))}
      </ol>
      <Dice {...props} />
    </aside>
  )
}

interface RowProps extends PanelProps {
  readonly entry: InitiativeEntry
  readonly index: number
}

const InitiativeRow = ({ view, actions, dnd, entry, index }: RowProps) => {
  const l = useL()
  const { name, init, hp, maxHp, account, token } = entry
  const isActing = index === dnd.turn
  // An entry may have no token, and its token may be absent from this person's view. The picture
  // is the avatar of an account, else the disc of the token, else nothing.
  const object = token === undefined ? undefined : view.objects.get(token)
  const label = l.dndHitPoints({ name, current: hp, maximum: maxHp })
  // Waits for the dialog; undefined means that the points stay as they are. Only the game master
  // gets here, as the row is disabled for others.
  const edit = async () => {
    const points = await askHitPoints(entry)
    if (points !== undefined) sendIntent(actions, view, { t: 'hp', index, hp: points })
  }
  // Hit points take the hurt style strictly below half of the maximum: 9 of 20 do, 10 of 20 don't.
  return (
    <button
      type="button"
      data-key={`init-${index}`}
      aria-label={isActing ? `${label}, ${l.dndTheirTurn}` : label}
      aria-current={isActing}
      disabled={!dnd.youGm}
      className={style.row}
      onClick={edit}
    >
      <span className={style.init}>{init}</span>
      <span className={style.picture}>
        {account !== undefined && <Avatar id={account} name={name} size={32} />}
        {account === undefined && isKind(object, 'token') && <TokenDisc token={object.kind} size={32} />}
      </span>
      <span className={style.name}>{name}</span>
      <span className={2 * hp < maxHp ? style.hurt : style.muted}>
        {hp}/{maxHp}
      </span>
    </button>
  )
}

/**
 * Edits the points as text, so that the field can be empty while someone types. Characters other
 * than digits are removed at each change, so a minus sign can't be entered.
 */
const HitPoints = ({ entry, close }: { readonly entry: InitiativeEntry; readonly close: (hp?: number) => void }) => {
  const l = useL()
  const [text, setText] = useState(String(entry.hp))
  // One to six digits become a number, so "7" gives 7. An empty field or seven digits close the
  // dialog with undefined, which `edit` takes as no change.
  const save = () => close(/^\d{1,6}$/.test(text) ? Number(text) : undefined)
  return (
    <AppDialog title={entry.name} width={280} action={{ key: 'dnd-hp-save', label: l.actionSave, run: save }}>
      <TextField
        autoFocus
        data-key="dnd-hp-field"
        value={text}
        label={`/ ${entry.maxHp}`}
        slotProps={{ htmlInput: { inputMode: 'numeric' } }}
        onChange={({ target }) => setText(target.value.replace(/\D/g, ''))}
      />
    </AppDialog>
  )
}

const askHitPoints = (entry: InitiativeEntry) =>
  showDialog<number | undefined>((close) => <HitPoints entry={entry} close={close} />, { floating: true })

/**
 * A negative number brings its own minus sign: 5 gives " +5", -2 gives " -2", and 0 gives nothing.
 */
const signed = (modifier: number) => (modifier === 0 ? '' : modifier > 0 ? ` +${modifier}` : ` ${modifier}`)

const LogEntry = ({ roll }: { readonly roll: DiceRoll }) => {
  const l = useL()
  const { who, label, formula, dice, modifier, total, secret } = roll
  // only the game master gets the dice of a secret roll
  const isHidden = secret && dice.length === 0
  // An open roll with the dice 3 and 5, the modifier 2 and the total 10 reads "[3, 5] +2 = 10".
  // Secret rolls show neither label, formula nor dice: the game master sees a lock and the total,
  // the others only who rolled.
  return (
    <li className={style.roll}>
      <p>
        <strong>{who}</strong> {secret ? l.dndSecretRoll : [label, formula].filter(Boolean).join(' ')}
      </p>
      <p>
        {isHidden && l.dndRolledInSecret(who)}
        {secret && !isHidden && (
          <>
            <LockIcon sx={{ fontSize: 14 }} color="warning" /> {l.dndOnlyYou} ={' '}
          </>
        )}
        {!secret && `[${dice.join(', ')}]${signed(modifier)} = `}
        {!isHidden && <span className={style.total}>{total}</span>}
      </p>
    </li>
  )
}

/**
 * Each number makes a button that rolls one such die through the same check as the field, as
 * "1d20" for 20.
 */
const usualDice = [4, 6, 8, 10, 12, 20]
/** Stands in the field at first, to show what can be typed: the higher of two 20-sided dice, plus 5. */
const exampleFormula = '2d20kh1+5'

/**
 * The field and the buttons share `roll`. The mark for a wrong formula stays while someone types
 * and goes with the next valid roll; the tick for secret rolls stays after a roll.
 */
const Dice = ({ view, actions, dnd }: PanelProps) => {
  const l = useL()
  const [formula, setFormula] = useState(exampleFormula)
  const [isWrong, setWrong] = useState(false)
  const [secret, setSecret] = useState(false)
  // Doesn't look at `hostAway` itself: the buttons do, and a disabled submit button also keeps the
  // Enter key from submitting the form.
  const roll = (text: string) => {
    // The parsed formula is only a check; what is sent is the typed text without spaces around it.
    const isFormula = parseDiceFormula(text) !== undefined
    setWrong(!isFormula)
    if (!isFormula) return
    // A player has no box to tick, and `youGm` keeps `secret` false for them whatever the state
    // holds.
    sendIntent(actions, view, { t: 'formula', formula: text.trim(), label: '', secret: dnd.youGm && secret })
  }
  return (
    <form
      className={style.dice}
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page anew.
        event.preventDefault()
        roll(formula)
      }}
    >
      <div className={style.formula}>
        <TextField
          data-key="dnd-formula"
          label={l.dndDiceFormula}
          value={formula}
          error={isWrong}
          helperText={isWrong && l.dndBadDiceFormula}
          onChange={({ target }) => setFormula(target.value)}
        />
        <Button type="submit" variant="contained" data-key="dnd-roll" disabled={view.hostAway}>
          {l.gameRoll}
        </Button>
      </div>
      <div className={style.usual}>
        {usualDice.map((sides) => (
          <TableButton
            key={sides}
            name={`dnd-d${sides}`}
            label={`d${sides}`}
            onPress={!view.hostAway && (() => roll(`1d${sides}`))}
          />
        ))}
      </div>
      {dnd.youGm && (
        <FormControlLabel
          data-key="dnd-secret"
          label={l.dndSecretRoll}
          control={<Checkbox size="small" checked={secret} onChange={(_event, on) => setSecret(on)} />}
        />
      )}
    </form>
  )
}
