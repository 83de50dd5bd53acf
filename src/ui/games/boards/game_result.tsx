/** How a game has ended, over its board. */
import { useL } from '../../../l10n/use_l'
import style from './game_result.module.css'

export const GameResult = ({ result }: { readonly result: string | undefined }) => {
  const l = useL()
  if (!result) return null
  const headline = result === '1-0' ? l.boardWhiteWins : result === '0-1' ? l.boardBlackWins : l.boardDrawResult
  return (
    <div className={style.cover}>
      <p role="status" data-key="game-result" className={style.result}>
        {headline} · {result}
      </p>
    </div>
  )
}
