/** What every locale's messages stand on: the choice of a plural form and of a named case. */

type PluralForms = Readonly<Partial<Record<Intl.LDMLPluralRule, string>>> & { readonly other: string }
type Cases = Readonly<Record<string, string>> & { readonly other: string }

export abstract class MessageSet {
  /** The locale's canonical name, such as "en_GB". */
  abstract readonly localeName: string
  #rules: Intl.PluralRules | undefined

  /** The locale as the browser's own formatters want it. */
  get languageTag() {
    return this.localeName.replace('_', '-')
  }

  /** Exactly 0, 1 and 2 take a form of their own where there is one; the language's rules decide for the rest. */
  protected plural(count: number, forms: PluralForms) {
    const exact = ([forms.zero, forms.one, forms.two] as const)[count]
    if (exact !== undefined) return exact
    this.#rules ??= new Intl.PluralRules(this.languageTag)
    const category = this.#rules.select(count)
    return forms[category] ?? (category === 'two' ? forms.few : undefined) ?? forms.other
  }

  /** Words such as "action.kick" are looked up whole first, then by what follows their last dot. */
  protected select(word: string, cases: Cases) {
    return cases[word] ?? cases[word.slice(word.lastIndexOf('.') + 1)] ?? cases.other
  }
}
