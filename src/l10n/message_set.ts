/** Base class of all locales' messages: chooses plural forms and named cases. */

type PluralForms = Readonly<Partial<Record<Intl.LDMLPluralRule, string>>> & { readonly other: string }
type Cases = Readonly<Record<string, string>> & { readonly other: string }

export abstract class MessageSet {
  /** The locale's canonical name, such as "en_GB". */
  abstract readonly localeName: string
  #rules: Intl.PluralRules | undefined

  /** The locale in the form that `Intl` needs, such as "en-GB". */
  get languageTag() {
    return this.localeName.replace('_', '-')
  }

  /**
   * Chooses the text for a number. For exactly 0, 1 and 2 the forms `zero`, `one` and `two` are used if they exist; otherwise
   * the language's plural rules decide.
   */
  protected plural(count: number, forms: PluralForms) {
    const exact = ([forms.zero, forms.one, forms.two] as const)[count]
    if (exact !== undefined) return exact
    this.#rules ??= new Intl.PluralRules(this.languageTag)
    const category = this.#rules.select(count)
    // a text without a form for two uses the one for few
    return forms[category] ?? (category === 'two' ? forms.few : undefined) ?? forms.other
  }

  /**
   * Chooses the text for a value, such as the letter of a card's rank. A qualified one such as "rank.Q" counts as "Q" if it has
   * no case of its own.
   */
  protected select(value: string, cases: Cases) {
    return cases[value] ?? cases[value.slice(value.lastIndexOf('.') + 1)] ?? cases.other
  }
}
