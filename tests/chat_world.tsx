/**
 * A chat without the rest of the home screen, for tests and measurements: two channels with given messages, and a fake core.
 */
import * as core from '../src/core_bridge/core'
import type { Answers } from '../src/core_bridge/fake_core'
import { make } from '../src/core_bridge/wire'
import { lifeCycle } from '../src/platform/life_cycle'
import { useViewState } from '../src/toolkit/view_state'
import { ChatPane } from '../src/ui/chat/chat_pane'
import { ThreadPanel } from '../src/ui/chat/thread_panel'
import { HomeScreenState } from '../src/ui/home/home_screen_state'
import { connectQuietCore } from './quiet_core'

/**
 * The same ids are used for authors, members and the account of `makeChat`. That account is Ada's,
 * so her messages and her member entry are marked as one's own.
 */
export const ada = 'ada00000000000000000000000'
export const bob = 'bob00000000000000000000000'

const names: Readonly<Record<string, string>> = { [ada]: 'Ada', [bob]: 'Bob' }

/** A message by Bob; `minute` is the number of minutes after 9 o'clock. */
export const line = (id: string, minute = 0, given: Partial<core.LineView> = {}) => {
  // The author is read first because the name and `mine` depend on it: with `{ authorId: ada }`, a
  // message gets the name Ada and `mine: true`. All of `given` is applied last, so it can still
  // override these derived values.
  const { authorId = bob } = given
  return make(core.LineView, {
    id,
    authorId,
    authorName: names[authorId],
    mine: authorId === ada,
    text: `message ${id}`,
    sentAt: new Date(2026, 4, 1, 9, minute).getTime(),
    ...given,
  })
}

/**
 * Messages are three minutes apart, oldest first: `lines(3)` gives m0 at 9:00, m1 at 9:03 and m2
 * at 9:06. From m20 on, the minutes pass 59, and `Date` carries them into the next hours.
 */
export const lines = (count: number) => Array.from({ length: count }, (_, i) => line(`m${i}`, i * 3))

const channel = (channelId: string) =>
  make(core.ChannelView, {
    channelId,
    name: channelId,
    canView: true,
    encrypted: true,
    hasKeys: true,
    canSend: true,
    canReact: true,
    canAttach: true,
    canMentionEveryone: true,
  })

/**
 * The channel ids here must match the keys of the map in `makeChat`; a channel missing there has
 * no messages.
 */
export const engine = make(core.CommunityView, {
  communityId: 'engine',
  name: 'Engine',
  kind: 'community',
  channels: [channel('general'), channel('cards')],
})

const members = [ada, bob].map((userId) =>
  make(core.MemberView, { userId, name: names[userId], isSelf: userId === ada }),
)

const Chat = ({ home }: { readonly home: HomeScreenState }) => {
  useViewState(() => home)
  return (
    <div style={{ display: 'flex', height: '100%' }}>
      <ChatPane home={home} />
      <ThreadPanel home={home} />
    </div>
  )
}

export const makeChat = (messages: readonly core.LineView[], answers: Answers = {}) => {
  const channels = new Map([
    ['general', messages],
    ['cards', [line('c1')]],
  ])
  const { fake, settings } = connectQuietCore({
    communitiesUpdate: ({ token }) => (token === '' ? { token: '1', communities: [engine] } : { token }),
    linesUpdate: ({ channelId, limit }) => {
      const all = channels.get(channelId) ?? []
      // Returns the newest messages, as a page of history would: with five messages and a limit of
      // 2, these are the last two. Without a limit, all are returned.
      return { token: '', lines: all.slice(-(limit ?? all.length)) }
    },
    membersUpdate: { token: '1', members },
    maxFiles: 5,
    maxFileBytes: 5000,
    fileKind: 'text',
    communityEmojis: make(core.CommunityEmojiView, {}),
    findLink: undefined,
    sendTyping: undefined,
    ...answers,
  })
  // This state belongs to the module and not to one chat, so it is set anew for each chat before
  // the home screen's state is created.
  lifeCycle.state = 'resumed'
  const account = make(core.AccountView, { id: ada, name: 'Ada' })
  const home = new HomeScreenState({ account, notice: undefined, onRemoved: () => {}, onAccountDeleted: () => {} })
  /** Adds new messages at the end, as if somebody had written them. */
  const arrive = async (...arrived: readonly core.LineView[]) => {
    // Puts a new array into the map, so the caller's `messages` stay unchanged. `linesUpdate`
    // looks into the map at each request, so the reload after this finds the new messages.
    channels.set('general', [...(channels.get('general') ?? []), ...arrived])
    await home.data.reload()
  }
  return { view: <Chat home={home} />, home, fake, settings, arrive }
}
