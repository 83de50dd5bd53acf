/**
 * Notices what people write in the fields of a dialog, until it is as it was. What they search for, addresses that lead
 * somewhere, and a PIN or passphrase aren't worth keeping.
 */
import type { StoredFields } from './stored_fields'

type Field = HTMLInputElement | HTMLTextAreaElement

export class TypedText {
  readonly #before = new Map<Field, string>()
  /** Those that stay over restarts. */
  stored: Pick<StoredFields<object>, 'isChanged' | 'keep'> | undefined

  /** The element around the fields; fits `ref`. */
  readonly watch = (around: HTMLElement | null) => {
    // a second window has classes of its own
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

  /** What stands in the fields now is saved. */
  readonly keep = () => {
    this.#before.clear()
    this.stored?.keep()
  }

  get isChanged() {
    return this.stored?.isChanged || [...this.#before].some(([field, before]) => field.value !== before)
  }
}
