/** Cameras and shared screens of the call in which the person is: their own, what they watch, and where it is shown. */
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
import { channelKey } from '../messages/message_ids'

const statusEvery = 250
/** A tile that moves is a new one, and wants the same picture a moment later. */
const keptFor = 1000
const backWithin = 8000

/** Without what changes all the time and nobody sees. */
const seen = (status: core.StreamStatusView | undefined) =>
  status && {
    ...status,
    liveMs: Math.floor(status.liveMs / 1000),
    streams: status.streams.map((stream) => ({ ...stream, pictureCount: Math.min(1, stream.pictureCount) })),
  }

export class ScreenShare extends HomePart {
  @observableRef accessor status: core.StreamStatusView | undefined = undefined
  @observableRef accessor camera: core.CallCameraView | undefined = undefined
  /** The stream that fills the centre. */
  @observable accessor watching: number | undefined = undefined
  /** All cameras and screens of the call fill the centre, unless one is watched alone. */
  @observable accessor callViewOpen = false
  /** The stream in the centre has the whole screen. */
  @observable accessor isFull = false
  /** By the ids of their streams. */
  @observableRef accessor textures: ReadonlyMap<number, number> = new Map()
  /** Whoever closes the call view isn't brought back to it in the same call. */
  #hasOpened = false
  /** Whoever's stream ended under its viewer's eyes: a node that was started anew soon has it again, by another number. */
  #missed: { readonly userId: string; until: number } | undefined
  /** In how many places each stream is shown. */
  readonly #uses = new Map<number, number>()
  #refreshing = false
  #stopPolling = () => {}

