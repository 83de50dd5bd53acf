/** Screens for a browser tab in which Velwyn no longer runs, because the program has ended or another tab has taken over. */
import { tr } from '../l10n/locales'
import style from './elsewhere_screen.module.css'

export const EndedScreen = () => (
  <main data-key="program-ended" className={style.screen}>
    <h1 className={style.title}>{tr.programEnded}</h1>
  </main>
)

export const ElsewhereScreen = () => (
  <main className={style.screen}>
    <h1 className={style.title}>{tr.elsewhereTitle}</h1>
    <p className={style.reason}>{tr.elsewhereExplain}</p>
    <a data-key="open-here" href="./" className={style.open}>
      {tr.elsewhereOpenHere}
    </a>
  </main>
)
