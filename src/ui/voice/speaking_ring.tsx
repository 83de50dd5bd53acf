/** The glow around a person who is speaking. The louder they are, the wider it is. */
import { autorun } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import { motionReduced } from '../../toolkit/motion'
import type { SpeakingLevels } from './speaking_levels'
import style from './voice_people.module.css'

interface RingProps {
  readonly userId: string
  readonly speaking: boolean
  /** Only known for the channel that the user is in. */
  readonly levels: SpeakingLevels | undefined
  /** For screen readers, while the person is speaking. */
  readonly label?: string
  readonly children: ReactNode
}

/** The level of a speaking person if the ring isn't animated, or if the exact level isn't known. */
const stillLevel = 0.3

const spread = (speaking: boolean, level: number) => (speaking || level > 0 ? `${level * 3.5 + 1.5}px` : '0')

export const Ring = observer(({ userId, speaking, levels, label, children }: RingProps) => {
  const ring = useRef<HTMLSpanElement>(null)
  const animatedLevels = motionReduced() ? undefined : levels
  useEffect(
    () =>
      autorun(() => {
        const level = animatedLevels ? animatedLevels.of(userId) : speaking ? stillLevel : 0
        // set directly, because it changes many times a second and nothing else has to be drawn again
        ring.current?.style.setProperty('--spread', spread(speaking, level))
      }),
    [animatedLevels, speaking, userId],
  )
  return (
    <span ref={ring} className={style.ring} {...(speaking && label && { role: 'img', 'aria-label': label })}>
      {children}
    </span>
  )
})
