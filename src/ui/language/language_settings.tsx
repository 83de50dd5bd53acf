/** Choosing another language later: a tap speaks it at once and remembers it. */
import { observer } from 'mobx-react-lite'
import { LanguageChoice } from '../../l10n/language_choice'
import type { Language } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import { LanguageList } from './language_list'

const choose = (language: Language) => attempt(() => LanguageChoice.instance.choose(language), tr.saveFailed)

const LanguageSettings = observer(() => {
  const l = useL()
  return (
    <AppDialog title={l.languageSettingsTitle} width={440} height={560}>
      <LanguageList selected={LanguageChoice.instance.value} onChosen={choose} />
    </AppDialog>
  )
})

export const showLanguageSettings = () => showDialog(() => <LanguageSettings />)
