/** The dialog that starts a stream in the call. While the person is streaming, it changes what they share. */
import OpenIcon from '@mui/icons-material/ChevronRightRounded'
import StudioIcon from '@mui/icons-material/VideoSettingsRounded'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import { observable, observableRef, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { countCameras } from '../../platform/cameras'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { useViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { ChoiceChip } from '../parts/choice_chip'
import { SwitchRow } from '../parts/switch_row'
import { openStudio } from '../studio/open_studio'
import { MicrophoneSwitch } from '../voice/microphone_switch'
import { voicePlace } from '../voice/voice_place'
import { noProgram, PlayingPrograms } from './playing_programs'
import style from './share_sheet.module.css'

/** What the person shares. The core takes it as the id of the stream's source. */
type Mode = core.PipView['mode']

/**
 * `start` maps a remembered height to one of these two with its own numbers, so a new height has
 * to be added there too. Otherwise it could be chosen, but not restored.
 */
const heights = [720, 1080]
const rates = [15, 20, 25, 30]

/**
 * Holds the choices of the dialog. The defaults below apply until `start` has read the last choice
 * from the core, and stay if that brings nothing. `share` then turns the choices into calls to the
 * core and closes the dialog.
 */
class ShareSheetState extends FormState {
  @observable accessor mode: Mode = 'screen'
  @observable accessor height = 1080
  @observable accessor fps = 30
  /**
   * Keeps the person's wish even in a mode without sound: the switch then looks off, but is on
   * again when they return to a mode with a screen.
   */
  @observable accessor sound = true
  /**
   * While this is 0, sharing the screen is the only mode on offer.
   */
  @observable accessor cameras = 0
  /** The only program that viewers hear. */
  @observableRef accessor program = noProgram
  /** The person is streaming already, so the dialog changes that stream. */
  readonly isLive: boolean

  constructor(
    private readonly home: HomeScreenState,
    private readonly close: (isShared: boolean) => void,
  ) {
    super()
    // Read once, so that the title, the action and the sections don't change while the dialog is
    // open.
    this.isLive = home.share.status?.live === true
  }

  override async start() {
    const [choice, cameras] = await Promise.all([quietly(core.streamChoice()), countCameras()])
    // The dialog may have been closed while both answers were awaited.
    if (this.ended) return
    const { sourceId } = this.home.share.status ?? {}
    runInAction(() => {
      this.cameras = cameras
      // Has to come after `cameras` is set, because `modes` depends on it: with 0 cameras, a
      // running "camera" stream would be shown as "screen". A studio source like "screen:1" is in
      // no mode and also falls back to "screen".
      if (this.isLive) this.mode = this.modes.find((mode) => mode === sourceId) ?? 'screen'
      if (!choice) return
      // Makes sure that one of the chips is marked: a height of 900 becomes 1080 and 480 becomes
      // 720. In the same way, a rate of 24 isn't among `rates` and becomes 30.
      this.height = choice.height > 720 ? 1080 : 720
      this.fps = rates.includes(choice.fps) ? choice.fps : 30
      this.sound = choice.audio !== 'off'
      const programId = core.streamSoundProgram()
      // An id of 0 means no program, so `noProgram` stays. The name isn't known here;
      // `PlayingPrograms` shows a general text until it finds the program in its list.
      if (choice.audio === 'app' && programId) this.program = { programId, name: '' }
    })
  }

  /**
   * Two cameras at once need at least two devices, so "cameras" is missing with a single one. The
   * order is that of the radio buttons.
   */
  get modes(): readonly Mode[] {
    if (this.cameras === 0) return ['screen']
    return this.cameras === 1 ? ['screen', 'screen_camera', 'camera'] : ['screen', 'screen_camera', 'cameras', 'camera']
  }

  /** Cameras have no sound of their own. */
  get canShareSound() {
    // Relies on the names of the modes: "screen" and "screen_camera" pass, "camera" and "cameras"
    // don't. A new mode with a screen has to start the same way to get sound.
    return this.mode.startsWith('screen')
  }

  openStudio() {
    // False tells `startSharing` that nothing was shared here, so it doesn't open the live view.
    this.close(false)
    openStudio(this.home)
  }

  /**
   * Starts or changes the stream, then asks the core whether that has really happened, and only
   * then closes the dialog.
   */
  share() {
    return this.run(async () => {
      const { mode: sourceId, height, fps } = this
      // With the sound on, "screen" and program 7 give "app", and program 0 gives "desktop". In
      // the mode "camera" the result is "off", whatever the switch was set to before.
      const audio = !this.sound || !this.canShareSound ? 'off' : this.program.programId ? 'app' : 'desktop'
      // Height and rate aren't passed on for a running stream, which is why the dialog hides the
      // section for quality then.
      if (this.isLive) await core.streamChangeSource({ sourceId })
      else {
        // "app" doesn't say which program is meant, so the core is told before the stream starts.
        core.streamSetProgram(this.program)
        await core.streamGoLive({ sourceId, fps, height, audio, encoder: '' })
      }
      // Asks the core directly, because `home.share.status` may still be the one from before the
      // change.
      const now = await core.streamStatus()
      // if the person closed the browser's picker without a choice, the dialog stays open
      if (!now.live || now.sourceId !== sourceId) return
      // The sound of a running stream changes only after the new source is confirmed. If the
      // person cancels the picker, the stream keeps its old sound along with its old picture.
      if (this.isLive) {
        core.streamSetProgram(this.program)
        await core.streamSetAudio({ audio })
      }
      // Comes before closing, because `startSharing` may open the live view straight afterwards,
      // which should find the new status. If a poll is already running, this returns without
      // waiting for it.
      await this.home.share.refresh()
      this.close(true)
    })
  }
}

interface SheetProps {
  readonly home: HomeScreenState
  readonly close: (isShared: boolean) => void
}

const ShareSheet = observer(({ home, close }: SheetProps) => {
  const state = useViewState(() => new ShareSheetState(home, close))
  const l = useL()
  const { isLive } = state
  const place = voicePlace(home)
  // only phones have a front and a back camera
  const onPhone = layout.isNarrow
  // The type demands a text for each mode, so a new mode without one doesn't compile. An empty
  // explanation leaves out the note, as for "camera" on a phone with only one camera.
  const texts: Record<Mode, readonly [title: string, explanation: string]> = {
    screen: [l.phoneShareScreen, l.phoneShareScreenExplain],
    screen_camera: [onPhone ? l.phoneShareScreenCamera : l.shareScreenAndCamera, l.phoneShareScreenCameraExplain],
    cameras: onPhone ? [l.phoneShareBothCameras, l.phoneShareBothCamerasExplain] : [l.shareTwoCameras, ''],
    camera: [l.phoneShareOneCamera, onPhone && state.cameras > 1 ? l.phoneShareOneCameraExplain : ''],
  }
  // The channel is named only for a place in a community; without a place, or with another kind,
  // the general title is used.
  const title = place?.community.kind === 'community' ? l.phoneShareIn(place.channel.name) : l.phoneShareTitle
  return (
    <AppDialog
      title={isLive ? l.phoneShareChangeTitle : title}
      width={440}
      action={{ key: 'phone-go-live', label: isLive ? l.changeAction : l.liveGoLive, run: () => state.share() }}
      {...state.progress}
    >
      <p className={dialog.note}>{l.phoneShareAudience}</p>
      {!layout.isNarrow && (
        <button type="button" data-key="share-studio" className={style.studio} onClick={() => state.openStudio()}>
          <StudioIcon />
          <span className={style.label}>
            {l.studioTitle}
            <span className={style.note}>{l.studioExplain}</span>
          </span>
          <OpenIcon />
        </button>
      )}
      <Section title={l.phoneSharePicture}>
        <RadioGroup aria-label={l.phoneSharePicture}>
          {state.modes.map((mode) => {
            const [title, explanation] = texts[mode]
            return (
              <FormControlLabel
                key={mode}
                data-key={`phone-mode-${mode}`}
                className={style.mode}
                control={<Radio checked={mode === state.mode} onChange={() => (state.mode = mode)} />}
                label={
                  <span className={style.label}>
                    {title}
                    {explanation && <span className={style.note}>{explanation}</span>}
                  </span>
                }
              />
            )
          })}
        </RadioGroup>
      </Section>
      <Section title={l.phoneShareSoundTitle}>
        <SwitchRow
          data-key="phone-sound"
          title={l.streamSharedSound}
          note={onPhone ? l.phoneShareSoundExplain : undefined}
          checked={state.sound && state.canShareSound}
          disabled={!state.canShareSound}
          onChange={(sound) => (state.sound = sound)}
        />
        {state.sound && state.canShareSound && (
          <PlayingPrograms
            chosen={state.program}
            none={l.studioAudioDesktop}
            choose={(program) => (state.program = program)}
          />
        )}
        <MicrophoneSwitch data-key="phone-mic" home={home} />
      </Section>
      {!isLive && (
        <Section title={l.phoneShareQuality}>
          <div className={style.chips}>
            {heights.map((height) => (
              <ChoiceChip
                key={height}
                label={`${height}p`}
                chosen={height === state.height}
                choose={() => (state.height = height)}
              />
            ))}
            <span className={style.gap} />
            {rates.map((fps) => (
              <ChoiceChip
                key={fps}
                label={l.streamFps(fps)}
                chosen={fps === state.fps}
                choose={() => (state.fps = fps)}
              />
            ))}
          </div>
          <span className={style.note}>{l.phoneShareStillPicture}</span>
        </Section>
      )}
    </AppDialog>
  )
})

/**
 * May stand below `ShareSheet` although it is a constant, since it is only read when the dialog is
 * drawn, after the whole module has run.
 */
const Section = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <section className={style.section}>
    <h3 className={dialog.heading}>{title}</h3>
    {children}
  </section>
)

/**
 * The result is true only if `share` got as far as confirming the stream; the button for the
 * studio gives false.
 */
export const showShareSheet = (home: HomeScreenState) =>
  showDialog<boolean>((close) => <ShareSheet home={home} close={close} />)
