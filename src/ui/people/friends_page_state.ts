/** State of the friends page. Several actions can run at the same time. */
import { computed, observable, observableShallow, runInAction } from 'mobx'
import { presenceOf } from '../../background/presence'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { ViewState } from '../../toolkit/view_state'
import type { HomeFriends } from './home_friends'

const friendTabs = ['online', 'all', 'pending', 'blocked'] as const
export type FriendTab = (typeof friendTabs)[number]

const nobody: readonly core.FriendView[] = []

/** Stands for the person with the typed address, whose id isn't known, while the request is sent. */
const typedPerson = ''

export class FriendsPageState extends ViewState {
  @observable accessor tab: FriendTab
  @observable accessor address = ''
  /** The result of the last action, as shown to the person. */
  @observable accessor message: string | undefined = undefined
  @observable accessor messageIsError = false
  /** Ids of people for whom an action is running. */
  @observableShallow private accessor underWay = new Set<string>()

  constructor(private readonly friends: HomeFriends) {
    super()
    // open requests come first
    this.tab = friends.pendingFriends > 0 ? 'pending' : 'online'
  }

  /** The tab with blocked people is only shown if there are any, or if it is open. */
  get tabs() {
    const hasBlocked = this.#all.some(({ relation }) => relation === 'blocked')
    return friendTabs.filter((tab) => tab !== 'blocked' || hasBlocked || this.tab === tab)
  }

  get #all() {
    return this.friends.list.value ?? nobody
  }

  @computed get shown(): readonly core.FriendView[] {
    const all = this.#all
    const friendsOnly = all.filter(({ relation }) => relation === 'friend')
    if (this.tab === 'all') return friendsOnly
    if (this.tab === 'online') return friendsOnly.filter(({ id }) => presenceOf(id) !== 'offline')
    if (this.tab === 'blocked') return all.filter(({ relation }) => relation === 'blocked')
    // requests from others come before those that the person has sent
    return (['incoming', 'outgoing'] as const).flatMap((relation) => all.filter((one) => one.relation === relation))
  }

  isBusy(userId: string) {
    return this.underWay.has(userId)
  }

  get isAdding() {
    return this.isBusy(typedPerson)
  }

  /** Sends a request to the address in the field, which stays there if it can't be sent. */
  async add() {
    const address = this.address.trim()
    if (address === '') return
    const sent = await this.run(typedPerson, () => core.addFriend({ address }), tr.friendRequestSentNotice)
    // the person may have typed another address in the meantime
    if (sent && this.address.trim() === address) this.address = ''
  }

  async run(userId: string, work: () => Promise<unknown>, done?: string) {
    runInAction(() => {
      this.underWay.add(userId)
      this.message = undefined
    })
    const failure = await work().then(
      () => undefined,
      (error) => tr.actionFailed(errorText(error)),
    )
    runInAction(() => {
      this.underWay.delete(userId)
      this.message = failure ?? done
      this.messageIsError = failure !== undefined
    })
    await this.friends.list.refresh()
    return failure === undefined
  }
}
