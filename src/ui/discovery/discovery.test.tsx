import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { garden } from '../../../tests/home'
import { draw, field, key } from '../../../tests/views'
import type { ListingView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showDiscover } from './discover_dialog'
import { showListingDialog } from './listing_dialog'

const roses: ListingView = {
  node: 'https://roses.example',
  id: 'roses',
  name: 'Old roses',
  description: '',
  tags: ['plants'],
  language: 'xx', // unknown to this version, so it is saved and saved as none
  members: 1,
  joinAddress: 'https://roses.example/join#1',
  shortLink: 'https://roses.example/join/roses',
  vanity: 'roses',
  joined: false,
}

test('a tag searches for communities with the same tag, and joining can be retried', async () => {
  const discover = vi.fn(() => [roses])
  const joinLink = vi.fn().mockRejectedValueOnce(new CoreError('bad invite link')).mockResolvedValueOnce('roses')
  connectFakeCore({ discover, joinLink })
  draw(<main />)
  const joined = showDiscover()
  await field('discover-query').fill('old')
  await key('listing-tag').click()
  await expect.element(field('discover-tag')).toHaveValue('plants')
  expect(discover).toHaveBeenLastCalledWith({ query: 'old', tag: 'plants', language: '', tags: [] })
  await key('listing-join').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await key('listing-join').click()
  expect(await joined).toBe('roses')
})

test('an owner can list the community with a short link, and remove it from the directory', async () => {
  const setListing = vi.fn()
  const setShortLink = vi.fn(() => 'https://roses.example/join/tea-roses')
  connectFakeCore({ discoveryAvailable: true, myListing: roses, setListing, setShortLink })
  draw(<main />)
  showListingDialog({ ...garden, serverAddress: 'https://roses.example' })
  await field('listing-tags').fill(' a,  , b,')
  await field('listing-vanity').fill('tea_-röses roses')
  await expect.element(field('listing-vanity')).toHaveValue('tea-rsesroses')
  await field('listing-vanity').fill('tea-roses')
  await key('listing-save').click()
  await expect.element(key('short-link')).toHaveTextContent('https://roses.example/join/tea-roses')
  const saved = { communityId: 'garden', name: 'Old roses', description: '', tags: ['a', 'b'], language: '' }
  expect(setListing).toHaveBeenLastCalledWith({ ...saved, listed: true })
  expect(setShortLink).toHaveBeenLastCalledWith({ communityId: 'garden', vanity: 'tea-roses' })
  await page.getByRole('switch').click()
  await key('listing-save').click()
  await expect.element(page.getByText('Not listed.')).toBeVisible()
  expect(setListing).toHaveBeenLastCalledWith({ ...saved, listed: false })
  expect(setShortLink).toHaveBeenCalledTimes(1)
  // everything is saved, so the dialog closes without a question
  await userEvent.keyboard('{Escape}')
  await expect.element(key('listing-save')).not.toBeInTheDocument()
})
