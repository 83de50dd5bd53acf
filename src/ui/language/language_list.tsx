/** The list of languages to choose from. The search finds a language by its own name, its translated name or its code. */
import { computed, observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type Language, languages } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { SearchField } from '../parts/search_field'
import { Flag } from './flag'
import style from './language_list.module.css'

class LanguageListState extends ViewState {
  @observable accessor search = ''

  @computed get found(): readonly Language[] {
    const query = this.search.trim().toLowerCase()
    return languages.filter(
      ({ code, name, translatedName }) =>
        query === '' ||
        name.toLowerCase().includes(query) ||
        tr[translatedName].toLowerCase().includes(query) ||
        code.toLowerCase().startsWith(query),
    )
  }
}

interface LanguageListProps {
  readonly selected: Language
  readonly onChosen: (language: Language) => void
}

export const LanguageList = observer(({ selected, onChosen }: LanguageListProps) => {
  const state = useViewState(() => new LanguageListState())
  const l = useL()
  return (
    <div className={style.list}>
      <SearchField hint={l.languageSearchHint} {...bindText(state, 'search')} />
      <div className={style.rows} role="radiogroup" aria-label={l.languageSettingsTitle}>
        {state.found.map((language) => (
          <label key={language.code} data-key={`language-${language.code}`} className={style.row}>
            <input
              type="radio"
              name="language"
              checked={language.code === selected.code}
              onChange={() => onChosen(language)}
            />
            <span className={style.names}>
              <span lang={language.code.replace('_', '-')} className={style.own}>
                {language.name}
              </span>
              <span className={style.local}>{l[language.translatedName]}</span>
            </span>
            <Flag flag={language.flag} width={32} />
          </label>
        ))}
      </div>
    </div>
  )
})
