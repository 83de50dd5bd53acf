/** The dialog with a channel's pinned messages. They can be unpinned, or opened in the chat. */
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { whenWithinText } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { tonedNameColor } from '../palette'
import dialog from '../parts/app_dialog.module.css'
import { Avatar } from '../parts/avatar'
import { ListDialog } from '../parts/list_dialog'
import { contentKind, kindText } from './content_kind'
import { FormattedText } from './formatted_text'
import type { ChannelIds } from './message_ids'
import { MessageTime } from './message_time'
import style from './pins_dialog.module.css'

interface PinsPlace extends ChannelIds {
  /** The name of the channel or conversation. */
  readonly name: string
  /** The signed-in person's id. */
  readonly ownId: string
}

/**
 * Holds the list of pins for one opening of the dialog, and changes it only by asking the core
 * again.
 */
class PinsDialogState extends ViewState {
  /**
   * The arrow function reads `this.channel` when the pins are loaded. Reading it directly in this
   * initializer could come before the constructor has assigned it.
   */
  readonly pins = new Fetched(() => core.pinnedMessages(this.channel), tr.loadFailed)

  constructor(private readonly channel: ChannelIds) {
    super()
  }

  override start() {
    this.pins.load()
  }

  /**
   * The pins are fetched again only after the core has accepted the change. If it fails, `attempt`
   * gives a falsy result and the list stays as it is, with the pin still in it.
   */
  async unpin(messageId: string) {
    const { communityId, channelId } = this.channel
    const unpin = () => core.pinMessage({ communityId, channelId, messageId, pinned: false })
    if (await attempt(unpin, tr.pinChangeFailed)) await this.pins.refresh()
  }
}

/**
 * A withdrawn message shows a note in place of its text and its attachment. Otherwise the kind of
 * the attachment is named below the text, and an empty name means that there is nothing to add.
 */
const PinnedMessage = ({ line, ownId }: { readonly line: core.LineView; readonly ownId: string }) => {
  const l = useL()
  const { authorId, authorName, authorColor, text, mentions, mentionsEveryone, sentAt, withdrawn } = line
  const attachment = kindText(l, contentKind(line))
  return (
    <div className={style.message}>
      <Avatar id={authorId} name={authorName} size={28} />
      <div className={style.words}>
        <div className={style.header}>
          <b style={{ color: tonedNameColor(authorId, authorColor) }}>{authorName}</b>
          <MessageTime at={sentAt} />
        </div>
        {withdrawn ? (
          <i className={style.instead}>{l.messageDeleted}</i>
        ) : (
          <>
            <FormattedText
              text={text}
              mentions={mentions}
              highlightEveryone={mentionsEveryone}
              ownId={ownId}
              selectable={false}
            />
            {attachment !== '' && <i className={style.instead}>{attachment}</i>}
          </>
        )}
      </div>
    </div>
  )
}

interface PinProps {
  readonly pin: core.PinView
  readonly ownId: string
  readonly onUnpin: () => void
  readonly onJump: () => void
}

/**
 * A pin can outlive its message: without a `line` it shows a note and who pinned it, but neither
 * button. A withdrawn message still has a line, so it can be opened in the chat, and also unpinned
 * if `canPin` allows it.
 */
const Pin = ({ pin, ownId, onUnpin, onJump }: PinProps) => {
  const l = useL()
  const { messageId, line, pinnedBy, pinnedAt, threadId } = pin
  // Built once for both cases below: a pin with an empty `threadId` shows it alone, and one from a
  // thread has the thread's title in front of it.
  const pinned = l.pinsPinnedBy({ name: pinnedBy, time: whenWithinText(l, pinnedAt) })
  return (
    <div data-key={`pin-${messageId}`} className={style.pin}>
      {line ? <PinnedMessage line={line} ownId={ownId} /> : <i className={style.instead}>{l.pinsMessageMissing}</i>}
      <div className={style.foot}>
        <span className={style.pinned}>
          {threadId === '' ? pinned : l.middleDotPair({ first: l.threadTitle, second: pinned })}
        </span>
        {line?.canPin && (
          <Button size="small" data-key="unpin" onClick={onUnpin}>
            {l.pinsUnpin}
          </Button>
        )}
        {line && (
          <Button size="small" data-key="pin-jump" onClick={onJump}>
            {l.pinsJump}
          </Button>
        )}
      </div>
    </div>
  )
}

interface PinsDialogProps extends PinsPlace {
  /**
   * Ends the dialog with the pin whose message is to be shown. Unpinning doesn't call it, so
   * several pins can be removed in a row.
   */
  readonly close: (pin: core.PinView) => void
}

/**
 * `ListDialog` draws the fetched pins and calls the function below for each of them. Unpinning
 * goes through the state, which reloads the list, while a jump hands the whole pin to `close`, and
 * so to the caller of `showPinsDialog`.
 */
const PinsDialog = observer(({ communityId, channelId, name, ownId, close }: PinsDialogProps) => {
  const state = useViewState(() => new PinsDialogState({ communityId, channelId }))
  const l = useL()
  return (
    <ListDialog
      title={l.pinsTitle}
      width={560}
      fetched={state.pins}
      empty={l.pinsEmpty}
      above={<p className={dialog.note}>{name}</p>}
    >
      {(pin) => (
        <Pin
          key={pin.messageId}
          pin={pin}
          ownId={ownId}
          onUnpin={() => state.unpin(pin.messageId)}
          onJump={() => close(pin)}
        />
      )}
    </ListDialog>
  )
})

/** Returns the message that the person wants to see in the chat. */
export const showPinsDialog = (place: PinsPlace) =>
  showDialog<core.PinView>((close) => <PinsDialog {...place} close={close} />)
