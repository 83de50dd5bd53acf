import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { GlobalKeys, type KeyPress } from '../host/global_keys'
import { canRun, openDisplay } from './machine'

const keys = new GlobalKeys(join(import.meta.dirname, '../dist/host/global_keys.js'))

afterEach(() => vi.unstubAllEnvs())

test.runIf(canRun('Xvfb', 'xdotool'))(
  'bound keys are reported while another program has the focus, others are not; no key stays pressed',
  async () => {
    const { display, close } = await openDisplay()
    vi.stubEnv('DISPLAY', display)
    vi.stubEnv('WAYLAND_DISPLAY', '')
    vi.stubEnv('XDG_SESSION_TYPE', 'x11')
    const press = (...args: readonly string[]) => execFileSync('xdotool', args)
    const pageGone = new AbortController()
    const reported: KeyPress[] = []
    /** Waits for this many reports and returns them, such as "KeyB down". */
    const nextReports = async (count: number) => {
      while (reported.length < count) reported.push(...(await keys.presses(pageGone.signal)))
      return reported.splice(0).map(({ key, pressed }) => `${key} ${pressed ? 'down' : 'up'}`)
    }
    expect(await keys.bind(['ControlRight', 'KeyB', 'Mouse3'], pageGone.signal)).toBe(true)
    press('key', 'a', 'Control_L', 'b', 'Control_R')
    press('click', '1', 'click', '8') // the eighth button in X11 is "Mouse3"
    const expected = ['KeyB down', 'KeyB up', 'ControlRight down', 'ControlRight up', 'Mouse3 down', 'Mouse3 up']
    expect(await nextReports(expected.length)).toEqual(expected)

    press('keydown', 'b')
    press('key', 'a')
    expect(await nextReports(3), 'the other key is reported without its name').toEqual([
      'KeyB down',
      'other down',
      'other up',
    ])
    expect(await keys.bind(['KeyC'], pageGone.signal)).toBe(true)
    press('keyup', 'b')
    expect(await nextReports(1)).toEqual(['KeyB up'])
    pageGone.abort()
    close()
  },
)

test('without a display the program works without global keys', async () => {
  vi.stubEnv('DISPLAY', ':9999')
  vi.stubEnv('WAYLAND_DISPLAY', '')
  expect(await keys.bind(['KeyB'], new AbortController().signal)).toBe(process.platform !== 'linux')
})
