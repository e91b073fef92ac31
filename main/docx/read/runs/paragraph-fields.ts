// What becomes of the fields of a paragraph. Those that the system knows are text. Any other is one piece of the text, or, where it holds
// more than words, goes on in another paragraph or was changed in part, two marks with all that it shows between them.

import { attrsOf, childrenOf, collectNodes, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import type { RevisionInfo } from '../../model'
import { RECORDS_OF } from '../../parts/paragraph-mark'
import { revisionInfoOf } from '../formats/revision-marks'
import { instructionIn } from './open-field'
import { isKnownField } from './run-fields'
import { piecesOf } from './run-pieces'

export interface ParagraphFields {
  /** The content of the paragraph, with each mark of a field in a run of its own. */
  nodes: readonly XNode[]
  /** The first run of a field that is one piece, and its last. */
  pieces: ReadonlyMap<XNode, XNode>
  /** Runs that only say where another field begins, what it is, and where it ends. */
  marks: ReadonlySet<XNode>
}

interface OpenField {
  begin: XNode
  /** Those that it begins among, and where. */
  siblings: readonly XNode[]
  at: number
  /** The field's marks and its instruction, with all that is nested there; nothing when that is part of another one's. */
  marks: XNode[] | undefined
  instruction: string
  hasResult: boolean
  /** The field holds others that the system does not know. */
  hasUnknown: boolean
  isRich: boolean
  /** Some tracked change begins in it. */
  isChanged: boolean
}

const RECORDS = Object.values(RECORDS_OF).flat()
const CONTAINERS = new Set([...RECORDS, 'w:hyperlink', 'w:sdt', 'w:sdtContent', 'w:smartTag', 'w:customXml'])
const RICH_NODES = new Set(['m:oMath', 'm:oMathPara'])
const RICH_CONTENT = new Set(['w:drawing', 'w:pict', 'w:object', 'mc:AlternateContent', 'w:footnoteReference', 'w:endnoteReference'])

/** Fields that lie deeper in each other have marks: to look at all as pieces would take too long. */
const MOST_NESTED = 50

export function fieldsOf(paragraph: XNode): ParagraphFields {
  const fields: Fields = { pieces: new Map(), marks: new Set(), open: [], instructing: undefined }
  const given = childrenOf(paragraph)
  if (!holdsField(given)) return { nodes: given, ...fields }
  const nodes = withLoneMarks(given)
  findFields(nodes, fields)
  for (const { marks = [] } of fields.open) for (const mark of marks) fields.marks.add(mark)
  return { nodes, ...fields }
}

/** A change of a whole field stands inside it. It is read as one around the field, as that of any text. */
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

interface Fields {
  pieces: Map<XNode, XNode>
  marks: Set<XNode>
  open: OpenField[]
  /** The outermost of them whose result has not begun. */
  instructing: OpenField | undefined
}

function holdsField(nodes: readonly XNode[]): boolean {
  return nodes.some(node => {
    const name = nameOf(node)
    if (name === 'w:r') return childrenOf(node).some(child => 'w:fldChar' in child || 'w:instrText' in child || 'w:delInstrText' in child)
    return name === 'w:fldSimple' || (name !== undefined && CONTAINERS.has(name) && holdsField(childrenOf(node)))
  })
}

function withLoneMarks(nodes: readonly XNode[]): XNode[] {
  return nodes.flatMap(node => {
    const name = nameOf(node)
    if (name === 'w:r') return findChild(node, 'w:fldChar') ? piecesOf(node, false) : [node]
    if (name === 'w:fldSimple') return isRich(childrenOf(node)) ? complexField(node) : [node]
    return name !== undefined && CONTAINERS.has(name) ? [{ ...node, [name]: withLoneMarks(childrenOf(node)) }] : [node]
  })
}

/** The same field in the form that can have marks around its result. */
function complexField(field: XNode): XNode[] {
  const mark = (type: string): XNode => ({ 'w:r': [{ 'w:fldChar': [], ':@': { 'w:fldCharType': type } }] })
  const instruction = { 'w:r': [{ 'w:instrText': [{ '#text': attrsOf(field)['w:instr'] ?? '' }], ':@': { 'xml:space': 'preserve' } }] }
  return [mark('begin'), instruction, mark('separate'), ...withLoneMarks(childrenOf(field)), mark('end')]
}

function findFields(nodes: readonly XNode[], fields: Fields): void {
  for (const [at, node] of nodes.entries()) {
    const name = nameOf(node)
    const around = fields.open.at(-1)
    if (name === 'w:r') passRun(node, nodes, at, fields)
    else if (name === undefined) continue
    else if (CONTAINERS.has(name)) {
      if (around && RECORDS.includes(name)) around.isChanged = true
      findFields(childrenOf(node), fields)
    } else if (around && RICH_NODES.has(name)) around.isRich = true
    else if (around && name === 'w:fldSimple') around.hasUnknown = true
  }
}

function passRun(run: XNode, siblings: readonly XNode[], at: number, fields: Fields): void {
  const { open } = fields
  const type = attrsOf(findChild(run, 'w:fldChar') ?? {})['w:fldCharType']
  if (type === 'begin') {
    const field: OpenField = {
      begin: run,
      siblings,
      at,
      marks: fields.instructing ? undefined : [],
      instruction: '',
      hasResult: false,
      hasUnknown: false,
      isRich: false,
      isChanged: false,
    }
    open.push(field)
    fields.instructing ??= field
  }
  const field = open.at(-1)
  // One that begins in an earlier paragraph.
  if (!field) {
    if (type !== undefined || findChild(run, 'w:instrText')) fields.marks.add(run)
    return
  }
  fields.instructing?.marks!.push(run)
  if (type === 'separate') {
    field.hasResult = true
    if (fields.instructing === field) fields.instructing = undefined
  } else if (type === 'end') {
    open.pop()
    if (fields.instructing === field) fields.instructing = undefined
    else if (!fields.instructing) field.marks?.push(run)
    endField(field, siblings, at, fields)
  } else if (type === undefined) {
    if (!field.hasResult) field.instruction += instructionIn(run)
    else if (isRichRun(run)) field.isRich = true
  }
}

function endField(field: OpenField, siblings: readonly XNode[], at: number, { open, pieces, marks }: Fields): void {
  const isKnown = !field.hasUnknown && isKnownField(field.instruction, field.begin, field.isRich)
  const around = open.at(-1)
  if (around) {
    around.hasUnknown ||= !isKnown
    around.isRich ||= field.isRich
    around.isChanged ||= field.isChanged
  }
  if (isKnown) return
  const isPiece =
    field.siblings === siblings &&
    !field.isRich &&
    open.length < MOST_NESTED &&
    (!field.isChanged || isChangedAsWhole(siblings.slice(field.at, at + 1)))
  if (isPiece) pieces.set(field.begin, siblings[at]!)
  else for (const mark of field.marks ?? []) marks.add(mark)
}

function isChangedAsWhole(field: readonly XNode[]): boolean {
  let left = field
  for (const names of Object.values(RECORDS_OF)) left = liftChange(left, names)?.nodes ?? left
  return RECORDS.every(name => collectNodes(left, name).length === 0)
}

function isRich(nodes: readonly XNode[]): boolean {
  return nodes.some(node => {
    const name = nameOf(node) ?? ''
    return name === 'w:r' ? isRichRun(node) : RICH_NODES.has(name) || (CONTAINERS.has(name) && isRich(childrenOf(node)))
  })
}

function isRichRun(run: XNode): boolean {
  return childrenOf(run).some(child => RICH_CONTENT.has(nameOf(child)!) || ('w:br' in child && attrsOf(child)['w:type'] === 'page'))
}
