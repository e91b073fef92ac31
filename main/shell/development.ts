// Only for runs from the working tree: a copy that was left behind by an earlier one must not stand in the way.

import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Program } from '../../runtime/types'

const ATTEMPTS = 20
const ATTEMPT_PAUSE_MS = 150

export async function takeLockFromStaleCopy(program: Program, data: unknown): Promise<boolean> {
  endStaleCopy(pidFile(program))
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (await program.takeLock(data)) return true
    await wait(ATTEMPT_PAUSE_MS)
  }
  return false
}

export function rememberThisCopy(program: Program): void {
  try {
    writeFileSync(pidFile(program), String(process.pid))
  } catch (error) {
    console.warn('[shell] the next run will not find this one:', error)
  }
}

function pidFile(program: Program): string {
  return join(program.folders.userData, 'dev-instance.pid')
}

/** The number may long belong to another program, so its command line must name this one's script. */
function endStaleCopy(file: string): void {
  try {
    const pid = Number(readFileSync(file, 'utf8'))
    if (!(pid > 0) || pid === process.pid) return
    const commandLine = execFileSync('ps', ['-o', 'command=', '-p', String(pid)], { encoding: 'utf8' })
    if (commandLine.includes(process.argv[1]!)) process.kill(pid, 'SIGKILL')
  } catch {
    // There is no such file or process: the copy that has the lock is not a stale one.
  }
}
