/** Shows the open table, or the game that is open in the builder, in the centre instead of the chat. */
import { observer } from 'mobx-react-lite'
import { lazy } from 'react'
import { tableText } from '../../games/model/games'
import { showNotice } from '../../toolkit/launchers'
import { ChannelsToggle } from '../channels/panel_toggles'
import type { CentreView } from '../home/centre_view'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * `lazy` expects a module with a default export, so the named one is wrapped. The code is loaded
 * when a table is first shown.
 */
const TableScreen = lazy(async () => ({ default: (await import('./table_screen')).TableScreen }))

const TableCentre = observer(({ home }: { readonly home: HomeScreenState }) => {
  const { shownTable, actions } = home.games
  // `applies` below checks only `shownTable`, so `actions` can still be missing here.
  if (!shownTable || !actions) return null
  const leading = home.panels.channelsToggleShown && <ChannelsToggle home={home} />
  const { community, channel } = shownTable.room
  // The community or channel may not be found, which leaves `roomTitle` undefined. `TableHeader`
  // copes with that, and prefers the title in the table's view anyway.
  const channels = home.data.communities.find(({ communityId }) => communityId === community)?.channels
  const roomTitle = channels?.find(({ channelId }) => channelId === channel)?.name
  // The key gives each table a screen of its own: switching tables mounts a new one, so no local
  // state carries over. `leading` and `roomTitle` come after the spread to take precedence over
  // values in `actions`.
  return <TableScreen key={tableText(shownTable)} table={shownTable} actions={{ ...actions, leading, roomTitle }} />
})

const BuilderScreen = lazy(async () => ({ default: (await import('./builder/builder_screen')).BuilderScreen }))

/**
 * The key is the opening's number, not the document's id. A new number therefore mounts a fresh
 * screen even for the same document.
 */
const BuilderCentre = observer(({ home }: { readonly home: HomeScreenState }) => {
  const { games } = home
  const { builder, controller, unsavedDocuments } = games
  if (!builder || !controller) return null
  return (
    <BuilderScreen
      key={builder.openingNumber}
      docId={builder.docId}
      room={builder.room}
      controller={controller}
      unsaved={unsavedDocuments}
      onClose={() => games.closeBuilder()}
      onShow={(table, docId) => games.tryOut(table, { ...builder, docId })}
      say={showNotice}
      leading={home.panels.channelsToggleShown && <ChannelsToggle home={home} />}
    />
  )
})

export const builderView: CentreView = {
  applies: ({ games }) => games.builder !== undefined,
  View: BuilderCentre,
  close: ({ games }) => games.closeBuilder(),
  hidesThreadAndMembers: true,
}

export const tableView: CentreView = {
  applies: ({ games }) => games.shownTable !== undefined,
  View: TableCentre,
  close: ({ games }) => games.closeTable(),
  hidesThreadAndMembers: true,
  showsWatchedStream: true,
}
