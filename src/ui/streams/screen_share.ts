/** Cameras and shared screens of the current call: the person's own, those they watch, and how the centre shows them. */
import { compareStructural, observable, observableRef, runInAction } from 'mobx'
import { Sounds } from '../../background/sounds'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { createTexture, releaseTexture } from '../../platform/textures'
import { showNotice } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { writing } from '../../toolkit/writing'
import { HomePart } from '../home/home_part'
import type { HomeScreenState } from '../home/home_screen_state'
import { channelKey } from '../messages/message_ids'
import { isVoicePlaceOpen, openVoicePlace } from '../voice/voice_place'

const statusEveryMs = 250
/**
 * How long a stream stays open without a view. A tile that moves to another part of the screen is a new view of the same
 * stream.
 */
const openWithoutViewMs = 1000
/** A watched stream that has ended is opened again if it comes back within this time. */
const returnsWithinMs = 8000

/** The status without values that change all the time and aren't shown: only a visible change redraws the views. */
const shownPart = (status: core.StreamStatusView | undefined) =>
  status && {
    ...status,
    liveMs: Math.floor(status.liveMs / 1000),
    streams: status.streams.map((stream) => ({ ...stream, pictureCount: Math.min(1, stream.pictureCount) })),
  }

export class ScreenShare extends HomePart {
  /** All streams of the call, and facts about the person's own. */
  @observableRef accessor status: core.StreamStatusView | undefined = undefined
  /** The person's own camera. */
  @observableRef accessor camera: core.CallCameraView | undefined = undefined
  /** The id of the stream that fills the centre. */
  @observable accessor watching: number | undefined = undefined
  /** The centre shows all cameras and screens of the call, unless `watching` names a single one. */
  @observable accessor callViewOpen = false
  /** The stream in the centre is shown in full screen. */
  @observable accessor isFullScreen = false
  /** The textures of the open streams, by stream id. */
  @observableRef accessor textures: ReadonlyMap<number, number> = new Map()
  /** The call view has opened by itself. If the person then closes it, it stays closed until the end of the call. */
  #callViewHasOpened = false
  /**
   * Whose stream has just ended while it was watched. After a restart of the node it comes back with another id, and is opened
   * again.
   */
  #interrupted: { readonly userId: string; until: number } | undefined
  /** How many views show each stream. */
  readonly #uses = new Map<number, number>()
  #refreshing = false
  #stopPolling = () => {}

