// The real workbook helper, built from its sources for tests, checks and benchmarks.

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type * as Host from '../../main/hosts/sheets'
import { buildForNode, buildHelper, workersBelow } from '../../tools/bundle'

/** From here it finds the packages that it does not carry in itself. */
const CACHE = fileURLToPath(new URL('../../node_modules/.cache', import.meta.url))

let built: Promise<string> | undefined

/** The path to start it by. */
export function buildWorkbookHelper(): Promise<string> {
  return (built ??= build())
}

/** What saves workbooks, built as in the program: translating the sources of its thread would take longer than a save. */
export async function buildWorkbookHost(): Promise<typeof Host> {
  const folder = dirname(await buildWorkbookHelper())
  await buildForNode({ host: 'main/hosts/sheets/index.ts', ...workersBelow('main/hosts/sheets') }, folder)
  return (await import(pathToFileURL(join(folder, 'host.js')).href)) as typeof Host
}

async function build(): Promise<string> {
  mkdirSync(CACHE, { recursive: true })
  const folder = mkdtempSync(join(CACHE, 'workbook-helper-'))
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  await buildHelper('workbook', folder)
  return join(folder, 'workbook.js')
}
