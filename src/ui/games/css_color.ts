/** Converts a game's colour to CSS. Games store colours as numbers, with alpha first: 0xff3ddc97. */
export const cssColor = (argb: number) =>
  `#${(argb & 0xffffff).toString(16).padStart(6, '0')}${(argb >>> 24).toString(16).padStart(2, '0')}`
