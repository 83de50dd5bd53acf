/** The call view: all cameras and shared screens of a call, in the centre of the window. One of them can be enlarged. */
import CallIcon from '@mui/icons-material/VideocamOutlined'
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { StreamView, VoicePersonView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { useSize } from '../../toolkit/use_size'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { ChannelsToggle } from '../channels/panel_toggles'
import type { CentreView } from '../home/centre_view'
import type { HomeScreenState } from '../home/home_screen_state'
import { CallTile } from './call_tile'
import style from './call_view.module.css'
import { type ScreenShare, watchStream } from './screen_share'

/** A camera or shared screen of the call. The person's own camera has no stream here. */
export interface Tile {
  readonly id: string
  readonly stream: StreamView | undefined
  /** A shared screen. A click on it shows that stream alone. */
  readonly isScreen: boolean
}

const callTiles = ({ camera, cameraStreams, watchableStreams }: ScreenShare): readonly Tile[] => [
  ...(camera?.on ? [{ id: 'me', stream: undefined, isScreen: false }] : []),
  ...cameraStreams.map((stream) => ({ id: String(stream.id), stream, isScreen: false })),
  ...watchableStreams.map((stream) => ({ id: String(stream.id), stream, isScreen: true })),
]

const narrowestTile = 150

/** On a phone that lies on its side, up to this many tiles share one row. */
const mostInOneRow = 4

export const columnsFor = (tiles: number, width: number) =>
  tiles <= 1 ? 1 : Math.min(Math.ceil(Math.sqrt(tiles)), Math.max(1, Math.floor(width / narrowestTile)))

class CallViewState extends ViewState {
  @observable accessor pinnedId: string | undefined = undefined
  @observable accessor clickedId: string | undefined = undefined

  /** The tile that is enlarged. A pinned one comes before one that was clicked. */
  enlargedOf(tiles: readonly Tile[]) {
    const tileWith = (id: string | undefined) => tiles.find((tile) => tile.id === id)
    return tileWith(this.pinnedId) ?? tileWith(this.clickedId)
  }

  showAll() {
    this.pinnedId = undefined
    this.clickedId = undefined
  }
}

interface CallViewProps {
  readonly home: HomeScreenState
}

const CallView = observer(({ home }: CallViewProps) => {
  const state = useViewState(() => new CallViewState())
  const l = useL()
  const [measured, size] = useSize()
  const { share, voice } = home
  const people = voice.status?.people ?? []
  const tiles = callTiles(share)
  const columns = columnsFor(tiles.length, size?.width ?? layout.width)
  const enlarged = state.enlargedOf(tiles)
  // a phone on its side is too low for the grid, which would show only the upper part of the tiles
  const fitInOneRow = layout.isOnSide && tiles.length <= mostInOneRow
  const large = enlarged ? [enlarged] : fitInOneRow ? tiles : []
  const draw = (tile: Tile) => (
    <CallTile
      key={tile.id}
      tile={tile}
      share={share}
      person={people.find((person) => isOf(person, tile))}
      enlarged={tile === enlarged}
      pinned={tile.id === state.pinnedId}
      whole={large.includes(tile)}
      onTap={() => {
        if (tile.isScreen && tile.stream) watchStream(home, tile.stream.id)
        else state.clickedId = state.clickedId === tile.id ? undefined : tile.id
      }}
      onPin={tile.isScreen ? undefined : () => (state.pinnedId = state.pinnedId === tile.id ? undefined : tile.id)}
    />
  )
  // beside an enlarged tile, a phone on its side has no room for others
  if (enlarged && layout.isOnSide) return <main className={style.alone}>{draw(enlarged)}</main>
  const others = tiles.filter((tile) => !large.includes(tile))
  return (
    <main className={style.view} data-key="call-view">
      <header className={style.header}>
        {home.panels.channelsToggleShown && <ChannelsToggle home={home} />}
        <CallIcon />
        <h2 className={style.title}>{l.callCameras}</h2>
        {enlarged && (
          <Button data-key="call-all-tiles" onClick={() => state.showAll()}>
            {l.callShowEveryone}
          </Button>
        )}
        <Button data-key="call-back-to-chat" onClick={() => share.setCallViewOpen(false)}>
          {l.callBackToChat}
        </Button>
      </header>
      {large.length > 0 && <div className={style.large}>{large.map(draw)}</div>}
      {others.length > 0 && (
        <div
          ref={measured}
          className={enlarged ? style.others : style.grid}
          style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
        >
          {others.map(draw)}
        </div>
      )}
    </main>
  )
})

const isOf = (person: VoicePersonView, { stream }: Tile) => (stream ? person.userId === stream.userId : person.isSelf)

export const callView: CentreView = {
  applies: ({ share, voice }) => share.callViewShown && voice.status !== undefined,
  View: CallView,
  close: ({ share }) => share.setCallViewOpen(false),
}
