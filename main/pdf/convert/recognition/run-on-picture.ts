import { spawnSync } from 'node:child_process'

const MOST_OUTPUT = 64 * 1024 * 1024
const PATIENCE_MS = 30_000

/** What the program prints when it gets the picture as its input; nothing when it fails in any way. Runs in the conversion's own thread. */
export function runOnPicture(program: string, args: readonly string[], picture: Uint8Array): string | undefined {
  const { status, stdout } = spawnSync(program, args, { input: picture, maxBuffer: MOST_OUTPUT, timeout: PATIENCE_MS, windowsHide: true })
  return status === 0 && stdout.length > 0 ? stdout.toString('utf8') : undefined
}
