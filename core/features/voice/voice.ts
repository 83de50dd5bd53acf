/**
 * The person's own voice state: in which channel they are, and whether they are muted or deafened. They are in one voice
 * channel at a time, whichever node keeps it.
 */
import type { VoiceStatusView } from '../../../src/core_bridge/core'
import { part } from '../../../src/platform/part'
import { isAwayChannel } from '../../model/community'
import { channelScope } from '../../model/kind'
import type { Filming } from '../../page/media/filming'
import { silenceDb } from '../../page/media/loudness'
import type { NodeClient } from '../../page/node_client'
import type { ChannelPlace, Session } from '../../page/session'
import type { Stream } from '../../protocol/media'
import { communityMoved } from '../../protocol/moving_operations'
import { tableCountOf } from '../games/all_tables'
import type { SharedStream } from '../streams/model'
import { streamListOf } from '../streams/stream_list'
import { equipmentOf } from './equipment'
import { type MoreHotkeys, VoiceHotkeys } from './hotkeys'
import { enterVoice, leaveVoice, mayBeHeardIn, type Participant, showVoiceState, silenced, voiceEnded } from './model'
import { personView, roomsOf } from './rooms'
import { VoiceConnection } from './voice_connection'

interface EndReason {
  readonly reason: string
  readonly movedTo: string
  readonly moderatorName: string
}

interface Joined {
  readonly place: ChannelPlace
  readonly connection: VoiceConnection
  /** Set if the connection has ended though the person didn't leave: the application shows why. */
  whyEnded: EndReason | undefined
}

/** How long to wait until this page has followed a community that has moved. */
const followingMs = 30_000
const checkEveryMs = 200

const isAway = ({ community, channel }: ChannelPlace) => isAwayChannel(community, channel.channelId)

const notInVoice = { inVoice: false, communityId: '', channelId: '', people: [] }

class VoiceState {
  /** The person's camera and screen streams. They go on at the new node if the community moves. */
  readonly films = new Map<Stream, Filming>()
  #muted = false
  #deafened = false
  #mutedBeforeDeafening = false
  #joined: Joined | undefined
  readonly #hotkeys = new VoiceHotkeys(this)
  #moreHotkeys: MoreHotkeys | undefined
  /**
   * Counts joins and leaves. If it has changed when a node answers, the person has done something else since, and the answer is
   * ignored.
   */
  #attempts = 0
  /** The node of the channel that the person is in, or is joining. */
  #node: NodeClient | undefined

