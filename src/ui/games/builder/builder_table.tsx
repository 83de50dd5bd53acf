/** The table as it is when a game starts. People select and drag its objects here. */
import { observer } from 'mobx-react-lite'
import {
  type BuilderDoc,
  type BuilderPiece,
  mostPlayers,
  pieceImage,
  pieceOf,
  startingKind,
} from '../../../games/model/documents'
import { type Kind, type Obj, zIndexOf } from '../../../games/model/objects'
import type { L } from '../../../l10n/gen/l'
import { useL } from '../../../l10n/use_l'
import { cssColor } from '../css_color'
import { Felt } from '../felt'
import { canvasObjectSize, ObjectFace } from '../pieces/object_face'
import { TableButton } from '../table_button'
import { movedByKey, useDrag } from '../use_drag'
import type { BuilderState } from './builder_state'
import style from './builder_table.module.css'

interface BuilderTableProps {
  readonly state: BuilderState
  readonly doc: BuilderDoc
}

/** An object's name and what it is, such as "Knight: Token". */
export const labelOf = (l: L, { kind }: Obj, piece: BuilderPiece | undefined) => {
  const names: Partial<Record<Kind['t'], string>> = {
    zone: kind.t === 'zone' ? kind.label : '',
    counter: l.builderCounter,
    note: l.gameObjectNote,
  }
  const kindNames: Partial<Record<Kind['t'], string>> = {
    deck: 'cards',
    chips: 'chips',
    die: 'die',
    board: 'board',
    token: 'token',
  }
  const name = piece?.name ?? names[kind.t] ?? ''
  return labelWithKind(l, name, kindNames[kind.t])
}

export const labelWithKind = (l: L, name: string, kindName: string | undefined) => {
  const kind = kindName && l.builderPieceKindName(kindName)
  return name && kind ? l.gameLabelValue({ fieldLabel: name, fieldValue: kind }) : name || kind || ''
}

export const BuilderTable = observer(({ state, doc }: BuilderTableProps) => {
  const l = useL()
  const { seats, objects } = doc
  return (
    <div className={style.area} data-key="builder-table">
      <Felt
        scene={state.scene}
        objects={objects}
        onPressEmpty={() => {
          state.selectedId = undefined
        }}
      >
        {(object) => <BuilderObject key={object.id} state={state} doc={doc} object={object} />}
      </Felt>
      <div className={style.seats} data-key="builder-seats">
        {l.builderSeats}
        {seats.map(({ color }, at) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a seat is its number
            key={at}
            role="img"
            aria-label={`${l.builderSeats} ${at + 1}`}
            className={style.seat}
            style={{ background: cssColor(color) }}
          >
            {at + 1}
          </span>
        ))}
        <TableButton
          name="builder-add-seat"
          label={`+ ${l.builderSeat}`}
          onPress={seats.length < mostPlayers && (() => state.addSeat())}
        />
      </div>
    </div>
  )
})

interface BuilderObjectProps extends BuilderTableProps {
  readonly object: Obj
}

const BuilderObject = observer(({ state, doc, object }: BuilderObjectProps) => {
  const l = useL()
  const { id, x, y, rot, kind } = object
  const { width, height } = canvasObjectSize(kind)
  const select = () => {
    state.selectedId = id
  }
  const drag = useDrag({
    scene: state.scene,
    at: { x, y },
    onMove: select,
    onDrop: (to) => state.changeObject(id, { x: Math.round(to.x), y: Math.round(to.y) }),
    onTap: select,
  })
  return (
    <button
      type="button"
      data-key={`bobj-${id}`}
      className={style.object}
      aria-label={labelOf(l, object, pieceOf(doc, kind))}
      aria-pressed={state.selectedId === id}
      style={{
        width,
        height,
        margin: `${-height / 2}px ${-width / 2}px`,
        translate: `${x}px ${y}px`,
        rotate: `${rot}deg`,
        zIndex: zIndexOf(object),
      }}
      onFocus={select}
      onKeyDown={(event) => {
        const to = movedByKey(event.key, object)
        if (!to) return
        event.preventDefault()
        state.changeObject(id, to)
      }}
      {...drag}
    >
      <span inert className={style.face}>
        <ObjectFace
          object={{ ...object, kind: startingKind(doc, kind) }}
          picture={(reference) => pieceImage(doc, reference)}
          send={() => {}}
        />
      </span>
    </button>
  )
})
