/** The dialog in which the owner chooses the encrypted channels that a bot may read. The server can then read them too. */
import WarningIcon from '@mui/icons-material/WarningAmberRounded'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import style from './access_dialog.module.css'

interface BotOfCommunity {
  readonly communityId: string
  readonly bot: core.BotView
}

class AccessDialogState extends FormState {
  readonly channels: Fetched<readonly core.ChannelChoice[]>
  readonly #ids: { readonly communityId: string; readonly botId: string }

  constructor({ communityId, bot }: BotOfCommunity) {
    super()
    this.#ids = { communityId, botId: bot.id }
    this.channels = new Fetched(() => core.botChannels(this.#ids))
  }

  override start() {
    this.channels.load()
  }

  async allow({ channelId, name }: core.ChannelChoice, allowed: boolean) {
    if (allowed && !(await confirmReading(name))) return
    await this.run(async () => {
      await core.setBotChannelAccess({ ...this.#ids, channelId, allowed })
      await this.channels.refresh()
    })
  }
}

const ReadingQuestion = ({ channel, close }: { readonly channel: string; readonly close: (yes: boolean) => void }) => {
  const l = useL()
  return (
    <AppDialog
      title={l.botAccessConfirmTitle(channel)}
      width={440}
      action={{ key: 'bot-access-confirm', label: l.botAccessLetRead, run: () => close(true) }}
    >
      <div data-key="bot-access-warning" className={style.warning}>
        <WarningIcon role="img" aria-label={l.botAccessWarning} color="warning" />
        <p className={dialog.text}>{l.botAccessServerReads}</p>
      </div>
    </AppDialog>
  )
}

const confirmReading = (channel: string) =>
  showDialog<boolean>((close) => <ReadingQuestion channel={channel} close={close} />, { floating: true })

const AccessDialog = observer((props: BotOfCommunity) => {
  const state = useViewState(() => new AccessDialogState(props))
  const l = useL()
  return (
    <AppDialog title={l.botAccessTitle(props.bot.name)} width={460} error={state.error}>
      <p className={dialog.note}>{l.botAccessExplain}</p>
      <WhenFetched fetched={state.channels} empty={l.botAccessNoEncrypted}>
        {(channels) => (
          <div className={style.channels}>
            {channels.map((channel) => (
              <SwitchRow
                key={channel.channelId}
                data-key={`bot-access-${channel.channelId}`}
                title={`#${channel.name}`}
                checked={channel.allowed}
                onChange={(allowed) => state.allow(channel, allowed)}
              />
            ))}
          </div>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/**
 * A bot made of blocks can write only in channels that it may read. So this asks the owner to allow each encrypted channel that
 * the bot's rules name. Returns false if the owner refuses one.
 */
export const allowNamedChannels = async (
  ids: { readonly communityId: string; readonly botId: string },
  rules: string,
) => {
  for (const { channelId, name, allowed } of await core.botChannels(ids)) {
    if (allowed || !rules.includes(`#${channelId}`)) continue
    if (!(await confirmReading(name))) return false
    await core.setBotChannelAccess({ ...ids, channelId, allowed: true })
  }
  return true
}

export const showAccessDialog = (props: BotOfCommunity) => showDialog(() => <AccessDialog {...props} />)
