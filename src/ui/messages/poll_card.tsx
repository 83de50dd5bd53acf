/** The poll of a message. It shows the result, and a click on an answer votes for it. */
import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { PendingChoice } from '../../toolkit/pending_choice'
import { useViewState } from '../../toolkit/view_state'
import type { MessageIds } from './message_ids'
import style from './poll_card.module.css'

interface PollCardProps extends MessageIds {
  readonly poll: core.PollView
  /** Reloads the messages after a vote. */
  readonly onVoted: () => unknown
}

/** The chosen answers after a click on one of them. Clicking a chosen answer takes it back. */
const chosenAfter = (chosen: readonly number[], multiple: boolean, pressed: number): readonly number[] => {
  // Taking back the last chosen answer leaves an empty list, which is sent as a vote for nothing.
  if (chosen.includes(pressed)) return chosen.filter((index) => index !== pressed)
  // With 0 and 2 chosen, a click on 1 gives 0, 2, 1 if several answers are allowed, and otherwise
  // just 1.
  return multiple ? [...chosen, pressed] : [pressed]
}

/**
 * What remains in `message` are the ids that the core needs to find the poll, and they are passed
 * on with each vote.
 */
export const PollCard = observer(({ poll, onVoted, ...message }: PollCardProps) => {
  const l = useL()
  const heading = useId()
  const pending = useViewState(() => new PendingChoice<readonly number[]>())
  const { question, multiple, options, voteCount } = poll
  // A choice that is still being sent goes before the poll's own data. The next click builds on it
  // too, so quick clicks on 0, 1 and 2 add up instead of each starting from the old poll. An empty
  // list is also a choice, and `??` keeps it.
  const chosen = pending.wanted ?? options.flatMap((option, index) => (option.chosen ? index : []))
  const vote = (pressed: number) =>
    pending.choose(
      chosenAfter(chosen, multiple, pressed),
      async (wanted) => {
        // A byte holds an index up to 255; a larger one would wrap around and vote for another
        // answer.
        await core.vote({ ...message, chosenIndexes: Uint8Array.from(wanted) })
        // Awaited so that the vote counts as finished only when the messages are reloaded.
        // Otherwise the card could fall back to the old poll for a moment.
        await onVoted()
      },
      tr.pollVoteFailed,
    )
  return (
    <section data-key="poll" aria-roledescription={l.pollLabel} aria-labelledby={heading} className={style.card}>
      <h4 id={heading} className={style.question}>
        {question}
      </h4>
      <p className={style.note}>{multiple ? l.pollPickSeveral : l.pollPickOne}</p>
      <div className={style.options}>
        {options.map((option, index) => {
          // Without votes, 0 / 0 would give NaN for both the bar and the label. The bar uses the
          // exact share and only the label is rounded: 1 of 8 votes is 12.5% wide and reads 13%.
          const share = voteCount === 0 ? 0 : option.voteCount / voteCount
          return (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: votes refer to the options by their index
              key={index}
              type="button"
              data-key={`poll-option-${index}`}
              className={multiple ? `${style.option} ${style.several}` : style.option}
              aria-pressed={chosen.includes(index)}
              onClick={() => vote(index)}
            >
              <span className={style.bar} style={{ width: `${share * 100}%` }} />
              <span className={style.mark} />
              <span className={style.text}>{option.text}</span>
              <span className={style.share}>{l.percentValue(Math.round(share * 100))}</span>
            </button>
          )
        })}
      </div>
      <p className={style.note}>{l.pollVotes(voteCount)}</p>
    </section>
  )
})
