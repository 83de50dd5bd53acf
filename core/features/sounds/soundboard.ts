/**
 * The soundboard: plays a community's sounds to everybody in a voice channel. Only the sound's id is sent, and each page plays
 * its own copy.
 */
import type { SoundboardView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { bool, f64, list, text, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { ChannelRight, mayInChannel } from '../../model/community'
import { field, growing } from '../../model/growing'
import type { Session } from '../../page/session'
import { StoredSetting } from '../../page/stored_setting'
import { emoji } from '../emoji/model'
import { fetchItem } from '../emoji/page'
import { equipmentOf } from '../voice/equipment'
import { mayBeHeardIn, soundPlayed } from '../voice/model'
import { voiceOf } from '../voice/voice'

/**
 * The least time between two sounds of one person. The sender's page keeps to it, and receiving
 * pages check it again.
 */
const pauseMs = 3000
/** Sounds that were sent with the full pause may arrive a little closer together. */
const slackMs = 1000

/**
 * The people are those whose factor differs from 1. Their sounds play at volume times factor.
 */
const Settings = growing({
  volume: field(1, f64),
  muted: field(2, bool),
  people: field(3, list(growing({ userId: field(1, text), factor: field(2, f64) }))),
})
type Settings = Value<typeof Settings>

/**
 * Playing sends a signal to the others in the call and then plays the sound here. Pages that
 * receive the signal check the sender's rights and pause themselves, and don't rely on the
 * sender's page having done so.
 */
class Soundboard {
  readonly #settings: StoredSetting<Settings>
  /** When each person last played something. */
  readonly #lastAt = new Map<string, number>()

  constructor(private readonly session: Session) {
    this.#settings = new StoredSetting(session.store, 'soundboard', Settings, { volume: 1, muted: false, people: [] })
    session.signals.on(soundPlayed, ({ node, scope, from, value }) => {
      const { connection, place } = voiceOf(session)
      // Signals may come from another node or call than the current one, or from somebody who has
      // left. They are dropped without an error.
      if (place?.node !== node || connection?.scope !== scope || !connection.isThere(from)) return
      const { community, channel } = place
      if (!mayBeHeardIn(community, channel.channelId, from, session.now(community.id))) return
      // A sound that arrives 2.2 seconds after the last leaves 800 ms to wait and is played. After
      // 1.5 seconds it would be 1500 ms, so it is dropped. A dropped sound doesn't start a new
      // pause.
      if (this.#waitMs(from) > slackMs) return
      this.#play(community.id, from, value.soundId).catch(() => {}) // the sound was removed, or can't be loaded
    })
  }

  /**
   * Waits for the stored settings, so that nothing is played or shown by the defaults before they
   * are loaded.
   */
  async settings() {
    await this.#settings.loaded
    return this.#settings.current
  }

  change(changes: Partial<Settings>) {
    return this.#settings.change(changes)
  }

  async factorOf(userId: string) {
    return (await this.settings()).people.find((one) => one.userId === userId)?.factor ?? 1
  }

  /**
   * Replaces the person's entry, so that there is at most one for each. A factor of 1 is the
   * default and is removed instead of stored, which keeps the list short.
   */
  setFactor(userId: string, factor: number) {
    return this.#settings.change(({ people }) => {
      const others = people.filter((one) => one.userId !== userId)
      return { people: factor === 1 ? others : [...others, { userId, factor }] }
    })
  }

  /**
   * Can be read without a call: then there are no sounds and whyNot is "no_call". The wait is
   * reported apart from canPlay, which may be true while waitMs is still above 0.
   */
  get view(): SoundboardView {
    const { place } = voiceOf(this.session)
    const whyNot = this.#whyNot()
    // a community's sounds are stored with its emoji
    const items = place ? [...place.community.all(emoji)].filter(([, { kind }]) => kind === 'sound') : []
    return {
      sounds: items.map(([id, { kind, name, animated }]) => ({ id, kind, name, animated })),
      canPlay: whyNot === '',
      whyNot,
      waitMs: Math.ceil(this.#waitMs(this.session.me)),
    }
  }

  async play(soundId: string) {
    const { place, connection } = voiceOf(this.session)
    if (!place || !connection) throw new CoreError("You're not in a voice channel.")
    if (this.#whyNot() === 'unsupported') throw new CoreError('The soundboard is for voice channels.')
    if (this.#whyNot() !== '') throw new CoreError("You don't have the permission for that.")
    if (this.#waitMs(this.session.me) > 0) throw new CoreError('Wait a moment before the next sound.')
    if (place.community.get(emoji, soundId)?.kind !== 'sound') throw new CoreError("That isn't a sound.")
    // Sent before it is played here. If sending fails, nobody hears the sound and no pause begins.
    await this.session.signals.send(place.node, soundPlayed, connection.scope, { soundId })
    await this.#play(place.community.id, this.session.me, soundId)
  }

  /**
   * Gives the first reason that applies, or an empty string if nothing is against playing. Being
   * muted is therefore reported only to somebody who has the permission.
   */
  #whyNot() {
    const { session } = this
    const { place } = voiceOf(session)
    if (!place) return 'no_call'
    const { community, channel } = place
    if (community.about?.kind !== 'community') return 'unsupported'
    const { channelId } = channel
    const maySound = mayInChannel(community, channelId, session.me, ChannelRight.soundboard)
    if (!maySound || !mayBeHeardIn(community, channelId, session.me, session.now(community.id))) return 'no_permission'
    return voiceOf(session).muted ? 'muted' : ''
  }

  /**
   * Somebody who hasn't played yet counts as having played infinitely long ago, so the wait is 0.
   * After 1200 ms it is 1800. The clock used here isn't moved by changes of the system time.
   */
  #waitMs(userId: string) {
    return Math.max(0, (this.#lastAt.get(userId) ?? Number.NEGATIVE_INFINITY) + pauseMs - performance.now())
  }

  async #play(communityId: string, userId: string, soundId: string) {
    // Noted before anything is awaited, so that another signal arriving meanwhile already meets
    // the pause. It also counts for sounds that aren't heard here because of the volume.
    this.#lastAt.set(userId, performance.now())
    const { volume, muted } = await this.settings()
    // A volume of 0.5 and a factor of 0.4 give 0.2. At 0 the sound isn't even fetched.
    const loudness = muted || voiceOf(this.session).connection?.deafened ? 0 : volume * (await this.factorOf(userId))
    if (loudness === 0) return
    const sound = await fetchItem(this.session, communityId, soundId, 'That file is no longer there.')
    await equipmentOf(this.session).speakers?.play(sound, loudness)
  }
}

export const soundboardOf = part((session: Session) => new Soundboard(session))
