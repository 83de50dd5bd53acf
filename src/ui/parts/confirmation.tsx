/** The question before something that can't be undone. */
import { tr } from '../../l10n/locales'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from './app_dialog'
import dialog from './app_dialog.module.css'

interface Question {
  readonly title: string
  readonly explanation?: string
  readonly yes: string
  /** The action deletes or discards something, so its button is red. */
  readonly danger?: boolean
}

/** Returns true only if the person said yes. */
export const confirm = ({ title, explanation, yes, danger }: Question) =>
  showDialog<boolean>(
    (close) => (
      <AppDialog
        title={title}
        width={420}
        action={{ key: 'confirm-yes', label: yes, run: () => close(true), danger }}
        focusButton
      >
        {explanation && <p className={dialog.text}>{explanation}</p>}
      </AppDialog>
    ),
    // a question is too short for a full page on small screens
    { floating: true },
  )

/** Asks before something that isn't saved is discarded. */
export const confirmDiscard = async () =>
  (await confirm({
    title: tr.leaveUnsavedAsk,
    explanation: tr.leaveUnsavedExplain,
    yes: tr.messageDiscard,
    danger: true,
  })) === true
