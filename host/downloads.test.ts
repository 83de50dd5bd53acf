import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { downloadsDirectory } from './downloads'

test.runIf(process.platform === 'linux')('downloads go where the desktop keeps them', () => {
  const home = mkdtempSync(join(tmpdir(), 'velwyn-home-'))
  vi.stubEnv('XDG_CONFIG_HOME', '')
  expect(downloadsDirectory(home)).toBe(join(home, 'Downloads'))
  mkdirSync(join(home, '.config'))
  const choose = (folder: string) =>
    writeFileSync(join(home, '.config/user-dirs.dirs'), `# written by the desktop\nXDG_DOWNLOAD_DIR="${folder}"\n`)
  choose('$HOME/Téléchargements')
  expect(downloadsDirectory(home)).toBe(join(home, 'Téléchargements'))
  choose('/media/disk/new')
  expect(downloadsDirectory(home)).toBe('/media/disk/new')
  vi.unstubAllEnvs()
})
