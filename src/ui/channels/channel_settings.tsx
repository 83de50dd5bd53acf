/** The dialog with a channel's settings: name, topic and permissions. */
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { observer } from 'mobx-react-lite'
import { type ChannelView, maxTopic } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog, useMarkSaved, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { LimitedField } from '../parts/limited_field'
import { ChannelPermissions } from '../roles/channel_permissions'
import { ChannelSettingsState } from './channel_settings_state'

/** The node refuses longer names. */
const longestName = 100

interface ChannelSettingsProps {
  readonly communityId: string
  readonly channel: ChannelView
  readonly close: () => void
}

/**
 * The fields edit the raw text, and the state trims it when comparing and saving. A space typed
 * after the name `seeds` therefore doesn't count as a change.
 */
const General = observer(({ state }: { readonly state: ChannelSettingsState }) => {
  const l = useL()
  return (
    <>
      <LimitedField
        data-key="channel-name"
        label={l.channelNameLabel}
        longest={longestName}
        {...bindText(state, 'name')}
      />
      <LimitedField
        data-key="channel-topic"
        label={l.channelTopicLabel}
        placeholder={l.channelTopicHint}
        multiline
        minRows={2}
        maxRows={5}
        longest={maxTopic()}
        {...bindText(state, 'topic')}
      />
    </>
  )
})

const ChannelSettings = observer(({ communityId, channel, close }: ChannelSettingsProps) => {
  // The state gets `close` because it closes the dialog itself at the end of a successful save.
  const state = useViewState(() => new ChannelSettingsState(communityId, channel, close))
  const l = useL()
  // The key names the community and the channel, as in `channel:garden/seeds`, so that two
  // channels don't share an entry. The chosen tab and the permissions are not among the listed
  // fields.
  useStored(state, `channel:${communityId}/${channel.channelId}`, ['name', 'topic'])
  const markSaved = useMarkSaved()
  // `changed` covers both tabs. Edited permissions therefore keep the save button enabled after
  // going back to the general tab, and one save writes everything.
  const { tab, busy, changed } = state
  return (
    <AppDialog
      title={l.channelSettingsTitle}
      width={tab === 'general' ? 520 : 720}
      action={{
        key: 'channel-save',
        label: busy ? l.actionSaving : l.actionSave,
        // On the general tab `close` has already been called inside `save` when `markSaved` runs.
        // A save without a truthy result doesn't mark anything.
        run: async () => {
          // on the permissions' tab the dialog stays open
          if (await state.save()) markSaved()
        },
        disabled: !changed,
      }}
      closeLabel={changed ? l.actionCancel : l.actionClose}
      {...state.progress}
    >
      <Tabs
        value={tab}
        aria-label={l.channelSettingsTitle}
        onChange={(_event, chosen: typeof tab) => {
          // The tab decides more than what is shown: the width goes from 520 to 720 for
          // permissions, and `save` looks at the tab to decide whether to close.
          state.tab = chosen
        }}
      >
        <Tab data-key="settings-general" value="general" label={l.channelSettingsGeneral} />
        <Tab data-key="settings-permissions" value="permissions" label={l.permsTitle} />
      </Tabs>
      {tab === 'general' ? <General state={state} /> : <ChannelPermissions state={state.permissions} />}
    </AppDialog>
  )
})

/**
 * The promise from `showDialog` is returned, because the settings action waits for it before it
 * reloads the data.
 */
export const showChannelSettings = (communityId: string, channel: ChannelView) =>
  showDialog((close) => <ChannelSettings communityId={communityId} channel={channel} close={close} />, { wide: true })
