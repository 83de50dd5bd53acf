/** The dialog that chooses the channel into which announcements are copied. */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import type { ChannelIds } from '../messages/message_ids'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'

/**
 * Fetches the channels that can receive the announcements, keeps the chosen one as an index, and
 * asks the core to connect the two channels. The dialog's main button calls `follow`, which closes
 * the dialog with true once the core has answered. The button is disabled as long as the index
 * leads to no target.
 */
class FollowDialogState extends FormState {
  readonly targets = new Fetched(() => core.followTargets({ communityId: this.channel.communityId }))
  /** The index of the chosen channel in `targets`. */
  @observable accessor choice = 0

  constructor(
    private readonly channel: ChannelIds,
    private readonly close: (followed: boolean) => void,
  ) {
    super()
  }

  override start() {
    this.targets.load()
  }

  /**
   * Undefined while the targets are still loading, and also when there are none: index 0 of an
   * empty list gives undefined. Both the disabled button and the check in `follow` rely on this.
   */
  get target() {
    return this.targets.value?.[this.choice]
  }

  /**
   * The target is read once, before the request, so a later change of the choice doesn't affect
   * it. Without a target nothing is run.
   */
  follow() {
    const { target, channel } = this
    if (!target) return
    const { communityId, channelId } = channel
    return this.run(async () => {
      await core.followChannel({
        communityId,
        channelId,
        targetCommunityId: target.communityId,
        targetChannelId: target.channelId,
      })
      // Reached only if the core's call succeeds. If it throws, this is skipped and the dialog
      // isn't closed from here.
      this.close(true)
    })
  }
}

interface FollowDialogProps extends ChannelIds {
  readonly name: string
  readonly close: (followed: boolean) => void
}

const FollowDialog = observer(({ communityId, channelId, name, close }: FollowDialogProps) => {
  const state = useViewState(() => new FollowDialogState({ communityId, channelId }, close))
  const l = useL()
  return (
    <AppDialog
      title={l.followTitle(name)}
      width={460}
      action={{ key: 'follow-save', label: l.channelFollow, run: () => state.follow(), disabled: !state.target }}
      {...state.progress}
    >
      <p className={dialog.text}>{l.followExplain(name)}</p>
      <WhenFetched fetched={state.targets} empty={l.followNoTarget}>
        {(targets) => (
          <TextField
            select
            data-key="follow-target"
            label={l.followIntoLabel}
            value={state.choice}
            onChange={({ target }) => {
              // Items have their index as value, because a target is identified by two ids
              // together. `Number` keeps `choice` numeric even if the field gives text: '2'
              // becomes 2.
              state.choice = Number(target.value)
            }}
          >
            {targets.map((target, index) => (
              <MenuItem key={`${target.communityId}/${target.channelId}`} value={index}>
                {l.middleDotPair({ first: target.communityName, second: `#${target.channelName}` })}
              </MenuItem>
            ))}
          </TextField>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/** Returns true if the channel is followed now. */
export const showFollowDialog = (channel: ChannelIds & { readonly name: string }) =>
  showDialog<boolean>((close) => <FollowDialog {...channel} close={close} />)
