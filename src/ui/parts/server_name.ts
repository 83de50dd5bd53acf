/** How people know a server: by its host name, or by whatever its address says. */
export const serverName = (address: string) =>
  (URL.canParse(address) ? new URL(address).hostname : undefined) || address
