// A change in a PDF page changes that place alone: a word is replaced, a text added, a field filled in, and programs of others draw and read
// everything else as before, to the pixel. PDF_EDITS="part of a name" takes only some of the documents, and each PDF_EDITS_SEED other pages
// and words of them.

import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { EditFinding } from './pdf-edits.worker'

const LANE = fileURLToPath(new URL('pdf-edits.worker.ts', import.meta.url))
const LANES = Math.max(1, Math.floor(availableParallelism() / 2))

export async function verify(): Promise<string[]> {
  const findings = (await Promise.all(Array.from({ length: LANES }, (_, lane) => findingsOf(lane)))).flat()
  const sum = (count: (finding: EditFinding) => number): number => findings.reduce((all, finding) => all + count(finding), 0)
  console.log(`  ${findings.length} documents: ${sum(({ applied }) => applied)} changes made, ${sum(({ refused }) => refused)} refused`)
  return findings.flatMap(({ name, problems }) => problems.map(problem => `${name}: ${problem}`)).toSorted()
}

/** Lanes are processes: each has a PDFium of its own. */
function findingsOf(lane: number): Promise<EditFinding[]> {
  const findings: EditFinding[] = []
  return new Promise((resolve, reject) => {
    const child = fork(LANE, [String(lane), String(LANES)])
    child.on('message', finding => findings.push(finding as EditFinding))
    child.on('error', reject)
    child.on('exit', code => (code === 0 ? resolve(findings) : reject(new Error(`a lane ended with ${code}`))))
  })
}
