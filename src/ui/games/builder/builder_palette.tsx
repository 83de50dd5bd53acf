/**
 * The builder's panel for adding things to a game: pictures, the pieces made from them, and ready-made objects such as dice.
 */
import CloseIcon from '@mui/icons-material/CloseRounded'
import { observer } from 'mobx-react-lite'
import type { BuilderDoc, BuilderPiece } from '../../../games/model/documents'
import { useL } from '../../../l10n/use_l'
import { IconAction } from '../../parts/icon_action'
import { DragSource } from '../drag_source'
import { TableButton } from '../table_button'
import style from './builder_palette.module.css'
import type { BuilderState } from './builder_state'
import { labelWithKind } from './builder_table'
import { PiecePreview } from './piece_preview'

/**
 * `doc` is what gets drawn, while `state` takes the changes.
 */
interface PaletteProps {
  readonly state: BuilderState
  readonly doc: BuilderDoc
}

/**
 * Lists the pieces of `doc` and passes each press on to `state`, which does the adding, removing
 * and closing. As an observer it is drawn again when observable data that it reads changes. The
 * heading for pieces is left out while there are none.
 */
export const BuilderPalette = observer(({ state, doc }: PaletteProps) => {
  const l = useL()
  // The first word of each pair is used twice: in the button's name, such as "builder-add-die",
  // and as the argument of `addItem`. `as const` keeps these words as literal types. Changing one
  // also changes the name by which tests find the button.
  const items = [
    ['zone', l.builderZone],
    ['counter', l.builderCounter],
    ['note', l.gameObjectNote],
    ['chips', l.builderChips],
    ['die', l.builderDie],
  ] as const
  return (
    <aside className={style.palette}>
      <div className={style.head}>
        <h1 className={style.title}>{l.builderTitle}</h1>
        <IconAction data-key="builder-close" label={l.builderClose} onClick={() => state.close()}>
          <CloseIcon fontSize="small" />
        </IconAction>
      </div>
      <div className={style.sources}>
        <TableButton
          name="builder-add-pictures"
          label={`+ ${l.builderAddPictures}`}
          onPress={() => state.addPictures()}
        />
        <TableButton name="builder-add-sheet" label={`+ ${l.builderCardSheet}`} onPress={() => state.addSheets()} />
      </div>
      {doc.pieces.length > 0 && <h2 className={style.heading}>{l.builderPieces}</h2>}
      <div className={style.pieces}>
        {doc.pieces.map((piece) => (
          <PieceTile key={piece.id} state={state} doc={doc} piece={piece} />
        ))}
      </div>
      <h2 className={style.heading}>{l.builderAdd}</h2>
      <div className={style.items}>
        {items.map(([item, label]) => (
          <TableButton key={item} name={`builder-add-${item}`} label={label} onPress={() => state.addItem(item)} />
        ))}
      </div>
    </aside>
  )
})

/**
 * Offers a piece in two ways: dropping it passes the position to `addPiece`, while a press passes
 * none. The remove button stands beside the drag source, not in it, so pressing it doesn't add the
 * piece too. This component isn't an observer itself and relies on the palette to draw it again.
 */
const PieceTile = ({ state, doc, piece }: PaletteProps & { readonly piece: BuilderPiece }) => {
  const l = useL()
  const { id, name, count, kind } = piece
  // The count is shown from 2 upwards: eight guards read "Guard ×8", a single one just "Guard".
  // The label for screen readers is built from the same caption.
  const caption = count < 2 ? name : l.builderPieceTimes({ name, count })
  return (
    <div className={style.place}>
      <DragSource
        data-key={`piece-${id}`}
        aria-label={labelWithKind(l, caption, kind)}
        className={style.piece}
        scene={state.scene}
        carried={<PiecePreview doc={doc} piece={piece} size={64} />}
        onPut={(at) => state.addPiece(piece, at)}
        onPress={() => state.addPiece(piece)}
      >
        <PiecePreview doc={doc} piece={piece} />
        <span className={style.caption}>{caption}</span>
      </DragSource>
      <IconAction
        data-key={`piece-remove-${id}`}
        label={l.removeEmojiItem(name)}
        className={style.remove}
        onClick={() => state.removePiece(piece)}
      >
        <CloseIcon />
      </IconAction>
    </div>
  )
}
