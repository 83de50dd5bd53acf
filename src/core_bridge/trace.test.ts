/*
 * Checks what the calls served by an `OperationTable` print on the console. The switch for
 * printing calls and the count of printed faults belong to the trace module and outlive a test:
 * the hook resets the switch and the console, but not the count.
 */
import { afterEach, expect, test, vi } from 'vitest'
import * as core from './core'
import { CoreError } from './native_core'
import { OperationTable } from './serve'
import { showCalls } from './trace'
import { encode } from './wire'

afterEach(() => {
  showCalls(undefined)
  vi.restoreAllMocks()
})

const tableOf = (getSetting: () => string) => {
  const table = new OperationTable()
  table.serve(core.getSetting, getSetting)
  return () => table.answer(core.getSetting.number, encode(core.getSetting.args, { key: 'k' }))
}

test('a fault is printed with its operation and stack, a refusal isn’t, and the number of printed faults is limited', async () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {})
  await tableOf(() => {
    throw new CoreError('no such message')
  })()
  expect(print).not.toHaveBeenCalled()

  const fault = new TypeError('broken')
  const ask = tableOf(() => {
    throw fault
  })
  // At most 20 faults are printed in a clock minute. If a new minute begins during the loop, up to
  // 40 are, which is why the limit below is 50.
  for (let i = 0; i < 100; i++) await ask()
  expect(print.mock.calls[0]).toEqual(['getSetting:', fault])
  expect(print.mock.calls.length).toBeLessThan(50)
})

test('calls are printed on demand, without their content', async () => {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {})
  const ask = tableOf(() => 'secret')
  await ask()
  expect(print).not.toHaveBeenCalled()
  showCalls('calls')
  await ask()
  // Asked: four bytes of length and 'k'. Answered: the kind, four bytes of length and the six of
  // 'secret'.
  expect(print.mock.calls.join()).toMatch(/^getSetting: [\d.]+ ms, 5 bytes asked, 11 answered$/)
})
