/** The application's two palettes. The colours of the current one are custom properties of the page. */
import { observable } from 'mobx'

interface Palette {
  readonly brightness: 'dark' | 'light'
  readonly background: string
  /** Fill of text fields, and the community rail. */
  readonly inputFill: string
  /** Dialogs, menus, the channel panel. */
  readonly surface: string
  readonly raisedSurface: string
  /** The selected row of a list. */
  readonly selection: string
  readonly outline: string
  /** Borders of outlined buttons and unselected chips. */
  readonly strongOutline: string
  readonly sidebar: string
  readonly text: string
  readonly strongText: string
  readonly secondaryText: string
  /** Labels, hints and other small print. */
  readonly mutedText: string
  readonly accent: string
  readonly onAccent: string
  readonly accentContainer: string
  readonly warning: string
  readonly warningContainer: string
  readonly error: string
  /** Destructive or blocked states. */
  readonly danger: string
}

export const darkPalette: Palette = {
  brightness: 'dark',
  background: '#16181c',
  inputFill: '#0f1114',
  surface: '#1b1e23',
  raisedSurface: '#23262d',
  selection: '#2a2f37',
  outline: '#262a31',
  strongOutline: '#3a3f48',
  sidebar: '#15171b',
  text: '#e6e8eb',
  strongText: '#ffffff',
  secondaryText: '#c9ced6',
  mutedText: '#a3a9b3',
  accent: '#3ddc97',
  onAccent: '#0b1a12',
  accentContainer: '#173a2a',
  warning: '#ffd27a',
  warningContainer: '#3a3020',
  error: '#ff8a8a',
  danger: '#ff6b6e',
}

const lightPalette: Palette = {
  brightness: 'light',
  background: '#f6f7f9',
  inputFill: '#e9ecf0',
  surface: '#ffffff',
  raisedSurface: '#eef0f3',
  selection: '#dde2e8',
  outline: '#d5dae0',
  strongOutline: '#9aa3ae',
  sidebar: '#e3e7ec',
  text: '#16181c',
  strongText: '#000000',
  secondaryText: '#363c45',
  mutedText: '#555c67',
  accent: '#0a6e44',
  onAccent: '#ffffff',
  accentContainer: '#ddf5ea',
  warning: '#7f4d00',
  warningContainer: '#fff1d6',
  error: '#b3261e',
  danger: '#b3261e',
}

const lightSystem = window.matchMedia('(prefers-color-scheme: light)')
const systemIsLight = observable.box(lightSystem.matches)
lightSystem.addEventListener('change', () => systemIsLight.set(lightSystem.matches))

/** For the theme "system", observers are updated when the system changes between light and dark. */
export const paletteFor = (theme: string) =>
  theme === 'light' || (theme === 'system' && systemIsLight.get()) ? lightPalette : darkPalette

/**
 * Sets the colours as custom properties: `raisedSurface` becomes `--raised-surface`. So a change of theme doesn't redraw any
 * view.
 */
export const applyPalette = (palette: Palette) => {
  const { style } = document.documentElement
  style.colorScheme = palette.brightness
  document.documentElement.dataset.theme = palette.brightness
  for (const [name, color] of Object.entries(palette)) {
    if (name !== 'brightness')
      style.setProperty(`--${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`, color)
  }
}

const hashColors = ['#d63031', '#00b894', '#6c5ce7', '#fdcb6e', '#e17055', '#0984e3', '#e84393', '#636e72'] as const

/** A person's colour, if they have no other. */
export const colorFromId = (id: string) => {
  let hash = 0
  for (let i = 0; i < id.length; i++) hash = (Math.imul(hash, 31) + id.charCodeAt(i)) & 0x7fffffff
  return hashColors[hash % hashColors.length] ?? hashColors[0]
}

/** A stored 0xRRGGBB number as a colour. */
export const colorFromRgb = (value: number) => `#${(value & 0xffffff).toString(16).padStart(6, '0')}`

/** Changes a colour so that text in it can be read in both themes. */
const toned = (color: string) => `color-mix(in srgb, ${color}, var(--name-tone))`

export const tonedRoleColor = (color: number | undefined) =>
  color === undefined ? undefined : toned(colorFromRgb(color))

/** The colour of a person's name: that of their role, or else the one made from their id. */
export const tonedNameColor = (id: string, roleColor?: number) => tonedRoleColor(roleColor) ?? toned(colorFromId(id))

/** How bright a "#rrggbb" colour looks, from 0 to 1. */
const luminance = (color: string) => {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const channel = Number.parseInt(color.slice(at, at + 2), 16) / 255
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** The colour of text on a background that isn't from the palette. */
export const textOn = (color: string) => (luminance(color) > 0.45 ? '#1b1e23' : '#ffffff')

const statusColors: Readonly<Record<string, string>> = { online: 'var(--accent)', idle: '#f0b232', dnd: '#e5484d' }

/** The colour of the dot that shows a status. Invisible people look offline. */
export const statusColor = (status: string) => statusColors[status] ?? '#80848e'
