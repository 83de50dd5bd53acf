/** Where a question comes from, for what is shared out by address. */
import type { IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'

/** Providers give each customer a network of IPv6 addresses: it counts as one. */
const networkOf = (address: string) => {
  const plain = address.replace(/^::ffff:(?=[\d.]+$)/, '')
  if (!isIPv6(plain)) return plain
  const [before = [], after = []] = plain.split('::').map((part) => part.split(':').filter(Boolean))
  const gap = Array(Math.max(0, 8 - before.length - after.length)).fill('0')
  return [...before, ...gap, ...after].slice(0, 4).join(':')
}

/** A proxy on this machine says where it comes from. */
export const originOf = ({ socket, headers }: Pick<IncomingMessage, 'socket' | 'headers'>) => {
  const address = socket.remoteAddress ?? ''
  const isProxy = /^(::ffff:)?127\.|^::1$/.test(address)
  const named = String(headers['x-forwarded-for'] ?? '').split(',')
  return networkOf((isProxy && named.at(-1)?.trim()) || address)
}
