// Fonts that a presentation brings along, as plain font files.

import type { ReadonlyBytes } from '../../../common'
import { at, attr, findChildren, rootOf } from '../../office-graphics/xml'
import { resolveRelTarget } from '../../office-graphics/package'
import { PRESENTATION_PATH, type PackageArchive } from '../model'

export interface EmbeddedFontFace {
  typeface: string
  style: (typeof STYLES)[number]
  sfnt: Uint8Array
}

/**
 * Each name is also the local name of the element that points to the face, and their order is that
 * of the result.
 */
const STYLES = ['regular', 'bold', 'italic', 'boldItalic'] as const

/** TrueType, OpenType, TrueType of old and collections. */
const SFNT_MAGICS = [0x00010000, 0x4f54544f, 0x74727565, 0x74746366]
/**
 * Covers the three 32-bit fields read below, the last of which starts at 12.
 */
const EOT_HEADER_LENGTH = 16
const EOT_COMPRESSED = 4
const EOT_XOR = 0x10000000
const XOR_KEY = 0x50

/** Faces that are missing, damaged or compressed are left out. */
export function listEmbeddedFonts(archive: PackageArchive): EmbeddedFontFace[] {
  const xml = archive.readText(PRESENTATION_PATH)
  // Spares the parsing of a presentation that names no embedded font.
  if (!xml?.includes('embeddedFont')) return []
  const rels = archive.readRels(PRESENTATION_PATH)
  return findChildren(at(rootOf(xml), 'p:embeddedFontLst'), 'p:embeddedFont').flatMap(font => {
    const typeface = attr(at(font, 'p:font'), 'typeface')
    return STYLES.flatMap(style => {
      const target = rels.get(attr(at(font, `p:${style}`), 'r:id') ?? '')?.target
      const bytes = target === undefined ? null : archive.readBytes(resolveRelTarget(PRESENTATION_PATH, target))
      const sfnt = bytes && eotToSfnt(bytes)
      return typeface && sfnt ? [{ typeface, style, sfnt }] : []
    })
  })
}

/** Fonts are mostly wrapped in the "Embedded OpenType" format. */
function eotToSfnt(bytes: ReadonlyBytes): Uint8Array | null {
  // Also keeps the four-byte read of isSfnt inside the data.
  if (bytes.length < EOT_HEADER_LENGTH) return null
  if (isSfnt(bytes)) return new Uint8Array(bytes)
  const header = new DataView(bytes.buffer, bytes.byteOffset, EOT_HEADER_LENGTH)
  const [size, fontSize, flags] = [0, 4, 12].map(offset => header.getUint32(offset, true)) as [number, number, number]
  // The signature check needs 4 bytes, and a font size of 0 would make the subarray below the
  // whole file. Of 105 bytes the font may take at most 89, so it cannot reach into the fields read
  // here.
  if (size !== bytes.length || fontSize < 4 || fontSize > bytes.length - EOT_HEADER_LENGTH || (flags & EOT_COMPRESSED) !== 0) return null
  const font = new Uint8Array(bytes.subarray(-fontSize))
  // XOR undoes itself: a stored 0x50 becomes 0x00 again.
  const sfnt = (flags & EOT_XOR) === 0 ? font : font.map(byte => byte ^ XOR_KEY)
  return isSfnt(sfnt) ? sfnt : null
}

function isSfnt(bytes: ReadonlyBytes): boolean {
  // Read big-endian, unlike the header: the bytes 0, 1, 0, 0 give 0x00010000.
  return SFNT_MAGICS.includes(new DataView(bytes.buffer, bytes.byteOffset, 4).getUint32(0))
}
