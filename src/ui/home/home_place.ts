/** What is open on the home screen: a community or conversation, one of its channels, and possibly a thread. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import type { ChannelView, CommunityView, LineView } from '../../core_bridge/core'
import { recall, remember, valuesIn } from '../../core_bridge/memory'
import { dismissLayers, holdsUnsaved, isAnythingOpen } from '../../toolkit/launchers'
import { CommunityEmojis } from '../emoji/community_emojis'
import { emojiDrawer } from '../emoji/emoji_picture'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import { confirmDiscard } from '../parts/confirmation'
import { HomePart } from './home_part'

const lastChannels = 'last_channels'

interface Here {
  /** The id of a community or conversation. */
  readonly community?: string
  readonly channel?: ChannelIds
}

type WantedReply = (reply: LineView) => boolean

export const newestReply: WantedReply = () => true

/** A community, conversation or channel that was open and was deleted, or that the person may no longer read. */
interface GonePlace {
  readonly kind: 'community' | 'conversation' | 'channel'
  readonly name: string
  /** Its ids, to find what the person had typed there. */
  readonly communityId: string
  readonly channelId?: string
}

export class HomePlace extends HomePart {
  /** Replaced as a whole whenever something else is opened: an answer for an earlier object is stale, and is dropped. */
  @observableRef accessor here: Here = {}
  /** The side panel lists conversations instead of a community's channels. */
  @observable accessor inDirect = false
  /**
   * Set while a node creates or joins what will be opened next. What the person types meanwhile is collected here, and goes into
   * its text field; it must not go to the channel that is still on the screen.
   */
  @observableRef private accessor opening: { typed: string } | undefined = undefined
  /** The message whose thread is open. */
  @observable accessor thread: string | undefined = undefined
  /** Which reply to scroll to in the open thread. */
  @observableRef accessor wantedReply: WantedReply | undefined = undefined
  /** Set until the person opens something else. Nothing opens by itself meanwhile, since they may be typing. */
  @observableRef accessor gone: GonePlace | undefined = undefined
  /** The channel that was open last in each community. */
  readonly #lastIn = new Map<string, string>()
  /** The open community as it was at the last update: its name is shown if it is gone. */
  #known: CommunityView | undefined
  /** The channel that was open when it went: it is opened again if it comes back. */
  #left: ChannelIds | undefined
  /** The community that the person is leaving: it doesn't count as gone. */
  #leaving: string | undefined

  @computed get community() {
    return this.here.community
  }

  /** Typing must not go to the channel that is still on the screen. */
  get isLeaving() {
    return this.opening !== undefined
  }

  get channel() {
    return this.here.channel
  }

  /** Identifies the open channel among the channels of all communities. */
  @computed get key() {
    return this.channel && channelKey(this.channel)
  }

  @computed get currentCommunity(): CommunityView | undefined {
    return this.home.data.communities.find(({ communityId }) => communityId === this.community)
  }

  @computed get currentChannel(): ChannelView | undefined {
    return this.currentCommunity?.channels.find(({ channelId }) => channelId === this.channel?.channelId)
  }

  /** Draws custom emoji of the open community. */
  @computed get emojiOf() {
    const { community = '' } = this
    const view = CommunityEmojis.view(community)
    return view && emojiDrawer(community, view)
  }

  async load() {
    const stored = valuesIn(await recall(lastChannels))
    for (const [community, channel] of Object.entries(stored)) this.#lastIn.set(community, String(channel))
  }

  /** Lists the conversations in the side panel. The open chat stays open. */
  showDirect() {
    this.inDirect = true
  }

  async openConversation(conversationId: string) {
    if (await this.open(conversationId, undefined, { inDirect: true })) this.#openCallingThread()
  }

  /** Creates a conversation if there is none yet, then opens it. */
  startConversation(start: () => Promise<{ readonly conversationId: string }>) {
    return this.openWhenReady(
      async () => (await start()).conversationId,
      (conversationId) => this.openConversation(conversationId),
    )
  }

  /**
   * Opens what a node first has to create, or lets the person into. Returns false if the person has opened something else
   * meanwhile: then that stays open.
   */
  async openWhenReady(make: () => Promise<string>, open: (made: string) => Promise<unknown>) {
    const opening = { typed: '' }
    this.opening = opening
    try {
      const made = await make()
      // a new conversation or community has a text field only once it is listed
      await this.home.data.reload()
      if (this.opening !== opening || isAnythingOpen()) return false
      const opened = open(made)
      // its text field is on the screen already: further keys go there by themselves
      this.home.composer.add(opening.typed)
      await opened
      return true
    } finally {
      if (this.opening === opening) this.opening = undefined
    }
  }

  /** Waits for what the person has asked for. Returns false if they have opened something else meanwhile: then that stays. */
  async staysDuring(work: Promise<unknown> | undefined) {
    const { here } = this
    await work
    return here === this.here
  }

  typeAhead(key: string) {
    if (this.opening) this.opening.typed += key
  }

  openCommunity(communityId: string) {
    return this.open(communityId, undefined, { inDirect: false })
  }

  async openChannel(channelId: string) {
    if (this.community === undefined) return
    const went = await this.open(this.community, channelId, { inDirect: this.inDirect })
    if (went && this.channel?.channelId === channelId) this.#openCallingThread()
  }

