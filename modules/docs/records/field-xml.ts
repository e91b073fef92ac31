// Fields that keep the XML of the file: what they are told to show, and another result in the look of the old one.

import { element, findAttr, findElements, firstElement, firstTagAttr, readAttr, startTagOf } from '../../../main/office-graphics/markup'
import { decodeXmlEntities, escapeXmlAttr, escapeXmlText } from '../../../main/office-graphics/xml'
import type { PieceFields } from './runs'

const SIMPLE = '<w:fldSimple'

/**
 * Reads both forms of a field: the `w:instr` attribute of a simple one, or the `w:instrText`
 * elements of one built from runs. With neither it is empty.
 */
export function instructionOf({ fieldXml = '' }: PieceFields): string {
  if (fieldXml.startsWith(SIMPLE)) return (readAttr(startTagOf(fieldXml), 'w:instr') ?? '').trim()
  const texts = findElements(fieldXml, 'w:instrText').map(({ contentFrom, contentTo }) => fieldXml.slice(contentFrom, contentTo))
  // Joined first, because one instruction may be split over several elements, such as `PAGE` and
  // `REF x`.
  return decodeXmlEntities(texts.join('')).trim()
}

export function withInstruction(fields: PieceFields, instruction: string): PieceFields {
  const { fieldXml = '' } = fields
  if (fieldXml.startsWith(SIMPLE)) {
    const start = startTagOf(fieldXml)
    const { from, to } = findAttr(start, 'w:instr')!
    // `from` and `to` count from the start of the tag, which also begins `fieldXml`, so the same
    // offsets cut both.
    return { ...fields, fieldXml: `${start.slice(0, from)}${escapeXmlAttr(instruction)}${fieldXml.slice(to)}` }
  }
  // It may stand there in several pieces.
  const [first, ...others] = findElements(fieldXml, 'w:instrText')
  // Emptied from the last to the first, so that the offsets of the earlier ones, and of `first`,
  // still hold.
  const rest = others.reduceRight((xml, { contentFrom, contentTo }) => xml.slice(0, contentFrom) + xml.slice(contentTo), fieldXml)
  return { ...fields, fieldXml: rest.slice(0, first!.contentFrom) + escapeXmlText(instruction) + rest.slice(first!.contentTo) }
}

/** Its result is to stay as it is. */
export function isLocked({ fieldXml = '' }: PieceFields): boolean {
  return /\sw:fldLock="(?:1|true|on)"/.test(fieldXml)
}

/** With another result. */
export function withText(fields: PieceFields, text: string): PieceFields {
  // Fields without XML get only the new text, and no `fieldXml` key.
  return { ...fields, text, ...(fields.fieldXml !== undefined && { fieldXml: withResult(fields.fieldXml, text) }) }
}

export function withResult(fieldXml: string, text: string): string {
  const runs = findElements(fieldXml, 'w:r').map(({ from, to }) => ({ from, to, xml: fieldXml.slice(from, to) }))
  const resultLike = (old: { xml: string } | undefined): string => {
    const look = (old && firstElement(old.xml, 'w:rPr')) ?? ''
    return element('w:r', {}, look + element('w:t', { 'xml:space': 'preserve' }, escapeXmlText(text)))
  }
  // A tag closed in itself is opened to take the result; whatever stood inside gives way to one
  // run with the look of the first.
  if (fieldXml.startsWith(SIMPLE)) return `${startTagOf(fieldXml).replace(/\/>$/, '>')}${resultLike(runs[0])}</w:fldSimple>`
  const markOf = (type: string) => runs.findLast(({ xml }) => firstTagAttr(xml, 'w:fldChar', 'w:fldCharType') === type)
  const [separate, end] = [markOf('separate'), markOf('end')!]
  // Without a separate mark no run can lie both behind the end mark and before it, so the result
  // gets no look.
  const result = resultLike(runs.find(({ from }) => from >= (separate ?? end).to && from < end.from))
  const head = separate
    ? fieldXml.slice(0, separate.to)
    : fieldXml.slice(0, end.from) + element('w:r', {}, element('w:fldChar', { 'w:fldCharType': 'separate' }))
  return head + result + fieldXml.slice(end.from)
}
