/** What those who run a node can choose, through its environment. */

const megabyte = 1024 ** 2

export const settingsFrom = (environment: Readonly<Record<string, string | undefined>>) => ({
  /** Where people on other machines reach the node: a proxy that speaks https and passes on to its port. */
  publicAddress: environment.VELWYN_URL ? new URL(environment.VELWYN_URL).origin : '',
  /** Off where a program writes as fast as it can, to test or to measure. */
  limitsPace: environment.VELWYN_NODE_PACE !== 'any',
  /** What the files of one community may take. */
  storageBytes: (Number(environment.VELWYN_COMMUNITY_STORAGE_MB) || 1024) * megabyte,
  /** GIFs are searched at a service that gives keys to those who run nodes. */
  gifService: environment.VELWYN_GIF_SERVICE || 'https://api.klipy.com',
  gifKey: environment.VELWYN_GIF_KEY ?? '',
})
