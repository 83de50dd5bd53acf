/** The felt of a free table, with objects that people move, turn, draw and roll. */
import DiceIcon from '@mui/icons-material/CasinoOutlined'
import LockIcon from '@mui/icons-material/Lock'
import { type KeyboardEvent, memo, useLayoutEffect, useRef } from 'react'
import type { GameIntent } from '../../../games/model/intents'
import { type GamePicture, imageOf, type Kind, type Obj, zIndexOf } from '../../../games/model/objects'
import { myHand } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { showMenu } from '../../../toolkit/menu'
import type { Point } from '../../../toolkit/point'
import { Felt, FeltTool } from '../felt'
import { canvasObjectSize, ObjectFace, objectLabel } from '../pieces/object_face'
import type { SceneState } from '../scene_state'
import { sendIntent, type TableProps } from '../table_actions'
import { movedByKey, useDrag } from '../use_drag'
import { objectActions, tapIntent } from './object_actions'
import style from './table_canvas.module.css'

interface TableCanvasProps extends TableProps {
  readonly scene: SceneState
}

export const TableCanvas = ({ view, actions, scene }: TableCanvasProps) => {
  const l = useL()
  const objects = [...view.objects.values()]
  const dice = objects.filter(({ kind }) => kind.t === 'die')
  const hasHand = myHand(view) !== undefined
  // these functions must stay the same, or unchanged objects would be drawn again
  const latest = useRef({ view, actions })
  latest.current = { view, actions }
  const table = useRef({
    send: (intent: GameIntent) => sendIntent(latest.current.actions, latest.current.view, intent),
    objects: () => latest.current.view.objects,
    picture: (reference: string) => latest.current.actions.controller.picture(latest.current.view.key, reference),
  }).current
  const rollAll = () => {
    for (const { id } of dice) table.send({ t: 'roll', id })
  }
  return (
    <div className={style.canvas}>
      <Felt
        scene={scene}
        objects={objects}
        inert={view.hostAway}
        tools={
          dice.length > 0 &&
          !view.hostAway && (
            <FeltTool data-key="roll-all" label={l.freeTableRollAll} onClick={rollAll}>
              <DiceIcon fontSize="small" />
            </FeltTool>
          )
        }
      >
        {(object) => (
          <TableObject
            key={object.id}
            object={object}
            hasPicture={table.picture(imageOf(object.kind) ?? '') !== undefined}
            hasHand={hasHand}
            scene={scene}
            {...table}
          />
        )}
      </Felt>
      <p className={style.help}>{l.freeTableHelp}</p>
    </div>
  )
}

interface TableObjectProps {
  readonly object: Obj
  /** The object's picture was fetched. The change of this value draws the object again. */
  readonly hasPicture: boolean
  readonly hasHand: boolean
  readonly scene: SceneState
  /** All objects that are on the table now. */
  readonly objects: () => ReadonlyMap<number, Obj>
  readonly send: (intent: GameIntent) => void
  readonly picture: (reference: string) => GamePicture | undefined
}

/** Milliseconds between two moves that others see while an object is dragged. */
const moveIntervalMs = 50
/** How long a dropped object stays where it is if the table doesn't answer. */
const answerTimeoutMs = 2000

const isMovable = (kind: Kind, locked: boolean) => !locked && kind.t !== 'board'

const TableObject = memo(({ object, hasHand, scene, objects, send, picture }: TableObjectProps) => {
  const l = useL()
  const { id, x, y, rot, locked, kind } = object
  const element = useRef<HTMLDivElement>(null)
  /** Where the person is dragging the object. The table's answers lag behind, so they don't move it in the meantime. */
  const draggedTo = useRef<Point>(undefined)
  const lastMove = useRef(0)
  const { width, height } = canvasObjectSize(kind)
  const movable = isMovable(kind, locked)

  const showAt = (to: Point) => {
    if (element.current) element.current.style.translate = `${to.x}px ${to.y}px`
  }
  /** Where the object lies by the table's latest answer. */
  const answered = useRef<Point>(undefined)
  answered.current = { x, y }
  useLayoutEffect(() => {
    if (!draggedTo.current) showAt({ x, y })
  })
  const openMenu = (at: Point | Element) => showMenu(at, objectActions(object, { hasHand, objects: objects(), send }))
  const drag = useDrag({
    scene,
    at: movable ? { x, y } : undefined,
    onMove(to) {
      draggedTo.current = to
      if (Date.now() - lastMove.current < moveIntervalMs) return
      lastMove.current = Date.now()
      send({ t: 'move', id, ...to, done: false })
    },
    onDrop(to) {
      draggedTo.current = undefined
      send({ t: 'move', id, ...to, done: true })
      // if the table has refused the move, the object goes back
      setTimeout(() => !draggedTo.current && answered.current && showAt(answered.current), answerTimeoutMs)
    },
    onTap() {
      const intent = tapIntent(object, hasHand)
      if (intent) send(intent)
    },
    onMenu: openMenu,
  })
  const pressKey = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget) return
    const to = movedByKey(event.key, object)
    if (to && movable) send({ t: 'move', id, ...to, done: true })
    else if (event.key === 'Enter' || event.key === ' ') openMenu(event.currentTarget)
    else return
    event.preventDefault()
  }
  /** Empty for a note without text. */
  const label = objectLabel(l, object)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it has a role, which depends on its kind
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles have a label
    <div
      ref={element}
      role={kind.t === 'counter' ? 'group' : 'button'}
      tabIndex={label ? 0 : -1}
      aria-label={label}
      data-key={`obj-${id}`}
      className={`${style.object} ${movable ? style.movable : ''}`}
      style={{
        width,
        height,
        margin: `${-height / 2}px ${-width / 2}px`,
        rotate: `${rot}deg`,
        zIndex: zIndexOf(object),
      }}
      onKeyDown={pressKey}
      {...drag}
    >
      <ObjectFace object={object} picture={picture} send={send} />
      {locked && kind.t !== 'board' && <LockIcon className={style.lock} />}
    </div>
  )
})
