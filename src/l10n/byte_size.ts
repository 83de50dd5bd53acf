/** Formats numbers of bytes for people: "1.5 MB". */
import type { L } from './gen/l'

const kilobyte = 1024
const megabyte = kilobyte * 1024
const gigabyte = megabyte * 1024

/** With one decimal, unless the number is whole or at least 100. */
const amount = (l: L, bytes: number, unit: number) => {
  const size = bytes / unit
  const digits = size >= 100 || Number.isInteger(size) ? 0 : 1
  return size.toLocaleString(l.languageTag, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    useGrouping: false,
  })
}

export const formatByteSize = (l: L, bytes: number) => {
  if (bytes < kilobyte) return l.sizeBytes(String(bytes))
  if (bytes < megabyte) return l.sizeKilobytes(amount(l, bytes, kilobyte))
  if (bytes < gigabyte) return l.sizeMegabytes(amount(l, bytes, megabyte))
  return l.sizeGigabytes(amount(l, bytes, gigabyte))
}
