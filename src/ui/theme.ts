/** The theme for the controls of Material UI. It uses the page's custom properties, so it serves both palettes. */
import { createTheme } from '@mui/material/styles'

const focusBorder = (color: string) => ({ '&.Mui-focusVisible': { outline: `2px solid ${color}`, outlineOffset: -2 } })

/** The background of a button under the pointer: only a little darker, so that the text on it stays readable. */
const hovered = (color: string) => `color-mix(in srgb, ${color} 85%, black)`

const fontFamily = '"Inter Variable", system-ui, sans-serif'

export const theme = createTheme({
  cssVariables: { nativeColor: true },
  palette: {
    primary: { main: 'var(--accent)', dark: hovered('var(--accent)'), contrastText: 'var(--on-accent)' },
    error: { main: 'var(--danger)', dark: hovered('var(--danger)') },
    warning: { main: 'var(--warning)' },
    background: { default: 'var(--background)', paper: 'var(--surface)' },
    text: { primary: 'var(--text)', secondary: 'var(--secondary-text)', disabled: 'var(--muted-text)' },
    divider: 'var(--outline)',
    action: {
      active: 'var(--secondary-text)',
      hover: 'var(--raised-surface)',
      selected: 'var(--selection)',
      disabled: 'var(--muted-text)',
      disabledBackground: 'var(--selection)',
      focus: 'var(--selection)',
    },
  },
  typography: {
    fontFamily,
    body1: { fontSize: 'var(--size-body)' },
    button: { fontSize: 'var(--size-body)', textTransform: 'none', fontWeight: 600 },
  },
  shape: { borderRadius: 'var(--corner)' },
  components: {
    MuiButton: {
      defaultProps: { disableElevation: true },
      styleOverrides: {
        root: {
          minHeight: 44,
          ...focusBorder('var(--accent)'),
          '&[aria-disabled=true]': { cursor: 'default', opacity: 0.6 },
        },
        sizeLarge: { minHeight: 48 },
        contained: { fontWeight: 700, paddingInline: 20, ...focusBorder('var(--strong-text)') },
        outlined: { color: 'var(--text)', borderColor: 'var(--strong-outline)' },
        text: { color: 'var(--secondary-text)' },
      },
    },
    MuiIconButton: { styleOverrides: { root: focusBorder('var(--accent)') } },
    MuiPaper: { styleOverrides: { root: { backgroundImage: 'none' } } },
    // otherwise the browser stores what is typed, and recovery words and messages must not be in its files
    MuiTextField: { defaultProps: { fullWidth: true, autoComplete: 'off' } },
    MuiOutlinedInput: {
      styleOverrides: {
        root: {
          backgroundColor: 'var(--input-fill)',
          // a disabled field must not stand out among those that can be filled
          '&.Mui-disabled': { opacity: 0.6, '& .MuiOutlinedInput-notchedOutline': { borderColor: 'var(--outline)' } },
        },
        notchedOutline: { borderColor: 'var(--outline)' },
      },
    },
    MuiInputLabel: { styleOverrides: { root: { color: 'var(--muted-text)' } } },
    MuiSwitch: {
      styleOverrides: {
        switchBase: {
          color: 'var(--secondary-text)',
          '&.Mui-checked + .MuiSwitch-track': { backgroundColor: 'var(--accent)', opacity: 0.5 },
          '&.Mui-disabled + .MuiSwitch-track': { opacity: 0.4 },
        },
        track: { backgroundColor: 'var(--strong-outline)', opacity: 1 },
      },
    },
  },
})
