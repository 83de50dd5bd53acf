/**
 * The state of the home screen. It consists of one part for each concern. This class starts and ends the parts, and holds what
 * belongs to the screen as a whole.
 */
import { computed } from 'mobx'
import type * as core from '../../core_bridge/core'
import { lifeCycle } from '../../platform/life_cycle'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { ViewState } from '../../toolkit/view_state'
import { OpenedLinks } from '../account/opened_links'
import { OwnHome } from '../account/own_home'
import { BotCommands } from '../bots/bot_commands'
import { HomeCalls } from '../calls/home_calls'
import { ChannelCollapse } from '../channels/channel_collapse'
import { HomeTyping } from '../chat/home_typing'
import { refuseStrayFiles } from '../composer/file_drop'
import { HomeComposer } from '../composer/home_composer'
import { HomeOutbox } from '../composer/home_outbox'
import { HomeEvents } from '../events/home_events'
import { GameHub } from '../games/game_hub'
import { ClosedConversations } from '../people/closed_conversations'
import { HomeFriends } from '../people/home_friends'
import { OwnName } from '../people/own_name'
import { ScreenShare } from '../streams/screen_share'
import { HomeVoice } from '../voice/home_voice'
import { VoiceRooms } from '../voice/voice_rooms'
import { HomeVoiceNotes } from '../voice_notes/home_voice_notes'
import { HomeData } from './home_data'
import { HomeHistory } from './home_history'
import { handleWindowKeys } from './home_keys'
import { HomeNotices } from './home_notices'
import { HomePanels } from './home_panels'
import type { HomePart } from './home_part'
import { HomePlace } from './home_place'
import { HomeSight } from './home_sight'
import { HomeSync } from './home_sync'
import { HomeUpdates } from './home_update'
import { QuickSwitcher } from './quick_switcher'

export interface HomeScreenProps {
  readonly account: core.AccountView
  /** Shown when the screen appears, for example that this device belongs to the account again. */
  readonly notice: string | undefined
  /** Called when another device has removed this one from the account. */
  readonly onRemoved: () => void
  readonly onAccountDeleted: () => void
}

export class HomeScreenState extends ViewState {
  readonly #parts: HomePart[] = []

  // in the order in which they start
  readonly place = this.#part(new HomePlace(this))
  readonly data = this.#part(new HomeData(this))
  readonly history = this.#part(new HomeHistory(this))
  readonly typing = this.#part(new HomeTyping(this))
  readonly panels = this.#part(new HomePanels(this))
  readonly sight = this.#part(new HomeSight(this))
  readonly notices = this.#part(new HomeNotices(this))
  readonly friends = this.#part(new HomeFriends(this))
  readonly closedConversations = this.#part(new ClosedConversations(this))
  readonly sync = this.#part(new HomeSync(this))
  readonly composer = this.#part(new HomeComposer(this))
  readonly outbox = this.#part(new HomeOutbox(this))
  readonly collapse = this.#part(new ChannelCollapse(this))
  readonly ownName = this.#part(new OwnName(this))
  readonly ownHome = this.#part(new OwnHome(this))
  readonly switcher = this.#part(new QuickSwitcher(this))
  readonly updates = this.#part(new HomeUpdates(this))
  readonly events = this.#part(new HomeEvents(this))
  readonly games = this.#part(new GameHub(this))
  readonly voice = this.#part(new HomeVoice(this))
  readonly voiceRooms = this.#part(new VoiceRooms(this))
  readonly share = this.#part(new ScreenShare(this))
  readonly voiceNotes = this.#part(new HomeVoiceNotes(this))
  readonly calls = this.#part(new HomeCalls(this))
  readonly botCommands = this.#part(new BotCommands(this))
  readonly openedLinks = this.#part(new OpenedLinks(this))

  constructor(readonly props: HomeScreenProps) {
    super()
  }

  /** The signed-in person's id. */
  get me() {
    return this.props.account.id
  }

  @computed get inFront() {
    return lifeCycle.state === 'resumed'
  }

  override start() {
    for (const part of this.#parts) {
      part.start()
      this.own(() => part.dispose())
    }
    handleWindowKeys(this)
    refuseStrayFiles(this)
    if (this.props.notice !== undefined) showNotice(this.props.notice)
  }

  /**
   * Makes a change that the person asked for, then reloads the screen. A notice says `done`, or what went wrong, worded by
   * `failed`. Returns whether it worked.
   */
  async change(work: () => Promise<unknown>, failed?: (error: string) => string, done?: string) {
    const worked = await attempt(work, failed)
    if (worked && done !== undefined) showNotice(done)
    if (!this.ended) await this.data.reload()
    return worked
  }

  #part<P extends HomePart>(part: P) {
    this.#parts.push(part)
    return part
  }
}
