import type { ReadonlyBytes } from '../../../../common'
import { ZipArchive } from '../../../files/zip'

/**
 * Nothing for a copy that came to harm on its disk. Whoever took it back would be told that his document is damaged, whose file is sound.
 */
export function soundPackage<Bytes extends ReadonlyBytes>(copy: Bytes): Bytes | undefined {
  try {
    ZipArchive.open(copy)
    return copy
  } catch (error) {
    console.warn('[recovery] a recovery copy is damaged:', error)
    return undefined
  }
}
