/** Shows how a sheet is cut into cards. */
import type { BuilderAsset, BuilderPiece } from '../../../games/model/documents'
import { useL } from '../../../l10n/use_l'
import { SizedPicture } from '../../parts/sized_picture'
import { cssColor } from '../css_color'
import style from './sheet_preview.module.css'

interface SheetPreviewProps {
  readonly asset: BuilderAsset | undefined
  readonly piece: BuilderPiece
}

/** The width of a card divided by its height, for sheets without a picture. */
const cardShape = 0.72

export const SheetPreview = ({ asset, piece: { cols, rows, color } }: SheetPreviewProps) => {
  const l = useL()
  const shape = asset?.width && asset.height ? asset.width / asset.height : (cols * cardShape) / rows
  const drawnShape = Math.min(3, Math.max(0.4, shape)) // so that a long sheet fits into the panel
  const text = l.builderCardSheetCount({ sheetColumns: cols, sheetRows: rows, cardCount: cols * rows })
  return (
    <figure className={style.cutter} data-key="sheet-cutter">
      <div className={style.sheet} style={{ aspectRatio: drawnShape }}>
        {asset ? (
          <SizedPicture bytes={asset.bytes} fit="fill" />
        ) : (
          <div className={style.blank} style={{ background: cssColor(color) }} />
        )}
        <div className={style.cuts} style={{ backgroundSize: `${100 / cols}% ${100 / rows}%` }} />
      </div>
      <figcaption data-key="prop-sheet-cut">{text}</figcaption>
    </figure>
  )
}
