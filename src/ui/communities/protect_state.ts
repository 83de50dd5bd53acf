/** State of the dialog with a community's protection settings. Saves only what was changed. */
import { compareStructural, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'

/**
 * Only line breaks separate entries, so one may contain spaces: ' spam \n\nbuy now' gives ['spam',
 * 'buy now']. Empty text gives an empty list, and duplicates stay.
 */
const wordsIn = (typed: string) =>
  typed
    .split('\n')
    .map((word) => word.trim())
    .filter(Boolean)

/**
 * Keeps the loaded settings in saved and the edited ones in protection, filters and words. Edits
 * replace the objects and never alter them: they start out as the very objects in saved, which
 * save compares against, and observableRef notices only a new reference.
 */
export class ProtectState extends FormState {
  readonly saved = new Fetched(async () => {
    const { communityId } = this
    const protection = await core.protection({ communityId })
    const filters = await core.filters({ communityId })
    // Nothing is assigned until both requests have succeeded, so the dialog never holds one half
    // without the other.
    this.protection = protection
    this.filters = filters
    this.words = filters.words.join('\n')
    return { protection, filters }
  }, tr.protectionLoadFailed)
  @observableRef accessor protection: core.ProtectionView | undefined = undefined
  /** The chosen filters, but with the saved words: those in the field are in `words`. */
  @observableRef accessor filters: core.FiltersView | undefined = undefined
  /** The filtered words, one per line. */
  @observable accessor words = ''
  @observable accessor section: 'raids' | 'filters' = 'raids'

  constructor(
    readonly communityId: string,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
  }

  override start() {
    this.saved.load()
  }

  changeProtection(changes: Partial<core.ProtectionView>) {
    if (this.protection) this.protection = { ...this.protection, ...changes }
  }

  changeFilters(changes: Partial<core.FiltersView>) {
    if (this.filters) this.filters = { ...this.filters, ...changes }
  }

  /**
   * Choosing 'members' with 0 days stores 1, while 7 stays 7. The other choices keep the number,
   * so it is still there on a return to 'members'.
   */
  chooseLinks(links: core.FiltersView['links']) {
    // 0 days would exclude nobody
    const linkDays = links === 'members' ? Math.max(1, this.filters?.linkDays ?? 0) : this.filters?.linkDays
    this.changeFilters({ links, linkDays })
  }

  async save() {
    const { communityId, protection, filters: chosen, saved } = this
    if (!protection || !chosen || !saved.value) return
    const filters = { ...chosen, words: wordsIn(this.words) }
    const hasNewProtection = !compareStructural(protection, saved.value.protection)
    // The words are compared after trimming, so an added blank line is no change.
    const hasNewFilters = filters.canEdit && !compareStructural(filters, saved.value.filters)
    await this.run(async () => {
      if (hasNewProtection) await core.setProtection({ communityId, protection })
      if (hasNewFilters) await core.setFilters({ communityId, filters })
      this.close(hasNewProtection || hasNewFilters)
    }, tr.saveFailed)
  }
}
