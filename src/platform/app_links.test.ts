import { afterEach, expect, test, vi } from 'vitest'
import { appLinks } from './app_links'

afterEach(() => vi.useRealTimers())

test('a link opens once, however often the system hands it over, and waits for a home screen', async () => {
  vi.useFakeTimers()
  const opened: string[] = []
  const open = (link: string) => opened.push(link)
  appLinks.onOpenLink = open
  for (const link of ['a', 'a', '', 'b', 'a']) appLinks.deliver(link)
  vi.advanceTimersByTime(4999)
  appLinks.deliver('a')
  vi.advanceTimersByTime(1)
  appLinks.deliver('a')
  expect(opened).toEqual(['a', 'b', 'a', 'a'])

  appLinks.onOpenLink = undefined
  appLinks.deliver('c')
  appLinks.onOpenLink = open
  await appLinks.start()
  await appLinks.start()
  expect(opened.slice(4)).toEqual(['c'])
})
