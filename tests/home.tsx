/** Draws the home screen for tests: the person is in a community with a few channels. */
import { page } from 'vitest/browser'
import * as core from '../src/core_bridge/core'
import type { Answers } from '../src/core_bridge/fake_core'
import { make } from '../src/core_bridge/wire'
import { lifeCycle } from '../src/platform/life_cycle'
import { HomeScreen } from '../src/ui/home/home_screen'
import type { HomeScreenProps } from '../src/ui/home/home_screen_state'
import { connectQuietCore } from './quiet_core'
import { draw } from './views'

export const channel = (name: string, given: Partial<core.ChannelView> = {}) =>
  make(core.ChannelView, { channelId: name, name, canView: true, encrypted: true, hasKeys: true, ...given })

export const garden = make(core.CommunityView, {
  communityId: 'garden',
  name: 'Gardeners',
  kind: 'community',
  categories: [make(core.CategoryView, { categoryId: 1, name: 'Outside' })],
  channels: [channel('general'), channel('staff', { canView: false }), channel('seeds', { categoryId: 1 })],
})

export const homeProps: HomeScreenProps = {
  account: make(core.AccountView, { id: 'ada', name: 'Ada', serverAddress: 'https://home.velwyn.example/' }),
  notice: undefined,
  onRemoved: () => {},
  onAccountDeleted: () => {},
}

interface HomeOptions {
  readonly serverAddress?: string
  readonly communities?: readonly core.CommunityView[]
  readonly members?: readonly core.MemberView[]
  readonly answers?: Answers
}

export const startHome = ({ communities = [garden], members = [], answers, ...account }: HomeOptions = {}) => {
  const { fake, settings } = connectQuietCore({
    communitiesUpdate: ({ token }) => (token === '' ? { token: '1', communities } : { token }),
    membersUpdate: { token: '1', members },
    statuses: [{ userId: 'ada', status: 'online' }],
    ...answers,
  })
  lifeCycle.state = 'resumed'
  draw(<HomeScreen {...homeProps} account={{ ...homeProps.account, ...account }} />)
  return { fake, settings }
}

/** A channel or category in the channel list. */
export const row = (name: string) => page.getByRole('treeitem', { name })
