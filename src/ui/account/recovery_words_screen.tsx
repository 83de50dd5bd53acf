/**
 * Shows the twelve recovery words of a new account, then asks for three of them: nobody can continue without having written
 * them down.
 */
import CheckIcon from '@mui/icons-material/CheckRounded'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { FormEvent, ReactNode } from 'react'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindChecked } from '../../toolkit/bind'
import { layout } from '../../toolkit/layout'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { BusyButton } from '../parts/busy_button'
import { ScreenTitle } from '../parts/screen_title'
import { VelwynBrand } from '../velwyn_brand'
import style from './recovery_words_screen.module.css'

const wordCount = 12
/**
 * Must not exceed `wordCount`, or `randomPositions` would never collect enough different positions
 * and would loop forever.
 */
const askedCount = 3
/** Random bytes from here on are left out: they would make the first words more likely. */
const unevenFrom = 256 - (256 % wordCount)

/** The random positions of the words that are asked for, in ascending order. */
const randomPositions = () => {
  // A set drops a position drawn twice, so the loop goes on until three different ones are found.
  const positions = new Set<number>()
  const random = new Uint8Array(1)
  while (positions.size < askedCount) {
    const [byte = 0] = crypto.getRandomValues(random)
    // 256 % 12 is 4, so bytes from 252 on are drawn again. The 252 accepted values give each
    // position exactly 21 chances: 0 and 240 both lead to position 0, 251 leads to 11.
    if (byte < unevenFrom) positions.add(byte % wordCount)
  }
  // Numeric comparison is needed: the default sort compares as text and would put 10 before 2.
  return [...positions].sort((a, b) => a - b)
}

/**
 * Holds both steps of the screen: `checking` chooses which one is drawn. The state outlives the
 * switch between them, so ticks, questions and answers are kept when the person goes back to look
 * at the words.
 */
class RecoveryWordsScreenState extends ViewState {
  @observable accessor writtenDown = false
  @observable accessor checking = false
  @observable accessor error: string | undefined = undefined
  /**
   * Drawn once per state, so going back and returning asks for the same words. It has to stand
   * above `answers`, whose initial value is built from it.
   */
  readonly askedPositions = randomPositions()
  /**
   * Parallel to `askedPositions`: `answers[i]` belongs to the word at `askedPositions[i]`, not to
   * word i.
   */
  @observable accessor answers: readonly string[] = this.askedPositions.map(() => '')

  constructor(
    private readonly words: readonly string[],
    private readonly onDone: () => void,
  ) {
    super()
  }

  /**
   * `index` counts the fields, 0 to 2. `with` returns a new array instead of changing the old one,
   * and the assignment is what observers notice. The old complaint goes away as soon as the person
   * types.
   */
  answer(index: number, text: string) {
    this.answers = this.answers.with(index, text)
    this.error = undefined
  }

  back() {
    this.error = undefined
    this.checking = false
  }

  /**
   * Compares each answer with its word, ignoring outer spaces and capitals. For the positions [1,
   * 4, 9], the second answer is held against `words[4]`. Only the answers are lowercased, so
   * `words` must be in lower case already. A list shorter than twelve could leave a position
   * without a word, which no answer matches.
   */
  verify() {
    const right = this.askedPositions.every(
      (position, i) => this.answers[i]?.trim().toLowerCase() === this.words[position],
    )
    this.error = right ? undefined : tr.recoveryCheckWrong
    // Runs after the error is cleared, so a failure reported by the parent through its `error`
    // isn't hidden behind an old complaint.
    if (right) this.onDone()
  }
}

interface RecoveryWordsScreenProps {
  readonly words: readonly string[]
  /**
   * Set by the parent while it carries out what `onDone` began.
   */
  readonly busy: boolean
  /** Why the last attempt to continue failed. */
  readonly error: string | undefined
  /**
   * Called each time the check succeeds, so possibly again after a failed attempt.
   */
  readonly onDone: () => void
}

/**
 * Draws one step at a time, so the words are off the screen while they are asked for. A complaint
 * about the answers takes precedence over the parent's error.
 */
export const RecoveryWordsScreen = observer(({ words, busy, error, onDone }: RecoveryWordsScreenProps) => {
  const state = useViewState(() => new RecoveryWordsScreenState(words, onDone))
  return (
    <div className={style.screen}>
      {layout.width > 900 && <Progress />}
      <main className={style.content}>
        {state.checking ? (
          <CheckStep state={state} busy={busy} error={state.error ?? error} />
        ) : (
          <WordsStep state={state} words={words} />
        )}
      </main>
    </div>
  )
})

/**
 * The marks are fixed: this screen is always the second step, with the account already made.
 */
