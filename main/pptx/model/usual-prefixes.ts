// Scripts that change presentations name the vocabularies of a part anew ("ns0:sld", "ns0:Relationships"). With the usual
// prefixes such a part is like all others.

import type { ReadonlyBytes } from '../../../common'
import { TagCursor, rawAttrs, tagEnd } from '../../office-graphics/markup'
import { A_NS, CHART_NS, MC_NS, P14_NS, P_NS, R_NS, withDefaultNamespace } from '../../office-graphics/package'

const USUAL_PREFIXES = new Map([
  [P_NS, 'p'],
  [A_NS, 'a'],
  [R_NS, 'r'],
  [CHART_NS, 'c'],
  [MC_NS, 'mc'],
  [P14_NS, 'p14'],
])

/** The root begins here in such parts. */
const HEAD_BYTES = 256
const ROOT = /<ns\d+:/
/** In a tag: of the element, of attributes, and where they are declared. */
const PREFIXES = /((?:^<\/?|\s)(?:xmlns:)?)(ns\d+)(?=[:=])/g

/** Answers the same bytes where there is nothing to do. */
export function withUsualPrefixes(part: ReadonlyBytes): ReadonlyBytes {
  if (!ROOT.test(new TextDecoder('latin1').decode(part.subarray(0, HEAD_BYTES)))) return part
  const xml = withDefaultNamespace(new TextDecoder().decode(part))
  const root = xml.search(ROOT)
  if (root < 0) return new TextEncoder().encode(xml)
  const usual = new Map<string, string>()
  for (const [name, value] of rawAttrs(xml.slice(root, tagEnd(xml, root)))) {
    const prefix = USUAL_PREFIXES.get(value)
    if (prefix && name.startsWith('xmlns:')) usual.set(name.slice('xmlns:'.length), prefix)
  }
  const pieces: string[] = []
  const tags = new TagCursor(xml)
  let copied = 0
  while (tags.next()) {
    const tag = tags.text.replace(PREFIXES, (_, before: string, prefix: string) => before + (usual.get(prefix) ?? prefix))
    pieces.push(xml.slice(copied, tags.from), tag)
    copied = tags.to
  }
  return new TextEncoder().encode(pieces.join('') + xml.slice(copied))
}
