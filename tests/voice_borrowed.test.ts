import { expect, test } from 'vitest'
import { speakTone } from './hearing'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const people = await TestPeople.gather()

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

/** Added to the number of each packet that is encrypted with another person's key, so that it comes after theirs. */
const ahead = 3000
/** The first byte of these packets, to recognise them: a voice, marked as a key picture. */
const borrowed = 0x81

/**
 * Everybody who hears a person has the key of their voice. With each event "borrow", this person's voice begins or ceases to be
 * encrypted with the key of `userId`.
 */
const speakAs = ({ page }: WindowPerson, userId: string) =>
  page.evaluate(
    ([userId, ahead, borrowed]) => {
      const { session } = velwyn as unknown as { session: Session }
      const { deviceId, receiver } = session.account.device
      let key: CryptoKey | undefined
      let borrows = false
      window.addEventListener('borrow', () => {
        borrows = key !== undefined && !borrows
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
        if (!borrows || !key || additionalData || !(iv instanceof Uint8Array))
          return encrypt.call(this, algorithm, ownKey, content)
        const number = new DataView(iv.buffer)
        number.setUint32(8, number.getUint32(8) + ahead)
        return encrypt.call(this, algorithm, key, content)
      }
      const { send } = WebSocket.prototype
      WebSocket.prototype.send = function (message) {
        if (borrows && this.url.includes('/media/') && message instanceof Uint8Array && message[0] === 1) {
          const number = new DataView(message.buffer, message.byteOffset)
          number.setUint32(1, number.getUint32(1, true) + ahead, true)
          message[0] = borrowed
        }
        send.call(this, message)
      }
    },
    [userId, ahead, borrowed] as const,
  )

/**
 * Changes what this person receives, as an altered relay could: packets with a borrowed key seem to come from the key's owner.
 */
const alterRelay = ({ page }: WindowPerson, userId: string) =>
  page.evaluate(
    ([userId, borrowed]) => {
      let seat = 0
      const altered = { count: 0 }
      const { session } = velwyn as unknown as { session: Session }
      const voiceRoom = { number: 10 }
      session.signals.on(voiceRoom, ({ value }) => {
        const { participants }: { participants: { userId: string; seat: number }[] } = value
        seat = participants.find((one) => one.userId === userId)?.seat ?? seat
      })
      window.WebSocket = class extends WebSocket {
        constructor(address: string | URL) {
          super(address)
          if (!String(address).includes('/media/')) return
          this.addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => {
            const packets = new DataView(data)
            for (let at = 0; at < data.byteLength; at += 13 + packets.getUint32(at + 9, true)) {
              if (packets.getUint8(at + 4) !== borrowed) continue
              packets.setUint32(at, seat, true)
              altered.count++
            }
          })
        }
      }
      Object.assign(globalThis, { altered })
    },
    [userId, borrowed] as const,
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
  await speakAs(eve, adaId)
  await alterRelay(bob, adaId)

  const lounge = await ada.createVoiceChannel()
  // Eve joins while the other two are talking
  for (const person of [ada, bob]) await person.key(`join-voice-${lounge}`).click()
  await expect.poll(heard).toEqual([600])
  await eve.key(`join-voice-${lounge}`).click()
  await expect.poll(heard).toEqual([600, 2500])
  const adaMutes = (muted: boolean) => ada.page.evaluate((muted) => velwyn.core.voiceSetMuted({ muted }), muted)
  await adaMutes(true)
  await expect.poll(heard).toEqual([2500])

  const eveBorrows = () => eve.page.evaluate(() => window.dispatchEvent(new Event('borrow')))
  await eveBorrows()
  const altered = () => bob.page.evaluate(() => (globalThis as unknown as { altered: { count: number } }).altered.count)
  await expect.poll(altered).toBeGreaterThan(100)
  await expect.poll(heard).toEqual([])
  await eveBorrows()
  await adaMutes(false)
  await expect.poll(heard).toContain(600)
  expect([...ada.faults, ...bob.faults, ...eve.faults]).toEqual([])
})
