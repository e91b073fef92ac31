import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'

let folder: string

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'program-test-'))
})

afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('the program ends when all consent, and at once when the system says so', async () => {
  const results = await Promise.all([
    // The first wish to quit is refused, the second one comes while the question is open and asks nothing.
    run(`
      const answers = [false, true]
      program.askBeforeQuit(async () => { console.log('asked last'); return true })
      program.askBeforeQuit(async () => { console.log('asked'); return answers.shift() })
      await Promise.all([program.quit(), program.quit()])
      console.log('goes on', await program.takeLock('') )
      await program.quit()`),
    run(`process.kill(process.pid, 'SIGTERM')`),
  ])
  expect(results).toEqual([
    { code: 0, lines: ['asked', 'goes on true', 'asked', 'asked last', 'quitting', 'screen ended'] },
    { code: 143, lines: ['quitting'] },
  ])
})

/** Something that nobody stops keeps the process open, as a forgotten timer does. */
function run(script: string): Promise<{ code: number | null; lines: string[] }> {
  const here = dirname(fileURLToPath(import.meta.url))
  const whole = `
    import { createLock } from ${JSON.stringify(pathToFileURL(join(here, 'lock.ts')).href)}
    import { createProgram } from ${JSON.stringify(pathToFileURL(join(here, 'program.ts')).href)}
    const signal = { listen: () => () => undefined }
    const screen = { allWindowsClosed: signal, lost: signal, start: () => undefined, end: async () => console.log('screen ended') }
    const userData = ${JSON.stringify(folder)} + '/' + process.pid
    const launch = { resources: ${JSON.stringify(join(here, '..', 'build', 'resources'))} }
    const program = createProgram(screen, { userData, lock: createLock(userData), launch })
    program.quitting.listen(() => console.log('quitting'))
    await program.start()
    setInterval(() => undefined, 1000)
    ${script}`
  const child = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', whole], { cwd: here })
  let said = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text: Buffer) => (said += text.toString()))
  return new Promise(resolve => child.once('close', code => resolve({ code, lines: said.trim().split('\n') })))
}
