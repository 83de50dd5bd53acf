/** The settings for writing messages: whether links get a preview. */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { saveChoice } from '../../toolkit/save_choice'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import { SettingsCard, SettingsView } from './settings_parts'

/**
 * Used for both reading and storing, which must name the same setting.
 */
const key = 'link_previews'

class ChatSettingsState extends ViewState {
  readonly stored = new Fetched(() => core.getSetting({ key }))
  /**
   * Undefined until the switch is used here. From then on it takes precedence over `stored`, which
   * isn't fetched again.
   */
  @observable accessor chosen: string | undefined = undefined

  override start() {
    this.stored.load()
  }

  /**
   * The core stores texts, so the switch is translated to "on" or "off".
   */
  async switchPreviews(on: boolean) {
    const chosen = on ? 'on' : 'off'
    // if it can't be stored, the core goes on with the former choice, and the switch keeps showing that
    if (await saveChoice(key, chosen)) this.chosen = chosen
  }
}

/**
 * The switch appears once the setting is fetched. Anything but "off" counts as on, including a
 * setting without a value. With "on" stored, switching off sets `chosen` to "off", which wins over
 * the stored text.
 */
const ChatSettings = observer(() => {
  const state = useViewState(() => new ChatSettingsState())
  const l = useL()
  return (
    <SettingsView>
      <WhenFetched fetched={state.stored}>
        {(stored) => (
          <SettingsCard>
            <SwitchRow
              data-key="link-previews"
              title={l.linkPreviewTitle}
              note={l.linkPreviewExplain}
              checked={(state.chosen ?? stored) !== 'off'}
              onChange={(on) => state.switchPreviews(on)}
            />
          </SettingsCard>
        )}
      </WhenFetched>
    </SettingsView>
  )
})

export default ChatSettings
