import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { FileView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { FileCard } from './file_card'

const sent = { communityId: 'c', channelId: 'd', messageId: 'm', fileIndex: 2 }

test('saving a file shows where it is, or why it failed; then it can be saved again', async () => {
  let full = true
  const fake = connectFakeCore({
    saveFile: () => {
      if (full) throw new CoreError("The file couldn't be saved: the disk is full")
      return '/home/ada/Downloads/notes.pdf'
    },
  })
  draw(<FileCard file={make(FileView, { name: 'notes.pdf', kind: 'pdf', size: 1536 })} sent={sent} />)
  await expect.element(page.getByText('File notes.pdf, 1.5 KB')).toBeInTheDocument()
  const save = key('file-save')
  await save.click()
  await expect.element(page.getByText("The file couldn't be saved: the disk is full")).toBeVisible()
  full = false
  await save.click()
  await expect.element(page.getByText('Saved to /home/ada/Downloads/notes.pdf')).toBeVisible()
  await expect.element(save).toHaveFocus()
  expect(fake.asked('saveFile')[1]).toEqual({ ...sent, directory: '' })
})

test('a name can not hide what kind of file it is, and only what is harmless can be opened', async () => {
  connectFakeCore({})
  draw(<FileCard file={make(FileView, { name: 'holiday\u202egpj.docm', kind: 'text' })} sent={sent} />)
  await expect.element(page.getByText('holidaygpj.docm', { exact: true })).toBeVisible()
  await expect.element(key('file-save')).toBeVisible()
  await expect.element(key('file-open')).not.toBeInTheDocument()
})
