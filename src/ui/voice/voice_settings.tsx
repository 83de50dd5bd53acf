/** The page with the settings for microphone, speakers and keys. */
import Button from '@mui/material/Button'
import FormControl from '@mui/material/FormControl'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import Select from '@mui/material/Select'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { Failure } from '../parts/failure'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import { SettingsCard, SettingsHeading, SettingsRow, SettingsView } from '../settings/settings_parts'
import { SliderRow, VolumeRow } from '../settings/slider_row'
import { SoundboardSettings } from '../sounds/soundboard_settings'
import { DevicePicker } from './device_picker'
import { LevelMeter } from './level_meter'
import { MuteKeys, PushToTalk } from './voice_keys'
import style from './voice_settings.module.css'
import { VoiceSettingsState } from './voice_settings_state'

/**
 * What each group of the page gets. Groups read values from `settings` and send changes through
 * `state`, never by altering `settings`, since `show` and `save` put a new object in its place.
 */
interface GroupProps {
  readonly state: VoiceSettingsState
  /**
   * Never undefined here: `VoiceSettings` renders the groups only once `state.settings` exists, so
   * they need no check of their own.
   */
  readonly settings: core.VoiceSettingsView
}

/**
 * Waits for the first load, then lays out the groups. The devices and the system key come from the
 * fetched result, but the settings come from `state`, because a refresh after a device was plugged
 * in brings new lists and must not replace what the person has changed meanwhile.
 */
const VoiceSettings = observer(() => {
  // All groups share this one state. So the microphone test that is started in `Devices` and the
  // meter that `CustomProfile` shows belong together, and an error from any `save` ends up in the
  // same `Failure` at the bottom.
  const state = useViewState(() => new VoiceSettingsState())
  // Read here and not in the function passed to `WhenFetched`: MobX tracks only what is read while
  // this observer itself renders, and that function may be called while `WhenFetched` renders.
  // Without these reads, a moved slider or a failed save might not show.
  const { settings, error } = state
  return (
    <WhenFetched fetched={state.loaded}>
      {({ devices, systemKey }) => (
        <SettingsView>
          {settings && (
            <>
              <Devices state={state} settings={settings} devices={devices} />
              <Profile state={state} settings={settings} />
              <PushToTalk state={state} settings={settings} systemKey={systemKey} />
              <MuteKeys state={state} settings={settings} systemKey={systemKey} />
              <SoundboardSettings />
              <Advanced state={state} settings={settings} />
            </>
          )}
          <Failure text={error} />
        </SettingsView>
      )}
    </WhenFetched>
  )
})

/**
 * Microphone and speakers, each with its volume and a test. It is an observer because it reads
 * `testingMicrophone` and `testingSpeakers` from the state itself; `Profile`, `CustomProfile` and
 * `Advanced` read only their `settings` prop, so they are rendered anew by their parent. A
 * device's id and name are saved in one change, so that they can't come to belong to different
 * devices.
 */
