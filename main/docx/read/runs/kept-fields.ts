// Fields that the system does not know, kept as they stand between the text around them.

import { attrsOf, childrenOf, findChild, nameOf, serializeXNode, type XNode } from '../../../office-graphics/xml'
import type { RevisionInfo } from '../../model'
import { revisionInfoOf } from '../formats/revision-marks'
import { parseFragment } from '../text/parse-fragment'
import { onlyNoteReferences, onlyXeFields } from './run-fields'

/** What must not stand in a paragraph whose text is to be edited: its runs would lose it. */
const MORE_THAN_TEXT = /<(?:w:(?:drawing|pict|object|cellIns|cellDel)|m:oMath|mc:|c:chart|cx:chart)[\s\w:/>]/

const REVISED_CELLS = /<w:cell(?:Ins|Del)[\s/>]/

/** A drawing may be kept as a piece of the text. */
export function isTextWithFields(paragraph: XNode, xml: string, hasDrawing = false): boolean {
  return !(hasDrawing ? REVISED_CELLS : MORE_THAN_TEXT).test(xml) && isBalanced(childrenOf(paragraph))
}

/** Whether every field of the paragraph begins and ends among the same nodes, so that it can stand as one piece. */
export function holdsWholeFields(paragraphXml: string): boolean {
  const nodes = parseFragment(paragraphXml)
  return nodes.length > 0 && isBalanced(nodes)
}

/** How many nodes from `at` on are an unknown field; 0 when none begins there. */
export function keptFieldLength(nodes: readonly XNode[], at: number): number {
  const first = nodes[at]!
  if (nameOf(first) === 'w:fldSimple') return 1
  if (markOf(first) !== 'begin') return 0
  let open = 0
  for (let next = at; next < nodes.length; next++) {
    const mark = markOf(nodes[next]!)
    if (mark === 'begin') open++
    else if (mark === 'end' && --open === 0) {
      const length = next - at + 1
      const xml = nodes
        .slice(at, at + length)
        .map(serializeXNode)
        .join('')
      return onlyXeFields(xml) || onlyNoteReferences(xml) ? 0 : length
    }
  }
  return 0
}

/** A change of a whole simple field stands inside it. It is read as one around the field, as that of any text. */
export function liftChange(nodes: readonly XNode[], names: readonly string[]): { change: RevisionInfo; nodes: XNode[] } | undefined {
  const changes: RevisionInfo[] = []
  let isWhole = true
  const lift = (inner: readonly XNode[]): XNode[] =>
    inner.flatMap<XNode>(node => {
      const name = nameOf(node)
      if (name === undefined || name === 'w:r') {
        if (name) isWhole = false
        return node
      }
      if (!names.includes(name)) return childrenOf(node).length > 0 ? { ...node, [name]: lift(childrenOf(node)) } : node
      changes.push(revisionInfoOf(node))
      return childrenOf(node)
    })
  const lifted = lift(nodes)
  const [change] = changes
  const isOne = changes.every(({ author, date }) => author === change!.author && date === change!.date)
  return change && isWhole && isOne ? { change, nodes: lifted } : undefined
}

function isBalanced(nodes: readonly XNode[]): boolean {
  let open = 0
  for (const node of nodes) {
    const mark = markOf(node)
    if (mark === 'begin') open++
    else if (mark === 'end' && --open < 0) return false
    if (nameOf(node) !== 'w:r' && !isBalanced(childrenOf(node))) return false
  }
  return open === 0
}

function markOf(node: XNode): string | undefined {
  return nameOf(node) === 'w:r' ? attrsOf(findChild(node, 'w:fldChar') ?? {})['w:fldCharType'] : undefined
}
