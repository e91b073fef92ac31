// Page numbers in headers and footers: their fields become the characters that stand for them, other fields become their result.

import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../../common'
import { attrsOf, childrenOf, findChild, nameOf, textOf, type XNode } from '../../../office-graphics/xml'

const PLAIN_NUMBER = /^\s*\w+\s*(?:\\\*\s*MERGEFORMAT\s*)?$/i

interface Field {
  /** What the field shows on every page anew; nothing for one that keeps its result. */
  mark?: string
  instruction: string
  /** The first run format inside the field. */
  rPr?: XNode
}

interface OpenField extends Field {
  begin: XNode
  isSeparated: boolean
}

export interface MarkOptions {
  /** Other fields stay as they are, for those who edit the text around them. */
  keepsOthers?: boolean
}

interface Marking {
  /** By the element that begins it. A field that never ends is none: all that follows would be hidden. */
  fields: ReadonlyMap<XNode, Field>
  open: { mark?: string; isSeparated: boolean; isKept: boolean }[]
  hasPageNumber: boolean
  keepsOthers: boolean
}

/** The nodes without fields and without what is meant for older readers. */
export function withPageMarks(
  nodes: readonly XNode[],
  { keepsOthers = false }: MarkOptions = {},
): { nodes: XNode[]; hasPageNumber: boolean } {
  const marking: Marking = { fields: findFields(nodes), open: [], hasPageNumber: false, keepsOthers }
  return { nodes: markNodes(nodes, marking), hasPageNumber: marking.hasPageNumber }
}

function findFields(nodes: readonly XNode[]): Map<XNode, Field> {
  const fields = new Map<XNode, Field>()
  const open: OpenField[] = []
  const waiting = nodes.toReversed()
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const field = open.at(-1)
    switch (nameOf(node)) {
      case 'w:fldChar': {
        const type = attrsOf(node)['w:fldCharType']
        if (type === 'begin') open.push({ begin: node, instruction: '', isSeparated: false })
        else if (type === 'separate' && field) field.isSeparated = true
        else if (type === 'end' && field) {
          open.pop()
          fields.set(field.begin, { ...field, mark: markOf(field.instruction) })
        }
        break
      }
      case 'w:instrText':
        if (field && !field.isSeparated) field.instruction += textOf(node)
        break
      case 'w:rPr':
        if (field) field.rPr ??= node
        break
      case 'mc:Fallback':
        continue
      default:
    }
    for (const child of childrenOf(node).toReversed()) waiting.push(child)
  }
  return fields
}

function markOf(instruction: string): string | undefined {
  const name = /^\s*(\w+)/.exec(instruction)?.[1]?.toUpperCase()
  if (name === 'PAGE') return PAGE_MARK
  return name === 'NUMPAGES' ? TOTAL_PAGES_MARK : undefined
}

function markNodes(nodes: readonly XNode[], marking: Marking): XNode[] {
  return nodes.flatMap(node => {
    const name = nameOf(node)
    if (name === undefined) return [node]
    if (name === 'mc:Fallback') return []
    if (name === 'w:r') return markRun(node, marking)
    if (name === 'w:fldSimple') {
      const instruction = attrsOf(node)['w:instr'] ?? ''
      const mark = markOf(instruction)
      if (!mark && marking.keepsOthers) return [node]
      const rPr = childrenOf(node)
        .map(run => findChild(run, 'w:rPr'))
        .find(format => format !== undefined)
      return mark ? markedRuns(mark, { instruction, rPr }, marking) : markNodes(childrenOf(node), marking)
    }
    return [{ ...node, [name]: markNodes(childrenOf(node), marking) }]
  })
}

/** A run may hold a field's marks, its instruction and its result all together. */
function markRun(run: XNode, marking: Marking): XNode[] {
  const rPr = findChild(run, 'w:rPr')
  const pieces: XNode[] = []
  let content: XNode[] = []
  const endPiece = (): void => {
    if (content.length > 0) pieces.push({ ...run, 'w:r': rPr ? [rPr, ...content] : content })
    content = []
  }
  for (const child of childrenOf(run)) {
    if (child === rPr) continue
    const isShown = marking.open.every(field => field.isSeparated && !field.mark)
    const isInKept = marking.open[0]?.isKept === true
    if (isInKept) content.push(child)
    if ('w:fldChar' in child) {
      const type = attrsOf(child)['w:fldCharType']
      const field = marking.fields.get(child)
      if (field) {
        const isKept = marking.keepsOthers && !field.mark && marking.open.length === 0
        endPiece()
        if (isKept) content.push(child)
        if (field.mark && isShown && !isInKept) pieces.push(...markedRuns(field.mark, field, marking))
        marking.open.push({ mark: field.mark, isSeparated: false, isKept })
      } else if (type === 'separate' && marking.open.length > 0) marking.open.at(-1)!.isSeparated = true
      else if (type === 'end') marking.open.pop()
    } else if (isInKept || 'w:instrText' in child || !isShown) continue
    else if ('w:pgNum' in child) content.push(markText(PAGE_MARK, marking))
    else content.push(...markNodes([child], marking))
  }
  endPiece()
  return pieces
}

/** Where the paragraph is edited, a field that says how the number is written goes on saying so. */
function markedRuns(mark: string, { instruction, rPr }: Field, marking: Marking): XNode[] {
  const run = (content: XNode): XNode => ({ 'w:r': rPr ? [rPr, content] : [content] })
  const shown = run(markText(mark, marking))
  if (!marking.keepsOthers || PLAIN_NUMBER.test(instruction)) return [shown]
  const char = (type: string): XNode => run({ 'w:fldChar': [], ':@': { 'w:fldCharType': type } })
  return [char('begin'), run({ 'w:instrText': [{ '#text': instruction }] }), char('separate'), shown, char('end')]
}

function markText(mark: string, marking: Marking): XNode {
  if (mark === PAGE_MARK) marking.hasPageNumber = true
  return { 'w:t': [{ '#text': mark }] }
}
