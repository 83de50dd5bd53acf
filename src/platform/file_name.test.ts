import { expect, test } from 'vitest'
import { safeFileName } from './file_name'

test.each([
  ['../../.ssh/authorized_keys', 'authorized_keys'],
  ['C:\\Users\\me\\run.bat', 'run.bat'],
  ['.bashrc', 'bashrc'],
  ['a\0b\n:c*?.txt', 'abc.txt'],
  ['holiday\u202egnp.exe', 'holidaygnp.exe'],
  ['NUL.txt', 'NUL_.txt'],
  ['Übung № 7 👩‍🔬.tar.gz', 'Übung № 7 👩‍🔬.tar.gz'],
  ['report. . ', 'report'],
  ['...', 'file'],
  ['', 'file'],
])('%j becomes %j', (name, safe) => {
  expect(safeFileName(name)).toBe(safe)
})

test('a long name keeps its ending', () => {
  const safe = safeFileName(`${'漢'.repeat(300)}.pdf`)
  expect(safe).toMatch(/^漢+\.pdf$/)
  expect(new TextEncoder().encode(safe).length).toBeLessThanOrEqual(200)
})
