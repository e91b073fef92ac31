import { stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

/** Whoever opens a document does not wait for a drive that has gone with another one. */
const PATIENCE_MS = 1_000

/** Which of the paths leads to the same file: a link, another spelling, a second name. */
export async function findSameFile(path: string, others: readonly string[]): Promise<string | undefined> {
  if (others.includes(path)) return path
  const [own, ...theirs] = await Promise.all(
    [path, ...others].map(one => Promise.race([fileId(one), wait(PATIENCE_MS, undefined, { ref: false })])),
  )
  return own && others[theirs.indexOf(own)]
}

/** Some shares number no files. */
async function fileId(path: string): Promise<string | undefined> {
  const status = await stat(path, { bigint: true }).catch(() => undefined)
  return status?.ino ? `${status.dev} ${status.ino}` : undefined
}
