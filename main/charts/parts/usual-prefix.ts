// Charts of programs that write their elements without a prefix, or with another than "c:". Every edit looks for the usual one, so
// the first edit of such a part gives it that.

import { CHART_NS } from '../../office-graphics/package'
import { TagCursor, rawAttr, readRoot, setAttrs } from '../../office-graphics/markup'

const ROOT = /^<(?:([\w.-]+):)?chartSpace[\s>]/

/** Other parts come back as they are: an edit of them is refused. */
export function withUsualPrefix(chartXml: string): string {
  const root = readRoot(chartXml)
  const tag = root ? chartXml.slice(root.from, root.contentFrom) : ''
  const found = ROOT.exec(tag)
  if (!root || !found || found[1] === 'c') return chartXml
  const prefix = found[1] === undefined ? '' : `${found[1]}:`
  const declared = rawAttr(tag, prefix ? `xmlns:${found[1]}` : 'xmlns')
  if (declared !== CHART_NS || rawAttr(tag, 'xmlns:c') !== undefined) return chartXml
  const cursor = new TagCursor(chartXml, root.from)
  let out = chartXml.slice(0, root.from)
  let copiedTo = root.from
  /** How many elements deep inside one that has another namespace without a prefix. */
  let foreign = 0
  while (cursor.next()) {
    const { name, kind, from } = cursor
    const isOwn = prefix ? name.startsWith(prefix) : !name.includes(':')
    if (foreign > 0 || (!prefix && from > root.from && kind !== 'close' && rawAttr(cursor.text, 'xmlns') !== undefined)) {
      if (kind === 'open') foreign++
      else if (kind === 'close') foreign--
      continue
    }
    if (!isOwn) continue
    const start = from + (kind === 'close' ? 2 : 1)
    out += `${chartXml.slice(copiedTo, start)}c:`
    copiedTo = start + prefix.length
  }
  const renamed = out + chartXml.slice(copiedTo)
  const end = root.contentFrom + 'c:'.length - prefix.length
  return renamed.slice(0, root.from) + setAttrs(renamed.slice(root.from, end), { 'xmlns:c': CHART_NS }) + renamed.slice(end)
}
