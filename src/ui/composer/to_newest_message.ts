/** The arrow up in an empty text field leads to the newest message. If it is the person's own, they can correct it at once. */
import type { HomeScreenState } from '../home/home_screen_state'
import { editAction } from '../messages/edit_message'

export const toNewestMessage = ({ data, history, me, outbox, place }: HomeScreenState) => {
  const newest = history.lines.at(-1)
  const isOwn = newest?.mine && !newest.withdrawn && outbox.inOpenChannel.length === 0
  const refresh = () => data.reload()
  const edit = isOwn && place.channel && editAction(newest, { ...place.channel, me, canReact: false, refresh })
  if (edit) edit.run()
  else history.focus()
}
