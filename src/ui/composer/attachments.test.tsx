/*
 * Tests attachments mostly through the whole chat in a real browser: files are chosen, dropped or
 * pasted, and the assertions look at what the page shows and what the fake core was asked.
 * `startChat` takes replacements for single core calls, which is how a test refuses a message or
 * keeps one from finishing. One test uses `Attachments` alone, for a state that is easier to build
 * directly. Reading files takes time, so the page is polled rather than checked at once.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { line, lines, startChat } from '../../../tests/chat'
import { chooseFiles } from '../../../tests/choose_files'
import { drawPicture } from '../../../tests/pictures'
import { key } from '../../../tests/views'
import { GifItemView } from '../../core_bridge/core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { Attachments } from './attachments'

/**
 * No media type is given, so a picture can't be recognised by `file.type`.
 */
const fileOf = (name: string, content: Uint8Array | string = 'content') =>
  new File([typeof content === 'string' ? content : new Uint8Array(content)], name)

const composer = () => key('composer')

/** Drops files on the chat, or pastes them into the text. */
const addFiles = (type: 'drop' | 'paste', ...files: readonly File[]) => {
  const data = new DataTransfer()
  for (const file of files) data.items.add(file)
  if (type === 'paste') {
    composer()
      .element()
      .dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true }))
    return
  }
  // `dispatchEvent` returns false once a handler has called `preventDefault`, which is how a drop
  // is known to be accepted.
  const drag = (over: Element | null, event: string) =>
    over?.dispatchEvent(new DragEvent(event, { dataTransfer: data, bubbles: true, cancelable: true }))
  drag(composer().element(), 'dragenter')
  // The drop area may not be there right after `dragenter`. Until it is, `drag` returns undefined
  // and the poll tries again. Callers must await this, or the drop may come too late for their
  // next step.
  return expect.poll(() => drag(document.querySelector('[data-key="file-drop"]'), 'drop')).toBe(false)
}

const attachedNames = () =>
  page
    .getByTestId('attached-file')
    .elements()
    .map((file) => file.querySelector('[data-tip]')?.textContent)

test('files are attached up to the limit, also if two batches come at the same time; a notice tells the first refusal', async () => {
  const { home } = startChat([line('a')])
  await expect.element(composer()).toHaveFocus()
  // The second and third files are both refused, but only the first reason is shown. A refusal
  // doesn't stop the loop, so `2.txt` is still attached.
  chooseFiles(fileOf('1.txt'), fileOf('too large.txt', 'x'.repeat(5001)), fileOf('empty.txt', ''), fileOf('2.txt'))
  await key('composer-attach').click()
  await key('attach-file').click()
  await expect.element(page.getByText('too large.txt is larger than 5 MB, the most a file can be.')).toBeVisible()
  await expect.poll(attachedNames).toEqual(['1.txt', '2.txt'])
  const twoFiles = (name: string) => [fileOf(`${name}1`), fileOf(`${name}2`)]
  // Both batches can pass the first check while 2 files are attached, since 2 + 2 is within 5. The
  // one that finishes first makes it 4, so the other has room for 1 and its second file is cut off
  // with a notice.
  await Promise.all([home.composer.attach(twoFiles('a')), home.composer.attach(twoFiles('b'))])
  await expect.poll(() => attachedNames().length).toBe(5)
  await expect.element(page.getByText('A message can have at most 5 files.')).toBeVisible()
  await key('composer-attach').click()
  await expect.element(key('attach-file')).toHaveAttribute('aria-disabled', 'true')
})

test('pictures are recognised by their content, and each is sent as a message of its own', async () => {
  let queued = 0
  const { fake } = startChat([line('a')], { queueMessage: () => `q${++queued}`, sendQueued: undefined })
  await expect.element(composer()).toHaveFocus()
  const picture = await drawPicture(40, 20)
  await addFiles('drop', fileOf('no picture.png'))
  await expect.poll(attachedNames).toEqual(['no picture.png'])
  await addFiles('drop', fileOf('holiday', picture))
  await expect.element(key('attached-picture')).toBeVisible()
  // The dropped picture is the main one already, so these two become further pictures.
  addFiles('paste', fileOf('second.png', picture), fileOf('third.png', picture))
  await expect.element(key('attached-picture')).toHaveLength(3)
  // Removes the main picture, and the next one moves into its place.
  await key('attachment-remove').first().click()
  await expect.element(key('attached-picture')).toHaveLength(2)
  await expect.element(composer()).toHaveFocus()
  await userEvent.keyboard('Look{Enter}')
  await expect.poll(() => fake.asked('queueMessage')).toHaveLength(2)
  // The text and the file go with the first picture. The other picture follows with neither, so
  // that nothing is sent twice.
  expect(fake.asked('queueMessage')).toMatchObject([
    { text: 'Look', picture: expect.any(Uint8Array), files: [{ name: 'no picture.png' }] },
    { text: '', picture: expect.any(Uint8Array), files: [] },
  ])
})

