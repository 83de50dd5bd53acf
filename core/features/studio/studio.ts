/** The studio: arranges a picture that the person can see before their stream shows it. */

import type { FramingView, PlaceView, StudioStatusView, StudioView } from '../../../src/core_bridge/core'
import { emptyOf } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { fillTexture } from '../../../src/platform/textures'
import { whole } from '../../page/media/framing'
import type { Session } from '../../page/session'
import { StoredSetting } from '../../page/stored_setting'
import { ownStreamOf } from '../streams/live'
import type { Scene } from '../streams/scene'
import type { Arranger } from '../streams/shown_picture'
import { voiceOf } from '../voice/voice'
import { Hotkeys } from './hotkeys'
import { type Arrangement, StoredStudio } from './model'
import { correctedFraming, correctedPlace } from './placing'
import { Setups } from './setups'
import { Stage, usualCameraSize } from './stage'

class Studio implements Arranger {
  readonly #stored: StoredSetting<StoredStudio>
  readonly setups: Setups
  readonly hotkeys: Hotkeys
  #stage: Stage | undefined
  #goingLive: Promise<void> | undefined
  /** The textures that show a preview, while the studio is open. */
  readonly #previews = new Set<number>()
  /** What was captured when each setup was last used. If that is still captured, the person needn't choose it again. */
  readonly #captured = new Map<string, string | undefined>()

