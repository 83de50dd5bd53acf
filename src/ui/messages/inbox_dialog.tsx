/** The dialog that lists mentions of the person and replies to them, from all communities, the latest first. */
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { Avatar } from '../parts/avatar'
import { ListDialog } from '../parts/list_dialog'
import style from './inbox_dialog.module.css'
import { MessageTime } from './message_time'
import { plainTextOf } from './plain_text'

/**
 * Passed to the core as the limit of the single request; the dialog asks for nothing beyond it.
 */
const mostItems = 100

/**
 * Holds the fetched list of one `Inbox`, which creates it through `useViewState` and hands `items`
 * to `ListDialog`.
 */
class InboxState extends ViewState {
  readonly items = new Fetched(() => core.mentions({ limit: mostItems }))

  /**
   * `Fetched` is only given a function above, so loading is asked for here and not in the
   * constructor.
   */
  override start() {
    this.items.load()
  }
}

/** The names of a message's channel and community, or of its conversation. */
const placeOf = (l: L, { channelName, direct, place, threadId }: core.InboxItemView) => {
  // In a direct conversation `place` is enough. Elsewhere a channel "general" in the place "Chess"
  // gives the pair "#general" and "Chess".
  const where = direct ? place : l.middleDotPair({ first: `#${channelName}`, second: place })
  // An empty `threadId` means the message is in no thread. Otherwise the whole pair from above
  // becomes the second half of a new one.
  return threadId === '' ? where : l.middleDotPair({ first: l.threadTitle, second: where })
}

interface InboxItemProps {
  readonly item: core.InboxItemView
  readonly onChoose: () => void
}

/**
 * Any `kind` other than "reply" is worded as a mention. The text goes through `plainTextOf`, so a
 * spoiler stays covered in the list too.
 */
const InboxItem = ({ item, onChoose }: InboxItemProps) => {
  const l = useL()
  const { messageId, authorId, authorName, kind, text, at } = item
  return (
    <button type="button" data-key={`inbox-${messageId}`} className={style.item} onClick={onChoose}>
      <Avatar id={authorId} name={authorName} size={32} />
      <span className={style.words}>
        <span className={style.title}>
          {kind === 'reply' ? l.inboxReplied(authorName) : l.inboxMentioned(authorName)}
        </span>
        <span className={style.text}>{plainTextOf(text)}</span>
        <span className={style.where}>
          {placeOf(l, item)} · <MessageTime at={at} />
        </span>
      </span>
    </button>
  )
}

/**
 * `close` takes the chosen item itself, so one click on a row both ends the dialog and gives
 * `showInbox` its result.
 */
const Inbox = observer(({ close }: { readonly close: (item: core.InboxItemView) => void }) => {
  const state = useViewState(() => new InboxState())
  const l = useL()
  return (
    <ListDialog title={l.mentionsTitle} fetched={state.items} empty={l.inboxEmpty}>
      {(item) => <InboxItem key={item.messageId} item={item} onChoose={() => close(item)} />}
    </ListDialog>
  )
})

/** Returns the message that the person chose. */
export const showInbox = () => showDialog<core.InboxItemView>((close) => <Inbox close={close} />)
