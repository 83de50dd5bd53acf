/** A switch with its title, and a note that explains it. */
import Switch from '@mui/material/Switch'
import dialog from './app_dialog.module.css'
import style from './switch_row.module.css'

interface SwitchRowProps {
  readonly 'data-key': string
  readonly title: string
  readonly note?: string
  readonly checked: boolean
  readonly disabled?: boolean
  readonly onChange: (checked: boolean) => void
}

export const SwitchRow = ({ 'data-key': dataKey, title, note, checked, disabled, onChange }: SwitchRowProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the switch is inside
  <label className={style.row}>
    <span>
      {title}
      {note && <span className={dialog.note}>{note}</span>}
    </span>
    <Switch data-key={dataKey} checked={checked} disabled={disabled} onChange={(_event, chosen) => onChange(chosen)} />
  </label>
)
