/** The language that the person chose, remembered in a small file of the data directory. */
import { observableRef } from 'mobx'
import { writeFile } from '../platform/host'
import { environmentValue, startData } from '../platform/start_data'
import type { L } from './gen/l'
import { type Language, languageByCode, systemLanguage } from './languages'
import { loadL, setTr } from './locales'

export class LanguageChoice {
  static readonly instance = new LanguageChoice()

  /** Its texts are always loaded: they change together with it. */
  @observableRef accessor value: Language = systemLanguage([])
  @observableRef accessor messages: L | undefined = undefined
  /** What was chosen last, also while its texts still load. */
  @observableRef accessor wanted = this.value

  get hasSavedFile() {
    return startData().files.language !== undefined
  }

  /** The environment decides, else the file, else the system. */
  async load() {
    const code = environmentValue('VELWYN_LANGUAGE') ?? startData().files.language?.trim()
    await this.use(languageByCode(code) ?? systemLanguage(navigator.languages))
  }

  /** Speaks a language without remembering it. */
  async use(language: Language) {
    this.wanted = language
    const messages = await loadL(language.code)
    // of two quick choices the later one counts, whichever texts arrive first
    if (this.wanted !== language) return
    setTr(messages)
    document.documentElement.lang = messages.languageTag
    this.value = language
    this.messages = messages
  }

  /** Remembers a language, then speaks it; when it can't be stored nothing changes. */
  async choose(language: Language) {
    await writeFile('language', language.code)
    await this.use(language)
  }
}
