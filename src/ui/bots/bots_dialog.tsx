/** The dialog that lists a community's bots and webhooks with their state, and adds, changes and removes them. */
import AddIcon from '@mui/icons-material/AddRounded'
import ApiIcon from '@mui/icons-material/ApiRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import RobotIcon from '@mui/icons-material/SmartToyRounded'
import TerminalIcon from '@mui/icons-material/TerminalRounded'
import WebhookIcon from '@mui/icons-material/WebhookRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import type { BotView, CommunityView } from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showDialog } from '../../toolkit/launchers'
import { showMenu } from '../../toolkit/menu'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { IconAction } from '../parts/icon_action'
import { WhenFetched } from '../parts/when_fetched'
import { BotTag } from './bot_tag'
import style from './bots_dialog.module.css'
import { BotsDialogState } from './bots_dialog_state'

/**
 * Draws the bot list, its menus and its status texts around one BotsDialogState, which the dialog
 * creates and hands to the rows. Menu items and clicks on a row's words call methods of that
 * state, and the components keep no state of their own. When the state's list or error changes,
 * the observer components draw again from the new values. What a row shows and what its menu
 * offers are decided by the bot's kind, together with its error, connection and access fields.
 */
interface StateProps {
  readonly state: BotsDialogState
}

/**
 * The Record type demands an icon for each kind in BotView, so a kind added to the core's type
 * doesn't compile until it has one here.
 */
const icons: Readonly<Record<BotView['kind'], typeof RobotIcon>> = {
  node: RobotIcon,
  webhook: WebhookIcon,
  external: TerminalIcon,
  api: ApiIcon,
}

/**
 * Used for both the menu's edit action and the clickable words of a row, so the two ways into the
 * editor appear for the same bots.
 */
const isMadeOfBlocks = ({ kind }: BotView) => kind === 'node'

/** It reads encrypted channels only if the owner allows it. External bots have keys of their own, and webhooks read nothing. */
const needsAccess = ({ kind }: BotView) => kind === 'node' || kind === 'api'

/**
 * Called on each click of the add button, so it reads offersApi at that moment. Until the state
 * knows that the node accepts API bots, the last entry is false and not an action, and actionsOf
 * returns a list of actions alone.
 */
const addActions = (state: BotsDialogState): readonly Action[] =>
  actionsOf(
    {
      key: 'bot-add-node',
      label: tr.botKindBlocks,
      detail: tr.botStartFromTemplate,
      icon: <RobotIcon />,
      run: () => state.addFromBlocks(),
    },
    {
      key: 'bot-add-webhook',
      label: tr.botKindWebhook,
      detail: tr.botKindWebhookDescription,
      icon: <WebhookIcon />,
      run: () => state.addWebhook(),
    },
    {
      key: 'bot-add-external',
      label: tr.botKindExternal,
      detail: tr.botKindExternalDescription,
      icon: <TerminalIcon />,
      run: () => state.addExternalBot(),
    },
    state.offersApi && {
      key: 'bot-add-api',
      label: tr.botKindApi,
      detail: tr.botKindApiDescription,
      icon: <ApiIcon />,
      run: () => state.addApiBot(),
    },
  )

/**
 * Entries that don't apply are false. For the community's owner, a 'node' bot gets edit, access
 * and remove, and an 'api' bot gets access, events address, new token, direct messages and remove.
 * Someone who isn't the owner gets the same without access. A webhook gets reset and remove, and
 * an external bot only remove.
 */
const botActions = (state: BotsDialogState, bot: BotView): readonly Action[] => {
  const { id, kind, dmsAllowed } = bot
  const isApiBot = kind === 'api'
  return actionsOf(
    isMadeOfBlocks(bot) && { key: 'edit', label: tr.messageEdit, run: () => state.edit(bot) },
    needsAccess(bot) &&
      state.community.isOwner && {
        key: 'access',
        label: tr.botEncryptedChannelsAction,
        run: () => state.chooseChannels(bot),
      },
    isApiBot && {
      key: `api-events-${id}`,
      label: tr.apiBotEventAddressAction,
      run: () => state.setEventsAddress(bot),
    },
    isApiBot && { key: `api-token-${id}`, label: tr.apiBotNewToken, run: () => state.renewToken(bot) },
    isApiBot && {
      key: `api-dms-${id}`,
      label: tr.botAcceptsDirectMessages,
      checked: dmsAllowed,
      run: () => state.toggleDirectMessages(bot),
    },
    kind === 'webhook' && { key: 'reset', label: tr.botNewAddress, run: () => state.renewAddress(bot) },
    { key: 'remove', label: tr.botRemoveAction, run: () => state.remove(bot), danger: true },
  )
}

/**
 * An error comes before everything else, so the switch below describes only bots without one. The
 * text is built from the l that the row passes in.
 */
