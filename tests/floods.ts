/** What hostile people do to a node, for tests and measurements. Import it after `core_people`. */
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { WebSocket } from 'ws'
import { randomBytes, Signer } from '../core/model/keys'
import { accountIdOf, signProfile } from '../core/model/profile'
import { findProfile, hello, protocolVersion, signIn, signInPurpose } from '../core/protocol/node_operations'
import { Link } from '../src/core_bridge/link'
import { newDevice } from './stranger'

/** Somebody at an address of their own, as a proxy on the node's machine passes them on. */
const from = (address: string) => ({ 'X-Forwarded-For': address })

/** A page that has signed in, as a new account or once more as one that is there. */
export const pageFrom = async (node: string, address: string, account = newAccount(node)) => {
  const { id, signer, deviceId, profile } = await account
  const socket = new WebSocket(node.replace(/^http/, 'ws'), { headers: from(address) })
  const link = await Link.open(socket, node)
  const { challenge } = await link.call(hello, { version: protocolVersion })
  await link.call(signIn, { profile, deviceId, signature: await signer.sign(signInPurpose(node), challenge) })
  return { id, socket, link }
}

export type Page = Awaited<ReturnType<typeof pageFrom>>

/** Its profile is as large as it may be, unless it shall have fewer devices. */
export const newAccount = async (node: string, besides = 200) => {
  const owner = await Signer.from(randomBytes(32))
  const { signer, listed } = await newDevice()
  const others = await Promise.all(Array.from({ length: besides }, newDevice))
  const devices = [listed, ...others.map((other) => other.listed)]
  const about = { homeServer: node, createdAt: 0, picture: '', banner: '', about: '', color: undefined }
  const profile = await signProfile(owner, { accountKey: owner.publicKey, number: 1, name: 'Eve', devices, ...about })
  return { id: await accountIdOf(owner.publicKey), signer, deviceId: listed.id, profile }
}

/** Lines on which nothing is answered, not even a farewell. */
export const lines = async (node: string, count: number, begins: string) => {
  const { port, hostname } = new URL(node)
  const all: Socket[] = []
  while (all.length < count) {
    // as many as may wait to be let in
    const some = Array.from({ length: Math.min(count - all.length, 200) }, () => {
      const line = connect(Number(port), hostname)
      line.on('error', () => {}).resume()
      line.write(begins)
      return line
    })
    await Promise.all(some.map((line) => Promise.race([once(line, 'connect'), once(line, 'close')])))
    all.push(...some)
  }
  return all
}
export const areOpen = (all: readonly Socket[]) => all.filter(({ readyState }) => readyState === 'open').length

/** What opens a page's socket. */
export const upgrade = (address: string) =>
  [
    'GET / HTTP/1.1',
    'Host: node',
    'Connection: Upgrade',
    'Upgrade: websocket',
    'Sec-WebSocket-Version: 13',
    `Sec-WebSocket-Key: ${Buffer.alloc(16).toString('base64')}`,
    `X-Forwarded-For: ${address}`,
    '\r\n',
  ].join('\r\n')

/** The beginning of a message of 1 MB. */
export const largeMessage = Buffer.concat([
  Buffer.from([0x82, 0xff, 0, 0, 0, 0, 0, 16, 0, 0, 0, 0, 0, 0]),
  Buffer.alloc(1_000_000),
])

/** Asks for more and more, and reads nothing of it. */
export const askWithoutReading = ({ id, socket, link }: Page, count: number) => {
  socket.pause()
  for (let i = 0; i < count; i++) link.call(findProfile, { accountId: id }).catch(() => {})
}