  override start() {
    this.react(
      () => this.home.voice.status && channelKey(this.home.voice.status),
      (place) => {
        this.#stopPolling()
        // what was shown in another channel goes on there
        this.#reset()
        if (place) this.#stopPolling = this.every(statusEvery, () => this.refresh())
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

  get watchableStreams() {
    return this.status?.streams.filter(({ camera, ended }) => !camera && !ended) ?? []
  }

  /** A stream that is watched alone stands in place of the cameras. */
  get callViewShown() {
    return this.callViewOpen && this.watching === undefined
  }

  /** What somebody shares, which isn't their camera. */
  liveStreamOf(userId: string) {
    return this.watchableStreams.find((stream) => stream.userId === userId)
  }

  /** The studio makes the person's stream, also while it has lost what it showed. */
  get isFromStudio() {
    const { live, sourceId = '' } = this.status ?? {}
    return live === true && (sourceId === '' || sourceId.includes(':'))
  }

  /** Why the camera can't be turned on; empty when it can. */
  get cameraRefusal() {
    const { camera, status } = this
    if (!camera || camera.on) return ''
    if (!camera.allowed) return "You can't turn on your camera in this channel."
    if (camera.reason) return camera.reason
    // a phone films with one or the other
    return status?.live && layout.isNarrow ? 'Stop sharing your screen to turn on your camera on this phone.' : ''
  }

  async refresh() {
    if (this.#refreshing) return
    this.#refreshing = true
    try {
      const [status, camera] = await Promise.all([quietly(core.streamStatus()), quietly(core.cameraState())])
      if (this.ended || !this.home.voice.status || !status || !camera) return
      if (this.status?.live && status.live && status.viewers > this.status.viewers) Sounds.play('viewer')
      this.#tellEnds(status, camera)
      const watched = this.streamById(this.watching)
      runInAction(() => {
        if (!compareStructural(seen(this.status), seen(status))) this.status = status
        if (!compareStructural(this.camera, camera)) this.camera = camera
        this.#followCameras()
      })
      this.#followWatched(watched)
    } finally {
      this.#refreshing = false
    }
  }

  /** Fills the centre with a stream. */
  async watch(id: number) {
    const before = this.watching
    if (before === id) return
    await this.acquire(id)
    // the call has ended meanwhile, or the person chose another one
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

  #followWatched(before: core.StreamView | undefined) {
    const hasEnded = this.watching !== undefined && !this.streamById(this.watching)?.canWatch
    if (hasEnded) {
      this.stopWatching()
      this.#missed = before && { userId: before.userId, until: performance.now() + backWithin }
    }
    if (!this.#missed) return
    // whoever is on the way back themselves can't see who is there
    if (this.home.voice.status?.connecting) this.#missed.until = performance.now() + backWithin
    const again = this.liveStreamOf(this.#missed.userId)
    if (again?.canWatch && !writing.isNow) {
      this.#missed = undefined
      void watchStream(this, again.id)
    } else if (hasEnded) showNotice(tr.errStreamEnded)
    else if (performance.now() > this.#missed.until) this.#missed = undefined
  }

  /** On the whole screen, and on a phone that lies on its side, there is room for nothing else. */
  get needsAllRoom() {
    return this.isFull || (layout.isNarrow && layout.width > layout.height)
  }

  /** Whoever goes somewhere wants to read there. */
  giveWay() {
    this.#missed = undefined
    if (this.isFull) {
      this.isFull = false
      document.exitFullscreen().catch(() => {})
    } else if (this.needsAllRoom) this.stopWatching()
  }

  setCallViewOpen(open: boolean) {
    if (open) this.stopWatching()
    this.callViewOpen = open
  }

  /** Shows a stream in one more place; whoever asks releases it, also when this fails. */
  async acquire(id: number) {
    this.#uses.set(id, (this.#uses.get(id) ?? 0) + 1)
    if (this.textures.has(id)) return
    const texture = createTexture()
    this.textures = new Map(this.textures).set(id, texture)
    try {
      await core.streamWatch({ streamId: id, textureId: texture })
    } catch (error) {
      this.#drop(id)
      throw error
    }
  }

  release(id: number) {
    this.#uses.set(id, Math.max(0, (this.#uses.get(id) ?? 0) - 1))
    this.after(keptFor, () => {
      if (!this.#uses.get(id)) this.#drop(id)
    })
  }

  #drop(id: number) {
    const texture = this.textures.get(id)
    if (texture === undefined) return
    core.streamUnwatch({ streamId: id })
    releaseTexture(texture)
    const textures = new Map(this.textures)
    textures.delete(id)
    this.textures = textures
  }

  /** What ended without the person's doing takes its strip along, where the reason would stand. */
  #tellEnds(status: core.StreamStatusView, camera: core.CallCameraView) {
    if (this.status?.live && !status.live && status.notice) showNotice(errorText(status.notice))
    if (this.camera?.on && !camera.on && camera.problem) showNotice(errorText(camera.problem))
  }

  #followCameras() {
    const someoneFilms = this.cameraStreams.length > 0 || this.camera?.on === true
    if (!someoneFilms) {
      // it comes back with the next camera, unless the person closed it
      if (this.callViewOpen) this.#hasOpened = false
      this.callViewOpen = false
    } else if (!this.#hasOpened && !writing.isNow) {
      this.#hasOpened = true
      if (this.watching === undefined) this.callViewOpen = true
    }
  }

  /** Out of the call nothing is shown. */
  #reset() {
    this.#hasOpened = false
    this.#missed = undefined
    this.#uses.clear()
    for (const id of this.textures.keys()) this.#drop(id)
    runInAction(() => {
      this.status = undefined
      this.camera = undefined
      this.watching = undefined
      this.callViewOpen = false
    })
  }
}

/** Fills the centre with what somebody shares; why that can't be is told. */
export const watchStream = async (share: ScreenShare, id: number) => {
  const { watchProblem = '' } = share.status ?? {}
  if (watchProblem) return showNotice(errorText(watchProblem))
  try {
    await share.watch(id)
  } catch (error) {
    share.release(id)
    showNotice(errorText(error))
  }
}
