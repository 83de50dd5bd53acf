/** State of the dialog with a community's entry in the public directory. */
import { observable, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { languageByCode } from '../../l10n/languages'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'

interface DirectoryEntry {
  /** Whether the community's server has a directory at all. */
  readonly hasDirectory: boolean
  /** Undefined while the community isn't listed there. */
  readonly listing: core.ListingView | undefined
}

const tagsIn = (typed: string) =>
  typed
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)

export class ListingDialogState extends FormState {
  readonly entry = new Fetched<DirectoryEntry>(async () => {
    const { communityId } = this
    const hasDirectory = await core.discoveryAvailable({ communityId })
    const listing = hasDirectory ? await core.myListing({ communityId }) : undefined
    if (listing) this.#show(listing)
    return { hasDirectory, listing }
  })
  @observable accessor listed = false
  @observable accessor name: string
  @observable accessor description = ''
  @observable accessor tags = ''
  @observable accessor language = ''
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
    this.entry.load()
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
    this.savedText = undefined
    return this.run(async () => {
      await core.setListing({ communityId, listed, name, description, tags: tagsIn(this.tags), language })
      this.shortLink = listed ? await core.setShortLink({ communityId, vanity }) : undefined
      this.savedText = listed ? tr.listingListed : tr.listingNotListed
    })
  }
}
