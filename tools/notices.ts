// Writes what the authors of everything that is shipped ask to be told of them: one file with the licences of all packages and fonts.

import { existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { ROOT } from './prepare.mjs'

/** The program finds names, versions and licences of the components below these lines. */
const RULE = '-'.repeat(72)
const LICENCE_FILE = /^(?:licen[cs]e|copying|notice)(?:[-.]|$)/i
const FONT_PACKAGE = /^@fontsource\//
const FONT_LICENCES: Record<string, string> = { 'OFL-1.1': 'SIL OFL 1.1' }
/** Node keeps its own where the system or its archive has put it. */
const NODE_LICENCES = [join(dirname(process.execPath), '../LICENSE'), '/usr/share/doc/nodejs/LICENSE']

interface LockedPackage {
  dev?: boolean
  devOptional?: boolean
}

interface Manifest {
  name: string
  version: string
  license?: string
  author?: string | { name: string }
}

export function writeNotices(path: string): void {
  const intro = 'Tarvon Office contains the following components. Their licences permit this under the terms told below.\n'
  const notices = [nodeNotice(), ...shippedPackages().map(packageNotice), ...ownFontNotices()]
  writeFileSync(path, [intro, ...notices].join('\n'))
}

/** Those of the lock file that are installed on this system and not for development alone. */
function shippedPackages(): string[] {
  const lock = JSON.parse(readFileSync(join(ROOT, 'package-lock.json'), 'utf8')) as { packages: Record<string, LockedPackage> }
  return Object.entries(lock.packages)
    .filter(([folder, { dev, devOptional }]) => folder && !dev && !devOptional && existsSync(join(ROOT, folder)))
    .map(([folder]) => join(ROOT, folder))
}

function packageNotice(folder: string): string {
  const { name, version, license = 'see below', author } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as Manifest
  const texts = readdirSync(folder).filter(file => LICENCE_FILE.test(file))
  const authorName = typeof author === 'string' ? author : author?.name
  const text = texts.map(file => readFileSync(join(folder, file), 'utf8').trim()).join('\n\n') || (authorName ?? '')
  if (!FONT_PACKAGE.test(name)) return notice(`${name} v${version} — ${license}`, text)
  return notice(`${fontName(name)} — ${FONT_LICENCES[license] ?? license}`, text)
}

function nodeNotice(): string {
  const file = NODE_LICENCES.find(path => existsSync(path))
  return notice(`node v${process.versions.node} — MIT`, file ? readFileSync(file, 'utf8').trim() : 'Copyright Node.js contributors.')
}

/** Fonts lie in `resources` with their licence beside them. That of "Liberation" is for "LiberationSans" and its sisters. */
function ownFontNotices(): string[] {
  const folder = join(ROOT, 'resources/fonts')
  const files = readdirSync(folder)
  return files
    .filter(file => file.endsWith('-Regular.ttf'))
    .map(file => {
      const family = file.replace('-Regular.ttf', '')
      const licence = files.find(other => other.endsWith('-LICENSE.txt') && family.startsWith(other.replace('-LICENSE.txt', '')))
      if (!licence) throw new Error(`${file} has no licence beside it`)
      return notice(`${family.replace(/(?<=[a-z])(?=[A-Z])/g, ' ')} — SIL OFL 1.1`, readFileSync(join(folder, licence), 'utf8').trim())
    })
}

function notice(heading: string, text: string): string {
  // Licences have rules of their own, which would look like ours.
  return `${RULE}\n${heading}\n\n${text.replace(/^-{72}$/gm, '-'.repeat(71))}\n`
}

/** "@fontsource/noto-sans-math" → "Noto Sans Math" */
function fontName(packageName: string): string {
  return packageName
    .replace(FONT_PACKAGE, '')
    .split('-')
    .map(word => `${word[0]!.toUpperCase()}${word.slice(1)}`)
    .join(' ')
}
