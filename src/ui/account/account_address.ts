/** How others invite a person: their id and their home server. */
export const accountAddress = (id: string, serverAddress: string) =>
  `${id}::${serverAddress.replace(/^https:\/\//, '').replace(/\/$/, '')}`
