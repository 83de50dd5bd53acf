/** What those who run a node can choose, through its environment. */

import { StartProblem } from '../../host/system/start_problem'

const megabyte = 1024 ** 2

type Environment = Readonly<Record<string, string | undefined>>

const isOn = (environment: Environment, name: string, usually: 'on' | 'off') => {
  const value = environment[name] || usually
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
  /** Where people on other machines reach the node: a proxy that speaks https and passes on to its port. */
  publicAddress: publicAddress(environment),
  /** Off where a program writes as fast as it can, to test or to measure. */
  limitsPace: environment.VELWYN_NODE_PACE !== 'any',
  /** What the files of one community may take. */
  storageBytes: (Number(environment.VELWYN_COMMUNITY_STORAGE_MB) || 1024) * megabyte,
  /** GIFs are searched at a service that gives keys to those who run nodes. */
  gifService: environment.VELWYN_GIF_SERVICE || 'https://api.klipy.com',
  gifKey: environment.VELWYN_GIF_KEY ?? '',
  /** A UDP port for voice, 0 for none: people on bad lines miss less there. */
  voicePort: voicePort(environment),
  /** What people read whose version is older than the node's: where they get this one, and what is new in it. */
  updatePlace: environment.VELWYN_UPDATE_PLACE ?? '',
  updateNotes: environment.VELWYN_UPDATE_NOTES ?? '',
  hasBots: isOn(environment, 'VELWYN_BOTS', 'on'),
  /** Events of API bots go to addresses of this machine and its network too. */
  botsReachPrivate: isOn(environment, 'VELWYN_BOTS_API_PRIVATE_EVENTS', 'off'),
})
