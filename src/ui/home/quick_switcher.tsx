/** The quick switcher: a search field that opens any community, channel or conversation by a few letters. */
import ConversationIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import CommunityIcon from '@mui/icons-material/GroupsRounded'
import FriendIcon from '@mui/icons-material/PersonRounded'
import SearchIcon from '@mui/icons-material/SearchRounded'
import ChannelIcon from '@mui/icons-material/TagRounded'
import VoiceIcon from '@mui/icons-material/VolumeUpOutlined'
import Dialog from '@mui/material/Dialog'
import { computed, observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useId } from 'react'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bringIntoView } from '../../toolkit/bring_into_view'
import { launch } from '../../toolkit/launchers'
import { motionOf } from '../../toolkit/motion'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { messagePerson } from '../people/start_conversation'
import { HomePart } from './home_part'
import style from './quick_switcher.module.css'
import { friendItems, rankSwitchItems, type SwitchItem, switchItems } from './quick_switcher_items'

const mostShown = 50

class SwitcherState extends ViewState {
  @observable accessor query = ''
  @observable accessor selected = 0

  constructor(
    private readonly items: readonly SwitchItem[],
    private readonly choose: (item: SwitchItem) => void,
  ) {
    super()
  }

  @computed get shown() {
    return rankSwitchItems(this.query, this.items).slice(0, mostShown)
  }

  search(query: string) {
    this.query = query
    this.selected = 0
  }

  onKeyDown(event: KeyboardEvent) {
    const { shown } = this
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (event.key === 'Enter') {
      // otherwise the composer, which gets the focus back, would get this Enter too
      event.preventDefault()
      const chosen = shown[this.selected]
      if (chosen && !event.nativeEvent.isComposing) this.choose(chosen)
    } else if (step !== undefined && shown.length > 0) {
      event.preventDefault()
      this.selected = (this.selected + step + shown.length) % shown.length
    }
  }
}

const iconAndLabel = (l: L, { kind, voice }: SwitchItem) => {
  switch (kind) {
    case 'channel':
      return { Icon: voice ? VoiceIcon : ChannelIcon, label: l.switcherChannel }
    case 'conversation':
      return { Icon: ConversationIcon, label: l.switcherConversation }
    case 'friend':
      return { Icon: FriendIcon, label: l.switcherFriend }
    case 'community':
      return { Icon: CommunityIcon, label: l.switcherCommunity }
  }
}

interface RowProps {
  readonly id: string
  readonly item: SwitchItem
  readonly selected: boolean
  readonly onClick: () => void
}

const SwitcherRow = ({ id, item, selected, onClick }: RowProps) => {
  const { Icon, label } = iconAndLabel(useL(), item)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field above has the focus and the keys
    // biome-ignore lint/a11y/useFocusableInteractive: as above
    <div
      id={id}
      role="option"
      aria-selected={selected}
      ref={selected ? bringIntoView : undefined}
      className={style.row}
      onClick={onClick}
    >
      <Icon aria-label={label} className={style.icon} />
      <span className={style.words}>
        <span className={style.title}>{item.title}</span>
        {item.subtitle !== '' && <span className={style.subtitle}>{item.subtitle}</span>}
      </span>
    </div>
  )
}

interface SwitcherProps {
  readonly items: readonly SwitchItem[]
  readonly choose: (item: SwitchItem) => void
}

const Switcher = observer(({ items, choose }: SwitcherProps) => {
  const state = useViewState(() => new SwitcherState(items, choose))
  const l = useL()
  const list = useId()
  const { shown, selected } = state
  return (
    <>
      <label className={style.search}>
        <SearchIcon fontSize="small" />
        <input
          data-key="quick-switcher"
          role="combobox"
          aria-label={l.switcherHint}
          aria-expanded="true"
          aria-controls={list}
          aria-activedescendant={shown.length > 0 ? `${list}-${selected}` : undefined}
          placeholder={l.switcherHint}
          value={state.query}
          onChange={({ target }) => state.search(target.value)}
          onKeyDown={(event) => state.onKeyDown(event)}
          // biome-ignore lint/a11y/noAutofocus: it was opened to type
          autoFocus
          autoComplete="off"
          spellCheck={false}
        />
      </label>
      <div id={list} role="listbox" aria-label={l.switcherHint} className={style.list}>
        {shown.map((item, index) => (
          <SwitcherRow
            key={`${item.community}/${item.channel}/${item.person}`}
            id={`${list}-${index}`}
            item={item}
            selected={index === selected}
            onClick={() => choose(item)}
          />
        ))}
      </div>
      {shown.length === 0 && (
        <p role="status" className={style.nothing}>
          {l.switcherEmpty}
        </p>
      )}
      <p className={style.keys}>{l.switcherKeysHint}</p>
    </>
  )
})

const showSwitcher = (items: readonly SwitchItem[]) =>
  launch<SwitchItem>(
    (close, open, remove) => (
      <Dialog
        open={open}
        onClose={() => close()}
        maxWidth={false}
        transitionDuration={motionOf('dialog')}
        slotProps={{
          transition: { onExited: remove },
          container: { className: style.container },
          paper: { className: style.switcher, 'aria-label': tr.switcherHint },
        }}
      >
        <Switcher items={items} choose={close} />
      </Dialog>
    ),
    { coversWindow: true },
  )

export class QuickSwitcher extends HomePart {
  #isOpen = false

  async open() {
    if (this.#isOpen) return
    this.#isOpen = true
    const { composer, data, friends, place } = this.home
    const { communities } = data
    const item = await showSwitcher([
      ...switchItems(communities),
      ...friendItems(friends.list.value ?? [], communities),
    ])
    this.#isOpen = false
    if (!item || this.ended) return
    const { community, channel, person } = item
    if (person !== undefined) await messagePerson(this.home, person)
    else if (community !== undefined) await place.open(community, channel, { inDirect: item.kind === 'conversation' })
    composer.focus()
  }
}
