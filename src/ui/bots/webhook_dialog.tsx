/** The dialog that adds a webhook: asks for its channel and name. */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { ChannelView, WebhookView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { useAnswer } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { LimitedField } from '../parts/limited_field'

/** The node refuses longer names of bots and webhooks. */
export const longestBotName = 32

interface NewWebhook {
  readonly channelId: string
  readonly name: string
}

/**
 * The dialog calls neither `add` nor `close` itself. It hands both to `useAnswer`, and the view
 * that `add` resolves to has the type that `close` takes, so whoever opened the dialog gets the
 * new webhook.
 */
interface WebhookDialogProps {
  readonly channels: readonly ChannelView[]
  readonly add: (webhook: NewWebhook) => Promise<WebhookView>
  readonly close: (added: WebhookView) => void
}

/**
 * Expects `channels` to be filtered already, and an empty list replaces the channel field with an
 * error text. The add button then stays disabled, because nothing else can set `channelId`.
 */
const WebhookDialog = observer(({ channels, add, close }: WebhookDialogProps) => {
  const l = useL()
  const answer = useAnswer(add, close)
  // An empty string means that no channel has been chosen yet. It keeps the select controlled from
  // the first render and the add button disabled.
  const [channelId, setChannelId] = useState('')
  const [typed, setTyped] = useState('')
  // The field shows `typed`, and only the submitted value is trimmed. If the trimmed text went
  // back into the field, the space after "News" would vanish before "News bot" could be finished.
  // A name of spaces only becomes empty here and keeps the button disabled.
  const name = typed.trim()
  return (
    <AppDialog
      title={l.botKindWebhook}
      width={440}
      action={{
        key: 'webhook-add',
        label: l.actionAdd,
        run: () => answer.give({ channelId, name }),
        disabled: channelId === '' || name === '',
      }}
      {...answer.progress}
    >
      <p className={dialog.text}>{l.webhookDialogInfo}</p>
      {channels.length === 0 ? (
        <p className={dialog.error}>{l.webhookNoOpenChannel}</p>
      ) : (
        <TextField
          select
          data-key="webhook-channel"
          label={l.webhookChannelLabel}
          value={channelId}
          onChange={({ target }) => setChannelId(target.value)}
        >
          {channels.map((channel) => (
            <MenuItem key={channel.channelId} value={channel.channelId}>
              #{channel.name}
            </MenuItem>
          ))}
        </TextField>
      )}
      <LimitedField
        data-key="webhook-name"
        label={l.fieldName}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        longest={longestBotName}
      />
    </AppDialog>
  )
})

/**
 * Offers only channels where a webhook can write: text channels that aren't encrypted. The person must be allowed to write
 * there too.
 */
export const askWebhook = (channels: readonly ChannelView[], add: WebhookDialogProps['add']) =>
  showDialog<WebhookView>((close) => (
    <WebhookDialog
      add={add}
      channels={channels.filter(({ encrypted, isVoice, canSend }) => !encrypted && !isVoice && canSend)}
      close={close}
    />
  ))
