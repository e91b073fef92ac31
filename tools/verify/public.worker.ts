// One lane of `public.ts`: checks its share of the documents in a process of its own.

import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { PublicCheck } from '../public/public-check'
import { OfficeDesk } from '../readers/office-desk'

/** What is told of each document that was read. */
export interface Finding {
  kind: string
  name: string
  problems: string[]
}

const CHECKS = new URL('../public/', import.meta.url)
/** For one document with all that is done to it. */
const PATIENCE_MS = 120_000

const [lane, lanes] = process.argv.slice(2).map(Number) as [number, number]
const [wantedKind = '', wantedName = ''] = (process.env.PUBLIC ?? '').split(' ')

for (const file of readdirSync(fileURLToPath(CHECKS))) {
  const kind = file.replace(/\.ts$/, '')
  if (kind === 'public-check' || !kind.includes(wantedKind)) continue
  const { check } = (await import(new URL(file, CHECKS).href)) as { check: PublicCheck }
  const desk = new OfficeDesk(PATIENCE_MS)
  const names = check.folders
    .flatMap(folder => corpusFiles(folder, /\.[^./]+$/).map(file => ({ folder, file, name: `${folder}/${file}` })))
    .filter(({ name }) => name.includes(wantedName) && check.explained[name] === undefined)
  for (const { folder, file, name } of names.filter((_, index) => index % lanes === lane)) {
    const problems = await desk
      .ask(office => check.problems({ name, bytes: readCorpusFile(folder, file) }, office))
      .catch((error: unknown) => [error instanceof Error ? error.message : String(error)])
    process.send!({ kind, name, problems } satisfies Finding)
  }
  desk.close()
  await check.close?.()
}
process.disconnect()
