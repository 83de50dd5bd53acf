/** Chooses a microphone or speakers. A device is found by its name, because its id changes with each start. */
import FormControl from '@mui/material/FormControl'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import type { VoiceDeviceView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import style from './voice_settings.module.css'

interface PickerProps {
  readonly 'data-key': string
  readonly label: string
  /** Without a name, this is the system's default device. */
  readonly device: VoiceDeviceView
  readonly devices: readonly VoiceDeviceView[]
  readonly defaultName: string
  readonly onChange: (device: VoiceDeviceView) => void
}

export const DevicePicker = (props: PickerProps) => {
  const { 'data-key': dataKey, label, device, devices, defaultName, onChange } = props
  const l = useL()
  const isConnected = device.name === '' || devices.some(({ name }) => name === device.name)
  const choose = (chosen: string) => {
    const found = devices.find(({ name }) => name === chosen)
    // not in the list are the current device, if it is unplugged, and the default device, whose name is empty
    onChange(found ?? (chosen === device.name ? device : { id: '', name: '' }))
  }
  return (
    <div className={style.device}>
      <span>{label}</span>
      <FormControl size="small">
        <Select
          data-key={dataKey}
          displayEmpty
          value={device.name}
          onChange={({ target }) => choose(target.value)}
          SelectDisplayProps={{ 'aria-label': label }}
        >
          <MenuItem value="">{defaultName === '' ? l.audioDefault : l.audioDefaultNamed(defaultName)}</MenuItem>
          {devices.map(({ id, name }) => (
            <MenuItem key={id} value={name}>
              {name}
            </MenuItem>
          ))}
          {!isConnected && <MenuItem value={device.name}>{l.audioDeviceNotConnected(device.name)}</MenuItem>}
        </Select>
      </FormControl>
    </div>
  )
}
