/** The person's leave to hear them. */

/** Asks them if they haven't decided yet. Where there is no microphone nothing is forbidden either. */
export const requestMicrophone = async () => {
  const { state } = await navigator.permissions.query({ name: 'microphone' })
  if (state !== 'prompt') return state === 'granted'
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    for (const track of stream.getTracks()) track.stop()
    return true
  } catch (error) {
    return !(error instanceof DOMException && error.name === 'NotAllowedError')
  }
}
