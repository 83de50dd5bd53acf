/** Changes the kind of a channel. Its messages stay. */
import KindIcon from '@mui/icons-material/CategoryOutlined'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import type { ChannelContext } from './channel_context'
import { ChannelKindPicker } from './channel_kind_picker'

/**
 * Lets a manager pick another kind for a channel and save it. The choice lives in a state object
 * made for the dialog, apart from the channel itself, so closing without saving changes nothing. A
 * successful save closes the dialog with true, which makes the opener reload the home data.
 */
class KindDialogState extends FormState {
  @observable accessor kind: core.ChannelKind

  constructor(
    private readonly context: ChannelContext,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
    this.kind = context.channel.kind
  }

  save() {
    const { community, channel } = this.context
    return this.run(async () => {
      await core.setChannelKind({
        communityId: community.communityId,
        channelId: channel.channelId,
        kind: this.kind,
      })
      // Reached only if the core call succeeded. When it throws, the dialog isn't closed from here
      // and the choice is kept.
      this.close(true)
    })
  }
}

interface KindDialogProps {
  readonly context: ChannelContext
  readonly close: (saved: boolean) => void
}

const KindDialog = observer(({ context, close }: KindDialogProps) => {
  const state = useViewState(() => new KindDialogState(context, close))
  const l = useL()
  // This is the kind that the channel has now. Save is disabled while the choice equals it, so
  // going from text to forum and back to text disables it again.
  const { name, kind } = context.channel
  return (
    <AppDialog
      title={l.channelKindOf(name)}
      width={460}
      action={{
        key: 'channel-kind-save',
        label: l.actionSave,
        run: () => state.save(),
        disabled: state.kind === kind,
      }}
      {...state.progress}
    >
      <ChannelKindPicker
        value={state.kind}
        onChanged={(chosen) => {
          state.kind = chosen
        }}
      />
    </AppDialog>
  )
})

const changeKind = async (context: ChannelContext) => {
  const saved = await showDialog<boolean>((close) => <KindDialog context={context} close={close} />)
  // Closing the dialog without saving gives no true, and then no reload is needed.
  if (saved) await context.home.data.reload()
}

/**
 * Asks for the right to manage this channel, not the community as the moves do. Voice channels
 * have no choice of kind.
 */
export const channelKindAction = (context: ChannelContext): Action | false =>
  context.community.kind === 'community' &&
  context.channel.canManage &&
  !context.channel.isVoice && {
    key: 'kind',
    label: tr.channelKindTitle,
    icon: <KindIcon />,
    run: () => changeKind(context),
  }
