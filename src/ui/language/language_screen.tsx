/** The first screen after the installation. A choice changes the screen's own language at once; "Continue" confirms it. */
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { LanguageChoice } from '../../l10n/language_choice'
import type { Language } from '../../l10n/languages'
import { useL } from '../../l10n/use_l'
import { LanguageList } from './language_list'
import style from './language_screen.module.css'

export const LanguageScreen = observer(({ onContinue }: { onContinue: (language: Language) => void }) => {
  const choice = LanguageChoice.instance
  const l = useL()
  return (
    <main className={style.screen}>
      <h1 className={style.title}>{l.languageScreenTitle}</h1>
      <p className={style.subtitle}>{l.languageScreenSubtitle}</p>
      <LanguageList selected={choice.wanted} onChosen={(language) => choice.use(language)} />
      <Button data-key="language-continue" variant="contained" onClick={() => onContinue(choice.wanted)}>
        {l.languageScreenContinue}
      </Button>
    </main>
  )
})
