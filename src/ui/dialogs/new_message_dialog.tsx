/** Starts a conversation with one or more people, by their addresses. */
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../app_dialog'
import style from './dialogs.module.css'

export interface NewConversation {
  readonly addresses: readonly string[]
  /** Of a group; may be empty. */
  readonly name: string
}

const NewMessageDialog = ({ close }: { readonly close: (conversation?: NewConversation) => void }) => {
  const l = useL()
  const [people, setPeople] = useState('')
  const [name, setName] = useState('')
  const addresses = people.split(/[\s,;]+/).filter(Boolean)
  return (
    <AppDialog
      title={l.conversationNewTitle}
      onSubmit={() => {
        if (addresses.length > 0) close({ addresses, name: name.trim() })
      }}
      actions={
        <>
          <Button onClick={() => close()}>{l.actionCancel}</Button>
          <Button type="submit" data-key="conversation-start" variant="contained" disabled={addresses.length === 0}>
            {l.conversationNewStart}
          </Button>
        </>
      }
    >
      <div className={style.medium}>
        <TextField
          data-key="conversation-addresses"
          label={l.conversationNewAddresses}
          placeholder={l.conversationNewAddressHint}
          value={people}
          onChange={({ target }) => setPeople(target.value)}
          multiline
          maxRows={4}
          autoFocus
          slotProps={{ htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } }}
        />
        <TextField
          data-key="conversation-name"
          label={l.conversationNewGroupName}
          value={name}
          onChange={({ target }) => setName(target.value)}
          autoComplete="off"
        />
        <p className={style.note}>{l.conversationNewExplain}</p>
      </div>
    </AppDialog>
  )
}

export const showNewMessageDialog = () => showDialog<NewConversation>((close) => <NewMessageDialog close={close} />)
