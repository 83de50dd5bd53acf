/** What is chosen for the stored files of a community, until it is saved. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { runBusy } from '../../toolkit/busy'
import { ViewState } from '../../toolkit/view_state'

/** In days; 0 keeps files for ever. */
const usualChoices = [0, 30, 90, 180, 365]

export class StorageDialogState extends ViewState {
  /** Absent where the community's server tells nothing of it. */
  @observableRef accessor storage: core.CommunityStorageView | undefined = undefined
  @observable accessor loaded = false
  @observable accessor oldestFirst = false
  @observable accessor keepDays = 0
  @observable accessor busy = false
  @observable accessor error: string | undefined = undefined

  constructor(
    private readonly communityId: string,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
  }

  override async start() {
    try {
      const storage = await core.communityStorage({ communityId: this.communityId })
      runInAction(() => {
        this.storage = storage
        this.oldestFirst = storage?.oldestFirst ?? false
        this.keepDays = storage?.keepDays ?? 0
      })
    } catch (error) {
      this.error = errorText(error)
    }
    this.loaded = true
  }

  /** The usual ones, and the one in force. */
  @computed get keepChoices() {
    return [...new Set([...usualChoices, this.storage?.keepDays ?? 0])].sort((a, b) => a - b)
  }

  @computed get changed() {
    const { storage, oldestFirst, keepDays } = this
    return storage !== undefined && (oldestFirst !== storage.oldestFirst || keepDays !== storage.keepDays)
  }

  save() {
    const { communityId, oldestFirst, keepDays } = this
    return runBusy(this, async () => {
      await core.setCommunityStorage({ communityId, oldestFirst, keepDays })
      this.close(true)
    })
  }
}
