import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../tests/views'
import { removeLayers, showDialog, showNotice, showSheet } from './launchers'

test('the promise of a removed dialog or sheet resolves with undefined', async () => {
  draw(null)
  const answers = [showDialog<string>(() => 'a dialog'), showSheet<string>(() => 'a sheet')]
  await expect.element(page.getByText('a sheet')).toBeVisible()
  removeLayers()
  expect(await Promise.all(answers)).toEqual([undefined, undefined])
})

test('a dialog with changed text closes neither by Escape nor by a tap beside it', async () => {
  draw(null)
  let answer: unknown = 'none yet'
  showDialog(() => <input aria-label="Name" defaultValue="Ada" />).then((value) => {
    answer = value
  })
  const field = page.getByLabelText('Name')
  await field.fill('Ada Lovelace')
  await userEvent.keyboard('{Escape}')
  await page
    .getByRole('presentation')
    .first()
    .click({ position: { x: 5, y: 5 } })
  expect(answer).toBe('none yet')
  await field.fill('Ada')
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => answer).toBeUndefined()
})

test('the button of a notice runs its action', async () => {
  draw(null)
  let isUndone = false
  const undo = () => {
    isUndone = true
  }
  showNotice('Bob is blocked.', { key: 'undo', label: 'Unblock', run: undo })
  await page.getByRole('button', { name: 'Unblock' }).click()
  expect(isUndone).toBe(true)
})

const DeleteButton = () => {
  const [busy, setBusy] = useState(false)
  const ask = async () => {
    setBusy(true)
    await showDialog(() => 'Sure?')
    setBusy(false)
  }
  return (
    <button type="button" disabled={busy} onClick={ask}>
      Delete
    </button>
  )
}

test('a button that is disabled while its dialog is open gets the focus back', async () => {
  draw(<DeleteButton />)
  const button = page.getByRole('button', { name: 'Delete' })
  await button.click()
  await expect.element(page.getByText('Sure?')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(button).toHaveFocus()
})

test('a button that is pressed twice before its dialog appears opens only one', async () => {
  const loaded = Promise.withResolvers<void>()
  draw(
    <button type="button" onClick={() => loaded.promise.then(() => showDialog(() => 'A new post'))}>
      Post
    </button>,
  )
  await page.getByRole('button', { name: 'Post' }).dblClick()
  loaded.resolve()
  await expect.element(page.getByText('A new post')).toBeVisible()
  expect(page.getByText('A new post').elements()).toHaveLength(1)
})

const Rows = () => {
  const [rows, setRows] = useState(['Ada', 'Ben', 'Cleo'])
  return rows.map((row) => (
    <button key={row} type="button" onClick={() => setRows(rows.filter((other) => other !== row))}>
      Remove {row}
    </button>
  ))
}

test('when a button is removed with its row, the next button gets the focus', async () => {
  draw(null)
  showDialog(() => <Rows />)
  await page.getByRole('button', { name: 'Remove Ben' }).click()
  await expect.element(page.getByRole('button', { name: 'Remove Cleo' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove Ada' })).toHaveFocus()
})
