/** Choosing another language later: a tap speaks it at once and remembers it. */
import { observer } from 'mobx-react-lite'
import { LanguageChoice } from '../../l10n/language_choice'
import type { Language } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import { LanguageList } from '../language/language_list'
import style from './language_settings.module.css'

const choose = (language: Language) => attempt(() => LanguageChoice.instance.choose(language), tr.saveFailed)

export const LanguageSettings = observer(() => (
  <LanguageList selected={LanguageChoice.instance.value} onChosen={choose} />
))

const LanguageDialog = () => {
  const l = useL()
  return (
    <AppDialog title={l.languageSettingsTitle}>
      <div className={style.list}>
        <LanguageSettings />
      </div>
    </AppDialog>
  )
}

export const showLanguageSettings = () => showDialog(() => <LanguageDialog />)
