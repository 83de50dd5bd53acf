/** The glow around somebody who speaks, as wide as they are loud. */
import { autorun } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import { motionReduced } from '../../toolkit/motion'
import type { SpeakingLevels } from './speaking_levels'
import style from './voice_people.module.css'

interface RingProps {
  readonly userId: string
  readonly speaking: boolean
  /** Only known where the person sits themselves. */
  readonly levels: SpeakingLevels | undefined
  /** What is read aloud while they speak. */
  readonly label?: string
  readonly children: ReactNode
}

/** For people who want nothing to move. */
const stillLevel = 0.3

const spread = (speaking: boolean, level: number) => (speaking || level > 0 ? `${level * 3.5 + 1.5}px` : '0')

export const Ring = observer(({ userId, speaking, levels, label, children }: RingProps) => {
  const ring = useRef<HTMLSpanElement>(null)
  const moving = motionReduced() ? undefined : levels
  useEffect(
    () =>
      autorun(() => {
        const level = moving ? moving.of(userId) : speaking ? stillLevel : 0
        // many times a second: nothing else is drawn again
        ring.current?.style.setProperty('--spread', spread(speaking, level))
      }),
    [moving, speaking, userId],
  )
  return (
    <span ref={ring} className={style.ring} {...(speaking && label && { role: 'img', 'aria-label': label })}>
      {children}
    </span>
  )
})
