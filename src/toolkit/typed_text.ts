/** Notices what people write in the fields of a dialog, until it is as it was. What they search for isn't worth keeping. */

type Field = HTMLInputElement | HTMLTextAreaElement

const holdsText = (target: EventTarget | null): target is Field =>
  target !== null && 'selectionEnd' in target && 'enterKeyHint' in target && target.enterKeyHint !== 'search'

export class TypedText {
  readonly #before = new Map<Field, string>()

  /** The element around the fields; fits `ref`. */
  readonly watch = (around: HTMLElement | null) => {
    around?.addEventListener('beforeinput', ({ target }) => {
      if (holdsText(target) && !this.#before.has(target)) this.#before.set(target, target.value)
    })
  }

  get isChanged() {
    return [...this.#before].some(([field, before]) => field.value !== before)
  }
}
