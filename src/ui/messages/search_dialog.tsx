/** The dialog that searches the messages of a community while the person types. */
import { observer } from 'mobx-react-lite'
import type { KeyboardEvent } from 'react'
import type { SearchHitView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { Avatar } from '../parts/avatar'
import { ListDialog } from '../parts/list_dialog'
import { SearchField } from '../parts/search_field'
import { StatusLine } from '../parts/status_line'
import { MessageTime } from './message_time'
import { plainTextOf } from './plain_text'
import style from './search_dialog.module.css'
import { SearchDialogState } from './search_dialog_state'

/**
 * What the caller provides. `nodeProblem` is a function so that it is read while the dialog draws,
 * and its answer can change while the dialog is open. It is called only if `hasChannels` is true.
 */
interface SearchProps {
  readonly communityId: string
  /** The name of the community or conversation. */
  readonly name: string
  /** False for a conversation, whose only channel isn't named. */
  readonly hasChannels: boolean
  readonly showPerson: (userId: string) => void
  /** Why the community's node can't search at the moment. Only messages on this device are found then. */
  readonly nodeProblem: () => string | undefined
}

interface SearchDialogProps extends SearchProps {
  readonly close: (hit: SearchHitView | undefined) => void
}

interface SearchHitProps extends Pick<SearchProps, 'showPerson' | 'hasChannels'> {
  readonly hit: SearchHitView
  readonly onChoose: () => void
}

/**
 * Must match the `data-key` of the hit button in `SearchHit`, or the arrow keys no longer find the
 * hits.
 */
const hitSelector = '[data-key="search-hit"]'

/**
 * With channels, the line names the author and the channel, in another wording if the hit has a
 * `threadId`. Without channels it is the author's name alone, or the name and the thread title as
 * a pair.
 */
const placeOf = (l: L, { authorName: name, channelName: channel, threadId }: SearchHitView, hasChannels: boolean) => {
  if (hasChannels) return threadId ? l.searchResultInThread({ name, channel }) : l.searchResultPlace({ name, channel })
  return threadId ? l.middleDotPair({ first: name, second: l.threadTitle }) : name
}

/** The arrow keys move between the search field and the hits. */
const moveWithArrows = (event: KeyboardEvent) => {
  // Other keys give undefined here and keep their usual effect.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (step === undefined) return
  // The stops come in document order, with the field before the hits, and are looked up at every
  // key press, so hits that have just arrived count. Author buttons aren't among them and are
  // reached with Tab.
  const stops = event.currentTarget.closest('[role="dialog"]')?.querySelectorAll<HTMLElement>(`input, ${hitSelector}`)
  // Otherwise the arrow would also move the caret in the field or scroll the list.
  event.preventDefault()
  const at = [...(stops ?? [])].findIndex((stop) => stop === event.target)
  // With the field at 0 and two hits at 1 and 2, ArrowDown on the first hit focuses item 2. Beyond
  // either end, at 3 or -1, `item` returns null and the focus stays where it is.
  stops?.item(at + step)?.focus()
}

/**
 * A row has two buttons side by side, since a button can't contain another one. The author's
 * button opens the profile and leaves the dialog open, while the hit's button closes it with this
 * hit.
 */
const SearchHit = ({ hit, hasChannels, onChoose, showPerson }: SearchHitProps) => {
  const l = useL()
  const { authorId, authorName: name } = hit
  // Without an id there is no profile to open, so an empty span takes the place of the button.
  const isFromOtherCommunity = authorId === ''
  return (
    <div className={style.row}>
      {isFromOtherCommunity ? (
        <span className={style.nobody} />
      ) : (
        <button
          type="button"
          data-key="search-author"
          aria-label={l.profileNamed(name)}
          data-tip={l.profileNamed(name)}
          className={style.author}
          onClick={() => showPerson(authorId)}
        >
          <Avatar id={authorId} name={name} size={32} />
        </button>
      )}
      <button type="button" data-key="search-hit" className={style.hit} onClick={onChoose} onKeyDown={moveWithArrows}>
        <span className={style.place}>{placeOf(l, hit, hasChannels)}</span>
        <span className={style.text}>{plainTextOf(hit.text)}</span>
        <MessageTime at={hit.sentAt} />
      </button>
    </div>
  )
}

/**
 * Typing goes through `bindText` into the state, which searches by itself. Enter in the field
 * repeats the search for the same query. While the query is blank, the list gets no text for being
 * empty, so it doesn't claim that nothing was found.
 */
const SearchDialog = observer(
  ({ communityId, name, hasChannels, showPerson, nodeProblem, close }: SearchDialogProps) => {
    const state = useViewState(() => new SearchDialogState(communityId))
    // conversations are usually encrypted, so only this device searches them
    const searchProblem = hasChannels ? nodeProblem() : undefined
    const l = useL()
    // Before the first answer there is no value, which counts as 0. The status line for screen
    // readers then stays empty but remains in the page.
    const found = state.hits.value?.length ?? 0
    return (
      <ListDialog
        title={l.searchTitle(name)}
        width={560}
        fetched={state.hits}
        empty={state.query === '' ? undefined : l.searchEmpty}
        above={
          <>
            <SearchField
              data-key="search-query"
              hint={l.searchHint}
              {...bindText(state, 'text')}
              onKeyDown={(event) => (event.key === 'Enter' ? state.hits.load() : moveWithArrows(event))}
              autoFocus
            />
            <p className={dialog.note}>{hasChannels ? l.searchExplainChannels : l.searchExplain}</p>
            {searchProblem !== undefined && <StatusLine text={searchProblem} />}
            <p role="status" className="visually-hidden">
              {found > 0 && l.searchFound(found)}
            </p>
          </>
        }
      >
        {(hit) => <SearchHit hit={hit} hasChannels={hasChannels} showPerson={showPerson} onChoose={() => close(hit)} />}
      </ListDialog>
    )
  },
)

/**
 * The promise yields the hit as the core delivered it, with its formatting marks. Its type leaves
 * undefined for a dialog that ends without a choice.
 */
export const showSearchDialog = (search: SearchProps) =>
  showDialog<SearchHitView | undefined>((close) => <SearchDialog {...search} close={close} />)