const stateTextOf = (l: L, bot: BotView) => {
  const { kind, error, running, connected, webhookChannel, apiEvents, apiError, dmsAllowed } = bot
  // an external bot with an error isn't paused: it was removed for good
  if (error !== '') return kind === 'external' ? errorText(error) : l.botPausedReason(errorText(error))
  // There is no default case: each of the four kinds returns a text of its own, and a new kind
  // needs a case here.
  switch (kind) {
    case 'webhook':
      return l.webhookIntoChannel(webhookChannel)
    case 'external':
      return l.externalBotStatus
    case 'api': {
      // The connection is checked before the delivery error, so a bot that isn't connected reads
      // as starting even if apiError is set.
      if (!connected) return l.botServerStarting
      if (apiError !== '') return l.apiBotDeliveryFailed(errorText(apiError))
      // An empty apiEvents isn't a fault: it means that the bot's program fetches its events
      // itself, and that an address is optional.
      const events = apiEvents === '' ? l.apiBotProgramFetches : l.apiBotEventsGoTo(apiEvents)
      return dmsAllowed ? `${events} · ${l.botTakesDirectMessages}` : events
    }
    case 'node':
      // Two flags give three texts: not running is off, whatever connected says; running but not
      // connected is starting; both together is running.
      if (!running) return l.botServerOff
      return connected ? l.botServerRunning : l.botServerStarting
  }
}

const BotRow = observer(({ state, bot }: StateProps & { readonly bot: BotView }) => {
  const l = useL()
  const { id, name, kind, error, apiError, readableChannels } = bot
  const Icon = icons[kind]
  // Without readable channels the second entry is false, and filter(Boolean) drops it before the
  // join, so no separator is left at the end. With the channels "news" and "help", the row shows
  // the state text, the dot, and then the text about "news, help".
  const status = [stateTextOf(l, bot), readableChannels.length > 0 && l.botReadsChannels(readableChannels.join(', '))]
  // Built once, because the same words go into a button for a bot with editable rules and into a
  // plain div for the others. Either of the two errors is enough for the fault style.
  const words = (
    <>
      <span className={style.name}>
        <span className={style.nameText}>{name}</span>
        <BotTag kind={kind === 'webhook' ? kind : 'bot'} />
      </span>
      <span className={error === '' && apiError === '' ? style.status : style.fault}>
        {status.filter(Boolean).join(' · ')}
      </span>
    </>
  )
  return (
    <li data-key={`bot-${id}`} className={style.bot}>
      <Icon className={style.icon} />
      {isMadeOfBlocks(bot) ? (
        <button type="button" className={style.words} onClick={() => state.edit(bot)}>
          {words}
        </button>
      ) : (
        <div className={style.words}>{words}</div>
      )}
      <IconAction
        data-key="bot-menu"
        label={l.botActionsFor(name)}
        onClick={({ currentTarget }) => showMenu(currentTarget, botActions(state, bot), name)}
      >
        <MoreIcon />
      </IconAction>
    </li>
  )
})

/** Whether to tell the owner how bots get access to encrypted channels: there are such channels, and a bot reads none. */
const showsAccessHint = ({ isOwner, channels }: CommunityView, bots: readonly BotView[]) =>
  isOwner &&
  channels.some(({ encrypted, isVoice }) => encrypted && !isVoice) &&
  bots.some((bot) => needsAccess(bot) && bot.readableChannels.length === 0)

const BotsDialog = observer(({ community }: { readonly community: CommunityView }) => {
  const state = useViewState(() => new BotsDialogState(community))
  const l = useL()
  // The add button waits for a first value of the list. An empty list is a value too, so it
  // enables the button. The access hint sits inside WhenFetched because it needs the fetched bots.
  return (
    <AppDialog title={l.botsTitle} width={560} error={state.error}>
      <div className={style.head}>
        <p className={dialog.text}>{community.name}</p>
        <Button
          data-key="bot-add"
          variant="contained"
          startIcon={<AddIcon />}
          disabled={state.bots.value === undefined}
          onClick={({ currentTarget }) => showMenu(currentTarget, addActions(state))}
        >
          {l.actionAdd}
        </Button>
      </div>
      <p className={dialog.note}>{l.botsIntro}</p>
      <WhenFetched fetched={state.bots} empty={l.botsEmpty}>
        {(bots) => (
          <>
            <ul className={style.bots}>
              {bots.map((bot) => (
                <BotRow key={bot.id} state={state} bot={bot} />
              ))}
            </ul>
            {showsAccessHint(community, bots) && <p className={dialog.note}>{l.botAccessExplain}</p>}
          </>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/**
 * The dialog gives no answer; the menu action only awaits what showDialog returns.
 */
export const showBotsDialog = (community: CommunityView) => showDialog(() => <BotsDialog community={community} />)
