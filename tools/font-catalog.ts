// Makes the list of fonts that the program can fetch: `npx tsx tools/font-catalog.ts <folder>`, with the folder that the download
// server serves. Its files are named "OpenSans-boldItalic.ttf". Families that are not whole are told and left out.

import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FontCatalogEntry, FontCatalogFile } from '../main/fonts'
import { ROOT, run } from './prepare.mjs'

const LIST = join(ROOT, 'main/fonts/catalog/font-catalog.ts')
const START = 'export const FONT_CATALOG: readonly FontCatalogEntry[] = '

const FOUR = ['italic', 'boldItalic', 'regular', 'bold'] as const
const TWO = ['regular', 'bold'] as const

const FAMILIES: readonly (readonly [string, FontCatalogEntry['script'], readonly FontCatalogFile['style'][]])[] = [
  ['Open Sans', 'latin', FOUR],
  ['Roboto', 'latin', FOUR],
  ['Lato', 'latin', FOUR],
  ['Montserrat', 'latin', FOUR],
  ['Poppins', 'latin', FOUR],
  ['Inter', 'latin', FOUR],
  ['Source Sans 3', 'latin', FOUR],
  ['Oswald', 'latin', TWO],
  ['Raleway', 'latin', FOUR],
  ['Nunito', 'latin', FOUR],
  ['Merriweather', 'latin', FOUR],
  ['Playfair Display', 'latin', FOUR],
  ['Work Sans', 'latin', FOUR],
  ['Rubik', 'latin', FOUR],
  ['Noto Sans JP', 'ja', TWO],
  ['Noto Sans KR', 'ko', TWO],
  ['Noto Sans SC', 'sc', TWO],
  ['Noto Sans TC', 'tc', TWO],
  ['Nanum Gothic', 'ko', TWO],
]

const [folder] = process.argv.slice(2)
if (folder === undefined) {
  console.error('Which folder of fonts?')
  process.exit(1)
}
const entries = FAMILIES.flatMap(([family, script, styles]) => {
  const files = styles.map(style => ({ style, file: `${family.replaceAll(' ', '')}-${style}.ttf` }))
  const missing = files.filter(({ file }) => !existsSync(join(folder, file)))
  if (missing.length > 0) console.warn(`${family} is left out, without ${missing.map(({ file }) => file).join(', ')}`)
  return missing.length > 0 ? [] : [{ family, script, files: files.map(file => ({ ...file, ...contentOf(join(folder, file.file)) })) }]
})
const source = readFileSync(LIST, 'utf8')
writeFileSync(LIST, `${source.slice(0, source.indexOf(START))}${START}${JSON.stringify(entries)}\n`)
run('npx', ['oxfmt', LIST])

function contentOf(path: string): Pick<FontCatalogFile, 'sha256' | 'bytes'> {
  const bytes = readFileSync(path)
  return { sha256: createHash('sha256').update(bytes).digest('hex'), bytes: bytes.length }
}
