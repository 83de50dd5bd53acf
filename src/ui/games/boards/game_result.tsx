/** The result of a game, which covers the board until the person closes it. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import { useState } from 'react'
import type { L } from '../../../l10n/gen/l'
import { useL } from '../../../l10n/use_l'
import style from './game_result.module.css'

/**
 * Results other than 1-0 and 0-1 get the headline for a draw.
 */
export const resultText = (l: L, result: string) => {
  const headline = result === '1-0' ? l.boardWhiteWins : result === '0-1' ? l.boardBlackWins : l.boardDrawResult
  return `${headline} · ${result}`
}

interface GameResultProps {
  readonly result: string | undefined
}

/**
 * `Cover` is mounted just while there is a result. Its closed state is thus forgotten when the
 * result goes away, and the next result is shown again.
 */
export const GameResult = ({ result }: GameResultProps) => result && <Cover result={result} />

const Cover = ({ result }: { readonly result: string }) => {
  const l = useL()
  // Closing is kept in this component alone: nothing is sent, and the game's result stays as it
  // is.
  const [isClosed, setClosed] = useState(false)
  if (isClosed) return null
  return (
    <div className={style.cover}>
      <p role="status" data-key="game-result" className={style.result}>
        {resultText(l, result)}
        <CloseIcon aria-hidden="true" />
      </p>
      <button
        type="button"
        data-key="game-result-close"
        className={style.close}
        aria-label={l.actionClose}
        onClick={() => setClosed(true)}
      />
    </div>
  )
}
