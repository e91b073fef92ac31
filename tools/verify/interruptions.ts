// Whoever writes files of the user is killed, and meets a full disk, at each call that changes files. The next start finds everything as
// it was before or as it is after the work, and what the user was told is true.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { buildForNode, buildHelper, workersBelow } from '../bundle'
import { openDesk } from '../interrupted/desk'
import type { Interruption } from '../interrupted/interrupt'
import { WRITERS } from '../interrupted/writers'
import type { Writer } from '../interrupted/writers/writer'
import { ROOT } from '../prepare.mjs'
import { MOST_TOLD } from '../readers/office'

interface Outcome {
  /** The calls up to the interruption, each as its kind, its name and its paths. */
  calls: string[]
  /** What the next start finds, as JSON. */
  found: string
  /** Nothing when the program was killed. */
  end?: {
    isToldSuccess: boolean
    /** Temporary files that are still there. */
    left: string[]
  }
}

const WORDS = { before: 'killed before', half: 'killed in', full: 'disk full from' }

export async function verify(): Promise<string[]> {
  const cache = join(ROOT, 'node_modules/.cache')
  mkdirSync(cache, { recursive: true })
  // Below the packages, so that what is loaded from here finds them.
  const place = mkdtempSync(join(cache, 'interrupted-'))
  try {
    const programs = { interrupt: 'tools/interrupted/interrupt.ts', begin: 'tools/interrupted/begin-writer.ts' }
    await buildForNode({ ...programs, ...workersBelow('main') }, join(place, 'main'))
    await buildHelper('workbook', join(place, 'native'))
    process.env.WORKBOOK_HELPER = join(place, 'native/workbook.js')
    const turn = takingTurns(availableParallelism())
    const run = (writer: Writer, how: Interruption, call: number) => turn(() => interrupted(place, writer, how, call))
    return (await Promise.all(WRITERS.map(writer => problemsOf(writer, run)))).flat()
  } finally {
    rmSync(place, { recursive: true, force: true })
  }
}

async function problemsOf(writer: Writer, run: (writer: Writer, how: Interruption, call: number) => Promise<Outcome>): Promise<string[]> {
  const [before, after] = await Promise.all([run(writer, 'before', 1), run(writer, 'never', 0)])
  const { name } = writer
  if (before.found === after.found) return [`${name}: changes nothing: ${after.found}`]
  const problems = after.calls.map(async (call, index) => {
    const kinds = (['before', 'half', 'full'] as const).filter(how => how !== 'half' || call.startsWith('write '))
    return Promise.all(
      kinds.map(async how => {
        const { found, end } = await run(writer, how, index + 1)
        const what = `${name}, ${WORDS[how]} ${call}`
        if (found !== before.found && found !== after.found) return `${what}: ${found}`
        if (end?.isToldSuccess && found !== after.found) return `${what}: told as done`
        return end && end.left.length > 0 ? `${what}: leaves ${end.left.join(', ')}` : undefined
      }),
    )
  })
  const found = (await Promise.all(problems)).flat().filter(problem => problem !== undefined)
  console.log(`  ${name}: ${after.calls.length} calls, ${found.length} problems`)
  return found.slice(0, MOST_TOLD)
}

async function interrupted(place: string, writer: Writer, how: Interruption, call: number): Promise<Outcome> {
  const root = mkdtempSync(join(place, 'run-'))
  const [folder, log] = [join(root, 'folder'), join(root, 'calls')]
  try {
    const program = spawn(process.execPath, ['--import', `${place}/main/interrupt.js`, `${place}/main/begin.js`, writer.name, folder], {
      env: { ...process.env, INTERRUPTION: how, INTERRUPTED_CALL: String(call), INTERRUPTION_LOG: log },
      // A group of its own, which is killed as a whole.
      detached: true,
    })
    const said = { stdout: '', stderr: '' }
    for (const name of ['stdout', 'stderr'] as const) program[name].on('data', (text: Buffer) => (said[name] += text.toString()))
    const [exitCode] = (await once(program, 'close')) as [number | null]
    if (!existsSync(log)) throw new Error(`${writer.name} does not begin: ${said.stderr}`)
    const calls = readFileSync(log, 'utf8').trimEnd().replaceAll(folder, '').split('\n')
    const temporary = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.tmp'))
    const desk = await openDesk(folder)
    const found = JSON.stringify(await writer.find(desk)).replaceAll(folder, '')
    await desk.shell.stopEditors()
    return { calls, found, ...(exitCode !== null && { end: { isToldSuccess: said.stdout.includes('true'), left: temporary } }) }
  } finally {
    rmSync(root, { recursive: true, force: true, maxRetries: 3 })
  }
}

/** Lets so many works run at a time. */
function takingTurns(places: number): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const waiting: (() => void)[] = []
  let free = places
  return async work => {
    if (free === 0) await new Promise<void>(resolve => void waiting.push(resolve))
    else free--
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free++
    }
  }
}
