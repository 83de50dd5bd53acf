/** Records the sound of other programs as an audio track, like that of a microphone. */
import { callHost } from './host'
import { beginProgramSound, endProgramSound, listPlayingPrograms, programSound } from './host_operations'

const samplesASecond = 48_000
/** Two channels of 16 bits. */
const bytesInFrame = 4

/** Undefined if the system can't tell, and an empty list if no program plays sound. */
export const playingPrograms = () => callHost(listPlayingPrograms, {})

const fillTrack = async (recording: number, track: MediaStreamAudioTrackGenerator) => {
  const sink = track.writable.getWriter()
  let frames = 0
  try {
    while (track.readyState === 'live') {
      const pieces = await callHost(programSound, { recording })
      if (pieces.length === 0) break // the recording has ended
      for (const data of pieces) {
        const numberOfFrames = data.length / bytesInFrame
        const timestamp = (frames / samplesASecond) * 1_000_000
        frames += numberOfFrames
        const format = { format: 's16', sampleRate: samplesASecond, numberOfChannels: 2 } as const
        // a copy, because the compiler lets `AudioData` have no memory that might be shared
        await sink.write(new AudioData({ ...format, numberOfFrames, timestamp, data: data.slice() }))
      }
    }
  } catch {
    // writing to a stopped track fails
  }
  track.stop()
  await callHost(endProgramSound, { recording }).catch(() => {})
}

/**
 * Records one program, or all but Velwyn, until the track is stopped. Resolves with undefined if the system doesn't allow it.
 */
export const recordPrograms = async (programId?: number): Promise<MediaStreamTrack | undefined> => {
  const recording = await callHost(beginProgramSound, { programId })
  if (recording === undefined) return undefined
  const track = new MediaStreamTrackGenerator({ kind: 'audio' })
  fillTrack(recording, track)
  return track
}
