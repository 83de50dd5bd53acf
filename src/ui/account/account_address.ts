/** The address by which others find a person: the account's id and its home server. */
export const accountAddress = (id: string, serverAddress: string) =>
  `${id}::${serverAddress.replace(/^https:\/\//, '').replace(/\/$/, '')}`
