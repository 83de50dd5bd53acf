/** The address that a request comes from, for everything that is limited or shared by address. */
import type { IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'

/**
 * For IPv6 the network counts instead of the single address, since providers give each customer a whole one. It is cut to 48
 * bits, the largest that customers get: with longer ones, a single person would have thousands of networks.
 */
export const networkOf = (address: string) => {
  const plain = address.replace(/^::ffff:(?=[\d.]+$)/, '')
  if (!isIPv6(plain)) return plain
  const [before = [], after = []] = plain.split('::').map((part) => part.split(':').filter(Boolean))
  const gap = Array(Math.max(0, 8 - before.length - after.length)).fill('0')
  return [...before, ...gap, ...after].slice(0, 3).join(':')
}

/** If the request comes from a proxy on this machine, the proxy names the address. */
export const clientAddress = ({ socket, headers }: Pick<IncomingMessage, 'socket' | 'headers'>) => {
  const address = socket.remoteAddress ?? ''
  const isProxy = /^(::ffff:)?127\.|^::1$/.test(address)
  const named = String(headers['x-forwarded-for'] ?? '').split(',')
  return networkOf((isProxy && named.at(-1)?.trim()) || address)
}
