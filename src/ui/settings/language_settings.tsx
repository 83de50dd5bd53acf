/** The language setting. A choice takes effect at once. */
import { observer } from 'mobx-react-lite'
import { LanguageChoice } from '../../l10n/language_choice'
import type { Language } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { attempt } from '../../toolkit/attempt'
import { LanguageList } from '../language/language_list'
import { SettingsView } from './settings_parts'

/**
 * Hands the chosen language to the shared LanguageChoice, with a text for the case that this
 * fails. The list takes its selection from the same instance, so the page keeps no copy.
 */
const choose = (language: Language) => attempt(() => LanguageChoice.instance.choose(language), tr.saveFailed)

const LanguageSettings = observer(() => (
  <SettingsView>
    <LanguageList selected={LanguageChoice.instance.value} onChosen={choose} />
  </SettingsView>
))

export default LanguageSettings
