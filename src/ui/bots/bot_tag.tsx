/** The tag next to the name of a bot or webhook. */
import { useL } from '../../l10n/use_l'
import style from './bot_tag.module.css'

/** `kind` is empty for people. */
export const BotTag = ({ kind }: { readonly kind: string }) => {
  const l = useL()
  if (kind === '') return null
  const isWebhook = kind === 'webhook'
  return (
    <span role="img" aria-label={isWebhook ? l.botKindWebhook : l.botMark} className={style.tag}>
      {isWebhook ? l.webhookMark : l.botBadge}
    </span>
  )
}
