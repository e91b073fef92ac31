// Operations pass over what they do not know: a model that says "size" for "fontSizePt" would tell the user that the words are larger now.

import type { EditOp } from '../../../main/hosts/slides/channels'

const OF_ALL = 'op target slide el group x y cx cy'
/** Most operations only tell that they take paragraphs. */
const OF_PARAGRAPHS =
  'runs text bold italic underline strike color baseline fontFamily fontSize link url kind slideNumber align level srcPara bullet ' +
  'lineSpacingPct spaceBeforePt spaceAfterPt'
/** Here any name may stand. */
const FREE = '<gdName>'

export function refuseUnknownFields(ops: readonly EditOp[], usages: readonly string[]): void {
  for (const [index, op] of ops.entries()) {
    const usage = usages.find(one => one.startsWith(`Usage: ${op.op} `)) ?? ''
    const unknown = unknownField(op, `${usage} ${OF_ALL} ${usage.includes('paragraphs') ? OF_PARAGRAPHS : ''}`)
    if (unknown !== undefined) throw new Error(`Nothing was done: [${index}] ${op.op} knows no "${unknown}".\n${usage}`)
  }
}

/** The first one, however deep, whose name does not stand in `usage`. */
export function unknownField(value: unknown, usage: string): string | undefined {
  if (typeof value !== 'object' || value === null || usage.includes(FREE)) return undefined
  // "accent1?..accent6?" names those in between, too.
  const withoutNumber = (name: string): string => name.replace(/\d+$/, '')
  const known = new Set((usage.match(/[A-Za-z]\w*/g) ?? []).map(withoutNumber))
  const find = (fields: unknown): string | undefined => {
    if (Array.isArray(fields)) return fields.map(find).find(name => name !== undefined)
    if (typeof fields !== 'object' || fields === null) return undefined
    return Object.entries(fields)
      .map(([name, inner]) => (known.has(withoutNumber(name)) ? find(inner) : name))
      .find(name => name !== undefined)
  }
  return find(value)
}
