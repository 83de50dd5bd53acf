/** Shown instead of a channel that can no longer be read. Text that was typed there can still be copied. */
import TextField from '@mui/material/TextField'
import { type ReactNode, useState } from 'react'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import style from './chat_start.module.css'

/**
 * Taken from the home screen's own state, so a change of `place.gone` there reaches this component
 * through the compiler. `NonNullable` leaves out the case where nothing is gone.
 */
type Gone = NonNullable<HomeScreenState['place']['gone']>

/**
 * Builds the texts for the three kinds and picks one by its key. A new kind without a text here is
 * a type error.
 */
const explain = (l: L, kind: Gone['kind']) =>
  ({ community: l.placeGoneCommunity, conversation: l.placeGoneConversation, channel: l.placeGoneChannel })[kind]

interface PlaceGoneProps {
  readonly home: HomeScreenState
  readonly gone: Gone
  /** What the person can do now. */
  readonly next: ReactNode
}

export const PlaceGone = ({ home, gone, next }: PlaceGoneProps) => {
  const l = useL()
  // The initializer runs when the component mounts, and later renders keep its result. So the
  // texts stay on screen for copying, whatever the composer does with its drafts afterwards.
  const [unsent] = useState(() => home.composer.unsentTextsIn(gone))
  return (
    <div className={style.start} data-key="place-gone">
      <h1 className={style.title}>{gone.name}</h1>
      <p role="status" className={style.text}>
        {explain(l, gone.kind)}
      </p>
      {unsent.length > 0 && (
        <div className={style.typed}>
          <p className={style.text}>{l.placeGoneDraft}</p>
          {unsent.map((text) => (
            <TextField
              key={text}
              multiline
              maxRows={8}
              value={text}
              onFocus={({ target }) => target.select()}
              slotProps={{ htmlInput: { readOnly: true, 'aria-label': l.placeGoneDraft } }}
            />
          ))}
        </div>
      )}
      {next}
    </div>
  )
}
