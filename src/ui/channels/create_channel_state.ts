/** What somebody decides about a new channel, and what follows from it. */
import { computed, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { FormState } from '../../toolkit/form_state'

export interface NewChannel {
  readonly channelId: string
  readonly name: string
  readonly encrypted: boolean
  readonly isPrivate: boolean
  /** Who may see it, where it is private. */
  readonly roleIds: readonly number[]
  readonly categoryId: number | undefined
  readonly isVoice: boolean
  readonly kind: core.ChannelKind
}

export class CreateChannelState extends FormState {
  @observable accessor name = ''
  @observable accessor isVoice = false
  @observable accessor isPrivate = false
  /** Chosen for public text channels; nobody gets a readable channel without having asked for one. */
  @observable accessor choseEncrypted: boolean | undefined = undefined
  @observable accessor kind: core.ChannelKind = 'text'
  /** In the order of choosing. */
  @observableRef accessor roleIds: readonly number[] = []
  @observable accessor categoryId: number | undefined = undefined

  constructor(
    private readonly communityId: string,
    private readonly close: (channel: NewChannel) => void,
  ) {
    super()
  }

  /** What was decided stays when it is refused. */
  async create() {
    const { channel, communityId } = this
    if (!channel) return
    const { name, encrypted, isPrivate, roleIds, isVoice } = channel
    await this.run(async () => {
      const known = { communityId, name, isPrivate, roleIds }
      const channelId = await (isVoice ? core.createVoiceChannel(known) : core.createChannel({ ...known, encrypted }))
      this.close({ ...channel, channelId })
    })
  }

  /** Private and voice channels always are. */
  @computed get encrypted() {
    return this.isVoice || this.isPrivate || this.choseEncrypted
  }

  toggleRole(roleId: number) {
    this.roleIds = this.roleIds.includes(roleId)
      ? this.roleIds.filter((id) => id !== roleId)
      : [...this.roleIds, roleId]
  }

  /** Absent while something is still to be decided. */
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
