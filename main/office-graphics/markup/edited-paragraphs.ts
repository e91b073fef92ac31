// The text of a shape as plain lines, and what becomes of its paragraphs when somebody writes in it. A line break within a paragraph begins
// a line, too.

import { decodeXmlEntities, escapeXmlText } from '../xml'
import { withEditedText, type TextPiece } from './edited-text'
import { elementsOf, findElements, firstElement, withoutElements } from './elements'
import { element } from './new-element'
import { addChildren } from './root'

interface Paragraph {
  lines: readonly string[]
}

const BODY_ORDER = ['a:bodyPr', 'a:lstStyle', 'a:p']

export function linesOfBody(txBody: string): string[] {
  return elementsOf(txBody, 'a:p').flatMap(linesOf)
}

/** A paragraph that comes beside others looks like `model`. */
export function withLines(txBody: string, lines: readonly string[], model?: string): string {
  const old: (Paragraph & { xml: string })[] = elementsOf(txBody, 'a:p').map(xml => ({ xml, lines: linesOf(xml) }))
  const written = editedParagraphs(old, lines, (own, before) => ({ xml: paragraphXml(own, before?.xml ?? model), lines: own }))
  return addChildren(withoutElements(txBody, 'a:p'), BODY_ORDER, 'a:p', written.map(({ xml }) => xml).join(''))
}

/**
 * Paragraphs at the start and the end that did not change stay. Between them, as many lines as before stand in as many paragraphs.
 * `rewrite` gets the paragraph in whose place the lines come.
 */
export function editedParagraphs<Old extends Paragraph>(
  old: readonly Old[],
  lines: readonly string[],
  rewrite: (lines: readonly string[], model: Old | undefined) => Old,
): Old[] {
  const rest = [...lines]
  const changed = [...old]
  const isNext = (paragraph: Old | undefined, next: readonly string[]): boolean =>
    paragraph !== undefined && next.length === paragraph.lines.length && next.every((line, index) => line === paragraph.lines[index])
  const before: Old[] = []
  while (isNext(changed[0], rest.slice(0, changed[0]?.lines.length))) {
    rest.splice(0, changed[0]!.lines.length)
    before.push(changed.shift()!)
  }
  const after: Old[] = []
  while (isNext(changed.at(-1), rest.slice(-(changed.at(-1)?.lines.length ?? 0)))) {
    rest.splice(-changed.at(-1)!.lines.length)
    after.unshift(changed.pop()!)
  }
  const isSameCount = changed.reduce((count, paragraph) => count + paragraph.lines.length, 0) === rest.length
  const counts = isSameCount ? changed.map(paragraph => paragraph.lines.length) : rest.map(() => 1)
  const between = counts.map((count, at) => rewrite(rest.splice(0, count), changed[at] ?? changed.at(-1)))
  return [...before, ...between, ...after]
}

/** Letters that stay keep their look. */
function paragraphXml(lines: readonly string[], old = ''): string {
  const write = (text: string): string => `<a:t>${escapeXmlText(text)}</a:t>`
  const edited = withEditedText(old, piecesOf(old), lines.join('\n'), write)
  if (edited !== undefined) return edited
  const look = firstElement(old, 'a:rPr') ?? '<a:rPr dirty="0"/>'
  const runs = lines.map(line => (line === '' ? '' : element('a:r', {}, look + write(line))))
  return element('a:p', {}, (firstElement(old, 'a:pPr') ?? '') + runs.join('<a:br/>'))
}

function linesOf(paragraph: string): string[] {
  return piecesOf(paragraph)
    .map(({ text }) => text)
    .join('')
    .split('\n')
}

/** The texts and line breaks of a paragraph. */
function piecesOf(paragraph: string): TextPiece[] {
  const texts = findElements(paragraph, 'a:t').map(found => ({
    element: found,
    text: decodeXmlEntities(paragraph.slice(found.contentFrom, found.contentTo)),
  }))
  const breaks = findElements(paragraph, 'a:br').map(found => ({ element: found, text: '\n', isFixed: true }))
  return [...texts, ...breaks].toSorted((one, other) => one.element.from - other.element.from)
}
