import { expect, test } from 'vitest'
import { speakTone } from './hearing'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const people = await TestPeople.start()

interface Signals {
  on(kind: { number: number }, act: (received: { from: string; value: never }) => void): void
}
interface Session {
  readonly signals: Signals
  readonly account: {
    readonly device: {
      readonly deviceId: string
      readonly receiver: {
        open(sealedWith: Uint8Array, purpose: string, box: Uint8Array, context: string): Promise<BufferSource>
      }
    }
  }
}

/** Eve adds this to the numbers of packets with a borrowed key, so that they are higher than those of the key's owner. */
const numberOffset = 3000
/** The first byte of voice packets. */
const voice = 1
/** The first byte of voice packets with a borrowed key. It has the bit for key pictures, which no other voice packet has. */
const borrowedVoice = 0x81

/**
 * Lets a page encrypt its own voice with the voice key of `userId`, which it has in order to hear them. The event "borrow" turns
 * this on and off.
 */
const allowBorrowingKey = ({ page }: WindowPerson, userId: string) =>
  page.evaluate(
    ([userId, numberOffset, voice, borrowedVoice]) => {
      const { session } = velwyn as unknown as { session: Session }
      const { deviceId, receiver } = session.account.device
      let key: CryptoKey | undefined
      let isBorrowing = false
      window.addEventListener('borrow', () => {
        isBorrowing = key !== undefined && !isBorrowing
      })
      const voiceKey = { number: 12 }
      session.signals.on(voiceKey, async ({ from, value }) => {
        const { secret }: { secret: { sealedWith: Uint8Array; boxes: { holder: string; box: Uint8Array }[] } } = value
        const { box } = secret.boxes.find(({ holder }) => holder === deviceId) ?? {}
        if (from !== userId || !box) return
        const opened = await receiver.open(secret.sealedWith, 'velwyn voice', box, deviceId)
        key = await crypto.subtle.importKey('raw', opened, 'AES-GCM', false, ['encrypt'])
      })
      const { encrypt } = SubtleCrypto.prototype
      SubtleCrypto.prototype.encrypt = function (algorithm, ownKey, content) {
        const { iv, additionalData } = algorithm as AesGcmParams
        // only packets are encrypted without additional data
        if (!isBorrowing || !key || additionalData || !(iv instanceof Uint8Array))
          return encrypt.call(this, algorithm, ownKey, content)
        // the vector ends with the packet's number
        const vector = new DataView(iv.buffer)
        vector.setUint32(8, vector.getUint32(8) + numberOffset)
        return encrypt.call(this, algorithm, key, content)
      }
      const { send } = WebSocket.prototype
      WebSocket.prototype.send = function (message) {
        if (isBorrowing && this.url.includes('/media/') && message instanceof Uint8Array && message[0] === voice) {
          const packet = new DataView(message.buffer, message.byteOffset)
          packet.setUint32(1, packet.getUint32(1, true) + numberOffset, true)
          message[0] = borrowedVoice
        }
        send.call(this, message)
      }
    },
    [userId, numberOffset, voice, borrowedVoice] as const,
  )

/** Changes the packets that a page receives, as the node could: those with a borrowed key seem to come from the key's owner. */
const simulateAlteredNode = ({ page }: WindowPerson, userId: string) =>
  page.evaluate(
    ([userId, borrowedVoice]) => {
      let ownersSeat = 0
      const altered = { count: 0 }
      const { session } = velwyn as unknown as { session: Session }
      const voiceRoom = { number: 10 }
      session.signals.on(voiceRoom, ({ value }) => {
        const { participants }: { participants: { userId: string; seat: number }[] } = value
        ownersSeat = participants.find((one) => one.userId === userId)?.seat ?? ownersSeat
      })
      window.WebSocket = class extends WebSocket {
        constructor(address: string | URL) {
          super(address)
          if (!String(address).includes('/media/')) return
          this.addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => {
            const packets = new DataView(data)
            // each packet has the sender's seat, its first byte and number, and the length of its content
            for (let at = 0; at < data.byteLength; at += 13 + packets.getUint32(at + 9, true)) {
              if (packets.getUint8(at + 4) !== borrowedVoice) continue
              packets.setUint32(at, ownersSeat, true)
              altered.count++
            }
          })
        }
      }
      Object.assign(globalThis, { altered })
    },
    [userId, borrowedVoice] as const,
  )

test('nobody can speak with the voice of another person, even if they run the node', async () => {
  const [ada, bob, eve] = [
    people.person('Ada', withCoreAccess),
    people.person('Bob', withCoreAccess),
    people.person('Eve', withCoreAccess),
  ]
  await Promise.all([ada, bob, eve].map((person) => person.open().then(() => person.createAccount())))
  const link = await ada.createCommunity('Engine')
  await bob.join(link)
  await eve.join(link)
  await speakTone(ada, 600)
  await speakTone(eve, 2500)
  const heard = await speakTone(bob, 1500)
  const adaId = await ada.page.evaluate(async () => (await velwyn.core.accountInfo()).id)
  await allowBorrowingKey(eve, adaId)
  await simulateAlteredNode(bob, adaId)

  const lounge = await ada.createVoiceChannel()
  // Eve joins while the other two are talking
  for (const person of [ada, bob]) await person.key(`join-voice-${lounge}`).click()
  await expect.poll(heard).toEqual([600])
  await eve.key(`join-voice-${lounge}`).click()
  await expect.poll(heard).toEqual([600, 2500])
  const adaMutes = (muted: boolean) => ada.page.evaluate((muted) => velwyn.core.voiceSetMuted({ muted }), muted)
  await adaMutes(true)
  await expect.poll(heard).toEqual([2500])

  const toggleBorrowing = () => eve.page.evaluate(() => window.dispatchEvent(new Event('borrow')))
  await toggleBorrowing()
  const alteredCount = () =>
    bob.page.evaluate(() => (globalThis as unknown as { altered: { count: number } }).altered.count)
  await expect.poll(alteredCount).toBeGreaterThan(100)
  await expect.poll(heard).toEqual([])
  await toggleBorrowing()
  await adaMutes(false)
  await expect.poll(heard).toContain(600)
  expect([...ada.faults, ...bob.faults, ...eve.faults]).toEqual([])
})
