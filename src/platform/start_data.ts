/** What the host hands to the page before its scripts run. */

export interface StartData {
  /** The `VELWYN_` variables of the process that was started. */
  readonly environment: Readonly<Record<string, string>>
  readonly dataDirectory: string
  readonly accountStored: boolean
  /** Where data of an earlier form went at this start. */
  readonly setAsideIn?: string
  /** Address of this machine's home node. */
  readonly builtInHomeServer: string
  /** Where it says why it didn't start. */
  readonly homeNodeLog?: string
  readonly version: string
  /** The two files that are read before the core opens, as they are; absent when missing. */
  readonly files: Readonly<Partial<Record<StartFile, string>>>
  /** Lets the theme's style sheets pass the content security policy. */
  readonly styleNonce: string
}

export type StartFile = 'language' | 'appearance.json'

let read: StartData | undefined

const withoutHost: StartData = {
  environment: {},
  dataDirectory: '',
  accountStored: false,
  builtInHomeServer: 'http://127.0.0.1:1',
  version: '0',
  files: {},
  styleNonce: '',
}

/** The host writes it into the page as a block of JSON; a page without one, as in tests of views, has none of it. */
export const startData = (): StartData => {
  read ??= JSON.parse(document.getElementById('start-data')?.textContent?.trim() || 'null') ?? withoutHost
  return read ?? withoutHost
}

/** Lets a test start as if the host had handed over `data`. */
export const setStartData = (data: Partial<StartData>) => {
  read = { ...withoutHost, ...data }
}

/** A `VELWYN_` variable; undefined when it is absent, "" when it is present and empty. */
export const environmentValue = (name: string): string | undefined => startData().environment[name]
