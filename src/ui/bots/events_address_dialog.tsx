/** Asks for the address that receives an API bot's events. */
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { useAnswer } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

/** The node refuses longer addresses. */
const longestAddress = 500

/** Only https addresses with a full host name and without a password are valid. */
export const isEventsAddress = (address: string) => {
  // without an address, the bot's program fetches its events itself
  if (address === '') return true
  // The order matters: new URL() throws on text it can't parse, so canParse comes first.
  // Whitespace needs its own test, since the URL parser strips it at the ends and removes tabs and
  // line breaks. An address of exactly 500 characters passes, one of 501 doesn't.
  if (address.length > longestAddress || /\s/.test(address) || !URL.canParse(address)) return false
  const { protocol, hostname, username, password } = new URL(address)
  // The protocol includes its colon. The hostname excludes the port, so "localhost" fails for want
  // of a dot, with or without a port.
  return protocol === 'https:' && hostname.includes('.') && username === '' && password === ''
}

interface EventsAddressDialogProps {
  readonly address: string
  readonly save: (address: string) => Promise<void>
  readonly close: () => void
}

const EventsAddressDialog = observer(({ address, save, close }: EventsAddressDialogProps) => {
  const l = useL()
  const answer = useAnswer(save, close)
  // Starts with the current address and keeps the text exactly as typed. The check and the save
  // both trim it, so what is saved is what was checked; only spaces count as empty, which is valid
  // and clears the address.
  const [typed, setTyped] = useState(address)
  const isValid = isEventsAddress(typed.trim())
  return (
    <AppDialog
      title={l.apiBotEventAddress}
      width={480}
      action={{
        key: 'api-event-url-save',
        label: l.actionSave,
        run: () => answer.give(typed.trim()),
        disabled: !isValid,
      }}
      {...answer.progress}
    >
      <p className={dialog.text}>{l.apiBotEventAddressInfo}</p>
      <TextField
        data-key="api-event-url"
        type="url"
        label={l.apiBotEventAddress}
        placeholder="https://"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        error={!isValid}
        helperText={!isValid && l.apiBotEventAddressInvalid}
        autoFocus
        slotProps={{ htmlInput: { autoComplete: 'off' } }}
      />
    </AppDialog>
  )
})

export const askEventsAddress = (address: string, save: (address: string) => Promise<void>) =>
  showDialog<void>((close) => <EventsAddressDialog address={address} save={save} close={() => close()} />)
