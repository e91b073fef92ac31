import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

/** Removes what lies in a folder of the program's own and has not been changed for so long. Never fails. */
export async function removeOldFiles(folder: string, maxAgeMs: number): Promise<void> {
  const oldest = Date.now() - maxAgeMs
  const names = await readdir(folder).catch(() => [])
  const removeOld = async (name: string): Promise<void> => {
    const path = join(folder, name)
    if ((await stat(path)).mtimeMs < oldest) await rm(path, { recursive: true })
  }
  await Promise.allSettled(names.map(removeOld))
}
