/** The map of a role-play table with its tokens. The chosen tool decides what a press or a drag does. */
import WaitingIcon from '@mui/icons-material/HourglassEmptyRounded'
import { type PointerEvent, useState } from 'react'
import { type Grid, isKind, type ObjOf } from '../../../games/model/objects'
import type { DndView } from '../../../games/model/role_play_view'
import { sortedObjects } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import type { Point } from '../../../toolkit/point'
import { useSize } from '../../../toolkit/use_size'
import { TokenDisc } from '../pieces/token_disc'
import { sendIntent, type TableProps } from '../table_actions'
import { MapGeometry } from './map_geometry'
import { MapPainting } from './map_painting'
import style from './role_play_map.module.css'
import { type DndTool, toolsOf } from './role_play_tools'

interface RolePlayMapProps extends TableProps {
  readonly dnd: DndView
  readonly tool: DndTool
}

const border = 24
const noCells: ReadonlySet<number> = new Set()

/**
 * What the fog brush has touched since the press. `hides` is fixed by the shift key at the press,
 * so one stroke can't both hide and reveal.
 */
interface Stroke {
  readonly cells: ReadonlySet<number>
  readonly hides: boolean
}

interface Ruler {
  readonly from: number
  readonly to: number
}

/** The cells under the brush, which is three cells wide. */
const brushedCells = ({ cols, rows }: Grid, cell: number) => {
  const column = cell % cols
  const row = Math.floor(cell / cols)
  // Cells outside the grid are dropped before they become numbers, because column -1 of row 1
  // would otherwise turn into the last cell of row 0. With 12 columns, cell 0 gives 0, 1, 12 and
  // 13.
  return [-1, 0, 1]
    .flatMap((down) => [-1, 0, 1].map((right) => [column + right, row + down] as const))
    .filter(([x, y]) => x >= 0 && x < cols && y >= 0 && y < rows)
    .map(([x, y]) => y * cols + x)
}

export const RolePlayMap = (props: RolePlayMapProps) => {
  const { view, dnd, tool } = props
  const [measured, room] = useSize()
  const l = useL()
  const board = view.objects.get(dnd.board)
  const grid = isKind(board, 'board') ? board.kind.grid : undefined
  // The size at scale 1 is in the units of the table, so dividing the room by it gives the scale.
  // The smaller ratio wins, so that the whole map fits: a map of 600 by 400 in a room of 624 by
  // 324 gets the smaller of 1 and 0.75. A room narrower than the border gives a negative scale,
  // for which no map is drawn.
  const unscaled = grid && new MapGeometry(grid, 1).size
  const scale =
    unscaled && room && Math.min((room.width - border) / unscaled.width, (room.height - border) / unscaled.height)
  return (
    <div ref={measured} className={style.room}>
      {grid && scale !== undefined && scale > 0 && <Ground {...props} geometry={new MapGeometry(grid, scale)} />}
      <p className={style.hint} data-key="dnd-hint">
        {toolsOf(l, dnd.youGm).find((entry) => entry.tool === tool)?.hint}
      </p>
      {view.hostAway && (
        <div className={style.away}>
          <div role="status" className={style.notice} data-key="dnd-waiting">
            <WaitingIcon color="warning" />
            <strong>{l.dndWaitingForGm}</strong>
            {l.dndGmLeft}
          </div>
        </div>
      )}
    </div>
  )
}

interface GroundProps extends RolePlayMapProps {
  readonly geometry: MapGeometry
}

/**
 * Collects a stroke as local state and sends it on release. The ruler is never sent, and it stays
 * after the release until a press of the measure tool on a cell starts another.
 */
