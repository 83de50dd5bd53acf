/** State of a channel's settings: name, topic and permissions until they are saved. */
import { computed, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { FormState } from '../../toolkit/form_state'
import { showNotice } from '../../toolkit/launchers'
import type { ChannelIds } from '../messages/message_ids'
import { ChannelPermissionsState } from '../roles/channel_permissions_state'

export class ChannelSettingsState extends FormState {
  @observable accessor name: string
  @observable accessor topic: string
  @observable accessor tab: 'general' | 'permissions' = 'general'
  readonly permissions: ChannelPermissionsState
  @observableRef accessor #saved: { readonly name: string; readonly topic: string }
  readonly #channel: ChannelIds

  constructor(
    communityId: string,
    { channelId, isVoice, kind, name, topic }: core.ChannelView,
    private readonly close: () => void,
  ) {
    super()
    this.name = name
    this.topic = topic
    this.#saved = { name, topic }
    this.#channel = { communityId, channelId }
    this.permissions = new ChannelPermissionsState(this.#channel, isVoice, kind)
  }

  override start() {
    this.permissions.start()
    this.own(() => this.permissions.dispose())
  }

  @computed get changed() {
    const { name, topic } = this.#typed
    return name !== this.#saved.name || topic !== this.#saved.topic || this.permissions.hasChanges
  }

  /** What would be saved. An empty name means that the channel keeps its present one. */
  get #typed() {
    return { name: this.name.trim() || this.#saved.name, topic: this.topic.trim() }
  }

  /** Saves all changes. Then closes the dialog, except on the permissions' tab: there the person can check the result. */
  save() {
    const { name, topic } = this.#typed
    return this.run(async () => {
      // `#saved` follows each step: if one fails, saving again doesn't repeat those before it
      if (name !== this.#saved.name) await core.renameChannel({ ...this.#channel, name })
      this.#saved = { ...this.#saved, name }
      if (topic !== this.#saved.topic) await core.setChannelTopic({ ...this.#channel, topic })
      this.#saved = { name, topic }
      if (this.permissions.hasChanges) await this.permissions.save()
      showNotice(tr.channelSettingsSaved)
      if (this.tab === 'general') this.close()
    })
  }
}
