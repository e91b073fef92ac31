// The fonts that a DOCX package names, with what helps to find a substitute.

import { xmlParser } from './parse'
import { attrsOf, findChild, findChildren, type XNode } from './tree'

export const FONT_TABLE_PART_PATH = 'word/fontTable.xml'

export interface FontTableEntry {
  name: string
  altName?: string
  panose?: string
  family?: string
  pitch?: string
}

const FIELDS = [
  ['altName', 'w:altName'],
  ['panose', 'w:panose1'],
  ['family', 'w:family'],
  ['pitch', 'w:pitch'],
] as const

/** A damaged font table gives no fonts: the document is readable without it. */
export function parseFontTable(xml: string): FontTableEntry[] {
  let top: XNode[]
  try {
    top = xmlParser.parse(xml)
  } catch {
    return []
  }
  const root = top.find(node => 'w:fonts' in node) ?? {}
  return findChildren(root, 'w:font').flatMap(font => {
    const name = attrsOf(font)['w:name']
    if (!name) return []
    const entry: FontTableEntry = { name }
    for (const [field, element] of FIELDS) {
      const value = attrsOf(findChild(font, element) ?? {})['w:val']
      if (value) entry[field] = value
    }
    return [entry]
  })
}
