/** A dashed outline around its children, such as a zone on a table. */
import type { ReactNode } from 'react'
import style from './dashed_box.module.css'

interface DashedBoxProps {
  /** Without it, the surrounding styles decide. */
  readonly width?: number
  readonly height: number
  readonly color: string
  readonly cornerRadius: number
  readonly children?: ReactNode
}

export const DashedBox = ({ width, height, color, cornerRadius, children }: DashedBoxProps) => (
  <div className={style.box} style={{ width, height }}>
    <svg className={style.outline} stroke={color} aria-hidden="true">
      <rect width="100%" height="100%" rx={cornerRadius} />
    </svg>
    {children}
  </div>
)
