/** Draws a language's flag from simple shapes, with a height of two thirds of its width. */
import type { ReactNode } from 'react'
import { type FlagSpec, flagColors } from '../../l10n/languages'
import style from './flag.module.css'

const { red, white, blue } = flagColors

/** Width and height of the drawing area. */
const w = 96
const h = 64

const rect = (key: string, x: number, y: number, width: number, height: number, fill: string) => (
  <rect key={key} x={x} y={y} width={width} height={height} fill={fill} />
)

const disc = (key: string, x: number, y: number, radius: number, fill: string) => (
  <circle key={key} cx={x} cy={y} r={radius} fill={fill} />
)

const chequer = () => {
  const side = h / 9
  const left = w / 2 - 1.5 * side
  const top = h / 2 - 1.5 * side
  return Array.from({ length: 9 }, (_, i) => {
    const column = i % 3
    const row = Math.floor(i / 3)
    return rect(`square${i}`, left + column * side, top + row * side, side, side, (column + row) % 2 ? white : red)
  })
}

const paint = (flag: FlagSpec): ReactNode => {
  switch (flag.kind) {
    case 'rows': {
      const height = h / flag.stripes.length
      return [
        // stripes overlap a little, so that no gap is visible between them
        flag.stripes.map((color, i) => rect(`stripe${i}`, 0, i * height, w, height + 0.5, color)),
        flag.emblem && disc('emblem', w / 2, h / 2, h / 9, flag.emblem),
        flag.chequer && chequer(),
      ]
    }
    case 'columns': {
      const width = w / flag.stripes.length
      return [
        flag.stripes.map((color, i) => rect(`stripe${i}`, i * width, 0, width + 0.5, h, color)),
        flag.emblem && disc('emblem', w / 2, h / 2, h / 7, flag.emblem),
      ]
    }
    case 'cross': {
      const bar = h / 4
      const inner = bar / 2
      return [
        rect('field', 0, 0, w, h, flag.primary),
        rect('upright', 0.3 * w, 0, bar, h, flag.secondary),
        rect('level', 0, (h - bar) / 2, w, bar, flag.secondary),
        flag.tertiary && [
          rect('innerUpright', 0.3 * w + (bar - inner) / 2, 0, inner, h, flag.tertiary),
          rect('innerLevel', 0, (h - inner) / 2, w, inner, flag.tertiary),
        ],
      ]
    }
    case 'dot': {
      const [x, y, radius] = flag.dotAtHoist ? [0.25 * w, 0.3 * h, 0.15 * h] : [w / 2, h / 2, 0.28 * h]
      return [
        rect('field', 0, 0, w, h, flag.primary),
        disc('disc', x, y, radius, flag.secondary),
        flag.tertiary && (
          <path
            key="lower"
            d={`M${x - radius},${y} a${radius},${radius} 0 0 0 ${radius * 2},0 z`}
            fill={flag.tertiary}
          />
        ),
      ]
    }
    case 'diamond':
      return [
        rect('field', 0, 0, w, h, flag.primary),
        <path
          key="diamond"
          d={`M${w / 2},${0.12 * h} L${0.9 * w},${h / 2} L${w / 2},${0.88 * h} L${0.1 * w},${h / 2} z`}
          fill={flag.secondary}
        />,
        disc('disc', w / 2, h / 2, 0.22 * h, flag.tertiary),
      ]
    case 'triangle':
      return [
        rect('upper', 0, 0, w, h / 2, flag.stripes[0]),
        rect('lower', 0, h / 2, w, h / 2, flag.stripes[1]),
        <path key="triangle" d={`M0,0 L${0.45 * w},${h / 2} L0,${h} z`} fill={flag.primary} />,
      ]
    case 'canton':
      return [
        rect('field', 0, 0, w, h, flag.primary),
        rect('canton', 0, 0, w / 2, h / 2, flag.secondary),
        disc('disc', w / 4, h / 4, h / 9, white),
      ]
    case 'uk':
      return [
        rect('field', 0, 0, w, h, blue),
        <path key="white" d={`M0,0 L${w},${h} M${w},0 L0,${h}`} stroke={white} strokeWidth={h / 5} />,
        <path key="red" d={`M0,0 L${w},${h} M${w},0 L0,${h}`} stroke={red} strokeWidth={h / 12} />,
        rect('whiteLevel', 0, 0.36 * h, w, 0.28 * h, white),
        rect('whiteUpright', 0.41 * w, 0, 0.18 * w, h, white),
        rect('redLevel', 0, 0.42 * h, w, 0.16 * h, red),
        rect('redUpright', 0.45 * w, 0, 0.1 * w, h, red),
      ]
    case 'us':
      return [
        Array.from({ length: 7 }, (_, i) => rect(`stripe${i}`, 0, (i * h) / 7, w, h / 7 + 0.5, i % 2 ? white : red)),
        rect('canton', 0, 0, 0.45 * w, (4 * h) / 7, blue),
      ]
  }
}

export const Flag = ({ flag, width }: { flag: FlagSpec; width: number }) => (
  <svg className={style.flag} viewBox={`0 0 ${w} ${h}`} width={width} height={(width * 2) / 3} aria-hidden="true">
    {paint(flag)}
  </svg>
)
