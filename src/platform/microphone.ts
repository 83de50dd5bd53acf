/** The permission to use the microphone. */

/** Asks the person if they haven't decided yet. Resolves with false only if they refuse, not if there is no microphone. */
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
