/** A panel of emoji in groups. */
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { type KeyboardEvent, useState } from 'react'
import { useL } from '../../l10n/use_l'
import style from './emoji_picker.module.css'
import { emojiGroups } from './emoji_table'

const columns = 9

const steps: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }

/** One press of Tab passes the whole group; arrow keys move inside of it. */
const moveFocus = (event: KeyboardEvent) => {
  const step = steps[event.key]
  if (step === undefined) return
  event.preventDefault()
  const cells: readonly (Element | null)[] = [...event.currentTarget.children]
  const next = cells[cells.indexOf(document.activeElement) + step]
  if (next instanceof HTMLElement) next.focus()
}

export const EmojiPicker = ({ onPick }: { readonly onPick: (emoji: string) => void }) => {
  const l = useL()
  const [shown, setShown] = useState(0)
  const group = emojiGroups[shown]
  return (
    <div data-key="emoji-picker" className={style.picker}>
      <Tabs
        className={style.tabs}
        variant="fullWidth"
        value={shown}
        onChange={(_event, chosen: number) => setShown(chosen)}
        aria-label={l.composerEmoji}
      >
        {emojiGroups.map(({ key, label, Icon }) => (
          <Tab
            key={key}
            data-key={`emoji-tab-${key}`}
            className={style.tab}
            icon={<Icon sx={{ fontSize: 18 }} />}
            aria-label={l[label]}
            title={l[label]}
          />
        ))}
      </Tabs>
      {group && (
        // biome-ignore lint/a11y/noStaticElementInteractions: its buttons take the keys
        <div key={group.key} className={style.emoji} onKeyDown={moveFocus}>
          {group.emoji.map((emoji, index) => (
            <button key={emoji} type="button" tabIndex={index === 0 ? 0 : -1} onClick={() => onPick(emoji)}>
              {emoji}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
