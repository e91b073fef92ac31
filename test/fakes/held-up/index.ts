// How long the main process of programs under test answered nobody. It is measured in time of the processor.

import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface HeldUp {
  /** Of a page, such as "slides:save"; or "no request". */
  request: string
  ms: number
}

/** Of all programs that are started from now on. Answers the longest time of each request, the longest first, and ends the watch. */
export function watchHeldUp(): () => HeldUp[] {
  const folder = mkdtempSync(join(tmpdir(), 'held-up-'))
  const file = join(folder, 'times')
  writeFileSync(file, '')
  // They may run as another user.
  chmodSync(folder, 0o777)
  chmodSync(file, 0o666)
  process.env.HELD_UP = file
  return () => {
    delete process.env.HELD_UP
    const lines = readFileSync(file, 'utf8').trimEnd().split('\n').filter(Boolean)
    rmSync(folder, { recursive: true })
    const longest = new Map<string, number>()
    for (const { request, ms } of lines.map(line => JSON.parse(line) as HeldUp)) {
      longest.set(request, Math.max(longest.get(request) ?? 0, ms))
    }
    return [...longest].map(([request, ms]) => ({ request, ms })).toSorted((a, b) => b.ms - a.ms)
  }
}