const Ground = ({ view, actions, dnd, tool, geometry }: GroundProps) => {
  const l = useL()
  const [stroke, setStroke] = useState<Stroke>()
  const [ruler, setRuler] = useState<Ruler>()
  const { youGm, feetPerCell, pings } = dnd
  const { grid, cellSize, scale } = geometry
  const objects = sortedObjects(view.objects.values())
  const fog = objects.find((object) => isKind(object, 'fog'))
  const foggyCells = isKind(fog, 'fog') ? fog.kind.hidden : noCells
  const tokens = objects.filter((object): object is ObjOf<'token'> => isKind(object, 'token'))
  // Tokens have coordinates of the table, while `cellAt` takes points of the screen. A token
  // beside the map counts as outside the fog.
  const isInFog = ({ x, y }: Point) => {
    const cell = geometry.cellAt({ x: x * scale, y: y * scale })
    return cell !== undefined && foggyCells.has(cell)
  }
  // `currentTarget` is the map even when the pointer is over a token, so the point is counted from
  // the map's corner.
  const cellUnder = (event: PointerEvent) => {
    const { left, top } = event.currentTarget.getBoundingClientRect()
    return geometry.cellAt({ x: event.clientX - left, y: event.clientY - top })
  }
  // Makes a new stroke rather than changing the old set, as React state needs. A point beside the
  // map adds nothing but keeps the stroke going.
  const brush = ({ cells, hides }: Stroke, cell: number | undefined) =>
    setStroke({ hides, cells: new Set([...cells, ...(cell === undefined ? [] : brushedCells(grid, cell))]) })

  const press = (event: PointerEvent) => {
    if (view.hostAway) return
    // With the pointer captured, a drag that leaves the map still gets its moves and its release
    // here; otherwise a stroke could stay open.
    event.currentTarget.setPointerCapture(event.pointerId)
    const cell = cellUnder(event)
    if (tool === 'fog') brush({ cells: noCells, hides: event.shiftKey }, cell)
    else if (tool === 'measure' && cell !== undefined) setRuler({ from: cell, to: cell })
    else if (tool === 'ping' && cell !== undefined) sendIntent(actions, view, { t: 'ping', cell })
  }
  const move = (event: PointerEvent) => {
    // The mouse also moves without a button pressed, which must not stretch the ruler that is
    // still there.
    if (event.buttons === 0) return
    const cell = cellUnder(event)
    if (stroke) brush(stroke, cell)
    else if (tool === 'measure' && ruler && cell !== undefined) setRuler({ ...ruler, to: cell })
  }
  const release = () => {
    // The whole stroke goes out as one intent. A press beside the map leaves it empty, and then
    // nothing is sent.
    if (stroke && stroke.cells.size > 0) {
      sendIntent(actions, view, { t: 'fog', cells: stroke.cells, reveal: !stroke.hides })
    }
    setStroke(undefined)
  }

  // the note for the game master is below the first token that only they see, or else in the fog
  const mastersToken = tokens.find(({ layer }) => layer === 'gm')
  // The first cell that was added to the set, or undefined if there is no fog. Cell 0 counts,
  // hence the comparison with undefined below.
  const [foggyCell] = foggyCells
  const notePlace = mastersToken
    ? { x: mastersToken.x * scale, y: mastersToken.y * scale + 2.4 * cellSize }
    : foggyCell !== undefined && geometry.centre(foggyCell)
  return (
    <div
      className={style.map}
      data-key="dnd-map"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <MapPainting
        geometry={geometry}
        fog={foggyCells}
        youGm={youGm}
        brush={stroke?.cells ?? noCells}
        brushHides={stroke?.hides ?? false}
        pings={pings}
        measureFrom={ruler?.from}
        measureTo={ruler?.to}
      />
      {tokens.map((token) => (
        <Token
          key={token.id}
          token={token}
          isHidden={token.layer === 'gm' || isInFog(token)}
          {...{ view, actions, dnd, tool, geometry }}
        />
      ))}
      {youGm && notePlace && (
        <span className={style.fogNote} style={{ left: notePlace.x, top: notePlace.y }}>
          {l.dndHiddenInFog}
        </span>
      )}
      {ruler && ruler.from !== ruler.to && (
        <Distance
          {...ruler}
          geometry={geometry}
          text={l.dndDistance(geometry.distance(ruler.from, ruler.to) * feetPerCell)}
        />
      )}
    </div>
  )
}

const Distance = ({ from, to, geometry, text }: Ruler & { readonly geometry: MapGeometry; readonly text: string }) => {
  const one = geometry.centre(from)
  const other = geometry.centre(to)
  // in the middle above the ruler; the text is about 80 pixels wide
  const left = (one.x + other.x) / 2 - 40
  const top = (one.y + other.y) / 2 - 1.3 * geometry.cellSize
  return (
    <span role="status" data-key="dnd-measure" className={style.distance} style={{ left, top }}>
      {text}
    </span>
  )
}

interface TokenProps extends GroundProps {
  readonly token: ObjOf<'token'>
  readonly isHidden: boolean
}

const Token = ({ view, actions, dnd, tool, geometry, token, isHidden }: TokenProps) => {
  const l = useL()
  const [dragged, setDragged] = useState<Point>()
  const { id, x, y, layer, kind } = token
  const { scale } = geometry
  const size = kind.size * scale
  const isForMaster = layer === 'gm'
  // Tokens that may be neither moved nor hidden let the pointer through to the map, so that
  // measuring, pinging and brushing work on top of them too.
  const mayMove = tool === 'move' && !view.hostAway && (dnd.youGm || !isForMaster)
  const mayHide = tool === 'gm' && dnd.youGm
  const at = dragged ?? { x: x * scale, y: y * scale }
  const name = dnd.initiative.find((entry) => entry.token === id)?.name ?? kind.label
  // Moves the token to the centre of the cell under it, converted back to units of the table.
  // After a plain click, `dragged` is undefined and nothing is sent; beside the map, the token
  // goes back to where it was.
  const drop = () => {
    const cell = dragged && geometry.cellAt(dragged)
    setDragged(undefined)
    if (cell === undefined) return
    const centre = geometry.centre(cell)
    sendIntent(actions, view, { t: 'move', id, x: centre.x / scale, y: centre.y / scale, done: true })
  }
  return (
    <button
      type="button"
      data-key={`token-${id}`}
      aria-label={isForMaster ? l.dndHiddenFromPlayers(name) : l.gameTokenName(name)}
      className={isForMaster ? `${style.token} ${style.masters}` : style.token}
      style={{
        width: size,
        height: size,
        margin: -size / 2,
        translate: `${at.x}px ${at.y}px`,
        pointerEvents: mayMove || mayHide ? 'auto' : 'none',
      }}
      onClick={() => mayHide && sendIntent(actions, view, { t: 'layer', id, layer: isForMaster ? 'all' : 'gm' })}
      onPointerDown={(event) => {
        // Otherwise the map's own press would run next and capture the pointer for itself, and the
        // token would get no more moves.
        event.stopPropagation()
        event.currentTarget.setPointerCapture(event.pointerId)
      }}
      onPointerMove={(event) => {
        if (!mayMove || event.buttons === 0) return
        // The button itself moves with the drag, so the point is counted from its parent, the map.
        const map = event.currentTarget.parentElement?.getBoundingClientRect()
        if (map) setDragged({ x: event.clientX - map.left, y: event.clientY - map.top })
      }}
      onPointerUp={drop}
      onPointerCancel={() => setDragged(undefined)}
    >
      <TokenDisc
        token={kind}
        size={size}
        picture={kind.image ? actions.controller.picture(view.key, kind.image) : undefined}
        dimmed={isHidden}
      />
    </button>
  )
}
