/** State of the dialog with a community's storage settings. */
import { computed, observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { choicesIncluding } from '../parts/choices_including'

/** After how many days files are deleted; 0 means never. */
const usualKeepDays = [0, 30, 90, 180, 365]

export class StorageDialogState extends FormState {
  /** "unknown" if the community's server is too old to answer. */
  readonly storage = new Fetched(
    async () => (await core.communityStorage({ communityId: this.communityId })) ?? 'unknown',
  )
  /** If there is no room for a new file, the oldest files are deleted. */
  @observable accessor oldestFirst = false
  @observable accessor keepDays = 0

  constructor(
    private readonly communityId: string,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
  }

  override start() {
    this.react(
      () => this.stored,
      (stored) => {
        this.oldestFirst = stored?.oldestFirst ?? false
        this.keepDays = stored?.keepDays ?? 0
      },
    )
    this.storage.load()
  }

  /** The settings on the server, if they are known. */
  get stored() {
    const { value } = this.storage
    return value === 'unknown' ? undefined : value
  }

  /** The usual numbers of days and the present one. */
  @computed get keepChoices() {
    return choicesIncluding(usualKeepDays, this.stored?.keepDays ?? 0)
  }

  @computed get changed() {
    const { stored, oldestFirst, keepDays } = this
    return stored !== undefined && (oldestFirst !== stored.oldestFirst || keepDays !== stored.keepDays)
  }

  save() {
    const { communityId, oldestFirst, keepDays } = this
    return this.run(async () => {
      await core.setCommunityStorage({ communityId, oldestFirst, keepDays })
      this.close(true)
    })
  }
}
