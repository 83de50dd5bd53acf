/**
 * The bar below the felt: whose turn it is, how much time is left, and the person's moves. People who watch can take a seat
 * here.
 */
import KeyboardIcon from '@mui/icons-material/KeyboardOutlined'
import AmountIcon from '@mui/icons-material/TuneRounded'
import Button, { type ButtonProps } from '@mui/material/Button'
import InputBase from '@mui/material/InputBase'
import Slider from '@mui/material/Slider'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useL } from '../../../l10n/use_l'
import { IconAction } from '../../parts/icon_action'
import { AnotherGame } from '../another_game'
import { formatChips } from '../pieces/chip_amount'
import { TakeSeat } from '../take_seat'
import style from './poker_actions.module.css'
import type { PokerTableState } from './poker_table_state'

interface PartProps {
  readonly state: PokerTableState
}

interface MovesProps extends PartProps {
  /** The window is low, so the controls for the amount are hidden until the person opens them. */
  readonly isLow: boolean
}

export const PokerActions = observer(({ state, isLow }: MovesProps) => (
  <div className={style.bar} data-key="poker-action-bar" data-my-turn={state.isMyTurn} inert={state.view.hostAway}>
    {state.isWatching ? (
      <Watching state={state} />
    ) : state.view.over ? (
      <AnotherGame view={state.view} actions={state.actions} />
    ) : state.isOut ? (
      <OutOfChips />
    ) : (
      <Moves state={state} isLow={isLow} />
    )}
  </div>
))

const Watching = observer(({ state: { view, actions } }: PartProps) => (
  <div className={style.watching}>
    {useL().pokerWatching}
    <TakeSeat view={view} actions={actions} />
  </div>
))

const OutOfChips = () => (
  <p role="status" className={style.watching}>
    {useL().pokerOutOfChips}
  </p>
)

/** When this many seconds are left, the bar gets a warning colour. */
const hurrySeconds = 5

const Turn = observer(({ state }: PartProps) => {
  const l = useL()
  const { isMyTurn, secondsLeft, view, poker } = state
  const { toAct, turnEndsAt, turnSeconds } = poker
  // no text while the rest of the board is dealt because nobody can bet any more
  const pauseText = state.isAlone ? l.gameNeedsPlayer : state.isBetweenHands ? l.pokerNextHand : ''
  const othersText = toAct === undefined ? pauseText : l.pokerToAct(view.seats[toAct]?.name ?? '')
  return (
    <div className={style.turn} data-key="poker-turn">
      {/* for screen readers: announced once for each turn, not every second */}
      <span role="status" className="visually-hidden">
        {isMyTurn ? l.gameYourTurn : othersText}
      </span>
      <span aria-hidden="true">{isMyTurn ? l.pokerYourTurnSeconds(secondsLeft) : othersText}</span>
      <div className={style.time} data-hurry={secondsLeft <= hurrySeconds}>
        {/* the key creates a new bar for each turn, so that it starts full without an animation */}
        <div key={turnEndsAt} style={{ width: isMyTurn ? `${(100 * secondsLeft) / turnSeconds}%` : 0 }} />
      </div>
    </div>
  )
})

const Move = ({ name, ...button }: ButtonProps & { readonly name: string }) => (
  <Button size="large" variant="contained" data-key={name} {...button} />
)

const Moves = observer(({ state, isLow }: MovesProps) => {
  const l = useL()
  const [showsAmount, setShowsAmount] = useState(false)
  const { isMyTurn, canRaise, raiseAmount, poker } = state
  const toPay = Math.min(state.myStack, poker.toCall)
  const amount = formatChips(raiseAmount)
  const raiseLabel = state.nobodyHasBet ? l.pokerBetButton(amount) : l.pokerRaiseTo(amount)
  return (
    <div className={style.moves}>
      <Turn state={state} />
      <Move name="poker-fold" className={style.fold} disabled={!isMyTurn} onClick={() => state.fold()}>
        {l.pokerFold}
      </Move>
      <Move name="poker-call" className={style.call} disabled={!isMyTurn} onClick={() => state.checkOrCall()}>
        {toPay === 0 ? l.pokerCheck : l.pokerCall(formatChips(toPay))}
      </Move>
      {(!isLow || showsAmount) && <Amount state={state} />}
      <Move name="poker-raise" className={style.raise} disabled={!canRaise} onClick={() => state.raise()}>
        {state.isRaiseAllIn ? l.pokerAllIn : raiseLabel}
      </Move>
      {isLow && (
        <IconAction
          data-key="poker-amounts"
          label={l.pokerRaiseAmount}
          aria-expanded={showsAmount}
          color={showsAmount ? 'primary' : undefined}
          onClick={() => setShowsAmount(!showsAmount)}
        >
          <AmountIcon />
        </IconAction>
      )}
      <KeyboardIcon className={style.keys} role="img" aria-label={l.pokerKeysHint} data-tip={l.pokerKeysHint} />
    </div>
  )
})

const Amount = observer(({ state }: PartProps) => {
  const l = useL()
  const { canRaise, raiseAmount, amountText, poker } = state
  const { minRaiseTo, maxRaiseTo } = poker
  const preset = (name: string, label: string, amount: number, possible = true) => (
    <Button
      data-key={name}
      className={style.preset}
      disabled={!canRaise || !possible}
      onClick={() => state.setRaise(amount)}
    >
      {label}
    </Button>
  )
  return (
    <div className={style.sizes}>
      {preset('poker-half-pot', l.pokerHalfPot, state.potRaise(0.5))}
      {preset('poker-pot', l.pokerPotPreset, state.potRaise(1))}
      {preset('poker-all-in', l.pokerAllIn, maxRaiseTo, state.canGoAllIn)}
      <Slider
        data-key="poker-slider"
        className={style.slider}
        aria-label={l.pokerRaiseAmount}
        min={minRaiseTo}
        // a slider needs a range, even if only one amount is possible
        max={Math.max(minRaiseTo + 1, maxRaiseTo)}
        value={canRaise ? raiseAmount : minRaiseTo}
        disabled={!canRaise}
        onChange={(_event, amount) => state.setRaise(Number(amount))}
      />
      <InputBase
        data-key="poker-amount"
        className={style.amount}
        value={amountText}
        disabled={!canRaise}
        inputProps={{ inputMode: 'numeric', 'aria-label': l.pokerRaiseAmount }}
        onChange={({ target }) => state.typeAmount(target.value)}
        // typed amounts that aren't possible are corrected now
        onBlur={() => state.setRaise(raiseAmount)}
        onKeyDown={({ key }) => key === 'Enter' && state.raise()}
      />
    </div>
  )
})
