/** What the state of a form stands on: its button shows that it is busy, and a failure shows where it was asked for. */
import { observable } from 'mobx'
import { errorText } from '../l10n/errors'
import { useViewState, ViewState } from './view_state'

export abstract class FormState extends ViewState {
  @observable accessor busy = false
  @observable accessor error: string | undefined = undefined

  /** For the dialog around the form: `<AppDialog … {...state.progress}>`. */
  get progress() {
    return { busy: this.busy, error: this.error, onCorrect: this.#forgetError }
  }

  readonly #forgetError = () => {
    this.error = undefined
  }

  /** Does one thing at a time; `failed` words a failure. Answers whether it worked. */
  async run(work: () => Promise<unknown>, failed = (error: string) => error) {
    if (this.busy) return false
    this.busy = true
    this.error = undefined
    try {
      await work()
      return true
    } catch (error) {
      this.error = failed(errorText(error))
      return false
    } finally {
      this.busy = false
    }
  }
}

class Answer<T, R> extends FormState {
  constructor(
    private readonly save: (answer: T) => Promise<R>,
    private readonly close: (saved: R) => void,
  ) {
    super()
  }

  give(answer: T) {
    return this.run(async () => this.close(await this.save(answer)))
  }
}

/** For a dialog that asks for something: it stays until that is saved, and says why it can't be. */
export const useAnswer = <T, R>(save: (answer: T) => Promise<R>, close: (saved: R) => void) =>
  useViewState(() => new Answer(save, close))
