// The plain text of a note or a comment, and a new text put into its XML without touching its format.

import { applySplices, decodeXmlEntities, escapeXmlText, type Splice } from '../../office-graphics/xml'
import { findElements, joinXml, openTag, readRoot, splitXmlChildren } from '../../office-graphics/markup'

/**
 * A line for each paragraph. Tabs, breaks, deleted text and field instructions give no characters. A note's first paragraph begins
 * with the blank behind its mark, which is no part of its text (`skipsLeadingSpace`).
 */
export function itemText(item: string, skipsLeadingSpace: boolean): string {
  const [first = '', ...others] = findElements(item, 'w:p').map(({ from, to }) => decodedTextOf(item.slice(from, to)))
  return [skipsLeadingSpace ? first.trimStart() : first, ...others].join('\n')
}

/** The runs put before the text of the first paragraph; where there is none, they get one. */
export function withLeadingRuns(content: string, runs: string): string {
  const children = splitXmlChildren(content)
  const first = children.findIndex(({ name }) => name === 'w:p')
  if (first < 0) return `<w:p>${runs}</w:p>${content}`
  const { xml } = children[first]!
  const { children: inner, contentFrom, contentTo, to } = readRoot(xml)!
  const at = inner.find(({ name }) => name === 'w:pPr')?.to ?? contentFrom
  const paragraph = contentTo === to ? `${openTag(xml)}${runs}</w:p>` : xml.slice(0, at) + runs + xml.slice(at)
  return joinXml(children.with(first, { name: 'w:p', xml: paragraph }))
}

export function decodedTextOf(xml: string): string {
  return tSlices(xml)
    .map(slice => slice.text)
    .join('')
}

/**
 * Rewrites only the `w:t` elements that the difference touches; all of the new text takes the format of the first of them.
 * Nothing when the number of paragraphs changes or the text would not read back as asked.
 */
export function patchParagraphTexts(item: string, text: string, skipsLeadingSpace = false): string | undefined {
  if (itemText(item, skipsLeadingSpace) === text) return item
  const paragraphs = findElements(item, 'w:p')
  const lines = text.split('\n')
  if (paragraphs.length !== lines.length) return undefined
  const splices = paragraphs.flatMap(({ from, to }, index) =>
    patchOneParagraph(item.slice(from, to), lines[index]!, skipsLeadingSpace && index === 0).map(splice => ({
      ...splice,
      from: splice.from + from,
      to: splice.to + from,
    })),
  )
  const patched = applySplices(item, splices)
  return itemText(patched, skipsLeadingSpace) === text ? patched : undefined
}

interface TextSlice {
  from: number
  to: number
  text: string
}

/** Every `w:t` with content, in runs, links, field results and text boxes alike. */
function tSlices(xml: string): TextSlice[] {
  return findElements(xml, 'w:t')
    .filter(({ contentTo, to }) => contentTo < to)
    .map(({ from, contentFrom, contentTo, to }) => ({ from, to, text: decodeXmlEntities(xml.slice(contentFrom, contentTo)) }))
}

function patchOneParagraph(paragraph: string, line: string, skipsLeadingSpace: boolean): Splice[] {
  const slices = tSlices(paragraph)
  const raw = slices.map(slice => slice.text).join('')
  const lead = skipsLeadingSpace ? raw.length - raw.trimStart().length : 0
  const old = raw.slice(lead)
  if (old === line) return []
  const prefix = commonLength(old, line)
  const suffix = commonLength(reversed(old.slice(prefix)), reversed(line.slice(prefix)))
  const from = lead + prefix
  const to = raw.length - suffix
  const isInsertion = from === to
  let at = 0
  const touched = slices.flatMap(slice => {
    const start = at
    at += slice.text.length
    return (isInsertion ? start <= from && at >= from : start < to && at > from) ? [{ ...slice, start }] : []
  })
  const last = touched.at(-1)
  return touched.map((slice, index) => {
    const text = slice.text.slice(0, from - slice.start) + line.slice(prefix, line.length - suffix) + last!.text.slice(to - last!.start)
    return { from: slice.from, to: slice.to, insert: `<w:t xml:space="preserve">${index === 0 ? escapeXmlText(text) : ''}</w:t>` }
  })
}

function commonLength(one: string, other: string): number {
  let length = 0
  while (length < one.length && length < other.length && one[length] === other[length]) length++
  return length
}

/** By code units: only places are compared. */
function reversed(text: string): string {
  return text.split('').toReversed().join('')
}
