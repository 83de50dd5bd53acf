/** The name by which people know a server: its host name, or the address itself if it is no valid one. */
export const serverName = (address: string) =>
  (URL.canParse(address) ? new URL(address).hostname : undefined) || address
