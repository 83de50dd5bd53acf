/*
 * Sends each kind of attachment from one person to another through real windows, and checks that
 * it arrives in a usable form. A small local server answers the GIF searches, so no outside
 * service is needed; it has to listen before the test reads its port. The steps build on each
 * other: the emoji and sticker made first are sent later, and the first message is the one that is
 * replied to at the end, after a reload of the draft.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { noisyPng } from './noisy_png'
import { TestPeople, type WindowPerson } from './people'

/**
 * Its width of 200 is what the test looks for later, to know that the picture was really decoded
 * on the other side.
 */
const picture = Buffer.from(noisyPng(200, 100))

/** A GIF service that finds the same GIF for every search. */
const service = createServer((request, response) => {
  // The address given in the search results leads back to this server, which then returns the
  // picture itself. Every other request counts as a search.
  if (request.url === '/wave') return response.end(picture)
  const { port } = service.address() as AddressInfo
  const gif = { url: `http://127.0.0.1:${port}/wave`, width: 200, height: 100 }
  const file = { md: { gif }, sm: { gif } }
  response.end(JSON.stringify({ data: { data: [{ id: 1, title: 'A wave', file }] } }))
})

const people = await TestPeople.start()

// Port 0 lets the system pick a free one, which is known only once the server listens. The tests
// wait for that.
beforeAll(() => new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve)))

afterAll(() => service.close())

/** The width of the last picture with this key. It is 0 if the browser couldn't decode the picture. */
const widthOf = (person: WindowPerson, key: string) =>
  person
    .key(key)
    .last()
    .locator('img')
    .evaluate((image: HTMLImageElement) => image.naturalWidth)

test('pictures, files, GIFs, emoji, stickers and polls arrive; a draft with attachments survives a reload', async () => {
  const { port } = service.address() as AddressInfo
  const gifs = { VELWYN_GIF_SERVICE: `http://127.0.0.1:${port}`, VELWYN_GIF_KEY: 'key' }
  const ada = people.person('Ada', gifs)
  // Bob saves files in the folder "Downloads" of his home folder
  const bob = people.person('Bob', { ...gifs, HOME: people.nodeFolder, XDG_CONFIG_HOME: '' })
  await Promise.all([ada.open(), bob.open({ width: 390, height: 800, theme: 'light' })])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Gardeners'))

  await ada.key('community-menu').click()
  await ada.key('emoji').click()
  // The click is passed as a function, so that chooseFile can run it itself as the step that asks
  // for a file.
  await ada.chooseFile(() => ada.key('emoji-add-emoji').click(), 'tulip.png', picture)
  await ada.key('name-save').click()
  await ada.key('emoji-row-tulip').waitFor()
  await ada.page.getByRole('tab', { name: 'Stickers' }).click()
  await ada.chooseFile(() => ada.key('emoji-add-sticker').click(), 'hello.png', picture)
  await ada.key('name-save').click()
  await ada.key('emoji-row-hello').waitFor()
  await ada.page.getByRole('button', { name: 'Close' }).click()

  const attach = async (kind: string) => {
    await ada.key('composer-attach').click()
    await ada.key(`attach-${kind}`).click()
  }
  await ada.chooseFile(() => attach('image'), 'garden.png', picture)
  // The name points to the parent folder, but the file must end up as "seeds.txt" within
  // "Downloads", which is checked below.
  await ada.chooseFile(() => attach('file'), '../seeds.txt', Buffer.from('tulips'))
  // Both attachments have to be in the draft before Enter is pressed, or the message could leave
  // without them.
  await ada.key('attached-picture').waitFor()
  await ada.key('attached-file').waitFor()
  await ada.key('composer').fill('Look :tulip:')
  await ada.key('composer').press('Enter')
  await bob.key('chat-list').getByText('Look').first().waitFor()
  // Polled, because the width is 0 until the picture has loaded.
  await expect.poll(() => widthOf(bob, 'message-image')).toBe(200)
  await bob.page.getByRole('img', { name: ':tulip:' }).waitFor()
  await bob.key('file-save').click()
  const saved = join(people.nodeFolder, 'Downloads/seeds.txt')
  await bob.page.getByText(`Saved to ${saved}`).waitFor()
  expect(readFileSync(saved, 'utf8')).toBe('tulips')

  await ada.key('composer-gif').click()
  await ada.key('gif').click()
  await ada.key('composer').press('Enter')
  // The tip is the title that the local service gave, so this is the GIF from the search.
  await bob.page.locator('[data-tip="A wave"]').getByRole('img', { name: 'GIF' }).waitFor()

  await attach('sticker')
  await ada.key('community-sticker-hello').click()
  await bob.page.getByRole('img', { name: 'hello' }).waitFor()

  await attach('poll')
  await ada.field('poll-question').fill('When shall we meet?')
  await ada.field('poll-answer-1').fill('Monday')
  await ada.field('poll-answer-2').fill('Saturday')
  await ada.key('poll-post').click()
  await bob.key('poll-option-1').click()
  // Options are counted from 0 but the answer fields from 1, so option 1 is the second answer,
  // Saturday. One vote out of one makes 100%.
  await expect.poll(() => ada.key('poll-option-1').textContent()).toBe('Saturday100%')

  // Clicks again on each try and tells whether the menu opened, so a click that missed the message
  // is simply repeated.
  const opensMenu = async () => {
    await ada.page.getByText('Look').click({ button: 'right' })
    return ada.key('reply').isVisible()
  }
  // the list may just have moved for the vote, away from the pointer
  await expect.poll(opensMenu).toBe(true)
  await ada.key('reply').click()
  await ada.chooseFile(() => attach('image'), 'bed.png', picture)
  await ada.chooseFile(() => attach('file'), 'plan.txt', Buffer.from('beds'))
  await ada.key('attached-picture').waitFor()
  await ada.key('attached-file').waitFor()
  await ada.key('composer').fill('The new bed')
  // The draft now holds a reply, a picture, a file and text. All four have to come back after the
  // reload.
  await ada.page.reload()
  await ada.key('attached-picture').waitFor()
  await ada.key('attached-file').waitFor()
  await expect.poll(() => ada.key('composer').inputValue()).toBe('The new bed')
  await ada.key('composer').press('Enter')
  const reply = bob.key('message').filter({ hasText: 'The new bed' })
  // The quoted text shows that the draft still knew which message it replies to.
  await reply.getByText('Look').waitFor()
  await reply.getByText('plan.txt', { exact: true }).waitFor()
  await reply.locator('[data-key="message-image"] img').waitFor()
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
