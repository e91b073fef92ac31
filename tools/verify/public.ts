// Documents that nobody chose are opened, changed in one place, saved, and read by another program. `npm run verify public` takes all;
// with PUBLIC="docx Headers" only those of one kind whose names hold a text.

import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { Finding } from './public.worker'

const LANE = fileURLToPath(new URL('public.worker.ts', import.meta.url))
const MOST_NAMED = 8
/** Most of the time goes to the other program, which uses one core. */
const LANES = Math.max(1, Math.floor(availableParallelism() / 2))

/** A line for each cause, with the documents that show it. */
export async function verify(): Promise<string[]> {
  const findings = (await Promise.all(Array.from({ length: LANES }, (_, lane) => findingsOf(lane)))).flat()
  for (const kind of new Set(findings.map(finding => finding.kind))) {
    console.log(`  ${kind}: ${findings.filter(finding => finding.kind === kind).length} documents`)
  }
  const groups = new Map<string, string[]>()
  for (const { kind, name, problems } of findings) {
    for (const problem of problems) {
      const [cause, ...particulars] = problem.split(': ')
      const shown = particulars.length === 0 ? name : `${name} (${particulars.join(': ').slice(0, 200)})`
      const key = `${kind}, ${cause!}`
      groups.set(key, [...(groups.get(key) ?? []), shown])
    }
  }
  return [...groups]
    .toSorted(([, a], [, b]) => b.length - a.length)
    .map(([cause, documents]) => {
      const more = documents.length > MOST_NAMED ? ` and ${documents.length - MOST_NAMED} more` : ''
      return `${cause}: ${documents.slice(0, MOST_NAMED).join(', ')}${more}`
    })
}

/** Lanes are processes: what stands behind one document must not hold up the others. */
function findingsOf(lane: number): Promise<Finding[]> {
  const findings: Finding[] = []
  return new Promise((resolve, reject) => {
    const child = fork(LANE, [String(lane), String(LANES)])
    child.on('message', finding => findings.push(finding as Finding))
    child.on('error', reject)
    child.on('exit', code => (code === 0 ? resolve(findings) : reject(new Error(`a lane ended with ${code}`))))
  })
}
