// Which of the owned pictures do Markdown texts still speak of? Whoever deletes one asks here first, so every doubt counts as a yes.

import { readFile, readdir, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import MarkdownIt from 'markdown-it'
import { readText } from '../letters'
import { hasUnclearImages } from '../sources'

const MARKDOWN_FILE = /\.(?:md|markdown)$/i
const MAX_FILE_BYTES = 16 * 1024 * 1024
/** Folders below that of the document. Looking through more would hold up a save. */
const MOST_FOLDERS = 2_000

const { unescapeAll } = new MarkdownIt().utils

/** Names that the text holds anywhere, in whatever way they are written: pictures are also shown by markup of other programs. */
export function namesIn(text: string, names: ReadonlySet<string>): Set<string> {
  if (names.size === 0 || hasUnclearImages(text)) return new Set(names)
  const readings = [text, withoutPercents(unescapeAll(text))].map(plainForm)
  return new Set([...names].filter(name => readings.some(reading => reading.includes(plainForm(name)))))
}

/**
 * The names that stand in all Markdown files that may show a picture beside the document: those in its folder, below it, and in the folders
 * around it. All names when one of the files cannot be read. Without `withOwnFile`, the document's own file is left out: its text is known
 * better.
 */
export async function namesInFiles(documentPath: string, names: ReadonlySet<string>, withOwnFile = false): Promise<Set<string>> {
  const found = new Set<string>()
  const own = resolve(documentPath)
  try {
    for await (const path of markdownFilesNear(own)) {
      if (found.size === names.size) break
      if (path === own && !withOwnFile) continue
      const status = await stat(path).catch(() => undefined)
      if (!status?.isFile()) continue
      if (status.size > MAX_FILE_BYTES) return new Set(names)
      for (const name of namesIn(readText(await readFile(path)).text, names)) found.add(name)
    }
  } catch {
    return new Set(names)
  }
  return found
}

async function* markdownFilesNear(documentPath: string): AsyncGenerator<string> {
  const below = [dirname(documentPath)]
  for (let count = 0; count < below.length; count++) {
    if (count === MOST_FOLDERS) throw new Error('there are too many folders to look through')
    const folder = below[count]!
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) below.push(path)
      else if (MARKDOWN_FILE.test(entry.name)) yield path
    }
  }
  for (let folder = dirname(below[0]!); folder !== dirname(folder); folder = dirname(folder)) {
    // Some of them only hold what the user may see.
    const names = await readdir(folder).catch(() => [])
    yield* names.filter(name => MARKDOWN_FILE.test(name)).map(name => join(folder, name))
  }
}

function withoutPercents(text: string): string {
  return text.replace(/(?:%[\da-f]{2})+/gi, bytes => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString())
}

function plainForm(text: string): string {
  return text.normalize().toLowerCase()
}
