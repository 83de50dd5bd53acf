/**
 * Which programs play sound on this Linux desktop, by the tools of PulseAudio, which PipeWire answers too. Velwyn's own
 * window isn't among them: whoever hears a shared sound would hear themselves.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Set for the window when it starts, and told with each sound that it plays. */
export const ownWindowMark = { PULSE_PROP: 'velwyn.window=yes' }

/** The tools' words are for people and differ between languages. */
export const toolEnvironment = () => ({ ...process.env, LC_ALL: 'C' })

interface SinkInput {
  readonly index: number
  readonly client: string
  readonly properties: Readonly<Partial<Record<string, string>>>
}

interface PlayingSound {
  /** Of the sound; a program may play several. */
  readonly index: number
  readonly programId: number
  readonly name: string
}

/** Nothing where nobody can know. */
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
        // what plays without a program, such as a device that is passed on, stands for itself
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
