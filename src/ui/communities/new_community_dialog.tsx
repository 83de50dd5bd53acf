/** The dialog that creates a community with a first channel. */
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import type { ChannelIds } from '../messages/message_ids'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

type Close = (made: ChannelIds) => void

/** The name is the same in every language: new members see the channel of this name first. */
const firstChannel = { name: 'general', encrypted: true, isPrivate: false, roleIds: [] }

class NewCommunityDialogState extends FormState {
  @observable accessor name = ''
  /** Set if the community was created but its channel wasn't: the next attempt uses the same community. */
  #communityId: string | undefined

  constructor(private readonly close: Close) {
    super()
  }

  create() {
    return this.run(async () => {
      this.#communityId ??= await core.createCommunity({ name: this.name.trim() })
      const communityId = this.#communityId
      this.close({ communityId, channelId: await core.createChannel({ communityId, ...firstChannel }) })
    }, tr.communityCreateFailed)
  }
}

const NewCommunityDialog = observer(({ close }: { readonly close: Close }) => {
  const state = useViewState(() => new NewCommunityDialogState(close))
  const l = useL()
  return (
    <AppDialog
      title={l.communityCreateTitle}
      width={372}
      action={{
        key: 'community-create',
        label: l.communityCreateConfirm,
        run: () => state.create(),
        disabled: state.name.trim() === '',
      }}
      {...state.progress}
    >
      <p className={dialog.text}>{l.communityCreateExplain}</p>
      <TextField
        data-key="community-name"
        label={l.thingNameLabel}
        {...bindText(state, 'name')}
        autoFocus
        autoComplete="off"
      />
    </AppDialog>
  )
})

/** Returns the ids of the community and its first channel. */
export const showNewCommunityDialog = () =>
  showDialog<ChannelIds>((close) => <NewCommunityDialog close={close} />, { floating: true })
