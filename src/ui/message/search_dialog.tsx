/** Finds messages of a community while the person types, and answers the chosen one. */
import { observer } from 'mobx-react-lite'
import { VList } from 'virtua'
import type { SearchHitView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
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
    <AppDialog title={l.searchTitle(name)} width={560} height={480} error={state.error}>
      <SearchField
        data-key="search-query"
        hint={l.searchHint}
        value={state.text}
        onChange={({ target }) => state.type(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && state.type(state.text)}
        autoFocus
      />
      <p className={dialog.note}>{l.searchExplain}</p>
      {state.foundNothing ? (
        <p role="status" className={style.nothing}>
          {l.searchEmpty}
        </p>
      ) : (
        <VList data={state.hits}>
          {(hit, index) => <SearchHit key={index} hit={hit} onChoose={() => close(hit)} />}
        </VList>
      )}
    </AppDialog>
  )
})

export const showSearchDialog = (community: SearchedCommunity) =>
  showDialog<SearchHitView>((close) => <SearchDialog {...community} close={close} />)
