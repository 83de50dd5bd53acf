/** Notifications of the system, for what happens while the window isn't in front. */
import * as core from '../core_bridge/core'
import { quietly } from '../core_bridge/quietly'
import { tr } from '../l10n/locales'
import { Background } from './notify_prefs'

/** One call raises no more than this; the other places have their badges. */
const mostAtOnce = 5

/** The application's own window needs no question; a browser that was opened by hand asks its person once. */
export const initNotifications = async () => {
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
  if (!Background.prefs.system) return
  await initNotifications()
  show(title, body, open)
}

interface MessageNotices {
  /** A message as plain text, from what was written. */
  plainText(markup: string): string
  /** Goes to a message whose notification was clicked. */
  open(message: core.NewMessageView): void
}

/** Where and from whom a message came; a conversation of two bears the name of the other one. */
export const messageTitle = ({ direct, authorName, channelName, communityName }: core.NewMessageView) => {
  if (!direct) return tr.notifySenderInChannel({ senderName: authorName, channelName })
  return communityName === authorName ? authorName : tr.middleDotPair({ first: authorName, second: communityName })
}

/** What is said of the last of several messages. */
export const messageBody = (text: string, count: number) =>
  count > 1 ? tr.notifyMoreMessages({ previewText: text, moreCount: count - 1 }) : text

/** One notification for each place with news, those that mention the person first. */
export const notifyNewMessages = async (
  messages: readonly core.NewMessageView[],
  { plainText, open }: MessageNotices,
) => {
  const { system, preview } = Background.prefs
  if (!system || messages.length === 0) return
  await initNotifications()
  const byPlace = new Map<string, core.NewMessageView[]>()
  for (const message of messages) {
    const place = `${message.communityId}/${message.channelId}`
    const news = byPlace.get(place)
    if (news) news.push(message)
    else byPlace.set(place, [message])
  }
  const places = [...byPlace.values()].flatMap((news) => {
    const message = news.find(({ mentionsMe }) => mentionsMe) ?? news.at(-1)
    return message ? [{ message, count: news.length }] : []
  })
  const mentionsFirst = places.sort((a, b) => Number(b.message.mentionsMe) - Number(a.message.mentionsMe))
  for (const { message, count } of mentionsFirst.slice(0, mostAtOnce)) {
    const { authorName, channelName, communityName, direct, mentionsMe, missedCall, text } = message
    const title =
      mentionsMe && !direct ? tr.notifyMentionIn({ name: authorName, channel: channelName }) : messageTitle(message)
    const said = missedCall ? tr.callMissed : (preview && plainText(text)) || tr.notifyNewMessage
    const body = messageBody(said, count)
    show(title, direct ? body : `${body}\n${communityName}`, () => open(message))
  }
}

/** Tells of events that begin soon; `notify` shows each as the application's state wants it. */
export const notifyReminders = async (notify: (title: string, body: string, communityId: string) => void) => {
  const due = (await quietly(core.dueReminders())) ?? []
  for (const { communityId, communityName, event } of due) {
    const place = event.channelId === '' ? event.place : `#${event.channelName}`
    const body = place === '' ? communityName : tr.middleDotPair({ first: communityName, second: place })
    notify(tr.eventStarting(event.title), body, communityId)
  }
}
