/** State of the dialog that creates a channel. */
import { computed, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { FormState } from '../../toolkit/form_state'

export interface NewChannel {
  readonly channelId: string
  readonly name: string
  readonly encrypted: boolean
  readonly isPrivate: boolean
  /** The roles that can see a private channel; empty for others. */
  readonly roleIds: readonly number[]
  readonly categoryId: number | undefined
  readonly isVoice: boolean
  readonly kind: core.ChannelKind
}

export class CreateChannelState extends FormState {
  @observable accessor name = ''
  @observable accessor isVoice = false
  @observable accessor isPrivate = false
  /**
   * The choice for public text channels. It starts undefined, so that a channel is readable for the server only if the person
   * has chosen that.
   */
  @observable accessor choseEncrypted: boolean | undefined = undefined
  @observable accessor kind: core.ChannelKind = 'text'
  /** In the order in which they were chosen. */
  @observableRef accessor roleIds: readonly number[] = []
  @observable accessor categoryId: number | undefined = undefined

  constructor(
    private readonly communityId: string,
    private readonly close: (channel: NewChannel) => void,
  ) {
    super()
  }

  /**
   * Creates the channel and closes the dialog. If that fails, the dialog stays open as it is. The channel's category and kind
   * are set afterwards, by `newChannel`.
   */
  async create() {
    const { channel, communityId } = this
    if (!channel) return
    const { name, encrypted, isPrivate, roleIds, isVoice } = channel
    await this.run(async () => {
      const common = { communityId, name, isPrivate, roleIds }
      const channelId = await (isVoice ? core.createVoiceChannel(common) : core.createChannel({ ...common, encrypted }))
      this.close({ ...channel, channelId })
    })
  }

  /** Private and voice channels are always encrypted. Undefined until the person has chosen. */
  @computed get encrypted() {
    return this.isVoice || this.isPrivate || this.choseEncrypted
  }

  toggleRole(roleId: number) {
    this.roleIds = this.roleIds.includes(roleId)
      ? this.roleIds.filter((id) => id !== roleId)
      : [...this.roleIds, roleId]
  }

  /** The channel to create; undefined while the name or the choice of encryption is missing. */
  @computed get channel(): Omit<NewChannel, 'channelId'> | undefined {
    const { encrypted, isPrivate, roleIds, categoryId, isVoice, kind } = this
    const name = this.name.trim()
    if (name === '' || encrypted === undefined) return undefined
    return {
      name,
      encrypted,
      isPrivate,
      roleIds: isPrivate ? roleIds : [],
      categoryId,
      isVoice,
      kind,
    }
  }
}