const Devices = observer(({ state, settings, devices }: GroupProps & { readonly devices: core.VoiceDevicesView }) => {
  const l = useL()
  const { profile, autoSensitivity, pushToTalk, inputVolume, outputVolume } = settings
  // Decides whether the note during a test explains the line in the meter. `autoSensitivity`
  // counts only in the custom profile: with 'studio' and `autoSensitivity` false this is still
  // true, with 'custom' and false it is false, as the person then sets the threshold by hand. With
  // push-to-talk it is false in every case, and the meter gets 'none'.
  const isThresholdMeasured = !pushToTalk && (profile !== 'custom' || autoSensitivity)
  // The volume sliders call `onMove` to change only the shown settings, and `onChange` to save
  // them. Each save sends the whole settings object, not just the changed field. The microphone
  // button also ends its test, while the speaker button is disabled until its test is over, so
  // that two can't overlap.
  return (
    <>
      <SettingsCard>
        <DevicePicker
          data-key="input-device"
          label={l.phoneShareMicrophone}
          device={{ id: settings.inputDevice, name: settings.inputDeviceName }}
          devices={devices.inputDevices}
          defaultName={devices.defaultInputName}
          onChange={({ id, name }) => state.save({ inputDevice: id, inputDeviceName: name })}
        />
        <VolumeRow
          data-key="input-volume"
          label={l.audioMicrophoneVolume}
          volume={inputVolume}
          max={2}
          onMove={(inputVolume) => state.show({ inputVolume })}
          onChange={(inputVolume) => state.save({ inputVolume })}
        />
        <div>
          <div className={style.test}>
            <Button data-key="mic-test" variant="contained" onClick={() => state.toggleMicrophoneTest()}>
              {state.testingMicrophone ? l.micTestStop : l.micTest}
            </Button>
            <LevelMeter state={state} threshold={pushToTalk ? 'none' : 'measured'} />
          </div>
          {state.testingMicrophone && (
            <p className={dialog.note}>
              {l.micTestTalk} {isThresholdMeasured && l.micMeterLineExplain}
            </p>
          )}
        </div>
      </SettingsCard>
      <SettingsCard>
        <DevicePicker
          data-key="output-device"
          label={l.audioSpeakers}
          device={{ id: settings.outputDevice, name: settings.outputDeviceName }}
          devices={devices.outputDevices}
          defaultName={devices.defaultOutputName}
          onChange={({ id, name }) => state.save({ outputDevice: id, outputDeviceName: name })}
        />
        <VolumeRow
          data-key="output-volume"
          label={l.audioSpeakerVolume}
          volume={outputVolume}
          max={2}
          onMove={(outputVolume) => state.show({ outputVolume })}
          onChange={(outputVolume) => state.save({ outputVolume })}
        />
        <SettingsRow>
          <Button
            data-key="speaker-test"
            variant="outlined"
            disabled={state.testingSpeakers}
            onClick={() => state.testSpeakers()}
          >
            {state.testingSpeakers ? l.speakerTestPlaying : l.speakerTest}
          </Button>
        </SettingsRow>
      </SettingsCard>
    </>
  )
})

/**
 * The choice of how the microphone's sound is processed. `save` shows the new profile before the
 * core has answered, so the radio button and the custom card react at once. Only `profile` is
 * changed, so the custom values are kept while another profile is chosen and are there again on
 * return.
 */
const Profile = ({ state, settings }: GroupProps) => {
  const l = useL()
  const { profile } = settings
  // Value, title and explanation of each choice. `as const` keeps the values as literal types; as
  // plain strings they wouldn't fit the `profile` field in `save`.
  const profiles = [
    ['isolation', l.micProfileIsolation, l.micProfileIsolationExplain],
    ['studio', l.micProfileStudio, l.micProfileStudioExplain],
    ['custom', l.micProfileCustom, l.micProfileCustomExplain],
  ] as const
  // Each radio button has its own `onChange`, which saves the typed `value` of its row; a handler
  // on the group would get an untyped string from the event.
  return (
    <>
      <SettingsHeading>{l.micProfileTitle}</SettingsHeading>
      <SettingsCard>
        <RadioGroup aria-label={l.micProfileTitle} sx={{ gap: 1 }} value={profile}>
          {profiles.map(([value, title, explanation]) => (
            <FormControlLabel
              key={value}
              data-key={`mic-profile-${value}`}
              value={value}
              control={<Radio onChange={() => state.save({ profile: value })} />}
              label={
                <>
                  {title}
                  <span className={dialog.note}>{explanation}</span>
                </>
              }
            />
          ))}
        </RadioGroup>
      </SettingsCard>
      {profile === 'custom' && <CustomProfile state={state} settings={settings} />}
    </>
  )
}

/**
 * The single controls behind the custom profile. While the sensitivity is automatic, the slider
 * and its meter are absent, but `sensitivityDb` stays in the settings, so switching back to manual
 * starts from the former threshold.
 */
