/** The language of the application. The person's choice is stored in a small file of the data directory. */
import { observableRef } from 'mobx'
import { writeStartFile } from '../platform/host'
import { environmentValue, startData } from '../platform/start_data'
import type { L } from './gen/l'
import { type Language, languageByCode, systemLanguage } from './languages'
import { loadL, setTr } from './locales'

export class LanguageChoice {
  static readonly instance = new LanguageChoice()

  /** The current language. It only changes when the texts of the new one are loaded. */
  @observableRef accessor value: Language = systemLanguage([])
  @observableRef accessor messages: L | undefined = undefined
  /** The language that was chosen last. Its texts may still be loading. */
  @observableRef accessor wanted = this.value

  get hasSavedFile() {
    return startData().files.language !== undefined
  }

  /** Uses the language that the environment names, else the stored one, else that of the system. */
  async load() {
    const code = environmentValue('VELWYN_LANGUAGE') ?? startData().files.language?.trim()
    await this.use(languageByCode(code) ?? systemLanguage(navigator.languages))
  }

  /** Changes the language without storing it. */
  async use(language: Language) {
    this.wanted = language
    const messages = await loadL(language.code)
    // race: if another language was chosen while the texts were loading, that one counts
    if (this.wanted !== language) return
    setTr(messages)
    document.documentElement.lang = messages.languageTag
    this.value = language
    this.messages = messages
  }

  /** Stores a language, then changes to it. If it can't be stored, nothing changes. */
  async choose(language: Language) {
    await writeStartFile('language', language.code)
    await this.use(language)
  }
}
