/** Shows new secrets of a bot, such as its token. They are never shown again. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { IconAction } from '../parts/icon_action'
import style from './secrets_dialog.module.css'

interface Secret {
  readonly key: string
  readonly label: string
  readonly value: string
}

interface Secrets {
  readonly title: string
  readonly explanation: string
  /** Says which former secrets no longer work. */
  readonly warning?: string
  readonly secrets: readonly Secret[]
}

const SecretRow = ({ secret: { key, label, value } }: { readonly secret: Secret }) => {
  const l = useL()
  const copy = async () => {
    if (await attempt(() => navigator.clipboard.writeText(value))) showNotice(l.apiBotCopied(label))
  }
  return (
    <div>
      <h3 className={style.label}>{label}</h3>
      <div className={style.row}>
        <code data-key={key} className={`${dialog.toCopy} ${style.value}`}>
          {value}
        </code>
        <IconAction data-key={`${key}-copy`} label={l.apiBotCopyValue(label)} onClick={copy}>
          <CopyIcon sx={{ fontSize: 18 }} />
        </IconAction>
      </div>
    </div>
  )
}

const SecretsDialog = ({ title, explanation, warning, secrets }: Secrets) => (
  <AppDialog title={title} width={520} focusButton>
    {warning !== undefined && <p className={dialog.error}>{warning}</p>}
    <p className={dialog.text}>{explanation}</p>
    {secrets.map((secret) => (
      <SecretRow key={secret.key} secret={secret} />
    ))}
  </AppDialog>
)

/** Only the dialog's button closes it, so that no secret is lost by mistake. */
export const showSecrets = (secrets: Secrets) => showDialog(() => <SecretsDialog {...secrets} />, { stays: true })
