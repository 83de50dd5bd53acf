/** A screen or window that can be shared, with its current picture. */
import type { ReactNode } from 'react'
import { SizedPicture } from '../parts/sized_picture'
import style from './source_tile.module.css'

interface SourceTileProps {
  readonly 'data-key': string
  readonly label: string
  readonly thumbnail: Uint8Array | undefined
  /** Shown if there is no picture, because the source hasn't been picked yet. */
  readonly icon: ReactNode
  /** This source is shared now. */
  readonly selected: boolean
  readonly onTap: () => void
}

export const SourceTile = ({ label, thumbnail, icon, selected, onTap, ...rest }: SourceTileProps) => (
  <button type="button" {...rest} aria-pressed={selected} className={style.tile} onClick={onTap}>
    <span className={style.picture}>{thumbnail ? <SizedPicture bytes={thumbnail} fit="contain" /> : icon}</span>
    <span className={style.label}>{label}</span>
  </button>
)
