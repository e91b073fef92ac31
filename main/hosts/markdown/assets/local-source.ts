// From a picture's source, as a document writes it, to the file that it names.

import { realpath, stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { isPathInside } from '../inside'

const NOT_LOCAL = /[\0?]|^[/\\]|^[a-z]:[/\\]|^[a-z][a-z\d+.-]*:/i

/** The relative path, decoded; nothing for addresses, absolute paths and what cannot be decoded. */
function decodeLocalSource(source: string): string | undefined {
  const trimmed = source.trim()
  if (!trimmed || NOT_LOCAL.test(trimmed)) return undefined
  try {
    return decodeURIComponent(trimmed.replace(/%(?![\da-f]{2})/gi, '%25'))
  } catch {
    return undefined
  }
}

/** The real path of a file inside the document's folder; nothing for all else, also for links that lead out of it. */
export async function resolveSafeRelativeImagePath(documentPath: string, source: string): Promise<string | undefined> {
  const file = await findInside(documentPath, source)
  const end = source.indexOf('#')
  // It may be a part of the name, or tell other programs when to show the picture.
  return file ?? (end > 0 ? findInside(documentPath, source.slice(0, end)) : undefined)
}

async function findInside(documentPath: string, source: string): Promise<string | undefined> {
  const relative = decodeLocalSource(source)
  if (relative === undefined) return undefined
  const folder = dirname(resolve(documentPath))
  const candidate = resolve(folder, relative.replaceAll('\\', '/'))
  if (!isPathInside(folder, candidate)) return undefined
  try {
    const [realFolder, realFile, status] = await Promise.all([realpath(folder), realpath(candidate), stat(candidate)])
    return status.isFile() && isPathInside(realFolder, realFile) ? realFile : undefined
  } catch {
    return undefined
  }
}
