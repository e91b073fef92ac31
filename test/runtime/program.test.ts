// What holds for the processes of a running program.

import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { HAS_SANDBOX, type StartedProgram, removeFolder, startProgram } from '../fakes/program'
import { buildTestProgram } from './harness'

interface Process {
  pid: number
  parent: number
  command: string
  status: string
}

describe.skipIf(process.platform !== 'linux')('a program and its browser', () => {
  let folder: string
  const start = (user: string): Promise<StartedProgram> =>
    startProgram({ userData: join(folder, user), main: join(folder, 'build/main/start.js') })

  beforeAll(async () => {
    folder = await buildTestProgram()
  })

  afterAll(() => removeFolder(folder))

  test('pages run in the sandbox, and what they store is there after a restart', async () => {
    const program = await start('sandbox')
    await (await program.page('own')).evaluate(() => localStorage.setItem('name', 'kept'))
    const renderers = (): Process[] => below(program.pid).filter(({ command }) => command.includes('--type=renderer'))
    expect(renderers().length).toBeGreaterThan(1)
    // The browser keeps one ready for the next page, which may just be on its way into the sandbox.
    if (HAS_SANDBOX) await expect.poll(() => renderers().filter(({ status }) => !/^Seccomp:\s+2$/m.test(status))).toEqual([])
    await program.window.close({ runBeforeUnload: true })
    expect(await program.ended).toBe(0)
    const again = await start('sandbox')
    expect(await (await again.page('own')).evaluate(() => localStorage.getItem('name'))).toBe('kept')
    await again.stop()
  })

  test('what somebody types into a page does not lie on the disk', async () => {
    const program = await start('typed')
    const page = await program.page('own')
    await page.locator('textarea').fill('for my lawyer only')
    const kept = (): string[] =>
      readdirSync(join(folder, 'typed'), { recursive: true, withFileTypes: true })
        .filter(entry => entry.isFile())
        .map(entry => join(entry.parentPath, entry.name))
        .filter(path => ['latin1', 'utf16le'].some(letters => readFileSync(path).includes(Buffer.from('my lawyer', letters as 'latin1'))))
    // The browser writes down what has changed in its pages every two and a half seconds.
    await wait(4_000)
    expect(kept()).toEqual([])
    await program.stop()
  })

  test('without its browser the program ends and says why', async () => {
    const program = await start('browser-killed')
    await program.page('own')
    const browser = below(program.pid).find(({ parent }) => parent === program.pid)!
    process.kill(browser.pid, 'SIGKILL')
    expect(await program.ended).toBe(1)
    expect(program.output()).toContain('the browser has ended unexpectedly (SIGKILL)')
  })

  test('without the program its browser ends, and the next start does not mind', async () => {
    const program = await start('program-killed')
    const others = below(program.pid)
    process.kill(program.pid, 'SIGKILL')
    const again = await start('program-killed')
    await expect.poll(() => others.filter(({ pid }) => isRunning(pid))).toEqual([])
    await again.stop()
  })
})

function below(pid: number): Process[] {
  const all = readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .flatMap(readProcess)
  const children = (parent: number): Process[] =>
    all.filter(found => found.parent === parent).flatMap(found => [found, ...children(found.pid)])
  return children(pid)
}

function readProcess(pid: string): Process[] {
  try {
    const status = readFileSync(`/proc/${pid}/status`, 'utf8')
    const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8')
    return [{ pid: Number(pid), parent: Number(/^PPid:\s+(\d+)$/m.exec(status)![1]), command, status }]
  } catch {
    // It has ended meanwhile.
    return []
  }
}

/** Containers often have nobody who clears the dead away. */
function isRunning(pid: number): boolean {
  return readProcess(String(pid)).some(({ status }) => !/^State:\s+Z/m.test(status))
}
