/** The cards in the person's hand. A press or a drag plays one to the table. */
import type { HandKind } from '../../../games/model/objects'
import { useL } from '../../../l10n/use_l'
import type { Point } from '../../../toolkit/point'
import { DragSource } from '../drag_source'
import { cardName } from '../pieces/card_name'
import { PlayingCard } from '../pieces/playing_card'
import type { SceneState } from '../scene_state'
import { sendIntent, type TableProps } from '../table_actions'
import { clearPlace } from './clear_place'
import style from './hand_strip.module.css'

interface HandStripProps extends TableProps {
  readonly hand: HandKind
  readonly scene: SceneState
}

/** Where a pressed card is put, if that place is free: the middle of a felt with few objects. */
const landing = { x: 500, y: 320 }

export const HandStrip = ({ view, actions, hand, scene }: HandStripProps) => {
  const l = useL()
  const play = (index: number, { x, y }: Point) => sendIntent(actions, view, { t: 'play', index, x, y, up: true })
  const card = (code: string | undefined, width: number) => {
    const picture = code === undefined ? undefined : actions.controller.picture(view.key, code)
    return <PlayingCard code={code} width={width} picture={picture} />
  }
  return (
    <section className={style.strip} data-key="hand-strip" inert={view.hostAway}>
      <h2 className={style.title}>{l.freeTableYourHand}</h2>
      <div className={style.cards}>
        {hand.cards.length === 0 && <p className={style.empty}>{l.freeTableHandEmpty}</p>}
        {hand.cards.map((code, index) => (
          <DragSource
            // biome-ignore lint/suspicious/noArrayIndexKey: a card is its place in the hand
            key={index}
            data-key={`hand-card-${index}`}
            aria-label={`${cardName(l, code)}, ${l.freeTablePlayToTable}`}
            data-tip={l.freeTablePlayToTable}
            className={style.card}
            scene={scene}
            carried={card(code, 70)}
            onPut={(at) => play(index, at)}
            onPress={() => play(index, clearPlace(view.objects.values(), landing, 'y'))}
          >
            {card(code, 64)}
          </DragSource>
        ))}
      </div>
    </section>
  )
}
