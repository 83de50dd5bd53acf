/** The default name of this device in the account's list of devices: its operating system. */
export const deviceName = () => {
  const system = /Windows|Mac OS|Android|Linux/.exec(navigator.userAgent)?.[0] ?? ''
  return system === 'Mac OS' ? 'macOS' : system
}
