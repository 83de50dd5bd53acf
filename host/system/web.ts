/**
 * Fetches web addresses that other people have chosen. Host names are resolved first and private addresses refused, also after
 * each redirect. Time and size are limited, and the request contains nothing about the person.
 */
import { lookup } from 'node:dns'
import { type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { BlockList, isIP, type LookupFunction } from 'node:net'

const mostRedirects = 5

const blocks = (family: 'ipv4' | 'ipv6', ...ranges: readonly string[]) => {
  const list = new BlockList()
  for (const range of ranges) {
    const [network = '', bits] = range.split('/')
    list.addSubnet(network, Number(bits), family)
  }
  return list
}

const reservedV4 = blocks(
  'ipv4',
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12', '192.0.0.0/24'],
  ...['192.0.2.0/24', '192.88.99.0/24', '192.168.0.0/16', '198.18.0.0/15', '198.51.100.0/24', '203.0.113.0/24'],
  '224.0.0.0/3',
)
const publicV6 = blocks('ipv6', '2000::/3')
/** Parts of `publicV6` that are reserved, for example for documentation, or lead to IPv4 addresses. */
const reservedV6 = blocks('ipv6', '2001::/23', '2001:db8::/32', '2002::/16')

export const isPublicAddress = (ip: string) =>
  isIP(ip) === 6 ? publicV6.check(ip, 'ipv6') && !reservedV6.check(ip, 'ipv6') : isIP(ip) === 4 && !reservedV4.check(ip)

/**
 * Resolves a host name, and fails if one of its addresses is private. The connection uses the addresses that were checked here.
 */
const lookupPublic: LookupFunction = (name, options, callback) =>
  lookup(name, { ...options, all: true }, (error, found = []) => {
    const [first] = found
    if (error || !first) callback(error ?? new Error(`${name} has no address`), '')
    else if (found.some(({ address }) => !isPublicAddress(address))) {
      callback(new Error(`${name} has no public address`), '')
    } else if (options.all) callback(null, found)
    else callback(null, first.address, first.family)
  })

interface Sent {
  readonly method: 'GET' | 'POST'
  readonly headers: Readonly<Record<string, string>>
  readonly body?: string
}

const ask = (
  address: string,
  allowsPrivate: boolean,
  signal: AbortSignal,
  { method, headers: added, body }: Sent = { method: 'GET', headers: {} },
) => {
  const url = new URL(address)
  const host = url.hostname.replace(/^\[|\]$/g, '')
  const request = { 'http:': requestHttp, 'https:': requestHttps }[url.protocol]
  if (!request) throw new Error(`not a web address: ${address}`)
  // an IP address is never looked up, so it is checked here
  if (!allowsPrivate && isIP(host) && !isPublicAddress(host)) throw new Error(`${host} is no public address`)
  return new Promise<IncomingMessage>((resolve, reject) => {
    // no compression: a small answer could unpack to any size
    const headers = { 'User-Agent': 'Velwyn', Accept: '*/*', 'Accept-Encoding': 'identity', ...added }
    // no agent: it could reuse a connection to an address that wasn't checked
    request(url, { method, agent: false, headers, signal, lookup: allowsPrivate ? undefined : lookupPublic }, resolve)
      .on('error', reject)
      .end(body)
  })
}

export interface Limits {
  readonly mostBytes: number
  readonly timeoutMs: number
  /** Also fetches from this machine and its network. */
  readonly allowsPrivate?: boolean
  readonly followsRedirects?: boolean
  /** Called with the number of bytes received so far. It can throw to end the request. */
  readonly received?: (bytes: number) => void
  readonly signal?: AbortSignal
}

/** Resolves with the answer, or with its first `mostBytes` if it is larger. */
export const fetchFromWeb = async (
  wanted: string,
  { mostBytes, timeoutMs, allowsPrivate = false, followsRedirects = true, received, signal: cancelled }: Limits,
) => {
  const timeout = AbortSignal.timeout(timeoutMs)
  const signal = cancelled ? AbortSignal.any([timeout, cancelled]) : timeout
  let address = wanted
  for (let i = 0; i <= mostRedirects; i++) {
    // a redirect to another origin may not lead to a private address
    const isSameOrigin = new URL(address).origin === new URL(wanted).origin
    const response = await ask(address, allowsPrivate && isSameOrigin, signal)
    const { statusCode = 0, headers } = response
    if (followsRedirects && statusCode >= 300 && statusCode < 400 && headers.location) {
      response.destroy()
      address = new URL(headers.location, address).href
      continue
    }
    // the socket forgets it when it closes
    const { remoteAddress: ip = '' } = response.socket
    const pieces: Buffer[] = []
    let length = 0
    for await (const piece of response) {
      pieces.push(piece)
      length += piece.length
      received?.(length)
      if (length > mostBytes) break
    }
    const content = Buffer.concat(pieces).subarray(0, mostBytes)
    // content that is compressed all the same isn't unpacked, and counts as incomplete
    const isWhole = length <= mostBytes && !headers['content-encoding']
    return {
      address,
      ip,
      ok: statusCode === 200,
      status: statusCode,
      type: headers['content-type'] ?? '',
      content,
      isWhole,
    }
  }
  throw new Error(`${wanted} leads in circles`)
}

/**
 * Posts to an address, without following redirects or reading the answer's content. Resolves with an empty text, or with what
 * went wrong.
 */
export const postToWeb = async (
  address: string,
  body: string,
  headers: Readonly<Record<string, string>>,
  { timeoutMs, allowsPrivate = false }: Pick<Limits, 'allowsPrivate' | 'timeoutMs'>,
) => {
  const signal = AbortSignal.timeout(timeoutMs)
  const response = await ask(address, allowsPrivate, signal, { method: 'POST', headers, body })
  response.destroy()
  const { statusCode = 0, statusMessage = '' } = response
  return statusCode >= 200 && statusCode < 300
    ? ''
    : `${new URL(address).host} answered ${statusCode}: ${statusMessage}`
}