  constructor(private readonly session: Session) {
    session.own(() => this.#leaveSilently())
    roomsOf(session).onChange = (scope, before) => this.#roomChanged(scope, before)
    streamListOf(session).follow((scope, before) => this.#streamsChanged(scope, before))
    session.signals.on(voiceEnded, ({ node, value }) => {
      const { connection, place } = this.#joined ?? {}
      const { room, reason, movedTo, by } = value
      if (connection?.scope !== room || place?.node !== node) return
      const moderatorName = by && session.nameOf(place.community.id, by)
      // the community has moved, and the call goes on in the same channel at the new node
      if (movedTo === place.channel.channelId) this.#followMove(place, connection)
      else if (reason || movedTo) this.#endWithReason({ reason, movedTo, moderatorName }, 'moved')
      // another device of the person has taken over
      else this.#disconnect()
    })
  }

  /** Undefined if it has ended, also while the person waits for a community that is moving. */
  get connection() {
    const { connection } = this.#joined ?? {}
    return connection?.ended ? undefined : connection
  }

  /** The voice channel that the person is in. */
  get place() {
    return this.connection && this.#joined?.place
  }

  /** The latency of the sound connection; undefined until it has been measured. */
  latencyTo(node: NodeClient) {
    const figures = this.#joined?.place.node === node ? this.connection?.latency.figures : undefined
    return figures?.latestMs === undefined ? undefined : figures
  }

  async join(communityId: string, channelId: string) {
    // leave first: if the new channel refuses the person, they mustn't be heard in the old one any more
    this.#leaveSilently()
    const attempt = this.#attempts
    await this.session.keepers.retryWhileMoving(communityId, channelId, async (place) => {
      if (attempt === this.#attempts) await this.#enter(place)
    })
  }

  async #enter(place: ChannelPlace) {
    const { session } = this
    const communityId = place.community.id
    const { channelId } = place.channel
    const attempt = this.#attempts
    this.#node = place.node
    const equipment = equipmentOf(session)
    await equipment.settings.loaded
    const newTicket = async () => {
      const own = { muted: this.#muted, deafened: this.#deafened }
      const { ticket } = await place.node.ask(enterVoice, { communityId, channelId, ...own })
      return ticket
    }
    const ticket = await newTicket()
    if (attempt !== this.#attempts) return
    const scope = channelScope(communityId, channelId)
    const connection = new VoiceConnection(
      {
        session,
        place,
        settings: equipment.settings,
        speakers: equipment.speakers,
        newTicket,
        participants: () => roomsOf(session).participants(scope),
        connectionChanged: () => equipment.cues.play('connection'),
        lost: (reason) => {
          // the node may have said already why the call is over
          if (connection.ended) return
          const keeper = session.nodeOf(communityId)
          // the connection may be lost before this page hears that the community has moved
          if (reason === communityMoved || (keeper && keeper !== place.node)) this.#followMove(place, connection)
          else this.#endWithReason({ reason, movedTo: '', moderatorName: '' }, 'connection')
        },
      },
      ticket,
    )
    connection.own(() => this.#hotkeys.stop())
    this.#joined = { place, connection, whyEnded: undefined }
    this.#applyMuting()
    // rights change, and a timeout ends by itself
    connection.every(checkEveryMs, () => this.#applyMuting())
    this.#listenForHotkeys()
    equipment.cues.play('join_self')
  }

  /** Applies changed settings to the present connection. */
  async followSettings() {
    const { settings } = equipmentOf(this.session)
    if (this.connection) this.#listenForHotkeys()
    await this.connection?.talking?.use(settings.talking)
  }

  get moreHotkeys(): MoreHotkeys | undefined {
    return this.#moreHotkeys
  }

  /** The studio's hotkeys, which work in calls too. */
  set moreHotkeys(keys: MoreHotkeys | undefined) {
    this.#moreHotkeys = keys
    if (this.connection) this.#listenForHotkeys()
  }

  leave() {
    if (this.connection) equipmentOf(this.session).cues.play('leave_self')
    this.#leaveSilently()
  }

  get muted() {
    return this.#muted
  }

  /** Unmuting also ends being deafened. */
  set muted(muted: boolean) {
    this.#muted = muted
    if (!muted) this.#deafened = false
    this.#tellState()
  }

  /** The microphone as a row of the stream's mixer shows it: viewers hear it in the call. */
  get microphone() {
    const { settings } = equipmentOf(this.session)
    const levelDb = this.connection?.talking?.meter.levelDb ?? silenceDb
    return { levelDb, volume: settings.current.inputVolume, muted: this.#muted }
  }

  setMicrophone(volume: number, muted: boolean) {
    if (muted !== this.#muted) this.muted = muted
    const { settings } = equipmentOf(this.session)
    if (volume === settings.current.inputVolume) return
    // `save` applies the volume before it waits for the disk
    void settings.save({ ...settings.current, inputVolume: volume })
    void this.followSettings()
  }

  get deafened() {
    return this.#deafened
  }

  /** Deafening also mutes. Afterwards the person is muted only if they were before. */
  set deafened(deafened: boolean) {
    if (deafened === this.#deafened) return
    if (deafened) this.#mutedBeforeDeafening = this.#muted
    this.#muted = deafened || this.#mutedBeforeDeafening
    this.#deafened = deafened
    this.#tellState()
  }

  get pressed() {
    return this.connection?.talking?.pressed ?? false
  }

  set pressed(pressed: boolean) {
    const talking = this.connection?.talking
    if (!talking || talking.pressed === pressed) return
    talking.pressed = pressed
    equipmentOf(this.session).cues.play('ptt')
  }

  /** What to show beside a person in a voice channel: volume, whether they speak, their streams and games. */
  localStateOf(scope: string, participant: Participant) {
    const { connection } = this
    const volume = equipmentOf(this.session).settings.volumeOf(participant.userId)
    const speaking = connection?.scope === scope && connection.levelOf(participant) > 0
    const games = tableCountOf(this.session, scope, participant.userId)
    return { volume, speaking, games, ...streamListOf(this.session).marksOf(scope, participant.device) }
  }

  get levels() {
    const { connection } = this
    if (!connection) return []
    return roomsOf(this.session)
      .participants(connection.scope)
      .map((participant) => ({ userId: participant.userId, level: connection.levelOf(participant) }))
  }

  get status(): VoiceStatusView {
    const { session } = this
    const { place, connection, whyEnded } = this.#joined ?? {}
    const own = { selfMuted: this.#muted, deafened: this.#deafened }
    const { pushToTalk } = equipmentOf(session).settings.current
    const community = place?.community
    const byModerators = community?.get(silenced, session.me)
    const participants = connection ? roomsOf(session).participants(connection.scope) : []
    return {
      ...(place && community && connection
        ? {
            inVoice: true,
            communityId: community.id,
            channelId: place.channel.channelId,
            people: participants.map((participant) =>
              personView(session, community, participant, this.localStateOf(connection.scope, participant)),
            ),
          }
        : notInVoice),
      ...own,
      pushToTalk,
      problem: connection?.talking?.problem ?? '',
      endReason: whyEnded?.reason ?? '',
      connecting: connection !== undefined && !connection.isConnected,
      afk: place !== undefined && isAway(place),
      silentMs: Math.round(connection?.talking?.silentMs ?? 0),
      serverMuted: byModerators?.muted ?? false,
      serverDeafened: byModerators?.deafened ?? false,
      movedChannelId: whyEnded?.movedTo ?? '',
      moderatorName: whyEnded?.moderatorName ?? '',
    }
  }

  #listenForHotkeys() {
    void this.#hotkeys.listen(equipmentOf(this.session).settings.current, this.#moreHotkeys)
  }

  /** Mutes and deafens the present connection, as the person and the moderators want it. */
  #applyMuting() {
    const { place, connection } = this.#joined ?? {}
    if (!place || !connection) return
    const { session } = this
    const { community, channel } = place
    connection.deafened = this.#deafened || community.get(silenced, session.me)?.deafened === true
    const mayBeHeard = mayBeHeardIn(community, channel.channelId, session.me, session.now(community.id))
    if (connection.talking) connection.talking.muted = this.#muted || !mayBeHeard
  }

  #tellState() {
    this.#applyMuting()
    if (this.#joined) equipmentOf(this.session).cues.play('mute')
    // Also while the channel is still opening. If this is lost with the connection, the node learns the state when this page asks
    // for the next ticket.
    this.#node?.ask(showVoiceState, { muted: this.#muted, deafened: this.#deafened }).catch(() => {})
  }

  #roomChanged(scope: string, before: readonly Participant[]) {
    const { connection, session } = this
    if (connection?.scope !== scope) return
    connection.updateParticipants()
    const ids = (participants: readonly Participant[]) =>
      participants.map(({ userId }) => userId).filter((id) => id !== session.me)
    const was = ids(before)
    const now = ids(roomsOf(session).participants(scope))
    const { cues } = equipmentOf(session)
    if (now.some((id) => !was.includes(id))) cues.play('join_other')
    else if (was.some((id) => !now.includes(id))) cues.play('leave_other')
  }

  #streamsChanged(scope: string, before: readonly SharedStream[]) {
    const { session } = this
    if (this.connection?.scope !== scope) return
    const screensIn = (streams: readonly SharedStream[]) =>
      streams
        .filter(({ isCamera, userId }) => !isCamera && userId !== session.me)
        .map(({ id }) => id)
        .join()
    if (screensIn(before) !== screensIn(streamListOf(session).in(scope))) equipmentOf(session).cues.play('stream')
  }

  /**
   * The community has moved: enters the same channel at the new node, as soon as this page has followed the community there.
   */
  async #followMove({ community, channel }: ChannelPlace, connection: VoiceConnection) {
    const { session } = this
    if (connection.ended) return
    connection.dispose()
    for (const until = Date.now() + followingMs; Date.now() < until; ) {
      await session.wait(checkEveryMs)
      if (this.#joined?.connection !== connection) return
      const copy = session.nodeOf(community.id)?.copy
      // empty at the node that keeps the community now, which may be the old one again
      const isOpen = copy?.communities.get(community.id)?.about?.keptBy === ''
      if (!isOpen || !copy.channels.has(connection.scope)) continue
      // the new node may not know yet that the person is a member: try again
      const hasEntered = await this.#enter(session.channel(community.id, channel.channelId)).then(
        () => true,
        () => false,
      )
      if (hasEntered) return
    }
    this.#endWithReason({ reason: 'The voice connection was lost.', movedTo: '', moderatorName: '' }, 'connection')
  }

  /** Ends the connection though the person didn't leave. `status` gives the reason until they leave or join again. */
  #endWithReason(why: EndReason, cue: 'moved' | 'connection') {
    if (!this.#joined) return
    for (const film of [...this.films.values()]) {
      // `status` already says why the call is over: the streams need no message of their own
      if (cue === 'moved') film.dispose()
      else film.onEnded('The stream connection was lost.')
    }
    this.#joined.connection.dispose()
    this.#joined.whyEnded = why
    equipmentOf(this.session).cues.play(cue)
  }

  /** Ends the connection, and the person's streams in it. */
  #disconnect() {
    for (const film of [...this.films.values()]) film.dispose()
    this.#joined?.connection.dispose()
    this.#joined = undefined
  }

  /** Leaves the channel without a sound. Also ends an attempt to join that is still under way. */
  #leaveSilently() {
    this.#attempts++
    this.#disconnect()
    // a node that is offline removes the person by itself
    this.#node?.ask(leaveVoice, {}).catch(() => {})
    this.#node = undefined
  }
}

export const voiceOf = part((session: Session) => new VoiceState(session))
