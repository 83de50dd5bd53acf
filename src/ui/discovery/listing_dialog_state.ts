/** State of the dialog with a community's entry in the public directory. */
import { observable, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { languageByCode } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'

interface Present {
  /** The community's server has a directory. */
  readonly available: boolean
  readonly listing: core.ListingView | undefined
}

const tagsIn = (typed: string) =>
  typed
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)

export class ListingDialogState extends FormState {
  readonly present = new Fetched<Present>(async () => {
    const { communityId } = this
    const available = await core.discoveryAvailable({ communityId })
    const listing = available ? await core.myListing({ communityId }) : undefined
    if (listing) this.#show(listing)
    return { available, listing }
  })
  @observable accessor listed = false
  @observable accessor name: string
  @observable accessor description = ''
  @observable accessor tags = ''
  @observable accessor language = ''
  @observable accessor linkName = ''
  @observable accessor shortLink: string | undefined = undefined
  /** Says what was saved last, as shown to the person. */
  @observable accessor saved: string | undefined = undefined

  private readonly communityId: string

  constructor({ communityId, name }: core.CommunityView) {
    super()
    this.communityId = communityId
    this.name = name
  }

  override start() {
    this.present.load()
  }

  #show({ name, description, tags, language, vanity = '', shortLink }: core.ListingView) {
    runInAction(() => {
      this.listed = true
      this.name = name
      this.description = description
      this.tags = tags.join(', ')
      this.language = languageByCode(language)?.code ?? ''
      this.linkName = vanity
      this.shortLink = shortLink
    })
  }

  /** Drops characters that can't be part of a link. */
  typeLinkName(typed: string) {
    this.linkName = typed.replace(/[^a-zA-Z0-9-]/g, '')
  }

  save() {
    const { communityId, listed, name, description, language } = this
    const vanity = this.linkName.trim() || undefined
    this.saved = undefined
    return this.run(async () => {
      await core.setListing({ communityId, listed, name, description, tags: tagsIn(this.tags), language })
      this.shortLink = listed ? await core.setShortLink({ communityId, vanity }) : undefined
      this.saved = listed ? tr.listingListed : tr.listingNotListed
    })
  }
}
