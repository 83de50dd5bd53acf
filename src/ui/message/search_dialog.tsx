/** Finds messages of a community while the person types, and answers the chosen one. */
import { observer } from 'mobx-react-lite'
import type { SearchHitView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { ListDialog } from '../parts/list_dialog'
import { SearchField } from '../parts/search_field'
import { MessageTime } from './message_time'
import { plainTextOf } from './plain_text'
import style from './search_dialog.module.css'
import { SearchDialogState } from './search_dialog_state'

interface SearchedCommunity {
  readonly communityId: string
  readonly name: string
}

interface SearchDialogProps extends SearchedCommunity {
  readonly close: (hit: SearchHitView) => void
}

interface SearchHitProps {
  readonly hit: SearchHitView
  readonly onChoose: () => void
}

const SearchHit = ({ hit, onChoose }: SearchHitProps) => {
  const l = useL()
  const place = { name: hit.authorName, channel: hit.channelName }
  return (
    <button type="button" data-key="search-hit" className={style.hit} onClick={onChoose}>
      <span className={style.place}>{hit.threadId ? l.searchResultInThread(place) : l.searchResultPlace(place)}</span>
      <span className={style.text}>{plainTextOf(hit.text)}</span>
      <MessageTime at={hit.sentAt} />
    </button>
  )
}

const SearchDialog = observer(({ communityId, name, close }: SearchDialogProps) => {
  const state = useViewState(() => new SearchDialogState(communityId))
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
      {(hit) => <SearchHit hit={hit} onChoose={() => close(hit)} />}
    </ListDialog>
  )
})

export const showSearchDialog = (community: SearchedCommunity) =>
  showDialog<SearchHitView>((close) => <SearchDialog {...community} close={close} />)
