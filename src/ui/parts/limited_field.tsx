/** A text field for at most `longest` characters. When the text comes near that, the field shows how many it has. */
import TextField, { type TextFieldProps } from '@mui/material/TextField'
import style from './limited_field.module.css'

type LimitedFieldProps = TextFieldProps & {
  readonly longest: number
  readonly value: string
}

export const LimitedField = ({ longest, helperText, slotProps, ...field }: LimitedFieldProps) => {
  const { length } = field.value
  const count = length > longest * 0.75 && (
    <span className={style.count}>
      {length}/{longest}
    </span>
  )
  return (
    <TextField
      autoComplete="off"
      {...field}
      helperText={
        (helperText || count) && (
          <>
            {count}
            {helperText}
          </>
        )
      }
      slotProps={{ ...slotProps, htmlInput: { maxLength: longest, ...slotProps?.htmlInput } }}
    />
  )
}
