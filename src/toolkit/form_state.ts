/** Base class for the state of a form: it knows whether the form is busy, and the error of the last attempt. */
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

  /**
   * Runs something unless the form is busy already. `failureText` makes the text to show from an error. Resolves with whether
   * the work succeeded.
   */
  async run(work: () => Promise<unknown>, failureText = (error: string) => error) {
    if (this.busy) return false
    this.busy = true
    this.error = undefined
    try {
      await work()
      return true
    } catch (error) {
      this.error = failureText(errorText(error))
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

/** For a dialog that saves an answer: it stays open until the answer is saved, and shows the error if that fails. */
export const useAnswer = <T, R>(save: (answer: T) => Promise<R>, close: (saved: R) => void) =>
  useViewState(() => new Answer(save, close))
