/** State of the dialog with a community's entry in the public directory. */
import { observable, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { languageByCode } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'

const tagsIn = (typed: string) =>
  typed
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)

export class ListingDialogState extends FormState {
  /** Whether the community's server has a directory. Also fills the fields if the community is listed there. */
  readonly hasDirectory = new Fetched(async () => {
    const { communityId } = this
    const hasDirectory = await core.discoveryAvailable({ communityId })
    const listing = hasDirectory ? await core.myListing({ communityId }) : undefined
    if (listing) this.#fillFields(listing)
    return hasDirectory
  })
  @observable accessor listed = false
  @observable accessor name: string
  @observable accessor description = ''
  @observable accessor tags = ''
  @observable accessor language = ''
  /** The name in the short link. Without one there is no such link. */
  @observable accessor linkName = ''
  @observable accessor shortLink: string | undefined = undefined
  /** The text that confirms the last saving. */
  @observable accessor savedText: string | undefined = undefined

  private readonly communityId: string

  constructor({ communityId, name }: core.CommunityView) {
    super()
    this.communityId = communityId
    this.name = name
  }

  override start() {
    this.hasDirectory.load()
  }

  #fillFields({ name, description, tags, language, vanity = '', shortLink }: core.ListingView) {
    runInAction(() => {
      this.listed = true
      this.name = name
      this.description = description
      this.tags = tags.join(', ')
      // empty for a language that this version doesn't know, because the field can't show it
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
    this.savedText = undefined
    return this.run(async () => {
      await core.setListing({ communityId, listed, name, description, tags: tagsIn(this.tags), language })
      this.shortLink = listed ? await core.setShortLink({ communityId, vanity }) : undefined
      this.savedText = listed ? tr.listingListed : tr.listingNotListed
    })
  }
}
