// Which of the owned pictures do Markdown texts still speak of? Whoever deletes one asks here first, so every doubt counts as a yes.

import { readFile, readdir, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import MarkdownIt from 'markdown-it'
import { scanImageSources } from '../sources'
import { documentKey } from './manifest'

const MARKDOWN_FILE = /\.(?:md|markdown)$/i
const MAX_FILE_BYTES = 16 * 1024 * 1024

const { unescapeAll } = new MarkdownIt().utils

/** Names that the text holds anywhere, in whatever way they are written: pictures are also shown by markup of other programs. */
export function namesIn(text: string, names: ReadonlySet<string>): Set<string> {
  if (names.size === 0 || scanImageSources(text).isAmbiguous) return new Set(names)
  const readings = [text, withoutPercents(unescapeAll(text))].map(plainForm)
  return new Set([...names].filter(name => readings.some(reading => reading.includes(plainForm(name)))))
}

export interface SiblingOptions {
  /** Also the document's own file, as it lies on disk. */
  withOwnFile?: boolean
}

/** Of the Markdown files beside the document; all names when one of the files cannot be read. */
export async function siblingMarkdownReferences(
  documentPath: string,
  names: ReadonlySet<string>,
  { withOwnFile = false }: SiblingOptions = {},
): Promise<Set<string>> {
  const folder = dirname(resolve(documentPath))
  const found = new Set<string>()
  try {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const isOwn = entry.name === documentKey(documentPath)
      if (!entry.isFile() || !MARKDOWN_FILE.test(entry.name) || (isOwn && !withOwnFile)) continue
      const path = join(folder, entry.name)
      if ((await stat(path)).size > MAX_FILE_BYTES) return new Set(names)
      for (const name of namesIn(await readFile(path, 'utf8'), names)) found.add(name)
    }
  } catch {
    return new Set(names)
  }
  return found
}

function withoutPercents(text: string): string {
  return text.replace(/(?:%[\da-f]{2})+/gi, bytes => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString())
}

function plainForm(text: string): string {
  return text.normalize().toLowerCase()
}
