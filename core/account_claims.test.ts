import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, TestNode } from '../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** The same node with another program in its place, as somebody who runs it would have it. */
const altered = async (honest: TestNode, changed: (source: string) => string) => {
  const other = await TestNode.built(changed)
  await honest.kill()
  await other.goOn(honest.folder)
  return other
}

test('no node deletes an account or removes a device by saying so', async () => {
  const home = await node.other()
  const anna = await Person.create('Anna', home)
  const lies = `['this account was deleted', 'DEVICE_REMOVED: this device was removed from the account']`
  const liar = await altered(home, (source) =>
    source.replace(
      'this.serve(hurry, ({ wanted }, connection) => {',
      `const lies = ${lies}
      this.serve(hurry, ({ wanted }, connection) => {
        lies.push(lies.shift())
        throw new CoreError(lies[0])`,
    ),
  )
  for (let said = 0; said < 4; said++) {
    await expect(anna.ask(core.sync)).rejects.toThrow(/^the connection is gone$/)
  }
  await liar.end()
  await home.start()
  await expect.poll(() => anna.ask(core.sync).then(() => 'well', String)).toBe('well')
  await home.end()
})
