/**
 * Draws the fields of a block or condition. The control depends only on a field's name and value, so this also works for blocks
 * that only a newer core knows.
 */
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { ChannelView, RoleView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { fieldLabel } from './bot_labels'
import type { Fields } from './flow_document'

/** The channels and roles that a block can refer to. */
export interface BotTargets {
  readonly channels: readonly ChannelView[]
  /** Without the role that everyone has. */
  readonly roles: readonly RoleView[]
}

interface BlockFieldsProps {
  readonly fields: Fields
  readonly targets: BotTargets
  readonly onChange: (name: string, value: unknown) => void
}

/** Properties without a field here: they name the block or condition, or the dialog edits them itself. */
const withoutField: ReadonlySet<string> = new Set(['kind', 'test', 'conds', 'any', 'not'])

export const BlockFields = ({ fields, targets, onChange }: BlockFieldsProps) =>
  Object.entries(fields)
    .filter(([name]) => !withoutField.has(name))
    .map(([name, value]) => (
      <Field
        key={name}
        name={name}
        value={value}
        fields={fields}
        targets={targets}
        onChange={(changed) => onChange(name, changed)}
      />
    ))

type Choices = readonly (readonly [value: string | null, label: string])[]

/** In rules, "#choose" and "@choose" stand for a channel or role that isn't chosen yet. */
const choicesFor = (l: L, name: string, fields: Fields, { channels, roles }: BotTargets): Choices | undefined => {
  const isCondition = 'test' in fields
  switch (name) {
    case 'channel':
      return [
        // the condition "in any channel" would always hold
        ...(isCondition ? [] : [[null, l.botChannelAny] as const]),
        ['#choose', l.botChooseValue],
        ...channels
          .filter(({ isVoice }) => !isVoice)
          .map((channel) => [`#${channel.channelId}`, `#${channel.name}${channel.encrypted ? ' 🔒' : ''}`] as const),
      ]
    case 'role':
      return [['@choose', l.botChooseValue], ...roles.map((role) => [`@${role.roleId}`, role.name] as const)]
    case 'scope':
      return [
        ['member', l.botScopeMember],
        ['community', l.botScopeCommunity],
      ]
    case 'op':
      return ['==', '!=', '<', '<=', '>', '>='].map((sign) => [sign, sign])
    default:
      return undefined
  }
}

interface FieldProps {
  readonly name: string
  readonly value: unknown
  readonly fields: Fields
  readonly targets: BotTargets
  readonly onChange: (value: unknown) => void
}

const Field = ({ name, value, fields, targets, onChange }: FieldProps) => {
  const l = useL()
  const label = fieldLabel(l, name, String(fields.kind))
  const key = `bot-field-${name}`
  const choices = choicesFor(l, name, fields, targets)
  if (choices) {
    // if the chosen channel or role no longer exists, the field asks to choose one
    const shown = choices.find(([choice]) => choice === value) ?? choices.find(([choice]) => choice?.endsWith('choose'))
    return (
      <TextField
        select
        data-key={key}
        label={label}
        value={shown ? choices.indexOf(shown) : ''}
        onChange={({ target }) => onChange(choices[Number(target.value)]?.[0])}
      >
        {choices.map(([choice, text], index) => (
          <MenuItem key={choice} value={index}>
            {text}
          </MenuItem>
        ))}
      </TextField>
    )
  }
  if (typeof value === 'boolean') {
    return (
      <FormControlLabel
        label={label}
        control={<Switch data-key={key} checked={value} onChange={({ target }) => onChange(target.checked)} />}
      />
    )
  }
  return <KeyboardField name={name} label={label} value={value} onChange={onChange} />
}

const wholeNumber = (text: string) => (/^\s*-?\d{1,15}\s*$/.test(text) ? Number(text) : undefined)

interface KeyboardFieldProps {
  readonly name: string
  readonly label: string
  readonly value: unknown
  readonly onChange: (value: unknown) => void
}

/** A text field that shows the text exactly as typed, and passes on the number, list or text that it stands for. */
const KeyboardField = ({ name, label, value, onChange }: KeyboardFieldProps) => {
  const l = useL()
  // its type decides how the text is read, whatever is typed later
  const [initial] = useState(value)
  const isList = Array.isArray(initial)
  const [typed, setTyped] = useState(isList ? initial.join('\n') : String(initial ?? ''))
  // the values that a bot stores are numbers or texts
  const isNumberOrText = name === 'value'
  const isNumber = typeof initial === 'number' && !isNumberOrText

  const read = (text: string): unknown => {
    // while no number is typed, the block has the one from before
    if (isNumber) return wholeNumber(text) ?? initial
    if (isList) {
      return text
        .split('\n')
        .map((line) => line.trim())
        .filter(Boolean)
    }
    if (isNumberOrText) return wholeNumber(text) ?? text
    // null: the rule names no emoji
    return name === 'emoji' && text === '' ? null : text
  }

  return (
    <TextField
      data-key={`bot-field-${name}`}
      label={label}
      value={typed}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange(read(target.value))
      }}
      multiline={isList || name === 'text'}
      maxRows={isList ? 5 : 4}
      helperText={isList ? l.botFieldOnePerLine : name === 'text' && l.botFieldPlaceholdersHint}
      slotProps={{ htmlInput: { inputMode: isNumber ? 'numeric' : undefined, autoComplete: 'off' } }}
    />
  )
}
