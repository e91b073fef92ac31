import type { ZipArchive } from '../../files/zip'

const MEDIA = /\/media\/[^/]+$/i
/** Unpacked. Nobody shows a larger picture, and a small file may hold many that are made to take all memory. */
const LARGEST_BYTES = 100 * 2 ** 20

/**
 * Puts what is left of damaged pictures in their places: for some programs the whole file is damaged as long as one is. What no program
 * unpacks stays as it is. Answers the paths of those that were damaged.
 */
export async function mendMedia(zip: ZipArchive): Promise<string[]> {
  const mended: string[] = []
  for (const { path, size } of zip.entries()) {
    if (MEDIA.test(path) && size <= LARGEST_BYTES && (await zip.mend(path).catch(() => false))) mended.push(path)
  }
  return mended
}
