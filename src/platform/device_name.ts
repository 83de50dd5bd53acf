/** What this device is called among an account's devices, until there are two of the kind. */
export const deviceName = () => {
  const system = /Windows|Mac OS|Android|Linux/.exec(navigator.userAgent)?.[0] ?? ''
  return system === 'Mac OS' ? 'macOS' : system
}
