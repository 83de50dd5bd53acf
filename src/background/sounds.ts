/** The person's sound settings, and which sound new messages make. The core plays the sounds. */
import { compareStructural, observable, observableRef, reaction, runInAction } from 'mobx'
import * as core from '../core_bridge/core'
import { recall, valuesIn } from '../core_bridge/memory'
import { saveChoice } from '../toolkit/save_choice'
import { amIDoNotDisturb } from './presence'

/** The short sounds, in the order of the settings. */
const cues = [
  'join_other',
  'leave_other',
  'join_self',
  'leave_self',
  'mute',
  'connection',
  'stream',
  'viewer',
  'ptt',
  'moved',
  'message',
  'mention',
  'friend',
] as const
type Cue = (typeof cues)[number]

/** All switches of the sound settings. "in_call" isn't a sound: it allows the sounds of messages and friends during calls. */
const soundKinds = [...cues, 'in_call'] as const
export type SoundKind = (typeof soundKinds)[number]

/** Off by default, because they would be heard too often. */
const offByDefault: readonly SoundKind[] = ['viewer', 'ptt', 'in_call']

const isKind = (key: string) => soundKinds.some((kind) => kind === key)

const setting = 'notify_sounds'

class SoundPrefs {
  @observable accessor on = true
  /** From 0 to 1. */
  @observable accessor volume = 1
  /** Switches that the person has changed; the others have their defaults. */
  @observableRef accessor kinds: Readonly<Partial<Record<SoundKind, boolean>>> = {}

  isOn(kind: SoundKind) {
    return this.kinds[kind] ?? !offByDefault.includes(kind)
  }

  /** The sounds that the core may play at the moment. */
  get enabledCues(): readonly string[] {
    if (!this.on || amIDoNotDisturb()) return []
    return cues.filter((cue) => this.isOn(cue))
  }

  toJson() {
    return JSON.stringify({ on: this.on, volume: this.volume, kinds: this.kinds })
  }

  /** Missing or invalid values get their defaults. */
  fromJson(text: string) {
    const { on, volume, kinds } = valuesIn(text)
    runInAction(() => {
      this.on = on !== false
      this.volume = typeof volume === 'number' ? Math.min(1, Math.max(0, volume)) : 1
      this.kinds = Object.fromEntries(
        Object.entries(kinds ?? {}).filter(([kind, chosen]) => isKind(kind) && typeof chosen === 'boolean'),
      )
    })
  }
}

const prefs = new SoundPrefs()
let following = false

export const Sounds = {
  prefs,

  /**
   * Loads the settings. From then on the core is told which sounds it may play, whenever the settings or the person's status
   * change.
   */
  async load() {
    prefs.fromJson(await recall(setting))
    if (following) return
    following = true
    reaction(
      () => ({ cues: [...prefs.enabledCues], volume: prefs.volume }),
      (wanted) => core.setSoundCues(wanted),
      { fireImmediately: true, equals: compareStructural },
    )
  },

  /** Applies a change at once, also if it can't be stored. */
  change(choice: Partial<Pick<SoundPrefs, 'on' | 'volume' | 'kinds'>>) {
    runInAction(() => Object.assign(prefs, choice))
    return saveChoice(setting, prefs.toJson())
  },

  play: (cue: Cue) => core.playCue({ cue }),

  /** Plays a sound even if it is turned off. */
  preview: (cue: Cue) => core.previewSound({ cue, volume: prefs.volume }),
}

/** Whether messages and friend requests make a sound at the moment. */
const newsSoundsOn = (inVoice: boolean) => prefs.on && !amIDoNotDisturb() && (!inVoice || prefs.isOn('in_call'))

interface CallState {
  readonly inVoice: boolean
}

/** The sound for new messages that the person doesn't see; undefined if they make none. */
export const newMessageCue = (unseen: readonly core.NewMessageView[], { inVoice }: CallState): Cue | undefined => {
  if (!newsSoundsOn(inVoice)) return undefined
  if (prefs.isOn('mention') && unseen.some(({ mentionsMe }) => mentionsMe)) return 'mention'
  if (prefs.isOn('message') && unseen.some(({ direct }) => direct)) return 'message'
  return undefined
}

/**
 * The sound for friend requests and answers to them; undefined if they make none at the moment. If it is turned off in the
 * settings, the core doesn't play it.
 */
export const friendCue = ({ inVoice }: CallState): Cue | undefined => (newsSoundsOn(inVoice) ? 'friend' : undefined)
