// npx tsx test/e2e/quick-hand/rounds.ts [100] types into a program that is still starting, and through every change, so often, with all
// cores busy, and stops at the first letter that is lost or goes astray.

import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { type StartedProgram, createFolder, removeFolder, startProgram } from '../../fakes/program'
import { fileOfRound, typeAtStart, typeThroughChanges, writeFiles } from './changes'

async function typeRounds(rounds: number): Promise<void> {
  for (let round = 1; round <= rounds; round++) {
    await typeRound(`round ${round}, start`, program => typeAtStart(program, round), fileOfRound(round))
    await typeRound(`round ${round}`, typeThroughChanges)
  }
}

async function typeRound(name: string, type: (program: StartedProgram) => Promise<string[]>, file?: string): Promise<void> {
  const userData = createFolder()
  await writeFiles(userData)
  const program = await startProgram({ userData, arguments: file === undefined ? [] : [join(userData, file)] })
  const start = performance.now()
  const wrong = await type(program)
  console.log(`${name}: ${Math.round((performance.now() - start) / 1000)} s`, ...wrong)
  if (wrong.length > 0) await program.screenshot(join(tmpdir(), 'quick-hand.png'))
  await program.stop()
  await removeFolder(userData)
  if (wrong.length > 0) process.exit(1)
}

/** Others may keep some of the cores busy already. */
const idleCores = Math.max(0, availableParallelism() - Math.floor(loadavg()[0]!))
const busy = Array.from({ length: idleCores }, () => new Worker('for (;;);', { eval: true }))
void typeRounds(Number(process.argv[2] ?? 100)).then(() => Promise.all(busy.map(worker => worker.terminate())))
