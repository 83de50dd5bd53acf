/**
 * How page and node agree on a data channel. Each tells three words: by which name and password its end is reached, and the
 * digest of its certificate. The descriptions that their libraries want are written here, so no peer's text gets into them.
 */

/** Both ends take as much: what fifty people say within 20 ms. */
export const mostInMessage = 16 * 1024

const endPattern = /^[A-Za-z\d+/]{4,32} [A-Za-z\d+/]{22,64} (?:[A-F\d]{2}:){31}[A-F\d]{2}$/

/** The words of an end, from the description that its own library gives. */
export const endOf = (description = '') => {
  const word = (name: string) => new RegExp(`^a=${name}(\\S+)`, 'm').exec(description)?.[1]
  return new TextEncoder().encode(`${word('ice-ufrag:')} ${word('ice-pwd:')} ${word('fingerprint:sha-256 ')}`)
}

/** Describes the other end by its words; nothing if they are none. */
export const describeEnd = (end: Uint8Array, setup: 'actpass' | 'active', reachedAt: readonly string[] = []) => {
  const words = new TextDecoder().decode(end)
  if (!endPattern.test(words)) return undefined
  const [name, password, fingerprint] = words.split(' ')
  return [
    'v=0',
    'o=- 1 1 IN IP4 127.0.0.1',
    's=-',
    't=0 0',
    'a=group:BUNDLE 0',
    'm=application 9 UDP/DTLS/SCTP webrtc-datachannel',
    'c=IN IP4 0.0.0.0',
    'a=mid:0',
    `a=ice-ufrag:${name}`,
    `a=ice-pwd:${password}`,
    `a=fingerprint:sha-256 ${fingerprint}`,
    `a=setup:${setup}`,
    'a=sctp-port:5000',
    `a=max-message-size:${mostInMessage}`,
    ...reachedAt,
    '',
  ].join('\r\n')
}
