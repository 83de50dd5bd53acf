/** How loud a piece of sound is, in decibels from -100 for silence to 0 for the loudest. */
export const silenceDb = -100

export const decibelsOf = (samples: Float32Array) => {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return Math.max(silenceDb, 10 * Math.log10(sum / samples.length))
}

export const decibelsOfAudio = (audio: AudioData) => {
  const samples = new Float32Array(audio.numberOfFrames)
  audio.copyTo(samples, { planeIndex: 0, format: 'f32-planar' })
  return decibelsOf(samples)
}

/** Between 0 for a barely audible sound and 1 for shouting, as rings and bars show it. */
export const loudnessOf = (decibels: number) => Math.min(1, Math.max(0, (decibels + 60) / 50))
