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

const lastChannelsSetting = 'last_channels'

interface OpenIds {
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
  /** A new object whenever something else is opened. Who has waited for an answer compares it, and drops a stale answer. */
  @observableRef accessor here: OpenIds = {}
  /** The side panel lists conversations instead of a community's channels. */
  @observable accessor inDirect = false
  /**
   * Set while a node creates or joins what will be opened next. What the person types meanwhile is collected here, and goes into
   * its text field; it must not go to the channel that is still on the screen.
   */
  @observableRef private accessor opening: { typed: string } | undefined = undefined
  /** The message whose thread is open. */
  @observable accessor thread: string | undefined = undefined
  /** Which reply to scroll to in the open thread. Undefined once the list has scrolled there. */
  @observableRef accessor wantedReply: WantedReply | undefined = undefined
  /** Set until the person opens something else. Until then nothing opens by itself, because the person may be typing. */
  @observableRef accessor gone: GonePlace | undefined = undefined
  /** The channel that was open last in each community. */
  readonly #lastChannels = new Map<string, string>()
  /** The open community as it was at the last update: its name is shown if it is gone. */
  #lastCommunity: CommunityView | undefined
  /** The channel that was open before `gone` was set. It is opened again if it comes back. */
  #channelBeforeGone: ChannelIds | undefined
  /** The community that the person is leaving: no page says that it is gone. */
  #leavingCommunity: string | undefined

  @computed get communityId() {
    return this.here.community
  }

  get isOpening() {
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
    return this.home.data.communities.find(({ communityId }) => communityId === this.communityId)
  }

  @computed get currentChannel(): ChannelView | undefined {
    return this.currentCommunity?.channels.find(({ channelId }) => channelId === this.channel?.channelId)
  }

  /** Draws custom emoji of the open community. */
  @computed get emojiOf() {
    const { communityId = '' } = this
    const view = CommunityEmojis.view(communityId)
    return view && emojiDrawer(communityId, view)
  }

  async load() {
    const stored = valuesIn(await recall(lastChannelsSetting))
    for (const [community, channel] of Object.entries(stored)) this.#lastChannels.set(community, String(channel))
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
   * Waits until a node has created something, or has let the person in, then opens it. Returns false if the person has opened
   * something else meanwhile: then that stays open.
   */
  async openWhenReady(create: () => Promise<string>, open: (id: string) => Promise<unknown>) {
    const opening = { typed: '' }
    this.opening = opening
    try {
      const id = await create()
      // a new conversation or community has a text field only once it is listed
      await this.home.data.reload()
      if (this.opening !== opening || isAnythingOpen()) return false
      const opened = open(id)
      // its text field is on the screen already: further keys go there by themselves
      this.home.composer.appendTyped(opening.typed)
      await opened
      return true
    } finally {
      if (this.opening === opening) this.opening = undefined
    }
  }

  /** Waits for `work`. Returns false if the person has opened something else meanwhile, which then has to stay open. */
  async staysDuring(work: Promise<unknown> | undefined) {
    const { here } = this
    await work
    return here === this.here
  }

  /** Adds a character to what will be in the text field of what is being opened. */
  typeAhead(key: string) {
    if (this.opening) this.opening.typed += key
  }

  openCommunity(communityId: string) {
    return this.open(communityId, undefined, { inDirect: false })
  }

  async openChannel(channelId: string) {
    if (this.communityId === undefined) return
    const went = await this.open(this.communityId, channelId, { inDirect: this.inDirect })
    if (went && this.channel?.channelId === channelId) this.#openCallingThread()
  }

  /**
   * Closes dialogs and panels above the chat, then runs `open`, which opens something. If a dialog has unsaved text, the
   * person is asked first; returns false if they want to keep it.
   */
  async go(open: () => void) {
    if (holdsUnsaved() && !(await confirmDiscard())) return false
    dismissLayers()
    runInAction(() => {
      this.opening = undefined
      this.home.panels.uncover()
      open()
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
      this.#setOpen(community, channel ?? this.#channelToOpenIn(known))
      // if only a community was chosen, the drawer stays open, so that one of its channels can be chosen too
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
    this.#leavingCommunity = communityId
    this.home.panels.closeDrawers()
    try {
      if (this.home.voice.status?.communityId === communityId) await this.home.voice.leaveVoice()
      await change()
    } finally {
      this.#leavingCommunity = undefined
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
        this.#setOpen(this.#channelBeforeGone?.communityId, this.#channelBeforeGone?.channelId)
      })
    }
    const gone = this.gone ?? this.#findGone(communities)
    if (gone) {
      runInAction(() => {
        this.#channelBeforeGone = this.channel ?? this.#channelBeforeGone
        this.gone = gone
        this.#setOpen(gone.kind === 'channel' ? gone.communityId : undefined, undefined)
      })
      return
    }
    const listed = communities.filter(({ communityId }) => !this.home.closedConversations.has(communityId))
    // the open one, else the first conversation or community, whichever the side panel shows
    const community =
      communities.find(({ communityId }) => communityId === this.communityId) ??
      listed.find(({ kind }) => (kind !== 'community') === this.inDirect) ??
      listed[0]
    this.#lastCommunity = community
    runInAction(() => {
      this.#setOpen(community?.communityId, this.#channelToOpenIn(community))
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

  /** Whether the channel that was gone is back: the person was let in again, or the community has moved. */
  #isBack(communities: readonly CommunityView[]) {
    const community = communities.find(({ communityId }) => communityId === this.#channelBeforeGone?.communityId)
    return community?.channels.some(({ channelId }) => channelId === this.#channelBeforeGone?.channelId) ?? false
  }

  #findGone(communities: readonly CommunityView[]): GonePlace | undefined {
    const { communityId, channel } = this
    const last = this.#lastCommunity
    if (communityId === undefined || communityId === this.#leavingCommunity) return
    if (last?.communityId !== communityId) return
    const now = communities.find((community) => community.communityId === communityId)
    if (!now) return { kind: last.kind === 'community' ? 'community' : 'conversation', name: last.name, communityId }
    const isOpen = ({ channelId }: ChannelView) => channelId === channel?.channelId
    const before = last.channels.find(isOpen)
    if (!before || now.channels.some(isOpen)) return
    return { kind: 'channel', name: before.name, communityId, channelId: before.channelId }
  }

  #setOpen(community: string | undefined, channelId: string | undefined) {
    if (community === this.communityId && channelId === this.channel?.channelId) return
    const hasChannel = community !== undefined && channelId !== undefined
    if (hasChannel) {
      this.#lastChannels.set(community, channelId)
      remember(lastChannelsSetting, JSON.stringify(Object.fromEntries(this.#lastChannels)))
    }
    this.here = { community, channel: hasChannel ? { communityId: community, channelId } : undefined }
    this.thread = undefined
  }

  /** The channel to open in a community: the last one, else "general", else the first that the person may see. */
  #channelToOpenIn(community: CommunityView | undefined) {
    const visible = community?.channels.filter(({ canView }) => canView) ?? []
    const last = this.#lastChannels.get(community?.communityId ?? '')
    const channel =
      visible.find(({ channelId }) => channelId === last) ??
      visible.find(({ name }) => name === 'general') ??
      visible[0]
    return channel?.channelId
  }
}
