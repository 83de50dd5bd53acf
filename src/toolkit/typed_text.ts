/**
 * Finds out whether the fields of a dialog have unsaved text. Fields for searches, for addresses to open, and for passwords
 * don't count.
 */
import type { StoredFields } from './stored_fields'

type Field = HTMLInputElement | HTMLTextAreaElement

export class TypedText {
  readonly #before = new Map<Field, string>()
  /** The dialog's fields that are stored over restarts. */
  stored: Pick<StoredFields<object>, 'isChanged' | 'markSaved'> | undefined

  /** For the `ref` of the element around the fields. */
  readonly watch = (around: HTMLElement | null) => {
    // each window has its own classes, and `instanceof` fails with those of another window
    const { HTMLInputElement, HTMLTextAreaElement } = around?.ownerDocument.defaultView ?? window
    const holdsText = (target: EventTarget | null): target is Field =>
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLInputElement &&
        target.type !== 'password' &&
        !['search', 'go'].includes(target.enterKeyHint))
    around?.addEventListener('beforeinput', ({ target }) => {
      if (holdsText(target) && !this.#before.has(target)) this.#before.set(target, target.value)
    })
  }

  /** Marks the present texts as saved. */
  readonly markSaved = () => {
    this.#before.clear()
    this.stored?.markSaved()
  }

  get isChanged() {
    return this.stored?.isChanged || [...this.#before].some(([field, before]) => field.value !== before)
  }
}
