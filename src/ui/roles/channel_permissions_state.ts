/**
 * State of a channel's permissions while they are edited. Only what was changed here is saved, so that changes by others stay.
 */
import { computed, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'
import type { ChannelIds } from '../messages/message_ids'

export const choices = ['deny', 'inherit', 'allow'] as const
export type Choice = (typeof choices)[number]

/** By the bit of the permission. */
type ChangedChoices = Readonly<Record<number, Choice>>
type Masks = Pick<core.OverwriteView, 'allow' | 'deny'>

const choiceIn = ({ allow, deny }: Masks, bit: number): Choice =>
  allow & bit ? 'allow' : deny & bit ? 'deny' : 'inherit'

const masksWith = (masks: Masks, choices: ChangedChoices) =>
  Object.entries(choices).reduce(
    ({ allow, deny }, [key, choice]) => {
      const bit = Number(key)
      return {
        allow: choice === 'allow' ? allow | bit : allow & ~bit,
        deny: choice === 'deny' ? deny | bit : deny & ~bit,
      }
    },
    { allow: masks.allow, deny: masks.deny },
  )

export const targetKey = ({ kind, targetId }: Pick<core.OverwriteView, 'kind' | 'targetId'>) => `${kind}:${targetId}`

export class ChannelPermissionsState extends ViewState {
  readonly overwrites = new Fetched(() => core.channelOverwrites(this.place))
  readonly members = new Fetched(() => core.memberNames(this.place))
  /** What the chosen member may do in this channel. */
  readonly effective = new Fetched(async () => {
    const { member } = this
    return member && core.effectivePerms({ ...this.place, userId: member.id })
  })
  @observableRef accessor member: core.MemberNameView | undefined = undefined
  @observable accessor selectedKey: string | undefined = undefined
  /** Changes that aren't saved yet, by the key of their role or member. */
  @observableRef accessor unsaved: Readonly<Record<string, ChangedChoices>> = {}
  readonly #allPermissions: readonly core.ChannelPermView[]

  constructor(
    private readonly place: ChannelIds,
    isVoice: boolean,
    readonly channelKind: core.ChannelKind,
  ) {
    super()
    this.#allPermissions = core.channelPerms({ isVoice })
  }

  override start() {
    this.overwrites.load()
    this.members.load()
  }

  @computed get permissions() {
    const { shareEnabled = false, soundboardEnabled = false } = this.overwrites.value ?? {}
    return this.#allPermissions.filter(
      ({ name }) => (name !== 'share' || shareEnabled) && (name !== 'soundboard' || soundboardEnabled),
    )
  }

  /** Roles and members with permissions of their own in this channel: saved ones, then those that were added here. */
  @computed get targets(): readonly core.OverwriteView[] {
    const { value } = this.overwrites
    if (!value) return []
    const chosen = [...value.otherRoles, ...value.otherMembers].filter((target) => {
      const key = targetKey(target)
      return key === this.selectedKey || key in this.unsaved
    })
    return [...value.overwrites, ...chosen]
  }

  @computed get selected() {
    const { targets, selectedKey } = this
    return targets.find((target) => targetKey(target) === selectedKey) ?? targets[0]
  }

  choiceOf(target: core.OverwriteView, bit: number) {
    return this.unsaved[targetKey(target)]?.[bit] ?? choiceIn(target, bit)
  }

  choose(target: core.OverwriteView, bit: number, choice: Choice) {
    const key = targetKey(target)
    const { [bit]: _before, ...others } = this.unsaved[key] ?? {}
    const changes = choiceIn(target, bit) === choice ? others : { ...others, [bit]: choice }
    const { [key]: _unsaved, ...rest } = this.unsaved
    this.unsaved = Object.keys(changes).length === 0 ? rest : { ...rest, [key]: changes }
  }

  isChanged(target: core.OverwriteView) {
    return targetKey(target) in this.unsaved
  }

  @computed get hasChanges() {
    return Object.keys(this.unsaved).length > 0
  }

  showMember(member: core.MemberNameView | undefined) {
    this.member = member
    this.effective.value = undefined
    this.effective.load()
  }

  /** Saves the changes one by one. If one is refused, it and the remaining ones stay as unsaved changes. */
  async save() {
    const { overwrites, otherRoles, otherMembers } = await core.channelOverwrites(this.place)
    const all = [...overwrites, ...otherRoles, ...otherMembers]
    try {
      for (const [key, choices] of Object.entries(this.unsaved)) {
        const target = all.find((one) => targetKey(one) === key)
        // not if the role or member is gone by now
        if (target) {
          const { kind, targetId } = target
          await core.setChannelOverwrite({ ...this.place, kind, targetId, ...masksWith(target, choices) })
        }
        const { [key]: _saved, ...rest } = this.unsaved
        this.unsaved = rest
      }
    } finally {
      await Promise.all([this.overwrites.refresh(), this.effective.refresh()])
    }
  }
}
