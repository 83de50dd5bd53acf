/** The people, and everyone, that an "@" in the composer may mean. */
import MentionIcon from '@mui/icons-material/AlternateEmailRounded'
import EveryoneIcon from '@mui/icons-material/CampaignRounded'
import { useL } from '../../l10n/use_l'
import style from './mention_list.module.css'
import type { MentionSuggestion } from './suggestions'

interface MentionListProps {
  readonly suggestions: readonly MentionSuggestion[]
  /** Which one Enter takes. */
  readonly selected?: number
  readonly onPick: (suggestion: MentionSuggestion) => void
}

export const MentionList = ({ suggestions, selected = 0, onPick }: MentionListProps) => {
  const l = useL()
  return (
    <div role="listbox" aria-label={l.mentionsTitle} data-key="mention-list" className={style.list}>
      {suggestions.map((suggestion, index) => {
        const { userId, label } = suggestion
        return (
          <button
            key={userId ?? 'everyone'}
            type="button"
            role="option"
            aria-selected={index === selected}
            tabIndex={-1}
            className={style.entry}
            // the composer keeps the focus
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onPick(suggestion)}
          >
            {userId === undefined ? (
              <EveryoneIcon sx={{ fontSize: 18, color: 'var(--warning)' }} />
            ) : (
              <MentionIcon sx={{ fontSize: 18, color: 'var(--accent)' }} />
            )}
            <span className={style.label}>{userId === undefined ? '@everyone' : label}</span>
            {userId === undefined && <span className={style.detail}>{l.mentionEveryoneHint}</span>}
          </button>
        )
      })}
    </div>
  )
}
