/*
 * Opens a second window with a small view, uses a menu and a dialog through that window's own
 * document, and at the end closes it while a question is still open.
 */
import { expect, test, vi } from 'vitest'
import { draw } from '../../../tests/views'
import { showMenu } from '../../toolkit/menu'
import { confirm } from './confirmation'
import { SecondWindow } from './second_window'

const ask = () => confirm({ title: 'Sure?', explanation: 'It is only a test.', yes: 'Yes' })

test('a second window looks like the main one, has dialogs and menus of its own, and is closed once', async () => {
  draw(<main />)
  const open = vi.spyOn(window, 'open')
  const onClosed = vi.fn()
  let answer: boolean | undefined
  const actions = [
    {
      key: 'ask',
      label: 'Ask',
      run: async () => {
        answer = await ask()
      },
    },
  ]
  const view = (
    <>
      <title>Studio</title>
      <button
        type="button"
        data-key="more"
        style={{ marginLeft: 200 }}
        onClick={({ currentTarget }) => showMenu(currentTarget, actions)}
      >
        More
      </button>
    </>
  )
  const second = SecondWindow.open(view, { width: 600, height: 400, onClosed })
  const page = open.mock.results[0]?.value.document as Document
  const press = async (key: string) => {
    const find = () => page.querySelector<HTMLElement>(`[data-key="${key}"]`)
    await expect.poll(find).not.toBeNull()
    // `click()` alone fires no `pointerdown`, one of the events by which `SecondWindow` directs
    // menus and dialogs to the window that was used last. Without it they could open in the main
    // window.
    find()?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    find()?.click()
  }
  await press('more')
  const button = page.querySelector('button')?.getBoundingClientRect()
  const menu = () => page.querySelector('[role=menu]')?.getBoundingClientRect().left
  // The button's margin keeps its left edge at 200 or more, so a menu at the window's left edge
  // fails here. A missing button gives `NaN`, which fails too.
  await expect.poll(menu).toBeGreaterThanOrEqual(button?.left ?? Number.NaN)
  await press('ask')
  await press('confirm-yes')
  await expect.poll(() => answer).toBe(true)
  expect(page.title).toBe('Studio')
  const { color, fontFamily } = getComputedStyle(document.body)
  expect(getComputedStyle(page.body)).toMatchObject({ color, fontFamily })
  expect(document.querySelector('[role=dialog], [role=menu]')).toBeNull()
  // Nobody answers this one: closing the window has to settle its promise, or the caller would
  // wait forever.
  const unanswered = ask()
  second?.close()
  second?.close()
  expect(await unanswered).toBeUndefined()
  expect(onClosed).toHaveBeenCalledOnce()
})
