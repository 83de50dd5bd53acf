/**
 * The settings of a community's AFK channel: which channel it is, and after how many idle minutes people in voice channels are
 * moved there.
 */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { choicesIncluding } from '../parts/choices_including'
import { WhenFetched } from '../parts/when_fetched'

/**
 * Loads the AFK settings into editable copies and writes them back when the person saves.
 * `AfkDialogState` keeps the loaded settings in `settings` and the edits in `channel` and
 * `minutes`, so that `save` can compare the two. The result travels through `close`: true after
 * the core has stored a change, false if there was nothing to store. `showAfkDialog` hands that
 * answer to its caller.
 */
type Close = (saved: boolean) => void

class AfkDialogState extends FormState {
  readonly settings = new Fetched(() => core.afkSettings({ communityId: this.community.communityId }), tr.afkLoadFailed)
  @observable accessor channel = ''
  /** 0: nobody is moved. */
  @observable accessor minutes = 0

  constructor(
    private readonly community: core.CommunityView,
    private readonly close: Close,
  ) {
    super()
  }

  override async start() {
    const settings = await this.settings.load()
    // Without loaded settings, the fields keep their initial values, and the empty `channel` keeps
    // `canSave` false.
    if (!settings) return
    this.channel = settings.afkChannel
    this.minutes = settings.idleMinutes
  }

  get voiceChannels() {
    return this.community.channels.filter(({ isVoice }) => isVoice)
  }

  /**
   * Saving needs loaded settings, the right to edit them and a chosen channel. An empty channel is
   * refused even with 0 minutes, so moving people is turned off through the minutes, not by
   * clearing the channel.
   */
  get canSave() {
    return this.settings.value?.canEdit === true && this.channel !== ''
  }

  save() {
    const { afkChannel, idleMinutes } = this.settings.value ?? {}
    const { channel, minutes } = this
    // Unchanged values close the dialog without a request. If 10 minutes are stored and the person
    // picks 15 and then 10 again, with the same channel, this gives false, and the caller shows no
    // notice. The check reads the loaded settings, so they must not be altered while editing.
    if (channel === afkChannel && minutes === idleMinutes) return this.close(false)
    const { communityId } = this.community
    return this.run(async () => {
      await core.setAfk({ communityId, channelId: channel, idleMinutes: minutes })
      // Reached only after the core has accepted the settings. If the request fails, this line is
      // skipped, so the caller isn't told that something was saved.
      this.close(true)
    }, tr.afkSaveFailed)
  }
}

interface AfkDialogProps {
  readonly community: core.CommunityView
  readonly close: Close
}

const AfkDialog = observer(({ community, close }: AfkDialogProps) => {
  const state = useViewState(() => new AfkDialogState(community, close))
  const l = useL()
  // A community without voice channels gets an explanation instead of the fields, and no save
  // button, since there is nothing to choose.
  const { minutes, voiceChannels, canSave } = state
  return (
    <AppDialog
      title={l.afkChannelLabel}
      width={460}
      action={
        voiceChannels.length > 0
          ? { key: 'afk-save', label: l.actionSave, run: () => state.save(), disabled: !canSave }
          : undefined
      }
      {...state.progress}
    >
      <WhenFetched fetched={state.settings}>
        {({ minuteChoices, canEdit }) =>
          voiceChannels.length === 0 ? (
            <p data-key="afk-no-voice" className={dialog.text}>
              {l.afkNoVoiceChannels}
            </p>
          ) : (
            <>
              <p className={dialog.text}>{l.afkExplanation}</p>
              <TextField
                select
                data-key="afk-channel"
                label={l.afkChannelLabel}
                {...bindText(state, 'channel')}
                disabled={!canEdit}
              >
                {voiceChannels.map(({ channelId, name }) => (
                  <MenuItem key={channelId} value={channelId}>
                    {name}
                  </MenuItem>
                ))}
              </TextField>
              <TextField
                select
                data-key="afk-minutes"
                label={l.afkMoveAfterLabel}
                value={minutes}
                disabled={!canEdit}
                onChange={({ target }) => {
                  // `save` compares the minutes strictly with the loaded number, so a string such
                  // as "10" would count as a change.
                  state.minutes = Number(target.value)
                }}
              >
                {choicesIncluding(minuteChoices, minutes).map((choice) => (
                  <MenuItem key={choice} value={choice}>
                    {choice === 0 ? l.communityStorageNever : l.unitMinutes(choice)}
                  </MenuItem>
                ))}
              </TextField>
            </>
          )
        }
      </WhenFetched>
    </AppDialog>
  )
})

export const showAfkDialog = (community: core.CommunityView) =>
  showDialog<boolean>((close) => <AfkDialog community={community} close={close} />)
