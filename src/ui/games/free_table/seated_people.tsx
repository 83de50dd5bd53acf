/** The players at a free table, with how many cards each one has and whether they are there. */
import { isKind } from '../../../games/model/objects'
import { isGone, type TableView } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { Avatar } from '../../parts/avatar'
import style from './seated_people.module.css'

/**
 * Joins two parts of the view by seat number: a hand names its owner's seat, and a player's seat
 * is the index in `seats`. The cards are counted once per render, then looked up for each player
 * in the list.
 */
const cardsBySeat = ({ objects }: TableView) =>
  new Map(
    [...objects.values()].flatMap((object) =>
      isKind(object, 'hand') ? [[object.kind.owner, object.kind.cards.length]] : [],
    ),
  )

export const SeatedPeople = ({ view }: { readonly view: TableView }) => {
  const l = useL()
  const { seats, you } = view
  const cards = cardsBySeat(view)
  // a person who plays alone doesn't need the list
  if (seats.filter(Boolean).length < 2) return null
  return (
    <ul className={style.people} aria-label={l.builderPlayers} data-key="seated-people">
      {seats.map((player, seat) => {
        // Empty seats are skipped here and not filtered out before, because that would shift the
        // numbers: with seats 0 and 2 taken, the second player would get the cards of seat 1.
        if (!player) return null
        const { slot, account, name } = player
        // A seat without a hand counts as 0, which shows no note, just like an empty hand.
        const held = cards.get(seat) ?? 0
        return (
          <li key={slot} className={style.player}>
            <Avatar id={account} name={name} size={24} />
            <span className={style.name}>{slot === you ? l.memberYouSuffix(name) : name}</span>
            {held > 0 && <span className={style.note}>{l.gameCardsHeld(held)}</span>}
            {isGone(view, player) && <span className={style.note}>{l.gamePlayerAway}</span>}
          </li>
        )
      })}
    </ul>
  )
}
