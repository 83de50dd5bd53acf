import { expect, test } from 'vitest'
import { speakTone } from './hearing'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'
import { freeUdpPort, UdpLine } from './udp_line'

const people = await TestPeople.start()
const nodePort = await freeUdpPort()
const line = await UdpLine.open(nodePort)

/** Opens a person's page that reaches the node's voice port over this test's bad line. */
const openPage = async (name: string) => {
  const person = people.person(name, { ...withCoreAccess, VELWYN_VOICE_PORT: String(nodePort) })
  await person.open()
  await person.createAccount()
  // the node tells the page its port; this replaces it by the line's
  await person.page.evaluate(
    ([from, to]) => {
      const { setRemoteDescription } = RTCPeerConnection.prototype
      RTCPeerConnection.prototype.setRemoteDescription = function ({ type, sdp }: RTCSessionDescriptionInit) {
        return Reflect.apply(setRemoteDescription, this, [{ type, sdp: sdp?.replace(` ${from} typ`, ` ${to} typ`) }])
      }
    },
    [nodePort, line.port],
  )
  return person
}

const joinVoice = async ({ page }: WindowPerson, place: { communityId: string; channelId: string }) => {
  const join = () => page.evaluate((place) => velwyn.core.voiceJoin(place), place).then(() => 'in', String)
  await expect.poll(join).toBe('in')
}

test('people on a bad line hear each other over UDP, and also when it is blocked', async () => {
  const [ada, bob] = await Promise.all([openPage('Ada'), openPage('Bob')])
  await bob.join(await ada.createCommunity('Train'))
  const heardByAda = await speakTone(ada, 600)
  const heardByBob = await speakTone(bob, 1500)
  const place = await ada.page.evaluate(async () => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    const communityId = communities[0]?.communityId ?? ''
    const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
    return { communityId, channelId: await velwyn.core.createVoiceChannel(lounge) }
  })
  const bothHear = async () => {
    await expect.poll(heardByAda).toContain(1500)
    await expect.poll(heardByBob).toContain(600)
  }
  const soundPassesOverUdp = async () => {
    const before = line.passedSoundPackets
    // takes a few seconds: pages only switch to UDP after retries, and first notice the lost packets
    await expect.poll(() => line.passedSoundPackets - before).toBeGreaterThan(200)
  }
  line.loss = 0.1
  line.delayMs = 80
  await joinVoice(ada, place)
  await joinVoice(bob, place)
  await soundPassesOverUdp()
  await bothHear()

  line.isBlocked = true
  // so many packets were blocked that all earlier ones have been played: what is heard now has come another way
  await expect.poll(() => line.blockedPackets).toBeGreaterThan(200)
  await bothHear()

  line.isBlocked = false
  await soundPassesOverUdp()
  await bothHear()
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