const Progress = () => {
  const l = useL()
  return (
    <aside className={style.progress}>
      <VelwynBrand size={22} />
      <ol className={style.steps}>
        <Step mark={<CheckIcon fontSize="small" />} title={l.firstStepsAccount} about={l.firstStepsAccountHint} done />
        <Step mark="2" title={l.firstStepsWords} about={l.firstStepsWordsHint} current />
        <Step mark="3" title={l.firstStepsCommunity} about={l.firstStepsCommunityHint} />
      </ol>
      <p className={style.footnote}>{l.onboardAccountIsKey}</p>
    </aside>
  )
}

interface StepProps {
  readonly mark: ReactNode
  readonly title: string
  readonly about: string
  readonly done?: boolean
  readonly current?: boolean
}

/**
 * `done` wins over `current` for the look of the mark. Without `current`, the attribute
 * `aria-current` is left out altogether.
 */
const Step = ({ mark, title, about, done, current }: StepProps) => (
  <li className={style.step} aria-current={current && 'step'}>
    <span className={done ? style.doneMark : current ? style.mark : style.emptyMark}>{mark}</span>
    <span>
      <span className={style.stepTitle}>{title}</span>
      <span className={style.stepAbout}>{about}</span>
    </span>
  </li>
)

/**
 * The button to the check stays disabled until the box is ticked. The tick is kept in the state,
 * so it is still there after coming back.
 */
const WordsStep = observer(({ state, words }: { state: RecoveryWordsScreenState; words: readonly string[] }) => {
  const l = useL()
  return (
    <>
      <ScreenTitle className={style.title}>{l.recoveryWriteDown}</ScreenTitle>
      <p className={style.body}>{l.recoveryPurpose}</p>
      <ol className={style.words} data-key="recovery-word-list">
        {words.map((word, i) => (
          // a word may occur twice, so its position is the key
          // biome-ignore lint/suspicious/noArrayIndexKey: the words never move
          <li key={i}>
            <span className={style.number}>{i + 1}</span> <span className={style.word}>{word}</span>
          </li>
        ))}
      </ol>
      <div className={style.notes}>
        <Note title={l.recoveryPaper} text={l.recoveryPaperExplain} />
        <Note title={l.recoveryNoReset} text={l.recoveryNoResetExplain} />
        <Note title={l.recoveryNeverAsked} text={l.recoveryNeverAskedExplain} />
      </div>
      <FormControlLabel
        data-key="recovery-written-down"
        control={<Checkbox {...bindChecked(state, 'writtenDown')} />}
        label={l.recoveryWrittenDown}
      />
      <Button
        data-key="recovery-check-start"
        variant="contained"
        size="large"
        disabled={!state.writtenDown}
        onClick={() => {
          state.checking = true
        }}
      >
        {l.recoveryCheckStart}
      </Button>
    </>
  )
})

const Note = ({ title, text }: { title: string; text: string }) => (
  <div>
    <strong>{title}</strong>
    <p>{text}</p>
  </div>
)

interface CheckStepProps extends Pick<RecoveryWordsScreenProps, 'busy' | 'error'> {
  readonly state: RecoveryWordsScreenState
}

/**
 * Labels and keys count from 1 while positions count from 0: position 4 is asked for as word 5.
 */
const CheckStep = observer(({ state, busy, error }: CheckStepProps) => {
  const l = useL()
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault()
    state.verify()
  }
  return (
    <form className={style.check} onSubmit={submit}>
      <h1 className={style.title}>{l.recoveryCheckTitle}</h1>
      <p className={style.body}>{l.recoveryCheckExplain}</p>
      {state.askedPositions.map((position, i) => (
        <TextField
          key={position}
          data-key={`recovery-answer-${position + 1}`}
          label={l.recoveryWordNumber(position + 1)}
          value={state.answers[i]}
          onChange={({ target }) => state.answer(i, target.value)}
          autoFocus={i === 0}
          // Enter submits from the last field only
          onKeyDown={(event) => {
            // With three fields, Enter is swallowed at index 0 and 1 and submits at index 2, so a
            // half-filled form isn't checked by accident.
            if (event.key === 'Enter' && i < askedCount - 1) event.preventDefault()
          }}
          slotProps={{
            htmlInput: { autoComplete: 'off', autoCorrect: 'off', autoCapitalize: 'none', spellCheck: false },
          }}
        />
      ))}
      {error !== undefined && (
        <p role="alert" className={style.error}>
          {error}
        </p>
      )}
      <div className={style.buttons}>
        <Button data-key="recovery-back" onClick={() => state.back()}>
          {l.recoveryCheckBack}
        </Button>
        <BusyButton type="submit" data-key="recovery-confirm" variant="contained" busy={busy}>
          {l.recoveryCheckConfirm}
        </BusyButton>
      </div>
    </form>
  )
})
