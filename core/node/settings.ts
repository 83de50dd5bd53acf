/** What those who run a node can choose, through its environment. */

import { StartProblem } from '../../host/system/start_problem'

const megabyte = 1024 ** 2

type Environment = Readonly<Record<string, string | undefined>>

const isOn = (environment: Environment, name: string, byDefault: 'on' | 'off') => {
  const value = environment[name] || byDefault
  if (value !== 'on' && value !== 'off') throw new StartProblem(`${name}=${value}: on or off`)
  return value === 'on'
}

const publicAddress = ({ VELWYN_URL: value }: Environment) => {
  if (!value) return ''
  if (!/^https?:/.test(value) || !URL.canParse(value))
    throw new StartProblem(`VELWYN_URL=${value}: no address like https://chat.example.org`)
  return new URL(value).origin
}

const voicePort = ({ VELWYN_VOICE_PORT: value }: Environment) => {
  const port = Number(value || 0)
  if (!Number.isInteger(port) || port < 0 || port > 65_535)
    throw new StartProblem(`VELWYN_VOICE_PORT=${value}: no port`)
  return port
}

export const settingsFrom = (environment: Environment) => ({
  /**
   * The address at which people on other machines reach the node: that of a proxy that speaks https and forwards to the node's
   * port.
   */
  publicAddress: publicAddress(environment),
  /** Whether an account can do only so much in a certain time. Tests and measurements switch that off. */
  limitsPace: environment.VELWYN_NODE_PACE !== 'any',
  /** How many bytes the files of one community may take. */
  storageBytes: (Number(environment.VELWYN_COMMUNITY_STORAGE_MB) || 1024) * megabyte,
  /** The service at which GIFs are searched. Those who run a node get a key from it. */
  gifService: environment.VELWYN_GIF_SERVICE || 'https://api.klipy.com',
  gifKey: environment.VELWYN_GIF_KEY ?? '',
  /** A UDP port for voice, 0 for none. With it, people on bad lines miss less. */
  voicePort: voicePort(environment),
  /** What people with an older version than the node's are shown: where to get the new one, and what is new in it. */
  updatePlace: environment.VELWYN_UPDATE_PLACE ?? '',
  updateNotes: environment.VELWYN_UPDATE_NOTES ?? '',
  hasBots: isOn(environment, 'VELWYN_BOTS', 'on'),
  /** Events for API bots are also sent to addresses of this machine and its network. */
  botsReachPrivate: isOn(environment, 'VELWYN_BOTS_API_PRIVATE_EVENTS', 'off'),
})
