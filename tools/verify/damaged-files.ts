// A thousand damaged files of each kind are read as the program reads them: each is opened or refused, soon, and without much memory. What
// is opened although half of it is gone says so. A seed in VERIFY_SEED damages the same files alike once more, VERIFY_KINDS names kinds.

import { type ChildProcess, fork } from 'node:child_process'
import { readFileSync, readdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { numbersFrom } from '../../test/fakes/random-numbers'
import { buildWorkbookHelper } from '../../test/fakes/workbook-helper'
import { damagedArchive, damagedBytes, damagedText, type Damaged, type Numbers } from '../damaged/damage'
import type { Outcome } from '../damaged/reader'
import { ROOT } from '../prepare.mjs'

const FILES = 1_000
/** Seconds of the processor: others may need it, too. */
const MOST_SECONDS = 10
/** For what waits for nothing: it counts from when the processor was last used. */
const PATIENCE_MS = 120_000
const MOST_BYTES = 2 ** 30
const LOOK_MS = 200
/** Some texts are as short as what was taken out of them. */
const LEAST_LOST = 500
/** Larger ones take their time when they are whole. */
const LARGEST_BYTES = 200_000
const TICKS_PER_SECOND = 100
const PAGE_BYTES = 4_096

interface Kind {
  damage: (bytes: Uint8Array, random: Numbers) => Damaged | Promise<Damaged>
  files: () => Source[]
  /** Nobody can tell what is gone: where a text should have ended, or what a page has shown. */
  isUnknowable?: true
  /** The program itself ends what draws it after ten seconds. */
  isTimed?: true
}

interface Source {
  name: string
  bytes: Uint8Array
}

const KINDS: Record<string, Kind> = {
  docx: { damage: damagedArchive, files: () => documents('docx', /^(?!encrypted|broken)[^/]*\.docx$/) },
  pptx: { damage: damagedArchive, files: () => documents('pptx', /^(?!encrypted|broken)[^/]*\.pptx$/) },
  xlsx: { damage: damagedArchive, files: () => documents('xlsx', /^(?!encrypted|broken)[^/]*\.xlsx$/) },
  xls: { damage: damagedBytes, files: () => documents('xlsx', /^(?!encrypted|broken)[^/]*\.xls$/) },
  pdf: { damage: damagedBytes, files: () => documents('pdf', /^(?!encrypted|broken)[^/]*\.pdf$/), isUnknowable: true },
  md: { damage: damagedText, files: () => documents('markdown', /^[^/]*\.(?:md|txt)$/), isUnknowable: true },
  csv: { damage: damagedText, files: () => documents('xlsx', /^[^/]*\.csv$/), isUnknowable: true },
  ttf: { damage: damagedBytes, files: fonts },
  picture: { damage: damagedBytes, files: () => documents('pictures', /^[^/]*\.(?:emf|wmf|tiff?)$/), isTimed: true },
}

export async function verify(): Promise<string[]> {
  const seed = Number(process.env.VERIFY_SEED ?? Math.floor(Date.now() / 1000))
  console.log(`  VERIFY_SEED=${seed}`)
  process.env.WORKBOOK_HELPER = await buildWorkbookHelper()
  const problems: string[] = []
  for (const kind of process.env.VERIFY_KINDS?.split(',') ?? Object.keys(KINDS)) {
    const found = await problemsOf(kind, seed)
    console.log(`  ${kind}: ${found.length} problems`)
    problems.push(...found)
  }
  return problems
}

async function problemsOf(kind: string, seed: number): Promise<string[]> {
  const { damage, files, isUnknowable = false, isTimed = false } = KINDS[kind]!
  const sources = files()
  const whole = new Map<Source, number>()
  const problems: string[] = []
  let next = 0
  const work = async (): Promise<void> => {
    const reader = new ReadingProgram(kind)
    try {
      while (next < FILES) {
        const index = next++
        const random = numbersFrom(seed + index)
        const source = sources[random(sources.length)]!
        const { how, bytes, isDeep = false } = await damage(source.bytes, random)
        if (!whole.has(source)) whole.set(source, (await reader.read(source.bytes)).letters ?? 0)
        const { letters = 0, isTold = false, code, failure, isLate = false } = await reader.read(bytes)
        const isKnown = isUnknowable || isDeep || isTold || code !== undefined
        const problem = failure ?? (isKnown ? undefined : lossOf(letters, whole.get(source)!))
        if (problem && !(isLate && isTimed)) problems.push(`${kind} ${index}, ${source.name}, ${how}: ${problem}`)
      }
    } finally {
      reader.stop()
    }
  }
  await Promise.all(Array.from({ length: Math.ceil(availableParallelism() / 2) }, work))
  return problems
}

function lossOf(letters: number, whole: number): string | undefined {
  const isHalf = letters < whole / 2 && whole - letters > LEAST_LOST
  return isHalf ? `opened with ${letters} of ${whole} letters, and not a word about the others` : undefined
}

/** It is started anew after a file that it could not bear. */
class ReadingProgram {
  readonly #kind: string
  #program: ChildProcess | undefined

  constructor(kind: string) {
    this.#kind = kind
  }

  async read(bytes: Uint8Array): Promise<Outcome & { isLate?: boolean }> {
    const program = (this.#program ??= await this.#start())
    const before = usedBy(program.pid!)
    let last = { seconds: before.seconds, ms: Date.now() }
    return new Promise(resolve => {
      const finish = (outcome: Outcome & { isLate?: boolean }, isOver = false): void => {
        clearInterval(watch)
        program.off('message', answered).off('exit', ended)
        if (isOver) this.stop()
        resolve(outcome)
      }
      const answered = (outcome: unknown): void => finish(outcome as Outcome)
      const ended = (code: number | null): void => finish({ failure: `the program has ended with ${code}` }, true)
      const watch = setInterval(() => {
        const { seconds, bytes: memory } = usedBy(program.pid!)
        if (seconds > last.seconds) last = { seconds, ms: Date.now() }
        if (seconds - before.seconds > MOST_SECONDS) finish({ failure: `takes more than ${MOST_SECONDS} s`, isLate: true }, true)
        else if (memory - before.bytes > MOST_BYTES) finish({ failure: 'takes more than 1 GB' }, true)
        else if (Date.now() - last.ms > PATIENCE_MS) finish({ failure: 'never answers' }, true)
      }, LOOK_MS)
      program.on('message', answered).on('exit', ended).send(bytes)
    })
  }

  stop(): void {
    const { pid } = this.#program ?? {}
    this.#program = undefined
    try {
      if (pid) process.kill(-pid, 'SIGKILL')
    } catch {
      // It has ended by itself.
    }
  }

  async #start(): Promise<ChildProcess> {
    // A group of its own, which is ended as a whole: some readers start programs.
    const options = {
      detached: true,
      serialization: 'advanced',
      execArgv: ['--import', 'tsx'],
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    }
    const program = fork(join(ROOT, 'tools/damaged/reader.ts'), [this.#kind], options as object)
    await new Promise((resolve, reject) => program.once('message', resolve).once('exit', reject))
    return program
  }
}

/** By all programs of a group. */
function usedBy(group: number): { seconds: number; bytes: number } {
  const used = { seconds: 0, bytes: 0 }
  for (const name of readdirSync('/proc')) {
    if (!/^\d+$/.test(name)) continue
    try {
      // What follows the name, which may hold anything: state, parent, group …
      const fields = readFileSync(`/proc/${name}/stat`, 'utf8').replace(/.*\) /s, '').split(' ')
      if (Number(fields[2]) !== group) continue
      used.seconds += (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND
      used.bytes += Number(fields[21]) * PAGE_BYTES
    } catch {
      // It has just ended.
    }
  }
  return used
}

function documents(folder: string, pattern: RegExp): Source[] {
  return corpusFiles(folder, pattern)
    .map(name => ({ name, bytes: readCorpusFile(folder, name) }))
    .filter(({ bytes }) => bytes.length < LARGEST_BYTES)
}

function fonts(): Source[] {
  const folder = join(ROOT, 'resources/fonts')
  const names = readdirSync(folder).filter(name => /\.[ot]tf$/.test(name))
  return names.map(name => ({ name, bytes: new Uint8Array(readFileSync(join(folder, name))) }))
}
