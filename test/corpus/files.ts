// Real documents that lie beside the repository. A clone may lack them: their tests are skipped there, but never where changes
// are checked.

import { existsSync, readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { test } from 'vitest'

const CORPUS = fileURLToPath(new URL('../../../shared/corpus', import.meta.url))

/** Names below the folder of that kind, such as "broken/truncated.docx". To be called where a test file lists its tests. */
export function corpusFiles(kind: string, pattern: RegExp): string[] {
  const folder = join(CORPUS, kind)
  if (!existsSync(folder)) {
    if (process.env.CI) throw new Error(`no test documents in ${folder}`)
    test.skip(`no test documents in ${folder}`, () => {})
    return []
  }
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map(name => name.replaceAll('\\', '/'))
    .filter(name => pattern.test(name))
    .toSorted()
}

export function readCorpusFile(kind: string, name: string): Uint8Array {
  return new Uint8Array(readFileSync(corpusPath(kind, name)))
}

export function corpusPath(kind: string, name: string): string {
  return join(CORPUS, kind, name)
}
