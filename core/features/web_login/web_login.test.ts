/*
 * Lets a person approve sign-in codes for two small local websites, of which the first is set as
 * the login site before anybody is created. A website checks the signature, the account, its own
 * address and its open code before it notes who has signed in. It also keeps each body that it
 * receives, so that the test can send one to the other website. The steps build on each other: the
 * code is used up, then the site redirects, and at last it is closed.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { setStartData } from '../../../src/platform/start_data'
import { Person, TestNode } from '../../../tests/core_people'
import { fromHex, isSigned } from '../../model/keys'
import { accountIdOf } from '../../model/profile'

/** A website that people sign in to: it has shown one code, which works once. */
class Website {
  readonly signedIn: { id: string; name: string }[] = []
  readonly brought: string[] = []
  #openCode = 'ABCD-1234'
  readonly #server = createServer(async (request, response) => {
    let content = ''
    for await (const piece of request) content += piece
    this.brought.push(content)
    if (request.url !== '/feedback/sign-in') response.writeHead(404).end()
    else if (this.leadsTo) response.writeHead(307, { Location: this.leadsTo }).end()
    else response.writeHead((await this.#accepts(content)) ? 204 : 403).end()
  })
  leadsTo = ''
  address = ''

  async start() {
    await once(this.#server.listen(0, '127.0.0.1'), 'listening')
    this.address = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`
    return this
  }

  /**
   * Reads the signed text as it was sent, since the signature covers exactly these bytes. The
   * account id has to follow from the key, or somebody could sign with their own key and name
   * another account.
   */
  async #accepts(content: string) {
    const { statement, key, signature } = JSON.parse(content)
    const { site, base, code, id, name } = JSON.parse(statement)
    const signed = new TextEncoder().encode(statement)
    const isTrue = await isSigned(fromHex(key), 'velwyn web sign-in', signed, fromHex(signature))
    if (!isTrue || id !== (await accountIdOf(fromHex(key)))) return false
    if (site !== this.address || base !== '/feedback' || code !== this.#openCode) return false
    // Uses the code up, so the same answer is refused the second time.
    this.#openCode = ''
    this.signedIn.push({ id, name })
    return true
  }

  end() {
    this.#server.close()
  }
}

let node: TestNode
let site: Website
let other: Website

beforeAll(async () => {
  node = await TestNode.start()
  site = await new Website().start()
  other = await new Website().start()
  process.env.VELWYN_WEB_LOGIN_SITE = site.address
  setStartData({ environment: { VELWYN_WEB_LOGIN_SITE: site.address } })
})

afterAll(async () => {
  delete process.env.VELWYN_WEB_LOGIN_SITE
  other.end()
  await node.end()
})

test('a website signs somebody in once with its code, and can’t use the answer elsewhere', async () => {
  const ada = await Person.create('Ada', node)
  const approve = (signInCode: string, siteAddress = site.address) =>
    ada.ask(core.webLoginApprove, { siteAddress, basePath: '/feedback', signInCode })
  // Lower case, spaces around it and a missing hyphen are accepted: this arrives as `ABCD-1234`.
  await approve(' abcd1234 ')
  expect(site.signedIn).toEqual([{ id: ada.id, name: 'Ada' }])
  await expect(approve('ABCD-1234')).rejects.toThrow("That code doesn't exist or has expired.")

  const [answer] = site.brought
  // The signature is still valid here, but the signed text names the first website.
  const { status } = await fetch(`${other.address}/feedback/sign-in`, { method: 'POST', body: answer })
  expect(status).toBe(403)
  await expect(approve('ABCD-1234', other.address)).rejects.toThrow("Not one of Velwyn's sites.")
  await expect(approve('ABCD-12345')).rejects.toThrow("That code doesn't exist")

  // Forgets the replayed answer, so that the list shows whether the redirect below was followed.
  other.brought.length = 0
  site.leadsTo = `${other.address}/feedback/sign-in`
  await expect(approve('ABCD-1234')).rejects.toThrow('The site refused the sign-in')
  expect(other.brought).toEqual([])
  site.end()
  await expect(approve('ABCD-1234')).rejects.toThrow("The site couldn't be reached")
})
