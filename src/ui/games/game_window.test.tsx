/*
 * Checks how a game window's argument is read, then plays a chess move in a real second window
 * with simulated games.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { connectQuietCore } from '../../../tests/quiet_core'
import { draw } from '../../../tests/views'
import { setStartData } from '../../platform/start_data'
import { openGameWindow, parseGameWindowArgument } from './game_window'

beforeEach(() => setStartData({ environment: { VELWYN_FAKE_GAMES: '1' } }))

test('the argument of a window names its table and kind of game', () => {
  // The space and the slash need escaping in the argument; a bare slash would split the channel
  // into two parts.
  const room = { community: 'c 1', channel: 'gen/eral' }
  expect(parseGameWindowArgument('velwyn-game:c%201/gen%2Feral/7/chess')).toEqual({
    table: { id: 7, room },
    kind: 'chess',
  })
  // An unknown kind doesn't invalidate the argument but counts as a custom game.
  expect(parseGameWindowArgument('velwyn-game:a/b/7/tetris')?.kind).toBe('custom')
  // In turn: no prefix, only three parts, a table id that isn't a number, and a broken escape
  // sequence.
  for (const wrong of ['a/b/7/chess', 'velwyn-game:a/b/7', 'velwyn-game:a/b/x/chess', 'velwyn-game:%/b/7/chess'])
    expect(parseGameWindowArgument(wrong)).toBeUndefined()
})

test('a table is played in a window of its own', async () => {
  connectQuietCore({})
  draw(<main />)
  // The spy still calls the real function, and its recorded result gives access to the new
  // window's document.
  const open = vi.spyOn(window, 'open')
  const opened = openGameWindow('velwyn-game:c1/general/4096/chess')
  const page: Document = open.mock.results[0]?.value.document
  const find = (key: string) => page.querySelector<HTMLElement>(`[data-key="${key}"]`)
  await expect.poll(() => find('sq-e2')).not.toBeNull()
  find('sq-e2')?.click()
  // Each poll presses the target square again, so a press that comes too early does no harm.
  const panelAfterMove = () => {
    find('sq-e4')?.click()
    return find('board-panel')?.textContent
  }
  await expect.poll(panelAfterMove).toContain('e4')
  expect(page.title).toBe('Chess')
  opened?.close()
})