  constructor(private readonly session: Session) {
    this.#stored = new StoredSetting(session.store, 'studio', StoredStudio, emptyOf(StoredStudio))
    this.setups = new Setups(this.#stored)
    this.hotkeys = new Hotkeys(session, this.#stored, (action) => {
      this.#runHotkey(action)
        .catch(console.error) // hotkeys work while another program is in front, so a notice would be missed
        .finally(() => session.events.emit('studio'))
    })
    session.own(() => this.#stage?.dispose())
  }

  async view(): Promise<StudioView> {
    await this.#stored.loaded
    const { arrangement, setupId } = this.#stored.current
    const { cameraId, cameraWidth, cameraHeight, place } = arrangement
    const chosen = cameraWidth > 0 ? { width: cameraWidth, height: cameraHeight } : usualCameraSize
    const size = this.#stage?.cameraSize ?? chosen
    return {
      setups: this.setups.view,
      currentSetupId: setupId,
      place,
      cameraId,
      cameraWidth: size.width,
      cameraHeight: size.height,
      hotkeys: this.hotkeys.view,
      usesDesktopShortcuts: false,
    }
  }

  get status(): StudioStatusView {
    const stage = this.#stage
    const { crop, place, width } = stage?.framing ?? { crop: whole, place: whole, width: 0 }
    return {
      canFrame: true,
      sourceId: stage?.source ?? '',
      composeProblem: '',
      canCompose: true,
      cameraProblem: stage?.cameraProblem ?? '',
      pictureCount: stage?.hasPicture ? 1 : 0,
      bitrateKbit: ownStreamOf(this.session).kbitASecond,
      framing: this.#stored.current.arrangement.framing,
      cropX: crop.x,
      cropY: crop.y,
      cropWidth: crop.w,
      cropHeight: crop.h,
      previewCropX: place.x,
      previewCropY: place.y,
      previewCropWidth: place.w,
      previewCropHeight: place.h,
      sourceWidth: width,
    }
  }

  /** Shows the picture in a texture until that is closed. */
  async preview(texture: number) {
    this.#previews.add(texture)
    const stage = await this.#open()
    if (!this.#previews.has(texture)) return this.#closeUnused()
    fillTexture(texture, stage.track)
    await stage.ready
  }

  closePreview(texture: number) {
    this.#previews.delete(texture)
    this.#closeUnused()
  }

  async choose(source: string) {
    const stage = await this.#open()
    return stage.choose(source)
  }

  async show(source: string) {
    const stage = await this.#open()
    if (stage.source || (await stage.choose(source))) return stage
    this.#closeUnused()
    return undefined
  }

  thumbnail(source: string) {
    return this.#stage?.thumbnail(source)
  }

  /** With a size of 0 the camera decides; with an empty id there is no camera. */
  async setCamera(cameraId: string, cameraWidth: number, cameraHeight: number) {
    this.#stage?.retryCamera()
    await this.#arrange({ cameraId, cameraWidth, cameraHeight })
    // another camera may have another shape, and needs another place to stay in its corner
    await this.setPlace(this.#stored.current.arrangement.place)
  }

  async setPlace(wish: PlaceView, snaps = false) {
    await this.#stored.loaded
    const { width, height } = this.#stage?.cameraSize ?? usualCameraSize
    const place = correctedPlace(wish, this.#stored.current.arrangement.place, width / height, snaps)
    await this.#arrange({ place })
    return place
  }

  async setFraming(wish: FramingView) {
    const framing = correctedFraming(wish)
    await this.#arrange({ framing })
    return framing
  }

  async saveSetup(name: string) {
    const id = await this.setups.save(name, this.#stage?.source ?? '')
    this.#captured.set(id, this.#stage?.captured)
    return id
  }

  async updateSetup(id: string) {
    await this.setups.update(id, this.#stage?.source ?? '')
    this.#captured.set(id, this.#stage?.captured)
  }

  /** Applies a setup. The person has to choose its screen or window again, unless it is still captured. */
  async applySetup(id: string) {
    const { source, cameraId, cameraWidth, cameraHeight, place, framing } = await this.setups.get(id)
    // the studio takes over a stream that began without it
    if (ownStreamOf(this.session).scene) await this.#open()
    const stage = this.#stage
    const isStillCaptured = stage?.captured !== undefined && stage.captured === this.#captured.get(id)
    if (stage && source && !isStillCaptured) {
      if (!(await stage.choose(source))) return
      await ownStreamOf(this.session).shareSound()
    }
    this.#captured.set(id, stage?.captured)
    stage?.retryCamera()
    await this.#arrange({ cameraId, cameraWidth, cameraHeight, place, framing })
    await this.#stored.change({ setupId: id })
  }

  async #runHotkey(action: string) {
    const stream = ownStreamOf(this.session)
    const { setups, setupId, arrangement } = this.#stored.current
    const { place } = arrangement
    if (action === 'live') {
      if (stream.shown) return stream.stop()
      // pressed again while the picker is open: wait for the same one
      this.#goingLive ??= this.#goLive().finally(() => {
        this.#goingLive = undefined
      })
      return this.#goingLive
    }
    if (action === 'camera') {
      const { scene } = stream
      if (scene) return scene.hideSmall(!scene.isSmallHidden)
      return this.#arrange({ place: { ...place, visible: !place.visible } })
    }
    if (action === 'mic') {
      // viewers hear the microphone through the call, so this mutes the call
      const voice = voiceOf(this.session)
      voice.muted = !voice.muted
      return
    }
    const following = (setups.findIndex(({ id }) => id === setupId) + 1) % setups.length
    const setup = setups[action === 'next' ? following : Number(action.replace('setup', '')) - 1]
    if (setup) await this.applySetup(setup.id)
  }

  async #goLive() {
    const stream = ownStreamOf(this.session)
    try {
      await this.#open()
      // without a source: the studio has one, or asks for it
      await stream.goLive('', await stream.choice())
    } finally {
      this.#closeUnused()
    }
  }

  async #arrange(changes: Partial<Arrangement>) {
    await this.#stored.loaded
    const arrangement = { ...this.#stored.current.arrangement, ...changes }
    await Promise.all([this.#stored.change({ arrangement }), this.#stage?.arrange(arrangement)])
  }

  async #open() {
    const stream = ownStreamOf(this.session)
    const [quality] = await Promise.all([stream.choice(), this.#stored.loaded])
    if (!this.#stage && stream.scene) await this.#arrangeCameraOf(stream.scene)
    // another call may have opened it meanwhile
    if (this.#stage) return this.#stage
    const stage = new Stage(quality, this.#stored.current.arrangement, () => this.#closeUnused())
    this.#stage = stage
    stream.arranger = this
    stage.onStopped = () => stream.stop()
    stage.onRenewed = () => {
      for (const texture of this.#previews) fillTexture(texture, stage.track)
    }
    if (stream.scene) await this.#takeOver(stage, stream.scene)
    return stage
  }

  /**
   * Takes the camera's settings over from a running stream: opening the studio mustn't show somebody who streams without a
   * camera.
   */
  async #arrangeCameraOf({ smallCamera: cameraId, isSmallHidden }: Scene) {
    await this.#arrange({ cameraId, cameraWidth: 0, cameraHeight: 0 })
    if (cameraId) await this.setPlace({ ...this.#stored.current.arrangement.place, visible: !isSmallHidden })
  }

  /** Puts the source of a running stream on the stage, and has the stream show the stage. */
  #takeOver(stage: Stage, scene: Scene) {
    if (scene.ground) stage.show(`${scene.mode}:1`, scene.ground.clone())
    return ownStreamOf(this.session).show(stage)
  }

  #closeUnused() {
    const stream = ownStreamOf(this.session)
    if (this.#previews.size > 0 || !this.#stage || stream.shown === this.#stage) return
    this.#stage.dispose()
    this.#stage = undefined
    stream.arranger = undefined
  }
}

export const studioOf = part((session: Session) => new Studio(session))
