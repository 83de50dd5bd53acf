/** Data that the host passes to the page before its scripts run. */

export interface StartData {
  /** The `VELWYN_` variables of the process that was started. */
  readonly environment: Readonly<Record<string, string>>
  readonly dataDirectory: string
  readonly accountStored: boolean
  /** The folder to which data of an older format was moved at this start. */
  readonly setAsideIn?: string
  /** The address of this machine's home node. */
  readonly builtInHomeServer: string
  /** The log file of the home node, if that didn't start. */
  readonly homeNodeLog?: string
  readonly version: string
  /** The content of the two files that are needed before the core opens. A missing file is absent. */
  readonly files: Readonly<Partial<Record<StartFile, string>>>
  /** Allows the theme's style sheets in the content security policy. */
  readonly styleNonce: string
}

export type StartFile = 'language' | 'appearance.json'

let loaded: StartData | undefined

const withoutHost: StartData = {
  environment: {},
  dataDirectory: '',
  accountStored: false,
  builtInHomeServer: 'http://127.0.0.1:1', // nothing answers there
  version: '0',
  files: {},
  styleNonce: '',
}

/** The host writes the data into the page as a block of JSON. Tests of views have no such block, and get empty data. */
const load = (): StartData => {
  const json = document.getElementById('start-data')?.textContent?.trim()
  return json ? JSON.parse(json) : withoutHost
}

export const startData = () => {
  loaded ??= load()
  return loaded
}

/** For tests: replaces the data of the host. */
export const setStartData = (data: Partial<StartData>) => {
  loaded = { ...withoutHost, ...data }
}

/** The value of a `VELWYN_` variable: undefined if it isn't set, "" if it is set and empty. */
export const environmentValue = (name: string): string | undefined => startData().environment[name]
