// The file of a blank document is renamed after the first words in it.

import { dirname, extname, join } from 'node:path'
import { moveToFreeName } from './atomic-write'
import { nameFromWords } from '../../common'
import { createFirstFree } from './free-places'
import { avoidDevice } from './names'

const NAME_MAX = 40

/**
 * Renames the file and answers its new path; nothing when the words hold no name, or the file bears it already. It never takes the place
 * of another file. The caller sees to it that nobody saves the document meanwhile: the old name would come back.
 */
export async function nameUntitled(path: string, words: string): Promise<string | undefined> {
  const base = sanitizeAutoRenameBase(words)
  if (base === '') return undefined
  const renamed = await createFirstFree(async number => {
    const target = join(dirname(path), `${base}${number === 0 ? '' : `-${number + 1}`}${extname(path)}`)
    if (target !== path) await moveToFreeName(path, target)
    return target
  })
  return renamed === path ? undefined : renamed
}

/** Empty when nothing is left. */
function sanitizeAutoRenameBase(words: string): string {
  const name = words
    .replace(/[\\/:*?"<>|\u0000-\u001F]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[ .]+|(?<![ .])[ .]+$/g, '')
  return avoidDevice(nameFromWords(name, NAME_MAX))
}