  override start() {
    this.react(
      () => this.home.voice.status && channelKey(this.home.voice.status),
      (channel) => {
        this.#stopPolling()
        this.#reset()
        if (channel) this.#stopPolling = this.every(statusEveryMs, () => this.refresh())
      },
    )
    this.own(() => this.#reset())
  }

  streamById(id: number | undefined) {
    return this.status?.streams.find((stream) => stream.id === id)
  }

  get cameraStreams() {
    return this.status?.streams.filter(({ camera, ended }) => camera && !ended) ?? []
  }

  /** The shared screens. */
  get watchableStreams() {
    return this.status?.streams.filter(({ camera, ended }) => !camera && !ended) ?? []
  }

  /** Whether the call view is on the screen: a single stream covers it. */
  get callViewShown() {
    return this.callViewOpen && this.watching === undefined
  }

  /** The screen that somebody shares. */
  liveStreamOf(userId: string) {
    return this.watchableStreams.find((stream) => stream.userId === userId)
  }

  /**
   * Whether the person's stream comes from the studio. The studio's sources have ids like "screen:1", or an empty id if the
   * source is gone. The ids of the share sheet contain no colon.
   */
  get isFromStudio() {
    const { live, sourceId = '' } = this.status ?? {}
    return live === true && (sourceId === '' || sourceId.includes(':'))
  }

  /** Why the camera can't be turned on; empty if it can. */
  get cameraRefusal() {
    const { camera, status } = this
    if (!camera || camera.on) return ''
    if (!camera.allowed) return "You can't turn on your camera in this channel."
    // phones can't capture the screen and the camera at the same time
    return status?.live && layout.isNarrow ? 'Stop sharing your screen to turn on your camera on this phone.' : ''
  }

  async refresh() {
    if (this.#refreshing) return
    this.#refreshing = true
    try {
      const [status, camera] = await Promise.all([quietly(core.streamStatus()), quietly(core.cameraState())])
      if (this.ended || !this.home.voice.status || !status || !camera) return
      if (this.status?.live && status.live && status.viewers > this.status.viewers) Sounds.play('viewer')
      this.#showWhyStopped(status, camera)
      const watchedBefore = this.streamById(this.watching)
      runInAction(() => {
        if (!compareStructural(shownPart(this.status), shownPart(status))) this.status = status
        if (!compareStructural(this.camera, camera)) this.camera = camera
        this.#followCameras()
      })
      this.#followWatched(watchedBefore)
    } finally {
      this.#refreshing = false
    }
  }

  /** Fills the centre with a stream, or shows a notice why that isn't possible. */
  async show(id: number) {
    const { watchProblem = '' } = this.status ?? {}
    if (watchProblem) return showNotice(errorText(watchProblem))
    try {
      await this.#watch(id)
    } catch (error) {
      this.release(id)
      showNotice(errorText(error))
    }
  }

  async #watch(id: number) {
    const before = this.watching
    if (before === id) return
    await this.acquire(id)
    // race: while the stream was opened, the call ended or the person chose another stream
    if (this.ended || !this.home.voice.status || this.watching !== before) return this.release(id)
    this.watching = id
    this.home.panels.closeDrawers()
    if (before !== undefined) this.release(before)
  }

  stopWatching() {
    const id = this.watching
    this.watching = undefined
    if (id !== undefined) this.release(id)
  }

  /** Closes a watched stream that has ended. If the same person soon streams again, opens that stream. */
  #followWatched(watchedBefore: core.StreamView | undefined) {
    const hasEnded = this.watching !== undefined && !this.streamById(this.watching)?.canWatch
    if (hasEnded) {
      this.stopWatching()
      this.#interrupted = watchedBefore && { userId: watchedBefore.userId, until: performance.now() + returnsWithinMs }
    }
    if (!this.#interrupted) return
    // while this device reconnects it doesn't know who is streaming: don't let the time run out
    if (this.home.voice.status?.connecting) this.#interrupted.until = performance.now() + returnsWithinMs
    const again = this.liveStreamOf(this.#interrupted.userId)
    if (again?.canWatch && !writing.isNow) {
      this.#interrupted = undefined
      void this.show(again.id)
    } else if (hasEnded) showNotice(tr.errStreamEnded)
    else if (performance.now() > this.#interrupted.until) this.#interrupted = undefined
  }

  /** Whether a watched stream hides everything else: in full screen, and on a phone that lies on its side. */
  get needsAllRoom() {
    return this.isFullScreen || layout.isOnSide
  }

  /**
   * Leaves full screen, because the person opens a channel or a game. On a phone that lies on its side, the watched stream is
   * closed instead.
   */
  uncover() {
    this.#interrupted = undefined
    if (this.isFullScreen) {
      this.isFullScreen = false
      document.exitFullscreen().catch(() => {})
    } else if (this.needsAllRoom) this.stopWatching()
  }

  setCallViewOpen(open: boolean) {
    if (open) this.stopWatching()
    this.callViewOpen = open
  }

  /** Adds a view of a stream, and opens the stream for the first one. The caller has to call `release`, also if this throws. */
  async acquire(id: number) {
    this.#uses.set(id, (this.#uses.get(id) ?? 0) + 1)
    if (this.textures.has(id)) return
    const texture = createTexture()
    this.textures = new Map(this.textures).set(id, texture)
    try {
      await core.streamWatch({ streamId: id, textureId: texture })
    } catch (error) {
      this.#close(id)
      throw error
    }
  }

  release(id: number) {
    this.#uses.set(id, Math.max(0, (this.#uses.get(id) ?? 0) - 1))
    this.after(openWithoutViewMs, () => {
      if (!this.#uses.get(id)) this.#close(id)
    })
  }

  #close(id: number) {
    const texture = this.textures.get(id)
    if (texture === undefined) return
    core.streamUnwatch({ streamId: id })
    releaseTexture(texture)
    const textures = new Map(this.textures)
    textures.delete(id)
    this.textures = textures
  }

  /**
   * Shows why the person's stream or camera has stopped by itself. The voice bar shows its problems only while it is running.
   */
  #showWhyStopped(status: core.StreamStatusView, camera: core.CallCameraView) {
    if (this.status?.live && !status.live && status.notice) showNotice(errorText(status.notice))
    if (this.camera?.on && !camera.on && camera.problem) showNotice(errorText(camera.problem))
  }

  /** Opens the call view for the first camera, as soon as the person isn't writing. Closes it when no camera is left. */
  #followCameras() {
    const someoneFilms = this.cameraStreams.length > 0 || this.camera?.on === true
    if (!someoneFilms) {
      // the next camera opens the call view again, unless the person has closed it
      if (this.callViewOpen) this.#callViewHasOpened = false
      this.callViewOpen = false
    } else if (!this.#callViewHasOpened && !writing.isNow) {
      this.#callViewHasOpened = true
      if (this.watching === undefined) this.callViewOpen = true
    }
  }

  /** Closes all streams, because the person has left the call. */
  #reset() {
    this.#callViewHasOpened = false
    this.#interrupted = undefined
    this.#uses.clear()
    for (const id of this.textures.keys()) this.#close(id)
    runInAction(() => {
      this.status = undefined
      this.camera = undefined
      this.watching = undefined
      this.callViewOpen = false
    })
  }
}

/** Shows a stream that the person has chosen, with the chat of the call below it. */
export const watchStream = (home: HomeScreenState, id: number) => {
  const { share } = home
  const { callViewOpen } = share
  if (!isVoicePlaceOpen(home)) openVoicePlace(home)
  // opening the chat has closed the call view, which is to be shown again after the stream
  share.callViewOpen = callViewOpen
  return share.show(id)
}
