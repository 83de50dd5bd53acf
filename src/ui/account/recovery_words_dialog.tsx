/** Shows the recovery words again, from the settings. */
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import style from './recovery_words_dialog.module.css'

const RecoveryWordsDialog = ({ words }: { readonly words: readonly string[] }) => {
  const l = useL()
  return (
    <AppDialog title={l.recoveryShowTitle} width={420} focusButton>
      <p className={dialog.error}>{l.recoveryShowWarning}</p>
      <ol className={style.words} data-key="recovery-word-list">
        {words.map((word, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a word may come twice, and none ever moves
          <li key={i}>
            {i + 1}. {word}
          </li>
        ))}
      </ol>
    </AppDialog>
  )
}

export const showRecoveryWordsDialog = (words: readonly string[]) =>
  showDialog<void>(() => <RecoveryWordsDialog words={words} />)
