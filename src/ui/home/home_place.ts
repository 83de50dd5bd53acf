/** Where the person is: in a community or conversation, in one of its channels, and maybe in a thread. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import type { ChannelView, CommunityView, LineView } from '../../core_bridge/core'
import { recall, remember, valuesIn } from '../../core_bridge/memory'
import { dismissLayers, holdsUnsaved, isAnythingOpen } from '../../toolkit/launchers'
import { CommunityEmojis } from '../emoji/community_emojis'
import { emojiDrawer } from '../emoji/emoji_picture'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import { mayThrowAway } from '../parts/confirmation'
import { HomePart } from './home_part'

const lastChannels = 'last_channels'

interface Here {
  /** The id of a community or conversation. */
  readonly community?: string
  readonly channel?: ChannelIds
}

type WantedReply = (reply: LineView) => boolean

export const newestReply: WantedReply = () => true

/** What was open until it could no longer be read. */
interface GonePlace {
  readonly kind: 'community' | 'conversation' | 'channel'
  readonly name: string
  /** Where it was, for what was typed there. */
  readonly communityId: string
  readonly channelId?: string
}

export class HomePlace extends HomePart {
  /** Another object whenever the person goes somewhere: what was asked for the last one is out of date. */
  @observableRef accessor here: Here = {}
  /** The panel lists conversations instead of a community's channels. */
  @observable accessor inDirect = false
  /** They are on their way to what a node has to make, until they go elsewhere; what they type meanwhile belongs there. */
  @observableRef private accessor way: { typed: string } | undefined = undefined
  /** The message whose thread is open. */
  @observable accessor thread: string | undefined = undefined
  /** What they came to that thread for. */
  @observableRef accessor wantedReply: WantedReply | undefined = undefined
  /** Nothing else takes its place until the person goes somewhere: they may be in mid-sentence. */
  @observableRef accessor gone: GonePlace | undefined = undefined
  /** The channel that was open last in each community. */
  readonly #lastIn = new Map<string, string>()
  /** The open community as it last was. */
  #known: CommunityView | undefined
  /** Where the person was when it vanished. */
  #left: ChannelIds | undefined
  /** The community that the person is leaving. */
  #leaving: string | undefined

  @computed get community() {
    return this.here.community
  }

  /** On the way to a conversation: what they write already isn't for those who read here. */
  get isLeaving() {
    return this.way !== undefined
  }

  get channel() {
    return this.here.channel
  }

  /** Names the open channel among all channels. */
  @computed get key() {
    return this.channel && channelKey(this.channel)
  }

  @computed get currentCommunity(): CommunityView | undefined {
    return this.home.data.communities.find(({ communityId }) => communityId === this.community)
  }

  @computed get currentChannel(): ChannelView | undefined {
    return this.currentCommunity?.channels.find(({ channelId }) => channelId === this.channel?.channelId)
  }

  /** Draws the open community's own emoji. */
  @computed get emojiOf() {
    const { community = '' } = this
    const view = CommunityEmojis.view(community)
    return view && emojiDrawer(community, view)
  }

  async load() {
    const stored = valuesIn(await recall(lastChannels))
    for (const [community, channel] of Object.entries(stored)) this.#lastIn.set(community, String(channel))
  }

  /** Lists the conversations; the open chat stays. */
  showDirect() {
    this.inDirect = true
  }

  async openConversation(conversationId: string) {
    if (await this.open(conversationId, undefined, { inDirect: true })) this.#openCallingThread()
  }

  /** The same for a conversation that may have to be made first. */
  startConversation(start: () => Promise<{ readonly conversationId: string }>) {
    return this.reach(
      async () => (await start()).conversationId,
      (conversationId) => this.openConversation(conversationId),
    )
  }

  /** Opens what a node makes first, or lets the person into. Whoever has gone on elsewhere by then stays there: false. */
  async reach(make: () => Promise<string>, open: (made: string) => Promise<unknown>) {
    const way = { typed: '' }
    this.way = way
    try {
      const made = await make()
      // what is new has its field once it is listed
      await this.home.data.reload()
      if (this.way !== way || isAnythingOpen()) return false
      const opened = open(made)
      // they are there already: what they type next goes into its field
      this.home.composer.add(way.typed)
      await opened
      return true
    } finally {
      if (this.way === way) this.way = undefined
    }
  }

  typeOnTheWay(key: string) {
    if (this.way) this.way.typed += key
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
   * The person goes somewhere, maybe to where they are: whatever lies above it gives way, after a question where something
   * would be lost. False when they stay.
   */
  async go(there: () => void) {
    if (holdsUnsaved() && !(await mayThrowAway())) return false
    dismissLayers()
    runInAction(() => {
      this.way = undefined
      this.home.panels.uncover()
      there()
    })
    return true
  }

  /**
   * Everything that belongs to the open channel changes with it at once; what the core knows follows. Without a channel the
   * one that is open there stays, or the community's first is opened. Whoever is there already comes to its newest message.
   * False when the person stays where they are.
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

  /** Makes a change after which the person isn't in a community any more, and then comes to another one. */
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

  /** At first nothing is open: the person comes to where there is something. What was open may have gone. */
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
      // a conversation is only found in the list of conversations
      if (community && community.kind !== 'community') this.inDirect = true
    })
  }

  /** Leads to the last of the replies that are wanted, else to the message that all are about. */
  openThread(messageId: string, wanted?: WantedReply) {
    runInAction(() => {
      this.thread = messageId
      this.wantedReply = wanted
    })
  }

  /** The chat that it stood in place of is seen again, with what came meanwhile. */
  closeThread() {
    this.thread = undefined
    this.home.data.reload()
    // the field of the thread had the focus, and the chat may only be back with the next drawing
    this.after(0, () => this.home.composer.focus())
  }

  /** Whoever goes where something waits for them comes to it, also if that is a thread. */
  #openCallingThread() {
    const { callingThread = '' } = this.currentChannel ?? {}
    if (callingThread !== '' && this.thread === undefined) this.openThread(callingThread, newestReply)
  }

  /** The person may be let in again, and a community that moves is away for a moment. */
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

  /** The channel where the person was last, at first "general", else the first that they see. */
  #entranceOf(community: CommunityView | undefined) {
    const seen = community?.channels.filter(({ canView }) => canView) ?? []
    const last = this.#lastIn.get(community?.communityId ?? '')
    const entrance = seen.find(({ channelId }) => channelId === last) ?? seen.find(({ name }) => name === 'general')
    return (entrance ?? seen[0])?.channelId
  }
}
