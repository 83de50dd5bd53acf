/** The poll of a message: how people voted, and the person's own vote with one press. */
import { useId } from 'react'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { useAttempt } from '../../toolkit/attempt'
import type { MessageIds } from './message_ids'
import style from './poll_card.module.css'

interface PollCardProps extends MessageIds {
  readonly poll: core.PollView
  /** Shows what has changed. */
  readonly onVoted: () => unknown
}

/** The choices after a press on one of them. The only choice is taken back by a second press. */
const chosenAfter = ({ options, multiple }: core.PollView, pressed: number): readonly number[] => {
  const chosen = options.flatMap((option, index) => (option.chosen ? index : []))
  if (chosen.includes(pressed)) return chosen.filter((index) => index !== pressed)
  return multiple ? [...chosen, pressed] : [pressed]
}

export const PollCard = ({ poll, onVoted, ...message }: PollCardProps) => {
  const l = useL()
  const heading = useId()
  const { busy, run } = useAttempt()
  const { question, multiple, options, voteCount } = poll
  const total = options.reduce((sum, option) => sum + option.voteCount, 0)
  const vote = (pressed: number) =>
    run(async () => {
      const chosenIndexes = Uint8Array.from(chosenAfter(poll, pressed))
      await core.vote({ ...message, chosenIndexes })
      await onVoted()
    }, tr.pollVoteFailed)
  return (
    <section data-key="poll" aria-roledescription={l.pollLabel} aria-labelledby={heading} className={style.card}>
      <h4 id={heading} className={style.question}>
        {question}
      </h4>
      <p className={style.note}>{multiple ? l.pollPickSeveral : l.pollPickOne}</p>
      <div className={style.options} aria-busy={busy}>
        {options.map((option, index) => {
          const share = total === 0 ? 0 : option.voteCount / total
          return (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: votes name the options by their place
              key={index}
              type="button"
              data-key={`poll-option-${index}`}
              className={multiple ? `${style.option} ${style.several}` : style.option}
              aria-pressed={option.chosen}
              onClick={() => vote(index)}
            >
              <span className={style.bar} style={{ width: `${share * 100}%` }} />
              <span className={style.mark} />
              <span className={style.text}>{option.text}</span>
              <span className={style.share}>{Math.round(share * 100)}%</span>
            </button>
          )
        })}
      </div>
      <p className={style.note}>{l.pollVotes(voteCount)}</p>
    </section>
  )
}
