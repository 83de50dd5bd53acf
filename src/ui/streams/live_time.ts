/** How long a stream is live: minutes and seconds, hours before them once there are any. */
const twoDigits = (number: number) => String(number).padStart(2, '0')

export const formatLiveTime = (milliseconds: number) => {
  const seconds = Math.floor(milliseconds / 1000)
  const minutes = Math.floor(seconds / 60)
  const rest = twoDigits(seconds % 60)
  if (minutes < 60) return `${minutes}:${rest}`
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}:${rest}`
}
