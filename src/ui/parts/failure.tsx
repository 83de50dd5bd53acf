/** The reason why something failed, shown below it. */
import dialog from './app_dialog.module.css'

export const Failure = ({ text }: { readonly text: string | undefined }) =>
  text !== undefined && (
    <p role="alert" className={dialog.error}>
      {text}
    </p>
  )
