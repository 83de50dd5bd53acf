/*
 * Writes a small build manifest to a temporary folder and checks which files `preloads` links for
 * a language and a stored account, and in which order.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { preloads } from './preloads'

const pages = mkdtempSync(join(tmpdir(), 'velwyn-pages-'))
/**
 * The home screen and menu.js import each other, so the walk ends only because each name is added
 * once. index.html is the entry and is never preloaded.
 */
const manifest = {
  'index.html': { file: 'index.js', isEntry: true, css: ['index.css'] },
  'src/l10n/gen/en.ts': { file: 'en.js', imports: ['index.html'] },
  'src/l10n/gen/pt.ts': { file: 'pt.js' },
  'src/l10n/gen/pt_BR.ts': { file: 'pt_BR.js', imports: ['src/l10n/gen/pt.ts'] },
  'src/ui/home/home_screen.tsx': { file: 'home.js', imports: ['index.html', 'menu.js'], css: ['home.css'] },
  'menu.js': { file: 'menu.js', imports: ['src/ui/home/home_screen.tsx'] },
}
writeFileSync(join(pages, 'manifest.json'), JSON.stringify(manifest))

// "pt-PT" has no texts of its own and falls back to "pt". A value that doesn't begin with letters
// gives "en". A file's styles come before its imports, hence home.css before menu.js.
test.each([
  ['pt_BR', false, ['pt_BR.js', 'pt.js']],
  ['pt-PT,pt;q=0.9', false, ['pt.js']],
  ['"><script>', true, ['en.js', 'home.js', 'home.css', 'menu.js']],
])('the page for the language %s preloads what its first screen needs', (language, accountStored, files) => {
  const lines = preloads(pages, { language, accountStored })
  expect([...lines.matchAll(/href="\.\/([^"]*)"/g)].map(([, file]) => file)).toEqual(files)
})

test('a page without a manifest starts all the same', () => {
  expect(preloads(tmpdir(), { language: 'en', accountStored: true })).toBe('')
})
