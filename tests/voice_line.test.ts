import { expect, test } from 'vitest'
import { speakTone } from './hearing'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'
import { freeUdpPort, UdpLine } from './udp_line'

const people = await TestPeople.gather()
const nodePort = await freeUdpPort()
const line = await UdpLine.to(nodePort)

/** Opens a person's page that reaches the node's voice port over this test's bad line. */
const openPage = async (name: string) => {
  const person = people.person(name, { ...withCoreAccess, VELWYN_VOICE_PORT: String(nodePort) })
  await person.open()
  await person.createAccount()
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
  const heard = [await speakTone(ada, 600), await speakTone(bob, 1500)] as const
  const place = await ada.page.evaluate(async () => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    const communityId = communities[0]?.communityId ?? ''
    const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
    return { communityId, channelId: await velwyn.core.createVoiceChannel(lounge) }
  })
  const bothHear = async () => {
    await expect.poll(heard[0]).toContain(1500)
    await expect.poll(heard[1]).toContain(600)
  }
  const soundPasses = async () => {
    const before = line.soundPassed
    // takes a few seconds: pages only switch to UDP after retries, and first notice the lost packets
    await expect.poll(() => line.soundPassed - before).toBeGreaterThan(200)
  }
  line.loss = 0.1
  line.delayMs = 80
  await joinVoice(ada, place)
  await joinVoice(bob, place)
  await soundPasses()
  await bothHear()

  line.isBlocked = true
  // by then all sound that came over UDP was played, so what is heard has come another way
  await expect.poll(() => line.blocked).toBeGreaterThan(200)
  await bothHear()

  line.isBlocked = false
  await soundPasses()
  await bothHear()
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
