// Random edit scripts over real presentations, right ones and wrong ones: whatever they ask for is done or refused in words, what is
// refused leaves no trace, and the package stays one that strict readers accept. SEED and SCRIPTS in the environment choose others.

import type { ReadonlyBytes } from '../../common'
import { isDeepStrictEqual } from 'node:util'
import { openPptx, savePptx } from '../../main/pptx'
import { OP_DOCS, isOpName, runTxn, type EditOp } from '../../main/pptx/edit'
import type { OpenedDeck } from '../../main/pptx/model'
import { isConnectorXml, patchSlideXml, patchedElementXml } from '../../main/pptx/writer'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { deckProblems } from '../../test/fakes/deck-problems'
import { slideRecords } from '../../test/fakes/slide-records'
import type { Office } from '../readers/office'
import { Random } from '../readers/random'
import { randomScript } from '../readers/random-edits'

const SCRIPTS = Number(process.env.SCRIPTS ?? 10_000)
const SEED = Number(process.env.SEED ?? 1)
/** So many change one presentation before it is saved. */
const SCRIPTS_PER_DECK = 20
const MOST_TOLD = 20
/** Numbers that went wrong on their way into a file. */
const BROKEN_VALUE = /="(?:NaN|undefined|null|-?Infinity|-?[\d.]+e[+-]?\d+|\[object Object\])"/

export async function verify(office: Office): Promise<string[]> {
  const files = corpusFiles('pptx', /^(?!encrypted|broken).*\.pp[ts][xm]$/)
  const known = new Map<string, ReadonlySet<string>>()
  const problems: string[] = []
  for (let round = 0; round * SCRIPTS_PER_DECK < SCRIPTS && problems.length < MOST_TOLD; round++) {
    const file = files[round % files.length]!
    const bytes = readCorpusFile('pptx', file)
    // A real file may have problems of its own.
    const old = known.get(file) ?? new Set((await deckProblems(bytes)).map(withoutNumber))
    const random = new Random(SEED + round)
    const opened = await openPptx(bytes)
    const ops: EditOp[] = []
    const found: string[] = []
    for (let count = 0; count < SCRIPTS_PER_DECK && found.length === 0; count++) {
      const script = randomScript(random, opened)
      ops.push(...script)
      found.push(...problemsOfScript(opened, script, random.below(4) > 0 ? 'atomic' : 'per_op'))
    }
    if (found.length === 0) {
      const saved = await savePptx(opened)
      found.push(...(await problemsOfPackage(opened, saved, old)))
      // The other program takes its time, so it sees each presentation once. It never shows none.
      const count = opened.deck.slides.length || 1
      const shown = known.has(file) ? count : (await office.slidesOf(saved)).length
      if (shown !== count) found.push(`another program shows ${shown} slides of ${count}`)
    }
    known.set(file, old)
    const last = ops.slice(-3).map(op => op.op)
    problems.push(...found.map(problem => `${file}, seed ${SEED + round}, after ${ops.length} ops (${last.join(', ')}): ${problem}`))
  }
  return problems
}

function problemsOfScript(opened: OpenedDeck, ops: EditOp[], isolation: 'atomic' | 'per_op'): string[] {
  const before = stateOf(opened)
  const elements = new Set(elementTexts(opened))
  const { applied, failures = [] } = runTxn(opened, { ops, isolation, now: new Date(0) })
  const problems = failures.flatMap(({ op, cause }) => (cause ? `${JSON.stringify(op).slice(0, 400)}: ${(cause as Error).stack}` : []))
  if (!applied && isolation === 'atomic' && before !== stateOf(opened)) problems.push('a script that was refused left something behind')
  const changed = elementTexts(opened).filter(text => !elements.has(text) && !isConnectorXml(text)).length
  if (ops.length === 1 && changed > mostChanged(ops[0]!)) problems.push(`${JSON.stringify(ops[0])} changed ${changed} elements`)
  return problems
}

function elementTexts({ deck }: OpenedDeck): string[] {
  return deck.slides.flatMap(({ elements }) => elements.map(patchedElementXml))
}

/** An edit of an element leaves all others as they were, but for the connectors that follow it. */
function mostChanged({ op, target }: EditOp): number {
  const group = isOpName(op) ? OP_DOCS[op].group : 'deck'
  if (!['text', 'element', 'table'].includes(group) || op === 'ungroupElement' || target?.part) return Infinity
  return op === 'flipElements' ? 2 : 1
}

async function problemsOfPackage(opened: OpenedDeck, saved: Uint8Array, old: ReadonlySet<string>): Promise<string[]> {
  // Only the alternative text of its picture names the file of a 3D model.
  const problems = (await deckProblems(saved)).filter(
    problem => !old.has(withoutNumber(problem)) && !problem.endsWith('.glb: is reached by nothing'),
  )
  const reopened = await openPptx(saved)
  for (const { path } of reopened.deck.slides) {
    const broken = BROKEN_VALUE.exec(reopened.archive.readText(path)!)?.[0]
    if (broken) problems.push(`${path}: holds ${broken}`)
  }
  const [shown, stored] = [slideRecords(opened), slideRecords(reopened)]
  const different = shown.findIndex((slide, index) => !isDeepStrictEqual(slide, stored[index]))
  if (different >= 0 || shown.length !== stored.length) problems.push(`slide ${different} is shown other than it is saved`)
  return problems
}

/** Copied slides have the problems of their originals. */
function withoutNumber(problem: string): string {
  return problem.replace(/\d+\.xml:/, ':')
}

/** Parts are replaced and never changed, so their numbers tell them apart. */
const seen = new WeakMap<ReadonlyBytes, number>()
let count = 0

function stateOf({ deck, archive }: OpenedDeck): string {
  const numberOf = (bytes: ReadonlyBytes): number => {
    if (!seen.has(bytes)) seen.set(bytes, count++)
    return seen.get(bytes)!
  }
  const slides = deck.slides.map(slide => ({ text: patchSlideXml(slide), ids: slide.elements.map(({ id }) => id), ...slide }))
  return JSON.stringify({ slides, size: deck.size, parts: Array.from(archive.entries, ([path, bytes]) => [path, numberOf(bytes)]) })
}
