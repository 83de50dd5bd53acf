/**
 * What the first screen needs beyond its scripts, asked for together with them: without this the texts wait for the scripts,
 * the font for the texts, and the home screen for both.
 */
import { join } from 'node:path'
import { readFileIfThere } from './system/files'

interface BuiltFile {
  readonly file: string
  /** Named in the page itself. */
  readonly isEntry?: boolean
  readonly imports?: readonly string[]
  readonly css?: readonly string[]
}

const font = 'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'
const homeScreen = 'src/ui/home/home_screen.tsx'

/** By the names of the sources, as the build wrote them down. */
const builtFiles = (pages: string) =>
  JSON.parse(readFileIfThere(join(pages, 'manifest.json')) ?? '{}') as Readonly<Partial<Record<string, BuiltFile>>>

interface Start {
  /** What the person chose, or their browser prefers: "de", "pt_BR" or "pt-BR,pt;q=0.9". */
  readonly language: string
  readonly accountStored: boolean
}

/** Lines for the head of the page. */
export const preloads = (pages: string, { language, accountStored }: Start) => {
  const built = builtFiles(pages)
  const added = new Set<string>()
  const lines: string[] = []
  const add = (name: string) => {
    const found = built[name]
    if (!found || found.isEntry || added.has(name)) return
    added.add(name)
    lines.push(`<link rel="modulepreload" href="./${found.file}">`)
    for (const style of found.css ?? []) lines.push(`<link rel="preload" as="style" crossorigin href="./${style}">`)
    for (const part of found.imports ?? []) add(part)
  }
  const [, locale = '', region = ''] = /^([a-z]+)(?:[-_]([a-z\d]+))?/i.exec(language) ?? []
  const texts = [`${locale}_${region}`, locale, 'en'].map((name) => `src/l10n/gen/${name}.ts`)
  add(texts.find((name) => built[name]) ?? '')
  const letters = built[font]
  if (letters) lines.push(`<link rel="preload" as="font" type="font/woff2" crossorigin href="./${letters.file}">`)
  if (accountStored) add(homeScreen)
  return lines.join('')
}
