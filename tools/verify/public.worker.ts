// One lane of `public.ts`: checks its share of the documents in a process of its own.

import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { PublicCheck } from '../public/public-check'
import { Office } from '../readers/office'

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

/** The office program ends or hangs on some documents; the next one gets a new program. */
class OfficeDesk {
  #office: Office | undefined

  async ask(question: (office: Office) => Promise<string[]>): Promise<string[]> {
    this.#office ??= new Office()
    let timer: NodeJS.Timeout | undefined
    const tooLate = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error('takes longer than two minutes')), PATIENCE_MS)
    })
    try {
      return await Promise.race([question(this.#office), tooLate])
    } catch (error) {
      this.close()
      return [error instanceof Error ? error.message : String(error)]
    } finally {
      clearTimeout(timer)
    }
  }

  close(): void {
    this.#office?.close()
    this.#office = undefined
  }
}

for (const file of readdirSync(fileURLToPath(CHECKS))) {
  const kind = file.replace(/\.ts$/, '')
  if (kind === 'public-check' || !kind.includes(wantedKind)) continue
  const { check } = (await import(new URL(file, CHECKS).href)) as { check: PublicCheck }
  const desk = new OfficeDesk()
  const names = check.folders
    .flatMap(folder => corpusFiles(folder, /\.[^./]+$/).map(file => ({ folder, file, name: `${folder}/${file}` })))
    .filter(({ name }) => name.includes(wantedName) && check.explained[name] === undefined)
  for (const { folder, file, name } of names.filter((_, index) => index % lanes === lane)) {
    const problems = await desk.ask(office => check.problems({ name, bytes: readCorpusFile(folder, file) }, office))
    process.send!({ kind, name, problems } satisfies Finding)
  }
  desk.close()
  await check.close?.()
}
process.disconnect()
