import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { chooseFiles } from '../../../tests/choose_files'
import { drawPicture } from '../../../tests/pictures'
import { draw, key } from '../../../tests/views'
import type { CommunityEmojiView, EmojiItemView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { FormattedText } from '../messages/formatted_text'
import { CommunityEmojis } from './community_emojis'
import { showEmojiManager } from './emoji_manager'
import { emojiDrawer } from './emoji_picture'
import { MessageSticker } from './message_sticker'

const item = (kind: EmojiItemView['kind'], name: string): EmojiItemView => ({
  id: `${kind}-${name}`,
  kind,
  name,
  animated: false,
})

const viewOf = (...items: readonly EmojiItemView[]): CommunityEmojiView => ({
  items,
  canManage: true,
  available: true,
  // still emoji, animated emoji, stickers, sounds
  used: [1, 0, 1, 0],
  limits: [1, 2, 1, 5],
})

test("a text shows the community's own emoji and leaves other names as they are", async () => {
  connectFakeCore({ emojiPicture: await drawPicture(8, 8) })
  const emojiOf = emojiDrawer('c', viewOf(item('emoji', 'wave'), item('sticker', 'hello')))
  draw(
    <FormattedText text="**:wave:** x:wave:y :Wave: :hello: https://a.example/:wave:" ownId="me" emojiOf={emojiOf} />,
  )
  await expect.poll(() => page.getByRole('img', { name: ':wave:' }).elements().length).toBe(2)
  expect(document.getElementById('root')?.textContent).toBe(' xy :Wave: :hello: https://a.example/:wave:')
})

test('a removed sticker is shown by its name', async () => {
  connectFakeCore({ communityEmojis: viewOf(item('sticker', 'hello')), emojiPicture: await drawPicture(8, 8) })
  await CommunityEmojis.fetchedFor('stickers').load()
  draw(
    <main>
      <MessageSticker communityId="stickers" sticker={{ id: 'sticker-hello', name: 'hello' }} />
      <MessageSticker communityId="stickers" sticker={{ id: 'gone', name: 'bye' }} />
    </main>,
  )
  await expect.element(page.getByRole('img', { name: 'hello' })).toBeVisible()
  await expect.element(page.getByText('Sticker bye (removed)')).toBeVisible()
})

const manage = (communityId: string) => {
  draw(null)
  showEmojiManager({ communityId, name: 'Gardeners' })
}

test('an emoji is added from a file, renamed and removed; each change shows in the list', async () => {
  let items = [item('emoji', 'wave')]
  const fake = connectFakeCore({
    communityEmojis: () => viewOf(...items),
    emojiPicture: await drawPicture(8, 8),
    maxEmojiName: 32,
    emojiNameOk: ({ name }) => /^\w{2,32}$/.test(name),
    emojiNameFromFile: 'tulip',
    addCommunityEmoji: ({ kind, name }) => {
      if (name === 'wave') throw new CoreError('This community already has one with that name.')
      items = [...items, item(kind, name)]
      return 'id'
    },
    renameCommunityEmoji: ({ itemId, name }) => {
      items = items.map((one) => (one.id === itemId ? { ...one, name } : one))
    },
    removeCommunityEmoji: ({ itemId }) => {
      items = items.filter(({ id }) => id !== itemId)
    },
  })
  manage('managed')
  const upload = key('emoji-add-emoji')
  const save = key('name-save')
  const name = page.getByLabelText('New name')

  chooseFiles(new File(['x'], 'a tulip.png'))
  await upload.click()
  await expect.element(page.getByText('Name for a tulip.png')).toBeVisible()
  await name.fill('tu-lip')
  await expect.element(save).toBeDisabled()
  await name.fill('wave')
  await save.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('already has one with that name')

  // the name can be corrected in the same dialog
  await name.fill('tulip')
  await save.click()
  await expect.element(page.getByText(':tulip:')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  expect(fake.asked('addCommunityEmoji')[1]).toEqual({
    communityId: 'managed',
    kind: 'emoji',
    name: 'tulip',
    bytes: new Uint8Array([120]),
  })

  await page.getByRole('button', { name: 'Rename tulip' }).click()
  await name.fill('rose')
  await save.click()
  await page.getByRole('button', { name: 'Remove rose' }).click()
  await key('confirm-yes').click()
  await expect.element(page.getByText(':rose:')).not.toBeInTheDocument()
})

test('nothing can be added to a full list; a list that cannot be loaded shows an error', async () => {
  let reachable = false
  connectFakeCore({
    communityEmojis: () => {
      if (!reachable) throw new CoreError('the connection is gone')
      return viewOf()
    },
  })
  manage('full')
  await expect.element(page.getByRole('alert')).toHaveTextContent("Couldn't load the community's emoji.")
  await expect.element(page.getByRole('progressbar')).not.toBeInTheDocument()
  reachable = true
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(key('emoji-add-emoji')).toBeEnabled()
  await page.getByRole('tab', { name: 'Stickers' }).click()
  await expect.element(key('emoji-add-sticker')).toBeDisabled()
})