  /**
   * Closes dialogs and panels above the chat, then runs `there`, which opens something. If a dialog has unsaved text, the
   * person is asked first; returns false if they want to keep it.
   */
  async go(there: () => void) {
    if (holdsUnsaved() && !(await confirmDiscard())) return false
    dismissLayers()
    runInAction(() => {
      this.opening = undefined
      this.home.panels.uncover()
      there()
    })
    return true
  }

  /**
   * Opens a channel; without one, the channel that was last open in the community. If it is open already, scrolls to its newest
   * message. The screen changes at once, and is updated again when the core has answered. Returns false if the person decided
   * to stay, because of unsaved text.
   */
  async open(community: string, channel: string | undefined, { inDirect }: { inDirect: boolean }) {
    const known = this.home.data.communities.find(({ communityId }) => communityId === community)
    const went = await this.go(() => {
      this.gone = undefined
      this.inDirect = inDirect
      this.#go(community, channel ?? this.#entranceOf(known))
      if (channel !== undefined || inDirect) this.home.panels.closeDrawers()
    })
    if (!went) return false
    this.home.history.toNewest()
    await this.home.data.reload()
    return true
  }

  /**
   * Runs `change`, which takes the person out of a community. Another one is opened afterwards, without a page that says it is
   * gone.
   */
  async leave(communityId: string, change: () => Promise<unknown>) {
    this.#leaving = communityId
    this.home.panels.closeDrawers()
    try {
      if (this.home.voice.status?.communityId === communityId) await this.home.voice.leaveVoice()
      await change()
    } finally {
      this.#leaving = undefined
    }
  }

  /**
   * Adapts to a new list of communities: opens the first one at the start, notes if the open one is gone, and returns to it if
   * it is back.
   */
  follow(communities: readonly CommunityView[]) {
    if (this.gone && this.#isBack(communities)) {
      runInAction(() => {
        this.gone = undefined
        this.#go(this.#left?.communityId, this.#left?.channelId)
      })
    }
    const gone = this.gone ?? this.#findGone(communities)
    if (gone) {
      runInAction(() => {
        this.#left = this.channel ?? this.#left
        this.gone = gone
        this.#go(gone.kind === 'channel' ? gone.communityId : undefined, undefined)
      })
      return
    }
    const listed = communities.filter(({ communityId }) => !this.home.closed.has(communityId))
    const community =
      communities.find(({ communityId }) => communityId === this.community) ??
      listed.find(({ kind }) => (kind !== 'community') === this.inDirect) ??
      listed[0]
    this.#known = community
    runInAction(() => {
      this.#go(community?.communityId, this.#entranceOf(community))
      // the side panel has to list what is open
      if (community && community.kind !== 'community') this.inDirect = true
    })
  }

  /** Opens a thread, and scrolls to the last reply that `wanted` accepts, or to the first message if there is none. */
  openThread(messageId: string, wanted?: WantedReply) {
    runInAction(() => {
      this.thread = messageId
      this.wantedReply = wanted
    })
  }

  /** Shows the channel again, and reloads it: messages may have come since the thread covered it. */
  closeThread() {
    this.thread = undefined
    this.home.data.reload()
    // the thread's text field had the focus, and the channel's text field may not exist before the next render
    this.after(0, () => this.home.composer.focus())
  }

  /** Opens the thread in which somebody has mentioned the person, if that is why the channel is marked. */
  #openCallingThread() {
    const { callingThread = '' } = this.currentChannel ?? {}
    if (callingThread !== '' && this.thread === undefined) this.openThread(callingThread, newestReply)
  }

  /** True if the channel that went is there again: the person was let in again, or the community has moved. */
  #isBack(communities: readonly CommunityView[]) {
    const community = communities.find(({ communityId }) => communityId === this.#left?.communityId)
    return community?.channels.some(({ channelId }) => channelId === this.#left?.channelId) ?? false
  }

  #findGone(communities: readonly CommunityView[]): GonePlace | undefined {
    const { community: communityId, channel } = this
    const known = this.#known
    if (communityId === undefined || communityId === this.#leaving || known?.communityId !== communityId) return
    const now = communities.find((community) => community.communityId === communityId)
    if (!now) return { kind: known.kind === 'community' ? 'community' : 'conversation', name: known.name, communityId }
    const isOpen = ({ channelId }: ChannelView) => channelId === channel?.channelId
    const before = known.channels.find(isOpen)
    if (!before || now.channels.some(isOpen)) return
    return { kind: 'channel', name: before.name, communityId, channelId: before.channelId }
  }

  #go(community: string | undefined, channelId: string | undefined) {
    if (community === this.community && channelId === this.channel?.channelId) return
    const hasChannel = community !== undefined && channelId !== undefined
    if (hasChannel) {
      this.#lastIn.set(community, channelId)
      remember(lastChannels, JSON.stringify(Object.fromEntries(this.#lastIn)))
    }
    this.here = { community, channel: hasChannel ? { communityId: community, channelId } : undefined }
    this.thread = undefined
  }

  /** The channel to open in a community: the last one, else "general", else the first that the person may see. */
  #entranceOf(community: CommunityView | undefined) {
    const seen = community?.channels.filter(({ canView }) => canView) ?? []
    const last = this.#lastIn.get(community?.communityId ?? '')
    const entrance = seen.find(({ channelId }) => channelId === last) ?? seen.find(({ name }) => name === 'general')
    return (entrance ?? seen[0])?.channelId
  }
}
