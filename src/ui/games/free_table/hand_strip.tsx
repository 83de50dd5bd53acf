/** The cards in the person's hand. A press or a drag plays one to the table. */
import { useRef, useState } from 'react'
import type { HandKind } from '../../../games/model/objects'
import { useL } from '../../../l10n/use_l'
import { type Point, pointOf } from '../../../toolkit/point'
import { cardName } from '../pieces/card_name'
import { PlayingCard } from '../pieces/playing_card'
import { type SceneState, tremble } from '../scene_state'
import { sendIntent, type TableProps } from '../table_actions'
import style from './hand_strip.module.css'

interface HandStripProps extends TableProps {
  readonly hand: HandKind
  readonly scene: SceneState
}

/** Where a pressed card lands. */
const landing = { x: 500, y: 320 }

export const HandStrip = ({ view, actions, hand, scene }: HandStripProps) => {
  const l = useL()
  const pressed = useRef<Point>(undefined)
  /** The card on its way to the table, and the pointer that carries it. */
  const [carried, setCarried] = useState<{ readonly index: number; readonly at: Point }>()
  const play = (index: number, { x, y }: Point) => sendIntent(actions, view, { t: 'play', index, x, y, up: true })
  const card = (index: number, width: number) => {
    const code = hand.cards[index]
    const picture = code === undefined ? undefined : actions.controller.picture(view.key, code)
    return <PlayingCard code={code} up width={width} picture={picture} />
  }
  const drop = () => {
    pressed.current = undefined
    if (carried && scene.contains(carried.at)) play(carried.index, scene.sceneAt(carried.at))
    // the press that ends a drag isn't one of its own
    setTimeout(() => setCarried(undefined))
  }
  return (
    <section className={style.strip} data-key="hand-strip">
      <h2 className={style.title}>{l.freeTableYourHand}</h2>
      {hand.cards.length === 0 && <p className={style.empty}>{l.freeTableHandEmpty}</p>}
      <div className={style.cards}>
        {hand.cards.map((code, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a card is its place in the hand
            key={index}
            type="button"
            data-key={`hand-card-${index}`}
            aria-label={`${cardName(l, code)}, ${l.freeTablePlayToTable}`}
            title={l.freeTablePlayToTable}
            className={carried?.index === index ? `${style.card} ${style.carried}` : style.card}
            onClick={() => !carried && play(index, landing)}
            onPointerDown={(event) => {
              event.currentTarget.setPointerCapture(event.pointerId)
              pressed.current = pointOf(event)
            }}
            onPointerMove={(event) => {
              const { current: start } = pressed
              const at = pointOf(event)
              if (!start || (!carried && Math.hypot(at.x - start.x, at.y - start.y) < tremble)) return
              setCarried({ index, at })
            }}
            onPointerUp={drop}
            onPointerCancel={() => {
              pressed.current = undefined
              setCarried(undefined)
            }}
          >
            {card(index, 64)}
          </button>
        ))}
      </div>
      {carried && (
        <div className={style.ghost} style={{ left: carried.at.x, top: carried.at.y }} aria-hidden="true">
          {card(carried.index, 70)}
        </div>
      )}
    </section>
  )
}
