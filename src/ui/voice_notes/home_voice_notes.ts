/** Voice messages on the home screen: the channel that a recording is sent to, and which message is played after another. */
import { observable, observableRef } from 'mobx'
import { lifeCycle } from '../../platform/life_cycle'
import { HomePart } from '../home/home_part'
import type { HomeScreenState } from '../home/home_screen_state'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import { type Clip, VoicePlayback } from './voice_playback'
import { VoiceRecorder } from './voice_recorder'

export class HomeVoiceNotes extends HomePart {
  /** Where a recording is sent: the open channel, or during a recording the one in which it was started. */
  @observableRef accessor channel: ChannelIds | undefined = undefined
  readonly recorder: VoiceRecorder
  /** How many text fields are on the screen. During a recording, its controls replace them. */
  @observable accessor textFields = 0

  constructor(home: HomeScreenState) {
    super(home)
    this.recorder = new VoiceRecorder((recording) => {
      if (this.channel) return home.composer.sendVoice(this.channel, recording)
    })
  }

  override start() {
    this.own(() => this.recorder.dispose())
    // a recording ends when the window is hidden, because the person wouldn't see it, and when they join a call, where others
    // hear them anyway
    this.react(
      () => lifeCycle.state === 'paused' || this.home.voice.status !== undefined,
      (isOver) => isOver && this.recorder.cancel(),
    )
    VoicePlayback.nextAfter = (clip) => this.#nextAfter(clip)
    this.own(() => {
      VoicePlayback.nextAfter = () => undefined
      VoicePlayback.stop()
    })
    // during a recording, the channel stays the same when another one is opened
    this.react(
      () => this.recorder.mode === 'idle' && this.home.place.channel,
      (channel) => {
        if (channel) this.channel = channel
      },
      { fireImmediately: true },
    )
  }

  /** Whether the person is being recorded, but no text field shows it. */
  get isOutOfSight() {
    return this.recorder.mode !== 'idle' && (this.textFields === 0 || this.home.panels.threadReplacesChat)
  }

  /** The name of the recording's channel if another one is open. */
  get otherChannelName() {
    const { channel } = this
    if (!channel || channelKey(channel) === this.home.place.key) return undefined
    const community = this.home.data.communities.find(({ communityId }) => communityId === channel.communityId)
    const name = community?.channels.find(({ channelId }) => channelId === channel.channelId)?.name
    return community?.kind === 'community' ? name : community?.name
  }

  /** Returns the next message if it is a voice message of the same person, since people often send several in a row. */
  #nextAfter(clip: Clip): Clip | undefined {
    const { place, history } = this.home
    if (channelKey(clip) !== place.key) return undefined
    const index = history.lines.findIndex(({ id }) => id === clip.messageId)
    if (index < 0) return undefined
    const next = history.lines[index + 1]
    const isSamePerson = next?.authorId === history.lines[index]?.authorId
    return next?.voice && isSamePerson ? { ...clip, messageId: next.id } : undefined
  }
}
