/** Notifications of the operating system, shown while the window isn't in front. */
import * as core from '../core_bridge/core'
import { quietly } from '../core_bridge/quietly'
import { tr } from '../l10n/locales'
import { notifyPrefs } from './notify_prefs'

/** One call shows at most this many notifications. Other channels with news still have their badges. */
const mostAtOnce = 5

/** Asks for permission. Only a browser that was opened by hand does so: the application's own window has it already. */
export const askToShowNotifications = async () => {
  if (Notification.permission === 'default') await Notification.requestPermission()
}

const show = (title: string, body: string, open?: () => void) => {
  const notification = new Notification(title, { body })
  notification.onclick = () => {
    window.focus()
    notification.close()
    open?.()
  }
}

export const notifySystem = async (title: string, body: string, open?: () => void) => {
  if (!notifyPrefs.system) return
  await askToShowNotifications()
  show(title, body, open)
}

interface MessageNotices {
  /** The text of a message without its markup. */
  plainText(markup: string): string
  /** Opens a message whose notification was clicked. */
  open(message: core.NewMessageView): void
}

/** The sender and the channel or group. A conversation of two is already named after the sender. */
export const messageTitle = ({ direct, authorName, channelName, communityName }: core.NewMessageView) => {
  if (!direct) return tr.notifySenderInChannel({ senderName: authorName, channelName })
  return communityName === authorName ? authorName : tr.middleDotPair({ first: authorName, second: communityName })
}

/** The text of the last message, and how many more there are. */
export const messageBody = (text: string, count: number) =>
  count > 1 ? tr.notifyMoreMessages({ previewText: text, moreCount: count - 1 }) : text

/** Shows one notification for each channel with new messages. Channels where the person is mentioned come first. */
export const notifyNewMessages = async (
  messages: readonly core.NewMessageView[],
  { plainText, open }: MessageNotices,
) => {
  const { system, preview } = notifyPrefs
  if (!system || messages.length === 0) return
  await askToShowNotifications()
  const byChannel = new Map<string, core.NewMessageView[]>()
  for (const message of messages) {
    const channel = `${message.communityId}/${message.channelId}`
    const news = byChannel.get(channel)
    if (news) news.push(message)
    else byChannel.set(channel, [message])
  }
  const channels = [...byChannel.values()].flatMap((news) => {
    const message = news.find(({ mentionsMe }) => mentionsMe) ?? news.at(-1)
    return message ? [{ message, count: news.length }] : []
  })
  const mentionsFirst = channels.sort((a, b) => Number(b.message.mentionsMe) - Number(a.message.mentionsMe))
  for (const { message, count } of mentionsFirst.slice(0, mostAtOnce)) {
    const { authorName, channelName, communityName, direct, mentionsMe, missedCall, text } = message
    const title =
      mentionsMe && !direct ? tr.notifyMentionIn({ name: authorName, channel: channelName }) : messageTitle(message)
    const content = missedCall ? tr.callMissed : (preview && plainText(text)) || tr.notifyNewMessage
    const body = messageBody(content, count)
    show(title, direct ? body : `${body}\n${communityName}`, () => open(message))
  }
}

/** Calls `notify` for each event that is about to begin. */
export const notifyReminders = async (notify: (title: string, body: string, communityId: string) => void) => {
  const due = (await quietly(core.dueReminders())) ?? []
  for (const { communityId, communityName, event } of due) {
    const place = event.channelId === '' ? event.place : `#${event.channelName}`
    const body = place === '' ? communityName : tr.middleDotPair({ first: communityName, second: place })
    notify(tr.eventStarting(event.title), body, communityId)
  }
}
