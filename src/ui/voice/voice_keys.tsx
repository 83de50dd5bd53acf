/** The settings for the push-to-talk key, and for the keys that turn microphone and sound off and on. */
import RemoveIcon from '@mui/icons-material/CloseRounded'
import { observer } from 'mobx-react-lite'
import type * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { IconAction } from '../parts/icon_action'
import { SwitchRow } from '../parts/switch_row'
import { SettingsCard, SettingsHeading, SettingsRow } from '../settings/settings_parts'
import { SliderRow } from '../settings/slider_row'
import { keyLabel } from './key_label'
import style from './voice_settings.module.css'
import type { KeyUse, VoiceSettingsState } from './voice_settings_state'

interface KeysProps {
  /**
   * Does the work for all rows: it saves settings, captures keys, and knows which row is waiting
   * for a key.
   */
  readonly state: VoiceSettingsState
  readonly settings: core.VoiceSettingsView
  readonly systemKey: core.VoiceSystemKeyView
}

/**
 * In milliseconds. With steps of 50 the slider has 40 steps up to this end.
 */
const longestReleaseMs = 2000

/**
 * The rows for the key and the release delay exist only while push-to-talk is on. Moving the
 * slider goes through state.show and its final change through state.save, so both have to carry
 * the same field for the shown value to match the saved one.
 */
export const PushToTalk = ({ state, settings, systemKey }: KeysProps) => {
  const l = useL()
  const { pushToTalk, pttReleaseMs, pttKey, pttKeyLabel } = settings
  // If both are true, the note about the missing global shortcuts wins, because onlyInFront is
  // tested first.
  const { onlyInFront, mayForget } = systemKey
  return (
    <>
      <SettingsHeading>{l.pttTitle}</SettingsHeading>
      <SettingsCard>
        <SwitchRow
          data-key="push-to-talk"
          title={l.pttTitle}
          note={l.pttExplain}
          checked={pushToTalk}
          onChange={(pushToTalk) => state.save({ pushToTalk })}
        />
        {pushToTalk && (
          <KeyRow
            state={state}
            use="ptt"
            title={l.pttKeyLabel}
            note={onlyInFront ? l.pttNoGlobalShortcuts : mayForget ? l.pttKeyMayBeForgotten : l.pttKeyExplain}
            label={pttKeyLabel || pttKey}
          />
        )}
        {pushToTalk && (
          <SliderRow
            data-key="ptt-release"
            label={l.pttReleaseDelay}
            note={l.pttReleaseDelayExplain}
            value={pttReleaseMs}
            text={l.unitMilliseconds(pttReleaseMs)}
            max={longestReleaseMs}
            step={50}
            onMove={(pttReleaseMs) => state.show({ pttReleaseMs })}
            onChange={(pttReleaseMs) => state.save({ pttReleaseMs })}
          />
        )}
      </SettingsCard>
    </>
  )
}

/**
 * Unlike push-to-talk, these keys have no switch: a row without a key simply says that none is
 * set. The note about global shortcuts stands once above both rows, so the rows get none of their
 * own.
 */
export const MuteKeys = observer(({ state, settings, systemKey }: KeysProps) => {
  const l = useL()
  const { muteKey, muteKeyLabel, deafenKey, deafenKeyLabel } = settings
  return (
    <>
      <SettingsHeading>{l.muteKeysTitle}</SettingsHeading>
      <p className={dialog.note}>{systemKey.onlyInFront ? l.pttNoGlobalShortcuts : l.muteKeysExplain}</p>
      <SettingsCard>
        <KeyRow state={state} use="mute" title={l.muteKeysToggleMute} label={muteKeyLabel || muteKey} />
        <KeyRow state={state} use="deafen" title={l.muteKeysToggleDeafen} label={deafenKeyLabel || deafenKey} />
      </SettingsCard>
    </>
  )
})

interface KeyRowProps {
  readonly state: VoiceSettingsState
  /**
   * Ties the row to its part of the shared state: it is compared with state.capturing and
   * keyError.use, passed to captureKey and removeKey, and built into the data-key values.
   */
  readonly use: KeyUse
  readonly title: string
  readonly note?: string
  /** The key's name as the core gives it; empty if no key is set. */
  readonly label: string
}

/** Matches the names of keys that type text, such as "V" or "Numpad 5". */
const typesText = /^(.|Space|Numpad .+)$/u

/**
 * Shows one key and lets the person set, change or remove it. The warning about keys that type
 * text tests the label as the core gives it, before keyLabel turns it into the shown text: "V" and
 * "Numpad 5" match, "F5" doesn't because it has two characters, and an empty label doesn't either.
 */
const KeyRow = observer(({ state, use, title, note, label }: KeyRowProps) => {
  const l = useL()
  const { keyError } = state
  // True just for the row that waits for a key. The buttons below test for undefined instead, so a
  // capture in one row also holds back the buttons of the others, and two captures can't be
  // started at once from here.
  const isCapturing = state.capturing === use
  // The prompt comes first, so it also replaces the name of a key that is already set. An empty
  // label has to be handled before keyLabel is called.
  const text = isCapturing ? l.pttPressKey : label === '' ? l.pttKeyNotSet : keyLabel(l, label)
  // Conditions that don't hold leave false in the list, which is filtered out before joining.
  const classes = [style.chip, isCapturing && style.waiting, label === '' && style.unset]
  return (
    <SettingsRow>
      <span className={style.words}>
        {title}
        {note && <span className={dialog.note}>{note}</span>}
        {typesText.test(label) && <span className={dialog.note}>{l.keyOnlyWrites}</span>}
        {keyError?.use === use && (
          <span role="alert" data-key="toggle-key-error" className={`${dialog.note} ${dialog.error}`}>
            {keyError.text}
          </span>
        )}
      </span>
      <span className={style.key}>
        <span
          role="status"
          aria-label={`${title}: ${text}`}
          data-key={`toggle-${use}-key`}
          className={classes.filter(Boolean).join(' ')}
        >
          {text}
        </span>
        <BusyButton
          data-key={`toggle-${use}-set`}
          busy={state.capturing !== undefined}
          onClick={() => state.captureKey(use)}
        >
          {label === '' ? l.muteKeysSet : l.changeAction}
        </BusyButton>
        {label !== '' && (
          <IconAction
            data-key={`toggle-${use}-clear`}
            label={l.muteKeysRemove}
            disabled={state.capturing !== undefined}
            onClick={() => state.removeKey(use)}
          >
            <RemoveIcon />
          </IconAction>
        )}
      </span>
    </SettingsRow>
  )
})