test('a picture beside a GIF can be removed without the GIF', async () => {
  const attachments = new Attachments()
  const gif = make(GifItemView, { id: 'cat' })
  attachments.attachGif(gif)
  // With a GIF attached, both pictures go to `morePictures`. Their sizes differ so that the two
  // can be told apart.
  await attachments.attach([fileOf('a', await drawPicture(4, 4)), fileOf('b', await drawPicture(8, 8))])
  const [first, second] = attachments.attached.morePictures ?? []
  // Without an argument this would remove the GIF instead, and `first` would move up to be the
  // main picture.
  attachments.removePicture(first)
  expect(attachments.attached).toEqual({ gif, morePictures: [second], files: [] })
})

test('after sending, the chat shows the new message, also if it was scrolled up', async () => {
  const { arrive } = startChat(lines(100), {
    // `arrive` can be used here although `startChat` is what returns it, because the poll is sent
    // long after that call has returned.
    sendPoll: ({ question }) => arrive(line('poll', 900, { text: question })),
  })
  await expect.element(page.getByText('message m99', { exact: true })).toBeVisible()
  const list = document.querySelector('[data-key="chat-list"]')
  // Moves the newest message out of view, as the next check confirms. Otherwise the last one would
  // prove nothing about the jump.
  if (list) list.scrollTop -= 1500
  await expect.element(page.getByText('message m99', { exact: true })).not.toBeInViewport()
  await key('composer-attach').click()
  await key('attach-poll').click()
  await page.getByLabelText('Question').fill('When?')
  await key('poll-post').click()
  await expect.element(key('chat-list').getByText('When?')).toBeInViewport()
})

test('dropping a file shows an error if nothing can be attached', async () => {
  const { home } = startChat([line('a')])
  await expect.element(composer()).toHaveFocus()
  const channel = home.place.currentChannel
  // `channel` was read before this change, so that the comparison by identity finds it. The
  // community and channel are replaced by copies, not changed in place.
  home.data.communities = home.data.communities.map((community) => ({
    ...community,
    channels: community.channels.map((one) => (one === channel ? { ...one, canAttach: false } : one)),
  }))
  await addFiles('drop', fileOf('a.txt'))
  await expect.element(page.getByText("You can't attach files in this channel.")).toBeVisible()
  expect(attachedNames()).toEqual([])
})

test('a picture is visible while it is being sent; a refused message returns to the field', async () => {
  let isRefused = true
  const { fake } = startChat([line('a')], {
    queueMessage: () => {
      if (isRefused) throw new CoreError("You can't post pictures in this channel.")
      return 'queued'
    },
    // This promise never settles, so the message stays in the state of being sent while the page
    // is checked.
    sendQueued: () => new Promise(() => {}),
  })
  await expect.element(composer()).toHaveFocus()
  const picture = await drawPicture(40, 20)
  addFiles('paste', fileOf('a.png', picture))
  await expect.element(key('attached-picture')).toBeVisible()
  await userEvent.keyboard('look{Enter}')
  await expect.element(page.getByText(/You can't post pictures in this channel/)).toBeVisible()
  await expect.element(key('attached-picture')).toBeVisible()
  await expect.element(composer()).toHaveValue('look')
  isRefused = false
  // Sends again without typing or attaching anything, so the second request shows that the text
  // and the picture were both put back.
  await userEvent.keyboard('{Enter}')
  await expect.element(key('message-image')).toBeEnabled()
  await expect.element(key('attached-picture')).not.toBeInTheDocument()
  expect(fake.asked('queueMessage')).toHaveLength(2)
  expect(fake.asked('queueMessage')[1]).toMatchObject({ text: 'look', picture, files: [] })
})
