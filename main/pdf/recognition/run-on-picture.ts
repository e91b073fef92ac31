import { spawnSync } from 'node:child_process'

const MOST_OUTPUT = 64 * 1024 * 1024
const PATIENCE_MS = 30_000
/** Several threads wait for each other in a circle: a page takes seconds with one, and minutes with more where other work is going on. */
const ONE_THREAD = { OMP_THREAD_LIMIT: '1' }

/** What the program prints when it gets the picture as its input; nothing when it fails in any way. For threads that may wait. */
export function runOnPicture(program: string, args: readonly string[], picture: Uint8Array): string | undefined {
  const { status, stdout } = spawnSync(program, args, {
    input: picture,
    env: { ...process.env, ...ONE_THREAD },
    maxBuffer: MOST_OUTPUT,
    timeout: PATIENCE_MS,
    windowsHide: true,
  })
  return status === 0 && stdout.length > 0 ? stdout.toString('utf8') : undefined
}
