/** The builder's panel for changing the selected object, or the game itself if none is selected. */
import DeleteIcon from '@mui/icons-material/DeleteOutlined'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import {
  type BuilderDoc,
  type BuilderPiece,
  findAsset,
  mostCuts,
  mostPlayers,
  pieceOf,
} from '../../../games/model/documents'
import type { Obj } from '../../../games/model/objects'
import { formatByteSize } from '../../../l10n/byte_size'
import { useL } from '../../../l10n/use_l'
import { TableButton } from '../table_button'
import style from './builder_properties.module.css'
import type { BuilderState } from './builder_state'
import { labelOf } from './builder_table'
import { NumberField } from './number_field'
import { SheetPreview } from './sheet_preview'

interface PropertiesProps {
  readonly state: BuilderState
  readonly doc: BuilderDoc
}

/** The most copies of a piece. A card sheet can have more cards than this. */
const mostCopies = 200
/** How many cards each player gets, if cards are dealt at the start. */
const usualDeal = 3

export const BuilderProperties = observer(({ state, doc }: PropertiesProps) => {
  const l = useL()
  const { selected } = state
  const piece = selected && pieceOf(doc, selected.kind)
  const sheet = selected?.kind.t === 'deck' ? piece : undefined
  return (
    <aside className={style.panel} data-key="builder-properties">
      {/* the key replaces the fields when another object is selected */}
      <div key={selected?.id} className={style.fields}>
        {!selected && <GameProperties state={state} doc={doc} />}
        {sheet && <SheetProperties state={state} doc={doc} piece={sheet} />}
        {selected && !sheet && <ObjectProperties state={state} object={selected} piece={piece} />}
        {selected && (
          <TableButton
            name="prop-remove"
            label={l.builderRemove}
            icon={<DeleteIcon fontSize="small" />}
            danger
            onPress={() => state.removeSelected()}
          />
        )}
      </div>
      <p className={style.file} data-key="builder-file">
        {state.isStored
          ? l.builderSavedFile({ name: doc.name, size: formatByteSize(l, doc.bytes) })
          : state.isNew
            ? l.builderNotSavedYet
            : l.builderChangesNotSaved}
      </p>
    </aside>
  )
})

interface TextProps {
  readonly name: string
  readonly label: string
  readonly value: string
  readonly onChange: (text: string) => void
  readonly multiline?: boolean
}

const Text = ({ name, label, value, onChange, multiline }: TextProps) => (
  <TextField
    size="small"
    data-key={name}
    label={label}
    defaultValue={value}
    multiline={multiline}
    slotProps={{ htmlInput: { maxLength: 1000 } }}
    onChange={({ target }) => onChange(target.value)}
  />
)

const GameProperties = observer(({ state, doc }: PropertiesProps) => {
  const l = useL()
  const { name, minPlayers, maxPlayers } = doc
  return (
    <>
      <p className={style.hint}>{l.builderChooseToChange}</p>
      <Text
        name="prop-game-name"
        label={l.fieldName}
        value={name}
        onChange={(text) => state.change({ name: text || l.builderNewGame })}
      />
      <fieldset className={style.pair}>
        <legend>{l.builderPlayers}</legend>
        <NumberField
          name="prop-min"
          spoken={`${l.builderPlayers} ≥`}
          value={minPlayers}
          least={1}
          most={maxPlayers}
          onChange={(value) => state.change({ minPlayers: value })}
        />
        <NumberField
          name="prop-max"
          spoken={`${l.builderPlayers} ≤`}
          value={maxPlayers}
          least={minPlayers}
          most={mostPlayers}
          onChange={(value) => state.change({ maxPlayers: value })}
        />
      </fieldset>
    </>
  )
})

interface ObjectProps {
  readonly state: BuilderState
  readonly object: Obj
  /** What the object was made from. Ready-made objects, such as zones and notes, have none. */
  readonly piece: BuilderPiece | undefined
}

const ObjectProperties = observer(({ state, object, piece }: ObjectProps) => {
  const l = useL()
  const { id, kind } = object
  return (
    <>
      <h2 className={style.title}>{labelOf(l, object, piece)}</h2>
      {piece && (
        <>
          <Text
            name="prop-name"
            label={l.fieldName}
            value={piece.name}
            onChange={(name) => state.changePiece(piece.id, { name })}
          />
          <NumberField
            name="prop-count"
            label="×"
            value={piece.count}
            least={1}
            most={mostCopies}
            onChange={(count) => state.changePiece(piece.id, { count })}
          />
        </>
      )}
      {kind.t === 'zone' && (
        <Text
          name="prop-zone-label"
          label={l.fieldName}
          value={kind.label}
          onChange={(label) => state.changeObject(id, { kind: { ...kind, label } })}
        />
      )}
      {kind.t === 'note' && (
        <Text
          name="prop-note"
          label={l.gameObjectNote}
          value={kind.text}
          multiline
          onChange={(text) => state.changeObject(id, { kind: { ...kind, text } })}
        />
      )}
    </>
  )
})

interface SheetProps extends PropertiesProps {
  readonly piece: BuilderPiece
}

const SheetProperties = observer(({ state, doc, piece }: SheetProps) => {
  const l = useL()
  const { id, name, count, cols, rows, back, dealEach } = piece
  const change = (changes: Partial<BuilderPiece>) => state.changePiece(id, changes)
  const check = (
    key: string,
    label: string,
    checked: boolean,
    changes: (checked: boolean) => Partial<BuilderPiece>,
  ) => (
    <FormControlLabel
      data-key={key}
      label={label}
      control={<Checkbox size="small" checked={checked} onChange={(_event, on) => change(changes(on))} />}
    />
  )
  return (
    <>
      <h2 className={style.title}>{name}</h2>
      <p className={style.hint} data-key="prop-deck-info">
        {l.builderDeckFromSheet(count)}
      </p>
      <SheetPreview asset={findAsset(doc, piece.asset)} piece={piece} />
      <div className={style.pair}>
        <NumberField
          name="prop-cols"
          label={l.builderColumns}
          value={cols}
          least={1}
          most={mostCuts}
          onChange={(value) => change({ cols: value, count: value * rows })}
        />
        <NumberField
          name="prop-rows"
          label={l.builderRows}
          value={rows}
          least={1}
          most={mostCuts}
          onChange={(value) => change({ rows: value, count: cols * value })}
        />
      </div>
      <div className={style.back}>
        <span>
          {l.builderBackPicture}
          {/* a picture whose file is missing is shown by its id */}
          <span className={style.backName}>{findAsset(doc, back)?.name ?? back ?? '—'}</span>
        </span>
        <TableButton name="prop-back-choose" label={l.builderChoose} onPress={() => state.chooseBack(id)} />
      </div>
      <div className={style.checks}>
        {check('prop-shuffle', l.builderShuffleAtStart, piece.shuffle, (shuffle) => ({ shuffle }))}
        {check('prop-face-down', l.builderFaceDown, piece.faceDown, (faceDown) => ({ faceDown }))}
        {check('prop-deal', l.builderDealAtStart(dealEach || usualDeal), dealEach > 0, (deal) => ({
          dealEach: deal ? usualDeal : 0,
        }))}
      </div>
    </>
  )
})
