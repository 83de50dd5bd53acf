/** Attacks on a node, for tests and measurements. Import this file after `core_people`. */
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { WebSocket } from 'ws'
import { randomBytes, Signer } from '../core/model/keys'
import { accountIdOf, signProfile } from '../core/model/profile'
import { findProfile, hello, protocolVersion, signIn, signInPurpose } from '../core/protocol/node_operations'
import { Link } from '../src/core_bridge/link'
import { newDevice } from './stranger'

/** Headers with which a request seems to come from this IP address, through a proxy on the node's machine. */
const sentFrom = (address: string) => ({ 'X-Forwarded-For': address })

/** Signs in a page that seems to have the IP address `address`, with a new account or a given one. */
export const signInFrom = async (node: string, address: string, account = newAccount(node)) => {
  const { id, signer, deviceId, profile } = await account
  const socket = new WebSocket(node.replace(/^http/, 'ws'), { headers: sentFrom(address) })
  const link = await Link.open(socket, node)
  const { challenge } = await link.call(hello, { version: protocolVersion })
  await link.call(signIn, { profile, deviceId, signature: await signer.sign(signInPurpose(node), challenge) })
  return { id, socket, link }
}

export type Page = Awaited<ReturnType<typeof signInFrom>>

/** Creates an account. With the default number of devices its profile has the maximum size. */
export const newAccount = async (node: string, otherDevices = 200) => {
  const owner = await Signer.from(randomBytes(32))
  const { signer, listed } = await newDevice()
  const others = await Promise.all(Array.from({ length: otherDevices }, newDevice))
  const devices = [listed, ...others.map((other) => other.listed)]
  const about = { homeServer: node, createdAt: 0, picture: '', banner: '', about: '', color: undefined }
  const profile = await signProfile(owner, { accountKey: owner.publicKey, number: 1, name: 'Eve', devices, ...about })
  return { id: await accountIdOf(owner.publicKey), signer, deviceId: listed.id, profile }
}

/** Opens connections that send `firstBytes`, then nothing more: not even an answer when the node closes a WebSocket. */
export const openIdleConnections = async (node: string, count: number, firstBytes: string) => {
  const { port, hostname } = new URL(node)
  const all: Socket[] = []
  while (all.length < count) {
    // in groups, because the system's queue of new connections is short
    const group = Array.from({ length: Math.min(count - all.length, 200) }, () => {
      const line = connect(Number(port), hostname)
      line.on('error', () => {}).resume()
      line.write(firstBytes)
      return line
    })
    await Promise.all(group.map((line) => Promise.race([once(line, 'connect'), once(line, 'close')])))
    all.push(...group)
  }
  return all
}

export const countOpen = (all: readonly Socket[]) => all.filter(({ readyState }) => readyState === 'open').length

/** The HTTP request that opens a page's WebSocket, seemingly from this IP address. */
export const upgradeRequest = (address: string) =>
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

/** A WebSocket frame that breaks off after 1,000,000 of the 1,048,576 bytes that it announces. */
export const unfinishedMessage = Buffer.concat([
  Buffer.from([0x82, 0xff, 0, 0, 0, 0, 0, 16, 0, 0, 0, 0, 0, 0]),
  Buffer.alloc(1_000_000),
])

/** Sends many questions without reading the answers. */
export const askWithoutReading = ({ id, socket, link }: Page, count: number) => {
  socket.pause()
  for (let i = 0; i < count; i++) link.call(findProfile, { accountId: id }).catch(() => {})
}