const CustomProfile = ({ state, settings }: GroupProps) => {
  const l = useL()
  // `sensitivityDb` goes from -100 to 0 in steps of 0.5. Only the label is rounded: at -42.5 it
  // gets -42, while the slider, the meter and the saved settings keep -42.5.
  const { autoSensitivity, sensitivityDb, noise, echoCancellation, autoGain } = settings
  const noises = [
    ['strong', l.micNoiseStrong],
    ['standard', l.micNoiseStandard],
    ['off', l.micNoiseOff],
  ] as const
  // The meter here gets the threshold as a number. As `onMove` replaces the shown settings, the
  // meter gets each new value while the slider still moves, before anything is saved.
  return (
    <SettingsCard>
      <SwitchRow
        data-key="auto-sensitivity"
        title={l.micSensitivityAuto}
        note={l.micSensitivityAutoExplain}
        checked={autoSensitivity}
        onChange={(autoSensitivity) => state.save({ autoSensitivity })}
      />
      {!autoSensitivity && (
        <div>
          <LevelMeter state={state} threshold={sensitivityDb} />
          <SliderRow
            data-key="sensitivity"
            label={l.micThresholdExplain(Math.round(sensitivityDb))}
            value={sensitivityDb}
            min={-100}
            max={0}
            step={0.5}
            onMove={(sensitivityDb) => state.show({ sensitivityDb })}
            onChange={(sensitivityDb) => state.save({ sensitivityDb })}
          />
        </div>
      )}
      <SettingsRow>
        <span className={style.words}>
          {l.micNoiseSuppression}
          <span className={dialog.note}>{l.micNoiseExplain}</span>
        </span>
        <FormControl size="small">
          <Select
            data-key="noise"
            value={noise}
            onChange={({ target }) => state.save({ noise: target.value })}
            SelectDisplayProps={{ 'aria-label': l.micNoiseSuppression }}
          >
            {noises.map(([value, name]) => (
              <MenuItem key={value} value={value}>
                {name}
              </MenuItem>
            ))}
          </Select>
        </FormControl>
      </SettingsRow>
      <SwitchRow
        data-key="echo-cancellation"
        title={l.micEchoCancellation}
        note={l.micEchoExplain}
        checked={echoCancellation}
        onChange={(echoCancellation) => state.save({ echoCancellation })}
      />
      <SwitchRow
        data-key="auto-gain"
        title={l.micGainControl}
        note={l.micGainControlExplain}
        checked={autoGain}
        onChange={(autoGain) => state.save({ autoGain })}
      />
    </SettingsCard>
  )
}

/**
 * Rarely needed switches, folded away at first. Both are saved immediately like the other
 * settings, whether or not the group is folded again afterwards.
 */
const Advanced = ({ state, settings }: GroupProps) => {
  const l = useL()
  // Kept in the component and not in the settings, so the group is folded again whenever the page
  // is opened anew.
  const [open, setOpen] = useState(false)
  const { warnNoInput, confirmSwitch } = settings
  return (
    <>
      <Button data-key="voice-advanced" aria-expanded={open} className={style.advanced} onClick={() => setOpen(!open)}>
        {open ? l.voiceAdvancedHide : l.voiceAdvancedShow}
      </Button>
      {open && (
        <SettingsCard>
          <SwitchRow
            data-key="warn-no-input"
            title={l.voiceSilentMicWarn}
            note={l.voiceSilentMicExplain}
            checked={warnNoInput}
            onChange={(warnNoInput) => state.save({ warnNoInput })}
          />
          <SwitchRow
            data-key="confirm-switch"
            title={l.voiceAskSwitch}
            note={l.voiceAskSwitchExplain}
            checked={confirmSwitch}
            onChange={(confirmSwitch) => state.save({ confirmSwitch })}
          />
        </SettingsCard>
      )}
    </>
  )
}

export default VoiceSettings
