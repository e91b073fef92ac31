// Runs a small program of the system, never through a shell.

import { execFile } from 'node:child_process'

export interface RunOptions {
  /** Added to this process's own. */
  env?: Record<string, string>
  timeoutMs?: number
}

/** Answers what it printed. Fails with what it said about the failure, and with the code "ENOENT" when it is not installed. */
export function runProgram(name: string, args: readonly string[], { env, timeoutMs = 60_000 }: RunOptions = {}): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = { env: { ...process.env, ...env }, timeout: timeoutMs, windowsHide: true }
    execFile(name, args, options, (error, stdout, stderr) => {
      if (!error) return resolve(stdout)
      if (stderr.trim()) error.message = stderr.trim()
      reject(error)
    })
  })
}
