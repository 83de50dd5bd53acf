/** The dialog that finds public communities, and joins one. */
import FlagIcon from '@mui/icons-material/FlagOutlined'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { FormEvent } from 'react'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { Failure } from '../parts/failure'
import { IconAction } from '../parts/icon_action'
import { ListDialog } from '../parts/list_dialog'
import { SearchField } from '../parts/search_field'
import { serverName } from '../parts/server_name'
import style from './discover_dialog.module.css'
import { LanguageField, languageNameOf } from './language_field'
import { showReportListing } from './report_listing'

type Close = (communityId: string) => void

class DiscoverDialogState extends FormState {
  @observable accessor query = ''
  @observable accessor tag = ''
  @observable accessor language = ''
  /** The listing whose community the person is joining. */
  @observable accessor joining: core.ListingView | undefined = undefined
  readonly found = new Fetched(() => {
    const { query, tag, language } = this
    // `tags` is part of the contract, but the core searches for a single tag
    return core.discover({ query, tag, language, tags: [] })
  })

  constructor(private readonly close: Close) {
    super()
  }

  override start() {
    this.search()
  }

  search() {
    this.error = undefined
    // hides the results of the search before
    this.found.value = undefined
    return this.found.load()
  }

  chooseLanguage(code: string) {
    this.language = code
    return this.search()
  }

  searchTag(tag: string) {
    this.tag = tag
    return this.search()
  }

  async join(listing: core.ListingView) {
    const { joinAddress } = listing
    if (this.busy) return
    this.joining = listing
    await this.run(async () => this.close(await core.joinLink({ joinAddress })))
    this.joining = undefined
  }
}

interface ListingCardProps {
  readonly state: DiscoverDialogState
  readonly listing: core.ListingView
}

const report = async (listing: core.ListingView) => {
  if (await showReportListing(listing)) showNotice(tr.listingReportSent)
}

const ListingCard = observer(({ state, listing }: ListingCardProps) => {
  const l = useL()
  const { id, name, description, members, language, tags, node, joined } = listing
  return (
    <article className={style.listing} data-key={`listing-${id}`}>
      <div className={style.head}>
        <h3 className={style.name}>{name}</h3>
        <IconAction data-key="listing-report" label={l.listingReport} onClick={() => report(listing)}>
          <FlagIcon sx={{ fontSize: 18 }} />
        </IconAction>
        {joined ? (
          <span className={style.joined}>{l.discoveryJoined}</span>
        ) : (
          <BusyButton
            data-key="listing-join"
            variant="contained"
            size="small"
            busy={state.busy}
            onClick={() => state.join(listing)}
          >
            {state.joining === listing ? l.discoveryJoining : l.discoveryJoin}
          </BusyButton>
        )}
      </div>
      {description !== '' && <p className={style.description}>{description}</p>}
      <div className={style.facts}>
        <span>{l.discoveryMembers(members)}</span>
        {language !== '' && <span>{languageNameOf(language)}</span>}
        {tags.map((tag) => (
          <button
            type="button"
            key={tag}
            data-key="listing-tag"
            data-tip={l.discoveryTagged(tag)}
            className={style.tag}
            onClick={() => state.searchTag(tag)}
          >
            #{tag}
          </button>
        ))}
        <span>{serverName(node)}</span>
      </div>
    </article>
  )
})

const Search = observer(({ state }: { readonly state: DiscoverDialogState }) => {
  const l = useL()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    state.search()
  }
  return (
    <form className={style.search} onSubmit={submit}>
      <SearchField data-key="discover-query" hint={l.discoverySearchHint} {...bindText(state, 'query')} autoFocus />
      <TextField
        data-key="discover-tag"
        placeholder={l.discoveryTagLabel}
        {...bindText(state, 'tag')}
        slotProps={{ htmlInput: { 'aria-label': l.discoveryTagLabel, enterKeyHint: 'search', autoComplete: 'off' } }}
      />
      <LanguageField
        data-key="discover-language"
        hidesLabel
        none={l.discoveryAnyLanguage}
        code={state.language}
        onChange={(code) => state.chooseLanguage(code)}
      />
      <Button type="submit" data-key="discover-search" variant="outlined">
        {l.discoverySearch}
      </Button>
    </form>
  )
})

const DiscoverDialog = observer(({ close }: { readonly close: Close }) => {
  const state = useViewState(() => new DiscoverDialogState(close))
  const l = useL()
  return (
    <ListDialog
      title={l.discoveryTitle}
      width={620}
      height={560}
      fetched={state.found}
      empty={l.discoveryEmpty}
      above={
        <>
          <p className={dialog.text}>{l.discoveryExplain}</p>
          <Search state={state} />
          <Failure text={state.error} />
        </>
      }
    >
      {(listing) => <ListingCard key={`${listing.node} ${listing.id}`} state={state} listing={listing} />}
    </ListDialog>
  )
})

/** Returns the id of the joined community, or undefined if the person cancels. */
export const showDiscover = () => showDialog<string>((close) => <DiscoverDialog close={close} />)
