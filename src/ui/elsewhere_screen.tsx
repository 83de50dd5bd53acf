/** What stays of a browser's tab when Velwyn was opened in another one: the way to have it here again. */
import { tr } from '../l10n/locales'
import style from './elsewhere_screen.module.css'

export const ElsewhereScreen = () => (
  <main className={style.screen}>
    <a data-key="open-here" href="./" className={style.open}>
      {tr.notifyOpenApp}
    </a>
  </main>
)
