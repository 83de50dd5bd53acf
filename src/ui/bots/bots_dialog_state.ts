/** State of the dialog with a community's bots. Every change reloads the list. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { confirm } from '../parts/confirmation'
import { askName } from '../parts/name_dialog'
import { showAccessDialog } from './access_dialog'
import { showBotEditor } from './bot_editor'
import { askEventsAddress } from './events_address_dialog'
import { showSecrets } from './secrets_dialog'
import { showTemplatePicker } from './template_picker'
import { askWebhook, longestBotName } from './webhook_dialog'

/**
 * Keeps a community's bot list and carries out the changes that the dialog offers, by way of the
 * core. Adding a webhook, external bot or API bot, or setting an events address, hands a save
 * callback to a dialog and refreshes the list afterwards. Editing, resetting, toggling and
 * removing go through #runAndRefresh, which refreshes even after a failure. Secrets that the core
 * returns go straight to a secrets dialog and aren't stored here. The first load of the list
 * happens in start(), not in the constructor.
 */
export class BotsDialogState extends FormState {
  readonly bots: Fetched<readonly core.BotView[]>
  /** The community's node accepts API bots. */
  @observable accessor offersApi = false

  constructor(readonly community: core.CommunityView) {
    super()
    // Passed as a function, so that each load and refresh can ask the core again for the same
    // community.
    this.bots = new Fetched(() => core.bots(community))
  }

  override async start() {
    // Not awaited, so the subscription and the question about API bots don't wait for the list.
    this.bots.load()
    // Refreshes on the core's 'bots' events too, not only after changes made through this object.
    this.own(onCoreEvent('bots', () => this.bots.refresh()))
    // A null or undefined answer counts as no, which keeps the API entry out of the add menu.
    this.offersApi = (await quietly(core.apiBotsAvailable(this.community))) ?? false
  }

  /** Creates a bot from a template and opens it in the editor, since templates usually need changes. */
  async addFromBlocks() {
    const template = await showTemplatePicker()
    if (!template) return
    await this.#runAndRefresh(async (communityId) => {
      const botId = await core.createNodeBot({ communityId, rules: template.rules })
      // createNodeBot returns only an id, but the editor needs a whole BotView, so the bots are
      // fetched here directly. If the new bot isn't among them, no editor opens, but the refresh
      // that follows still runs.
      const bot = (await core.bots({ communityId })).find(({ id }) => id === botId)
      if (bot) await this.#openEditor(bot, template.rules)
    })
  }

  async addWebhook() {
    const { communityId, channels } = this.community
    const added = await askWebhook(channels, (webhook) => core.createWebhook({ communityId, ...webhook }))
    // Runs before the address is shown, and also when nothing was added.
    await this.bots.refresh()
    if (added) this.#showOnce('webhook-url', tr.webhookAddressLabel, tr.webhookAddressNewInfo, added.url)
  }

  async addExternalBot() {
    const { communityId } = this.community
    // The callback's result comes back as added, here with the credential; without a result there
    // is nothing to show.
    const added = await this.#addNamed(tr.botKindExternal, tr.externalBotAddInfo, (name) =>
      core.addExternalBot({ communityId, name }),
    )
    if (added)
      this.#showOnce('bot-credential', tr.externalBotCredentialTitle, tr.externalBotCredentialInfo, added.credential)
  }

  async addApiBot() {
    const { communityId } = this.community
    const keys = await this.#addNamed(tr.botKindApi, tr.apiBotAddInfo, (name) =>
      core.createApiBot({ communityId, name }),
    )
    if (keys) this.#showKeys(keys)
  }

  edit(bot: core.BotView) {
    return this.#runAndRefresh(() => this.#openEditor(bot, bot.rules))
  }

  async chooseChannels(bot: core.BotView) {
    await showAccessDialog({ communityId: this.community.communityId, bot })
    await this.bots.refresh()
  }

  async setEventsAddress({ id, apiEvents }: core.BotView) {
    const { communityId } = this.community
    await askEventsAddress(apiEvents, (address) => core.setApiBotEventsUrl({ communityId, botId: id, address }))
    await this.bots.refresh()
  }

  async renewToken({ id, name }: core.BotView) {
    const question = {
      title: tr.apiBotNewTokenAsk(name),
      explanation: tr.apiBotNewTokenInfo,
      yes: tr.apiBotNewToken,
    }
    // Asked before the core is called, because a new token makes the old one void. Without a yes,
    // nothing is changed or refreshed.
    if (!(await confirm(question))) return
    await this.#runAndRefresh(async (communityId) => {
      // The new token is awaited, but the dialog that shows it isn't, so the list refreshes while
      // the secrets are still on screen.
      this.#showKeys(await core.resetApiBotToken({ communityId, botId: id }), tr.apiBotOldTokenVoid)
    })
  }

  toggleDirectMessages({ id, dmsAllowed }: core.BotView) {
    // Sends the opposite of the value in the given view, not of the core's current one. Two calls
    // with the same view, where dmsAllowed is false, both send true.
    return this.#runAndRefresh((communityId) => core.setApiBotDms({ communityId, botId: id, dmsAllowed: !dmsAllowed }))
  }

  renewAddress({ id }: core.BotView) {
    return this.#runAndRefresh(async (communityId) => {
      const url = await core.resetWebhookUrl({ communityId, botId: id })
      this.#showOnce('webhook-url', tr.webhookAddressLabel, tr.webhookAddressResetInfo, url)
    })
  }

  async remove({ id, name, kind }: core.BotView) {
    const explanation =
      kind === 'external' ? tr.externalBotRemoveInfo : kind === 'api' ? tr.apiBotRemoveInfo : tr.botRemoveInfo
    if (!(await confirm({ title: tr.botRemoveAsk(name), explanation, yes: tr.botRemoveAction, danger: true }))) return
    await this.#runAndRefresh((communityId) => core.removeBot({ communityId, botId: id }))
  }

  #runAndRefresh(work: (communityId: string) => Promise<unknown>) {
    return this.run(async () => {
      try {
        await work(this.community.communityId)
      } finally {
        // In finally, so the list is fetched again even if the work fails; the error still goes on
        // to run().
        await this.bots.refresh()
      }
    })
  }

  #openEditor(bot: core.BotView, rules: string) {
    return showBotEditor({ community: this.community, bot, rules })
  }

  /**
   * R is whatever save returns: a credential for an external bot, the keys for an API bot. The
   * list is refreshed before the caller shows them.
   */
  async #addNamed<R>(title: string, explanation: string, save: (name: string) => Promise<R>) {
    const about = { title, explanation, label: tr.fieldName, longest: longestBotName, yes: tr.actionAdd }
    const added = await askName({ ...about, save })
    await this.bots.refresh()
    return added
  }

  #showOnce(key: string, title: string, explanation: string, value: string) {
    return showSecrets({ title, explanation, secrets: [{ key, label: title, value }] })
  }

  /**
   * Only a token renewal passes a warning. A newly created bot has no former token, so the
   * argument is left out.
   */
  #showKeys({ token, signingSecret, address }: core.ApiBotSecretsView, warning?: string) {
    return showSecrets({
      title: tr.apiBotTokenHeading,
      explanation: tr.apiBotSecretsInfo,
      warning,
      secrets: [
        { key: 'api-token', label: tr.apiBotTokenLabel, value: token },
        { key: 'api-signing-secret', label: tr.apiBotSigningSecretLabel, value: signingSecret },
        { key: 'api-address', label: tr.apiBotAddressLabel, value: address },
      ],
    })
  }
}
