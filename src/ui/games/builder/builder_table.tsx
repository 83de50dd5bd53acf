/** The table as a game starts with it: things are chosen, dragged and added here. */
import { observer } from 'mobx-react-lite'
import { type BuilderDoc, type BuilderPiece, mostPlayers, pieceImage } from '../../../games/model/documents'
import { heightOf, type Kind, type Obj } from '../../../games/model/objects'
import type { L } from '../../../l10n/gen/l'
import { useL } from '../../../l10n/use_l'
import { cssColor } from '../css_color'
import { useDrag } from '../dragged'
import { BoardGrid } from '../pieces/board_grid'
import { DashedBox } from '../pieces/dashed_box'
import { ObjectFace } from '../pieces/object_face'
import { Scene } from '../scene'
import { TableButton } from '../table_button'
import { builderObjectSize, handSize } from './builder_object_size'
import { type BuilderState, seatColors } from './builder_state'
import style from './builder_table.module.css'
import { PieceIcon } from './piece_preview'

interface BuilderTableProps {
  readonly state: BuilderState
  readonly doc: BuilderDoc
}

const sceneSize = { width: 1400, height: 1000 }
export const labelOf = (l: L, { kind }: Obj, piece: BuilderPiece | undefined) => {
  const names: Partial<Record<Kind['t'], string>> = {
    zone: kind.t === 'zone' ? kind.label : '',
    hand: l.gameObjectHand,
    counter: l.builderCounter,
    note: l.gameObjectNote,
  }
  const kinds: Partial<Record<Kind['t'], string>> = {
    deck: 'cards',
    chips: 'chips',
    die: 'die',
    board: 'board',
    token: 'token',
  }
  const word = kinds[kind.t]
  const name = piece?.name ?? names[kind.t] ?? ''
  return joinedLabel(l, name, word)
}

export const joinedLabel = (l: L, name: string, kindName: string | undefined) => {
  const kind = kindName && l.builderPieceKindName(kindName)
  return name && kind ? l.gameLabelValue({ fieldLabel: name, fieldValue: kind }) : name || kind || ''
}

export const BuilderTable = observer(({ state, doc }: BuilderTableProps) => {
  const l = useL()
  const { seats, objects } = doc
  return (
    <div className={style.area} data-key="builder-table">
      <Scene
        state={state.scene}
        size={sceneSize}
        onGround={() => {
          state.selectedId = undefined
        }}
      >
        {objects.map((object) => (
          <BuilderObject key={object.id} state={state} doc={doc} object={object} />
        ))}
      </Scene>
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
  const { width, height } = builderObjectSize(kind)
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
      aria-label={labelOf(l, object, state.pieceOf(object))}
      aria-pressed={state.selectedId === id}
      style={{
        width,
        height,
        margin: `${-height / 2}px ${-width / 2}px`,
        translate: `${x}px ${y}px`,
        rotate: `${rot}deg`,
        zIndex: heightOf(object),
      }}
      onFocus={select}
      {...drag}
    >
      <BuilderFace state={state} doc={doc} object={object} />
    </button>
  )
})

/** As on the table that is played on, with an icon where a picture is missing. */
const BuilderFace = ({ state, doc, object }: BuilderObjectProps) => {
  const l = useL()
  const { kind } = object
  const piece = state.pieceOf(object)
  if (kind.t === 'hand') {
    const color = seatColors.at(kind.owner % seatColors.length) ?? 0
    return (
      <DashedBox {...handSize} color={cssColor(color)} cornerRadius={12}>
        <span className={style.hand}>
          {l.gameObjectHand} {kind.owner + 1}
        </span>
      </DashedBox>
    )
  }
  // decks are filled when a game starts; here they show how many cards they will have
  const filled =
    piece && kind.t === 'deck'
      ? { ...kind, cards: Array(piece.count).fill(undefined), back: `${kind.back}#back` }
      : kind
  const hasIcon = piece && !piece.asset && (kind.t === 'token' || kind.t === 'board')
  return (
    <span inert className={style.face}>
      <ObjectFace
        object={{ ...object, kind: filled.t === 'token' && piece ? { ...filled, color: piece.color } : filled }}
        picture={(reference) => pieceImage(doc, reference)}
        send={() => {}}
      />
      {hasIcon && (
        <span className={style.icon} style={kind.t === 'board' ? { background: cssColor(piece.color) } : undefined}>
          <PieceIcon {...piece} />
          {kind.t === 'board' && kind.grid && (
            <span className={style.grid}>
              <BoardGrid grid={kind.grid} width={kind.w} height={kind.h} color="rgb(0 0 0 / 40%)" />
            </span>
          )}
        </span>
      )}
    </span>
  )
}
