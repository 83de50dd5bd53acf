/**
 * Lists the programs that play sound on a Linux desktop, with the tools of PulseAudio, which work with PipeWire too. Velwyn's
 * own window is left out: people who listen to a shared sound would hear themselves.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Environment variable for Velwyn's window. PulseAudio adds this property to each sound that the window plays. */
export const ownWindowMark = { PULSE_PROP: 'velwyn.window=yes' }

/** The tools' output is parsed, so it has to be in English. */
export const toolEnvironment = () => ({ ...process.env, LC_ALL: 'C' })

/** PulseAudio's word for a sound that is playing. */
interface SinkInput {
  readonly index: number
  readonly client: string
  readonly properties: Readonly<Partial<Record<string, string>>>
}

interface PlayingSound {
  /** The number of the sound. A program may play several. */
  readonly index: number
  readonly programId: number
  readonly name: string
}

/** Undefined if the system can't tell. */
export const playingSounds = async (): Promise<readonly PlayingSound[] | undefined> => {
  if (process.platform !== 'linux') return undefined
  try {
    const arguments_ = ['--format=json', 'list', 'sink-inputs']
    const { stdout } = await promisify(execFile)('pactl', arguments_, { env: toolEnvironment(), timeout: 5000 })
    const found = JSON.parse(stdout) as readonly SinkInput[]
    return found
      .filter(({ properties }) => !properties['velwyn.window'])
      .map(({ index, client, properties }) => ({
        index,
        // a sound without a program, such as a forwarded device, has its own number as id
        programId: Number.isInteger(Number(client)) ? Number(client) : index,
        name: properties['application.name'] || properties['media.name'] || String(index),
      }))
  } catch {
    return undefined
  }
}

export const playingPrograms = async () => {
  const sounds = await playingSounds()
  return sounds && [...new Map(sounds.map(({ programId, name }) => [programId, { programId, name }])).values()]
}
