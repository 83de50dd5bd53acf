/** The settings of the application's appearance on this device. Changes take effect at once. */
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import dialog from '../parts/app_dialog.module.css'
import { choicesIncluding } from '../parts/choices_including'
import { SwitchRow } from '../parts/switch_row'
import { appearance, themes } from './appearance_prefs'
import { SettingsCard, SettingsHeading, SettingsView } from './settings_parts'

/** The choice for the system's text size. */
const systemScale = 0

/**
 * Factors of the normal size, except for the first, which stands for the system's size. The others
 * lie within 0.9 and 1.5, the limits to which a stored size is clamped when loaded.
 */
const usualScales = [systemScale, 0.9, 1, 1.1, 1.25, 1.5]

/**
 * Keeps no copy of the settings: it reads the shared `appearance`, and each control calls
 * `update`, which changes that object and writes the file. Being an observer, the page is then
 * drawn again with the new values.
 */
const AppearanceSettings = observer(() => {
  const l = useL()
  // An undefined size becomes 0 here, so that the select has a value that matches an item. On the
  // way back, `Number(target.value) || undefined` turns 0 into undefined again, while 1.25 stays
  // 1.25.
  const { theme, textScale = systemScale, compact, reduceMotion } = appearance
  // Needs a name for each entry of `themes`, since the radio buttons are made from that list.
  const themeNames = {
    dark: l.appearanceThemeDark,
    light: l.appearanceThemeLight,
    system: l.appearanceThemeSystem,
  }
  // The current size is passed along with the usual ones, because the file may hold another, such
  // as 1.3, and the select needs an item for it. Percentages are rounded because 1.1 * 100 gives
  // 110.00000000000001.
  return (
    <SettingsView>
      <SettingsHeading>{l.appearanceTheme}</SettingsHeading>
      <SettingsCard>
        <RadioGroup aria-label={l.appearanceTheme} value={theme}>
          {themes.map((one) => (
            <FormControlLabel
              key={one}
              data-key={`theme-${one}`}
              value={one}
              label={themeNames[one]}
              control={<Radio onChange={() => appearance.update({ theme: one })} />}
            />
          ))}
        </RadioGroup>
      </SettingsCard>
      <SettingsHeading>{l.appearanceTextSize}</SettingsHeading>
      <TextField
        select
        data-key="text-size"
        value={textScale}
        onChange={({ target }) => appearance.update({ textScale: Number(target.value) || undefined })}
        slotProps={{ select: { SelectDisplayProps: { 'aria-label': l.appearanceTextSize } } }}
      >
        {choicesIncluding(usualScales, textScale).map((scale) => (
          <MenuItem key={scale} value={scale}>
            {scale === systemScale ? l.appearanceTextSystem : l.appearanceTextPercent(Math.round(scale * 100))}
          </MenuItem>
        ))}
      </TextField>
      <SettingsCard>
        <SwitchRow
          data-key="compact-mode"
          title={l.appearanceCompact}
          note={l.appearanceCompactExplain}
          checked={compact}
          onChange={(compact) => appearance.update({ compact })}
        />
        <SwitchRow
          data-key="reduce-motion"
          title={l.appearanceReduceMotion}
          note={l.appearanceReduceMotionExplain}
          checked={reduceMotion}
          onChange={(reduceMotion) => appearance.update({ reduceMotion })}
        />
      </SettingsCard>
      <p className={dialog.note}>{l.appearanceDeviceOnly}</p>
    </SettingsView>
  )
})

export default AppearanceSettings
