// Documents that nobody chose are opened, changed in one place, saved, and read by another program. `npm run verify public` takes all;
// with PUBLIC="docx Headers" only those of one kind whose names hold a text.

import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { PublicCheck } from '../public/public-check'
import { Office } from '../readers/office'

const CHECKS = new URL('../public/', import.meta.url)
/** For one document with all that is done to it. */
const PATIENCE_MS = 120_000
const MOST_NAMED = 8

export async function verify(): Promise<string[]> {
  const [wantedKind = '', wantedName = ''] = (process.env.PUBLIC ?? '').split(' ')
  const found: string[] = []
  for (const file of readdirSync(fileURLToPath(CHECKS))) {
    const kind = file.replace(/\.ts$/, '')
    if (kind === 'public-check' || !kind.includes(wantedKind)) continue
    const { check } = (await import(new URL(file, CHECKS).href)) as { check?: PublicCheck }
    if (check) found.push(...(await inGroups(kind, check, wantedName)))
  }
  return found
}

/** A line for each cause, with the documents that show it. */
async function inGroups(kind: string, check: PublicCheck, wantedName: string): Promise<string[]> {
  const groups = new Map<string, string[]>()
  const desk = new OfficeDesk()
  const names = check.folders.flatMap(folder => corpusFiles(folder, /\.[^./]+$/).map(name => [folder, name] as const))
  let count = 0
  for (const [folder, file] of names) {
    const name = `${folder}/${file}`
    if (!name.includes(wantedName) || check.explained[name] !== undefined) continue
    count++
    const problems = await desk.ask(office => check.problems({ name, bytes: readCorpusFile(folder, file) }, office))
    for (const problem of problems) {
      const [cause, ...particulars] = problem.split(': ')
      const shown = particulars.length === 0 ? name : `${name} (${particulars.join(': ').slice(0, 200)})`
      groups.set(cause!, [...(groups.get(cause!) ?? []), shown])
    }
  }
  desk.close()
  await check.close?.()
  console.log(`  ${kind}: ${count} documents`)
  return [...groups]
    .toSorted(([, a], [, b]) => b.length - a.length)
    .map(([cause, documents]) => {
      const more = documents.length > MOST_NAMED ? ` and ${documents.length - MOST_NAMED} more` : ''
      return `${kind}, ${cause}: ${documents.slice(0, MOST_NAMED).join(', ')}${more}`
    })
}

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
