/**
 * How page and node set up a line: a data channel (WebRTC) for voice. Each sends three words about its own end: user name, password, and
 * fingerprint of the certificate. The descriptions that the libraries need are built here, so that no text of the other side
 * gets into them.
 */

/** The largest message, in bytes, at both ends: enough for what fifty people say within 20 ms. */
export const mostInMessage = 16 * 1024

const endPattern = /^[A-Za-z\d+/]{4,32} [A-Za-z\d+/]{22,64} (?:[A-F\d]{2}:){31}[A-F\d]{2}$/

/** Takes the three words of an end from the description that its own library has made. */
export const endOf = (description = '') => {
  const word = (name: string) => new RegExp(`^a=${name}(\\S+)`, 'm').exec(description)?.[1]
  return new TextEncoder().encode(`${word('ice-ufrag:')} ${word('ice-pwd:')} ${word('fingerprint:sha-256 ')}`)
}

/** Builds the description of the other end from its three words. Undefined if they are malformed. */
export const describeEnd = (end: Uint8Array, setup: 'actpass' | 'active', candidates: readonly string[] = []) => {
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
    ...candidates,
    '',
  ].join('\r\n')
}
