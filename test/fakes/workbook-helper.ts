// The real workbook helper, built from its sources for tests, checks and benchmarks.

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { buildHelper } from '../../tools/bundle'

/** From here it finds the packages that it does not carry in itself. */
const CACHE = fileURLToPath(new URL('../../node_modules/.cache', import.meta.url))

let built: Promise<string> | undefined

/** The path to start it by. */
export function buildWorkbookHelper(): Promise<string> {
  return (built ??= build())
}

async function build(): Promise<string> {
  mkdirSync(CACHE, { recursive: true })
  const folder = mkdtempSync(join(CACHE, 'workbook-helper-'))
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  await buildHelper('workbook', folder)
  return join(folder, 'workbook.js')
}
