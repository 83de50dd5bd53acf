/**
 * Has the browser load texts, font and home screen together with the scripts. Otherwise the texts would wait for the scripts,
 * the font for the texts, and the home screen for both.
 */
import { join } from 'node:path'
import { readFileIfThere } from './system/files'

interface BuiltFile {
  readonly file: string
  /** The page's HTML names this file itself. */
  readonly isEntry?: boolean
  readonly imports?: readonly string[]
  readonly css?: readonly string[]
}

const font = 'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'
const homeScreen = 'src/ui/home/home_screen.tsx'

/** The built files by the path of their source, from the manifest that the build writes. */
const builtFiles = (pages: string) =>
  JSON.parse(readFileIfThere(join(pages, 'manifest.json')) ?? '{}') as Readonly<Partial<Record<string, BuiltFile>>>

interface Start {
  /** The language that the person chose, or those that their browser prefers: "de", "pt_BR" or "pt-BR,pt;q=0.9". */
  readonly language: string
  readonly accountStored: boolean
}

/** Returns the `<link>` elements for the page's head. */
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
  const [, spoken = '', region = ''] = /^([a-z]+)(?:[-_]([a-z\d]+))?/i.exec(language) ?? []
  const texts = [`${spoken}_${region}`, spoken, 'en'].map((locale) => `src/l10n/gen/${locale}.ts`)
  const translated = texts.find((name) => built[name])
  if (translated) add(translated)
  const fontFile = built[font]
  if (fontFile) lines.push(`<link rel="preload" as="font" type="font/woff2" crossorigin href="./${fontFile.file}">`)
  if (accountStored) add(homeScreen)
  return lines.join('')
}
