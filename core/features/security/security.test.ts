/*
 * Takes one person's PIN through wrong tries, a lock, a restart, a changed clock and a reset with
 * the recovery words. Each step depends on the count of tries or the lock that the previous one
 * left, so their order matters.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('five wrong PINs lock for five minutes, and a forgotten PIN is replaced by the recovery words', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const check = (secret: string) => anna.ask(core.checkPin, { secret })
  expect(await anna.ask(core.hasPin)).toBe(false)
  await anna.ask(core.setPin, { secret: '0417', isPassphrase: false })

  // tries that run in parallel all count
  const tries = await Promise.allSettled(['1', '2', '3', '4'].map(check))
  // Four different numbers show that the parallel checks ran one after the other. If they had read
  // the same count, all would say 4.
  expect(tries.map((tried) => tried.status === 'rejected' && tried.reason.message)).toEqual(
    [4, 3, 2, 1].map((left) => `Wrong PIN. ${left} tries left.`),
  )
  // The count has to survive a restart: the next wrong try is the fifth and locks.
  anna.close()
  await anna.open()
  await expect(check('5')).rejects.toThrow('Locked for 5 minutes')
  await expect(check('0417')).rejects.toThrow('Try again in 5 minutes')

  // Sets the clock back a day. Without the correction in the check, the lock would last a day
  // longer. Only Date is faked, so real timers go on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 86_400_000 })
  await expect(check('0417')).rejects.toThrow('Try again in 5 minutes')
  // The faked clock stands exactly at the end of the lock, which no longer counts as locked.
  vi.setSystemTime(Date.now() + 5 * 60_000)
  await check('0417')
  vi.useRealTimers()

  const reset = async (person: Person) => {
    const recoveryWords = (await person.ask(core.recoveryWords)).join(' ')
    await anna.ask(core.resetPin, { recoveryWords, secret: 'correct horse ', isPassphrase: true })
  }
  await expect(reset(ben)).rejects.toThrow("These words don't unlock the account")
  await reset(anna)
  // The space at the end belongs to the passphrase. Four tries left shows that the reset started a
  // new count.
  await expect(check('correct horse')).rejects.toThrow('Wrong passphrase. 4 tries left.')
  await check('correct horse ')
})
