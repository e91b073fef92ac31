// `npm run words -- modules/pdf/strings crop en="Crop" pt="Recortar" …`: writes a sentence into the files of all languages.

import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const [folder, key, ...texts] = process.argv.slice(2)
if (folder === undefined || !/^[\w-]+$/.test(key ?? '')) fail('npm run words -- <folder> <key> en="…" pt="…" …, for each of its languages')
const files = readdirSync(folder).filter(
  name => name.endsWith('.ts') && readFileSync(join(folder, name), 'utf8').includes('export const WORDS'),
)
const given = new Map(texts.map(text => [text.slice(0, text.indexOf('=')), text.slice(text.indexOf('=') + 1)]))
const languages = files.map(name => name.replace('.ts', ''))
const missing = languages.filter(language => !given.has(language))
const unknown = [...given.keys()].filter(language => !languages.includes(language))
if (missing.length + unknown.length > 0) fail(`missing: ${missing.join(', ') || 'none'}; not there: ${unknown.join(', ') || 'none'}`)
for (const language of languages) {
  const file = join(folder, `${language}.ts`)
  writeFileSync(file, withSentence(readFileSync(file, 'utf8'), key!, given.get(language)!))
}

/** In the place of the old one, or behind all others. */
function withSentence(source: string, name: string, text: string): string {
  const property = name.includes('-') ? `'${name}'` : name
  const line = `  ${property}: ${quoted(text)},`
  const old = new RegExp(`^  ${property}: .*,$`, 'm')
  if (old.test(source)) return source.replace(old, () => line)
  const end = source.indexOf('\n}', source.indexOf('export const WORDS'))
  return `${source.slice(0, end)}\n${line}${source.slice(end)}`
}

function quoted(text: string): string {
  const quote = text.includes("'") && !text.includes('"') ? '"' : "'"
  return (
    quote +
    text
      .replaceAll('\\', String.raw`\\`)
      .replaceAll('\n', String.raw`\n`)
      .replaceAll(quote, `\\${quote}`) +
    quote
  )
}

function fail(reason: string): never {
  console.error(reason)
  process.exit(1)
}
