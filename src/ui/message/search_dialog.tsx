/** Finds messages of a community while the person types, and answers the chosen one. */
import { observer } from 'mobx-react-lite'
import type { SearchHitView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { Avatar } from '../parts/avatar'
import { ListDialog } from '../parts/list_dialog'
import { SearchField } from '../parts/search_field'
import { MessageTime } from './message_time'
import { plainTextOf } from './plain_text'
import style from './search_dialog.module.css'
import { SearchDialogState } from './search_dialog_state'

interface SearchProps {
  readonly communityId: string
  readonly name: string
  readonly showPerson: (userId: string) => void
  /** Where the person is: elsewhere the search is over. */
  readonly place: () => unknown
}

interface SearchDialogProps extends SearchProps {
  readonly close: (hit: SearchHitView | undefined) => void
}

interface SearchHitProps extends Pick<SearchProps, 'showPerson'> {
  readonly hit: SearchHitView
  readonly onChoose: () => void
}

const SearchHit = ({ hit, onChoose, showPerson }: SearchHitProps) => {
  const l = useL()
  const { authorId, authorName: name, threadId } = hit
  const place = { name, channel: hit.channelName }
  return (
    <div className={style.row}>
      {authorId === '' ? (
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
      <button type="button" data-key="search-hit" className={style.hit} onClick={onChoose}>
        <span className={style.place}>{threadId ? l.searchResultInThread(place) : l.searchResultPlace(place)}</span>
        <span className={style.text}>{plainTextOf(hit.text)}</span>
        <MessageTime at={hit.sentAt} />
      </button>
    </div>
  )
}

const SearchDialog = observer(({ communityId, name, showPerson, place, close }: SearchDialogProps) => {
  const state = useViewState(() => new SearchDialogState({ communityId, place, leave: () => close(undefined) }))
  const l = useL()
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
            onKeyDown={({ key }) => key === 'Enter' && state.hits.load()}
            autoFocus
          />
          <p className={dialog.note}>{l.searchExplain}</p>
        </>
      }
    >
      {(hit) => <SearchHit hit={hit} showPerson={showPerson} onChoose={() => close(hit)} />}
    </ListDialog>
  )
})

export const showSearchDialog = (search: SearchProps) =>
  showDialog<SearchHitView | undefined>((close) => <SearchDialog {...search} close={close} />)
