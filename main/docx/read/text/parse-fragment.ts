// Pieces of part XML as trees. What does not parse shows nothing, and the piece itself is kept as text.

import { XmlError, xmlParser, type XNode } from '../../../office-graphics/xml'

/** The top-level nodes; none when the text is no XML or nests too deeply. */
export function parseFragment(xml: string): XNode[] {
  try {
    return xmlParser.parse(xml)
  } catch (error) {
    if (error instanceof XmlError) return []
    throw error
  }
}
