/** The dialog that starts a conversation with one or more people. Known people are found by name, others by their address. */
import TextField from '@mui/material/TextField'
import { computed, observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { ChoiceChip } from '../parts/choice_chip'
import style from './new_message_dialog.module.css'

type Close = (conversationId: string) => void

interface Person {
  readonly userId: string
  readonly name: string
}

/** Without the token of an earlier answer, the core sends the whole list. */
const noToken = ''

/** Finds friends and the members of these communities, without bots. */
const findKnown = async (communityIds: readonly string[]): Promise<readonly Person[]> => {
  const [friends = [], ...updates] = await Promise.all([
    quietly(core.friends()),
    ...communityIds.map((communityId) => quietly(core.membersUpdate({ communityId, token: noToken }))),
  ])
  const members = updates.flatMap((update) => update?.members ?? []).filter((one) => !one.isSelf && one.botKind === '')
  const names = new Map(members.map(({ userId, name }) => [userId, name]))
  for (const { id, name, relation } of friends) if (relation === 'friend') names.set(id, name)
  return [...names].map(([userId, name]) => ({ userId, name }))
}

/** Further people are offered when their name is typed. */
const mostOffered = 12

class NewMessageDialogState extends FormState {
  /** The text of the field: addresses, or the beginning of a name. */
  @observable accessor typed = ''
  /** The name of a group, or empty. */
  @observable accessor name = ''

  @observableRef private accessor known: readonly Person[] = []
  @observableRef accessor chosen: readonly Person[] = []

  constructor(
    private readonly communityIds: readonly string[],
    private readonly close: Close,
  ) {
    super()
  }

  override async start() {
    this.known = await findKnown(this.communityIds)
  }

  /** If the person typed a name and chose nobody, it is here too: the core refuses it, and says what an address looks like. */
  @computed get addresses() {
    return this.typed.split(/[\s,;]+/).filter(Boolean)
  }

  /** Only addresses contain "::". */
  get #isName() {
    return !this.typed.includes('::')
  }

  @computed get offered() {
    const namePart = this.#isName ? this.typed.trim().toLowerCase() : ''
    const others = this.known.filter((one) => !this.chosen.includes(one) && one.name.toLowerCase().includes(namePart))
    return [...this.chosen, ...others.slice(0, mostOffered)]
  }

  toggle(one: Person) {
    const isChosen = this.chosen.includes(one)
    this.chosen = isChosen ? this.chosen.filter((other) => other !== one) : [...this.chosen, one]
    if (this.#isName) this.typed = ''
  }

  begin() {
    const { name, chosen } = this
    return this.run(async () => {
      const profiles = await Promise.all(chosen.map(({ userId }) => core.profile({ userId })))
      const addresses = [...profiles.map(({ address }) => address), ...this.addresses]
      const { conversationId } = await core.startConversation({ addresses, name: name.trim() })
      this.close(conversationId)
    })
  }
}

interface NewMessageDialogProps {
  readonly communityIds: readonly string[]
  readonly close: Close
}

const NewMessageDialog = observer(({ communityIds, close }: NewMessageDialogProps) => {
  const state = useViewState(() => new NewMessageDialogState(communityIds, close))
  const l = useL()
  const { addresses, chosen, offered } = state
  return (
    <AppDialog
      title={l.conversationNewTitle}
      width={460}
      action={{
        key: 'conversation-start',
        label: l.conversationNewStart,
        run: () => state.begin(),
        disabled: addresses.length + chosen.length === 0,
      }}
      {...state.progress}
    >
      <TextField
        data-key="conversation-addresses"
        label={l.conversationNewAddresses}
        placeholder={l.conversationNewAddressHint}
        {...bindText(state, 'typed')}
        multiline
        maxRows={4}
        autoFocus
        slotProps={{ htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } }}
      />
      {offered.length > 0 && (
        <div className={style.people}>
          {offered.map((one) => (
            <ChoiceChip
              key={one.userId}
              label={one.name}
              chosen={chosen.includes(one)}
              choose={() => state.toggle(one)}
            />
          ))}
        </div>
      )}
      <TextField
        data-key="conversation-name"
        label={l.conversationNewGroupName}
        {...bindText(state, 'name')}
        autoComplete="off"
      />
      <p className={dialog.note}>{l.conversationNewExplain}</p>
    </AppDialog>
  )
})

/** Returns the id of the new conversation, or undefined if the person cancels. */
export const showNewMessageDialog = (communityIds: readonly string[] = []) =>
  showDialog<string>((close) => <NewMessageDialog communityIds={communityIds} close={close} />)
