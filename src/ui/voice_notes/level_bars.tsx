/** Draws loudness as a row of bars, for a finished voice message and for one that is being recorded. */
import { useSize } from '../../toolkit/use_size'
import style from './voice_notes.module.css'

/** The distance from the start of one bar to the next, in pixels. A bar is 3 wide. */
const pitch = 5

/** How many bars fit. The last one needs no gap after it. */
const barCount = (width: number) => Math.max(1, Math.floor((width + 2) / pitch))

/** The bars as an SVG path of vertical lines. `heights` are from 0 to 1. */
const barPath = (heights: readonly number[], areaHeight: number) =>
  heights
    .map((height, i) => {
      const length = Math.max(0.5, height * (areaHeight - 4))
      return `M${i * pitch + 1.5} ${(areaHeight - length) / 2}v${length}`
    })
    .join('')

interface WaveProps {
  /** One value from 0 to 255 for each sample. */
  readonly levels: Uint8Array
  /** The part that has been played, from 0 to 1. */
  readonly progress: number
}

export const Wave = ({ levels, progress }: WaveProps) => {
  const [measured, size] = useSize()
  const { width = 0, height = 0 } = size ?? {}
  const count = barCount(width)
  const heights = Array.from({ length: count }, (_, i) => (levels[Math.floor((i * levels.length) / count)] ?? 0) / 255)
  const bars = barPath(heights, height)
  return (
    <span ref={measured} className={style.bars}>
      <svg aria-hidden="true" width={width} height={height}>
        <path d={bars} className={style.bar} />
        <path
          d={bars}
          className={style.playedBar}
          style={{ clipPath: `inset(0 ${100 - progress * 100}% 0 0) view-box` }}
        />
      </svg>
    </span>
  )
}

interface LiveProps {
  /** Oldest first, from 0 to 1. */
  readonly levels: readonly number[]
  readonly level: number
}

/** The newest bar is at the end. When all the space is used, the oldest bars disappear. */
export const LiveLevels = ({ levels, level }: LiveProps) => {
  const [measured, size] = useSize()
  const { width = 0, height = 0 } = size ?? {}
  const count = barCount(width)
  const shown = [...levels, level].slice(-count)
  const empty = Array.from({ length: count - shown.length }, () => 0)
  return (
    <span ref={measured} data-key="voice-rec-bars" className={`${style.bars} ${style.live}`}>
      <svg aria-hidden="true" width={width} height={height}>
        <path d={barPath([...empty, ...shown.map((one) => Math.min(1, one))], height)} className={style.playedBar} />
      </svg>
    </span>
  )
}
