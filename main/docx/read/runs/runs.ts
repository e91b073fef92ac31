// The content of one paragraph as runs: text with its format, and what is shown in line with it.

import {
  attrsOf,
  childrenOf,
  collectNodes,
  decodeXmlEntities,
  findChild,
  findChildren,
  nameOf,
  serializeXNode,
  textOf,
  type XNode,
} from '../../../office-graphics/xml'
import { present, type DocRun, type InlineControl, type RevisionInfo, type RunContext, type RunLink } from '../../model'
import { characterFormatOf, type ParagraphDefaults } from '../formats/character-format'
import { defaultParaVanish } from '../formats/hidden-style'
import { valOf } from '../formats/property-values'
import { revisionInfoOf } from '../formats/revision-marks'
import { elementContents } from '../text/element-text'
import { isBlank } from '../text/visible-text'
import { breakCharacterOf, buildRun, type RunScope } from './build-run'
import { keptFieldLength, liftChange } from './kept-fields'
import { mergeRuns } from './merge-runs'
import { fieldRuns, type ReadField } from './run-fields'
import { drawingsOf, hasOwnMark, isMoreThanText, piecesOf } from './run-pieces'

export interface RunOptions {
  /** Pictures become runs too, when the context has their media. */
  withPictures?: boolean
  /** Equations become runs, and phonetic guides keep their XML. */
  withFragments?: boolean
  /** Fields that the system does not know become runs that keep their XML. */
  withFields?: boolean
  /** Drawings that come with another one for older readers are never read as pictures, which would lose that. */
  withWholeChoices?: boolean
  /** Called for every bookmark mark, with the runs read before it. */
  visitBookmark?(mark: XNode, runs: readonly DocRun[]): void
}

/** What encloses the nodes that are being read. */
interface Enclosing {
  link?: RunLink
  ins?: RevisionInfo
  del?: RevisionInfo
  controls?: readonly InlineControl[]
}

/** The outermost complex field that is open. */
interface OpenField extends ReadField {
  /** For this field and those nested in it: whether its result has begun. */
  separated: boolean[]
  /** How many of them have not come to their result. */
  instructing: number
}

interface Reading extends RunScope {
  root: XNode
  options: RunOptions
  runs: DocRun[]
  field?: OpenField
  /** Comments whose range begins and ends in the paragraph; found when the first begins. */
  completeComments?: ReadonlySet<string>
  openComments: Set<string>
  /** Comments without a range, met before the first run. */
  pendingComments: string[]
}

/** Every run lists the comments over it, so a damaged file must not open thousands at one place. */
const MAX_OPEN_COMMENTS = 100

export function extractRuns(paragraph: XNode, context: RunContext, options: RunOptions = {}): DocRun[] {
  const reading: Reading = {
    root: paragraph,
    context,
    paragraph: paragraphDefaultsOf(paragraph, context),
    withPictures: options.withPictures ?? false,
    options,
    runs: [],
    openComments: new Set(),
    pendingComments: [],
  }
  readNodes(childrenOf(paragraph), {}, reading)
  // A field that ends in a later paragraph: what it shows here is text of this one.
  const runs = mergeRuns([...reading.runs, ...(reading.field?.results ?? [])])
  for (const { text, controls } of runs) for (const control of controls ?? []) control.text += text
  return runs
}

/** The texts of an equation. */
export function mathTokens(omml: string): string[] {
  return elementContents(omml, 'm:t').map(decodeXmlEntities)
}

function paragraphDefaultsOf(paragraph: XNode, { styles }: RunContext): ParagraphDefaults {
  const styleId = valOf(findChild(paragraph, 'w:pPr') ?? {}, 'w:pStyle')
  const display = styles.get(styleId ?? '')?.display
  return { rtl: display?.rtl, vanish: styleId === undefined ? defaultParaVanish(styles) : display?.vanish }
}

function readNodes(nodes: readonly XNode[], enclosing: Enclosing, reading: Reading): void {
  for (let at = 0; at < nodes.length; at++) {
    const node = nodes[at]!
    const fieldLength = reading.options.withFields ? keptFieldLength(nodes, at) : 0
    if (fieldLength > 0) {
      addKeptField(nodes.slice(at, at + fieldLength), enclosing, reading)
      at += fieldLength - 1
      continue
    }
    const name = nameOf(node)
    switch (name) {
      case 'w:r':
        if (isPlainRun(node)) addBuiltRun(node, enclosing, reading)
        else for (const piece of piecesOf(node, reading.withPictures)) readRun(piece, enclosing, reading)
        break
      case 'w:ins':
      case 'w:moveTo':
        readNodes(childrenOf(node), { ...enclosing, ins: revisionInfoOf(node) }, reading)
        break
      case 'w:del':
      case 'w:moveFrom':
        readNodes(childrenOf(node), { ...enclosing, del: revisionInfoOf(node) }, reading)
        break
      case 'w:hyperlink':
        readNodes(childrenOf(node), { ...enclosing, link: linkOf(node, reading.context) }, reading)
        break
      case 'w:sdt':
        readNodes(childrenOf(node), { ...enclosing, controls: [...(enclosing.controls ?? []), controlOf(node)] }, reading)
        break
      case 'w:smartTag':
      case 'w:sdtContent':
      case 'w:customXml':
        readNodes(childrenOf(node), enclosing, reading)
        break
      case 'm:oMathPara':
        // Equations on lines of their own are one piece.
        if (reading.options.withFragments) addMath(serializeXNode(node), enclosing, reading)
        else readNodes(childrenOf(node), enclosing, reading)
        break
      case 'w:dir':
      case 'w:bdo':
        // Runs say nothing of a direction that is forced on them.
        if (reading.options.withFragments) addKeptField([node], enclosing, reading)
        else readNodes(childrenOf(node), enclosing, reading)
        break
      case 'w:permStart':
      case 'w:permEnd':
        if (reading.options.withFragments) addRun({ text: '', rangeMarkXml: serializeXNode(node) }, enclosing, reading)
        break
      case 'w:fldSimple':
        if (!reading.field || showsResult(reading.field)) readNodes(childrenOf(node), enclosing, reading)
        break
      case 'm:oMath':
        if (reading.options.withFragments) addMath(serializeXNode(node), enclosing, reading)
        break
      case 'w:br':
        addRun({ text: breakCharacterOf(node) }, enclosing, reading)
        break
      case 'w:commentRangeStart':
        openComment(node, reading)
        break
      case 'w:commentRangeEnd':
        reading.openComments.delete(attrsOf(node)['w:id'] ?? '')
        break
      case 'w:bookmarkStart':
      case 'w:bookmarkEnd':
        reading.options.visitBookmark?.(node, reading.runs)
        break
      default:
    }
  }
}

/** Marks of bookmarks and comments in it are those of the paragraph, which is written with them. */
function addKeptField(nodes: readonly XNode[], enclosing: Enclosing, reading: Reading): void {
  const isMark = (node: XNode): boolean => /^w:(?:bookmark|commentRange)(?:Start|End)$/.test(nameOf(node) ?? '')
  const isStart = (node: XNode): boolean => nameOf(node)!.endsWith('Start')
  const marks = nodes.filter(isMark)
  const field = nodes.filter(node => !isMark(node))
  const inserted = liftChange(field, ['w:ins', 'w:moveTo'])
  const deleted = liftChange(inserted?.nodes ?? field, ['w:del', 'w:moveFrom'])
  const kept = (deleted ?? inserted)?.nodes ?? field
  readNodes(marks.filter(isStart), enclosing, reading)
  const shown = collectNodes([...nodes], 'w:r').flatMap(run => buildRun(run, enclosing.link, reading) ?? [])
  addRun(
    { ...shown[0], text: shown.map(run => run.text).join(''), fieldXml: kept.map(serializeXNode).join('') },
    { ...enclosing, ...(inserted && { ins: inserted.change }), ...(deleted && { del: deleted.change }) },
    reading,
  )
  readNodes(
    marks.filter(mark => !isStart(mark)),
    enclosing,
    reading,
  )
}

/** Most runs hold text alone: nothing else needs to be looked for in them. */
function isPlainRun(run: XNode): boolean {
  return childrenOf(run).every(child => {
    const name = nameOf(child)
    return name === 'w:t' || name === 'w:rPr'
  })
}

function addBuiltRun(run: XNode, enclosing: Enclosing, reading: Reading): void {
  if (reading.field && !showsResult(reading.field)) return
  const isChoice = reading.options.withWholeChoices && findChild(run, 'mc:AlternateContent') !== undefined
  const built = buildRun(run, enclosing.link, isChoice ? { ...reading, withPictures: false } : reading)
  // Shapes, ink and the like are no part of the text, and stay where they are when it changes.
  const drawings = reading.options.withFragments && !isPlainRun(run) && !built?.image ? drawingsOf(run) : undefined
  if (drawings) addRun({ text: '', rangeMarkXml: serializeXNode(drawings) }, enclosing, reading)
  if (!built) return
  // A tab to the end of the line, and a break that goes below a picture, are more than their characters.
  if (reading.options.withFragments && isMoreThanText(run)) built.fieldXml = serializeXNode(run)
  addRun(built, enclosing, reading)
}

function readRun(run: XNode, enclosing: Enclosing, reading: Reading): void {
  const mark = findChild(run, 'w:fldChar')
  if (mark) {
    readFieldMark(run, attrsOf(mark)['w:fldCharType'], enclosing, reading)
    return
  }
  const { context, field, runs } = reading
  if (field && !field.separated[0]) field.instruction += findChildren(run, 'w:instrText').map(textOf).join('')
  if (field && !showsResult(field)) return

  const ruby = findChild(run, 'w:ruby')
  if (ruby) {
    const text = rubyPartText(ruby, 'w:rubyBase')
    const guide = { rt: rubyPartText(ruby, 'w:rt'), xml: serializeXNode(ruby) }
    if (text) addRun({ text, ...(reading.options.withFragments && { ruby: guide }) }, enclosing, reading)
    return
  }
  if (findChild(run, 'w:footnoteRef') ?? findChild(run, 'w:endnoteRef')) {
    // At the start of its note it is no part of the text, and is always there.
    const isInText = reading.options.withFragments && runs.some(({ text }) => !isBlank(text))
    const format = characterFormatOf(findChild(run, 'w:rPr'), context, reading.paragraph)
    if (isInText) addRun({ ...format, text: '', rangeMarkXml: serializeXNode(run) }, enclosing, reading)
    return
  }
  const noteRef = noteReferenceOf(run)
  if (noteRef) {
    const number = context.noteNumbers.get(`${noteRef.kind}:${noteRef.id}`) ?? '*'
    const mark = noteRef.hasOwnMark ? buildRun(run, undefined, reading)?.text : undefined
    const format = characterFormatOf(findChild(run, 'w:rPr'), context, reading.paragraph)
    addRun({ ...format, text: mark ?? String(number), noteRef }, enclosing, reading)
    return
  }
  const commentId = attrsOf(findChild(run, 'w:commentReference') ?? {})['w:id']
  if (commentId !== undefined && context.referenceOnlyComments?.has(commentId)) {
    const last = runs.at(-1)
    if (last) last.commentIds = sortedIds(last.commentIds, [commentId])
    else reading.pendingComments.push(commentId)
  }
  addBuiltRun(run, enclosing, reading)
}

function readFieldMark(run: XNode, type: string | undefined, enclosing: Enclosing, reading: Reading): void {
  const { field } = reading
  if (type === 'begin') {
    const opened = (reading.field ??= { begin: run, instruction: '', results: [], separated: [], instructing: 0 })
    opened.separated.push(false)
    opened.instructing++
    return
  }
  if (!field) return
  if ((type === 'separate' || type === 'end') && field.separated.pop() === false) field.instructing--
  if (type === 'separate') field.separated.push(true)
  else if (type === 'end') {
    if (field.separated.length > 0) return
    reading.field = undefined
    for (const shown of fieldRuns(field)) addRun(shown, enclosing, reading)
  }
}

function showsResult(field: OpenField): boolean {
  return field.instructing === 0
}

/** Into the list of runs, or into the result of the field that is open. */
function addRun(run: DocRun, { ins, del, controls }: Enclosing, reading: Reading): void {
  const { field, openComments, pendingComments } = reading
  if (controls) run.controls ??= controls
  if (ins) run.ins ??= ins
  if (del) run.del ??= del
  if (openComments.size > 0 || pendingComments.length > 0) {
    run.commentIds = sortedIds(run.commentIds, [...openComments, ...pendingComments])
    reading.pendingComments = []
  }
  ;(field ? field.results : reading.runs).push(run)
}

function addMath(omml: string, enclosing: Enclosing, reading: Reading): void {
  if (!reading.field || showsResult(reading.field)) addRun({ text: mathTokens(omml).join(''), math: { omml } }, enclosing, reading)
}

function noteReferenceOf(run: XNode): DocRun['noteRef'] {
  for (const kind of ['footnote', 'endnote'] as const) {
    const reference = findChild(run, `w:${kind}Reference`) ?? {}
    const id = attrsOf(reference)['w:id']
    if (id !== undefined) return { kind, id, ...(hasOwnMark(reference) && { hasOwnMark: true }) }
  }
  return undefined
}

/** An address with a place in it is new to the package, so the id of its relationship would lead to the wrong place. */
function linkOf(hyperlink: XNode, { rels }: RunContext): RunLink {
  const { 'r:id': rId, 'w:anchor': anchor, 'w:tooltip': tooltip } = attrsOf(hyperlink)
  const target = rId === undefined ? '' : (rels.get(rId)?.target ?? '')
  const hasPlace = Boolean(anchor) && !target.includes('#')
  return present<RunLink>({
    href: hasPlace ? `${target}#${anchor}` : target,
    rId: hasPlace ? undefined : rId,
    tooltip: tooltip || undefined,
    isInside: (target === '' && Boolean(anchor)) || undefined,
  })
}

/** Its text is added when all runs are known. */
function controlOf(sdt: XNode): InlineControl {
  const properties = childrenOf(sdt).filter(child => nameOf(child) !== 'w:sdtContent')
  return { xml: properties.map(serializeXNode).join(''), text: '' }
}

function rubyPartText(ruby: XNode, part: 'w:rubyBase' | 'w:rt'): string {
  const runs = findChildren(findChild(ruby, part) ?? {}, 'w:r')
  return runs.flatMap(run => findChildren(run, 'w:t').map(textOf)).join('')
}

function openComment(start: XNode, reading: Reading): void {
  reading.completeComments ??= completeCommentsOf(reading.root)
  const id = attrsOf(start)['w:id']
  if (id !== undefined && reading.completeComments.has(id) && reading.openComments.size < MAX_OPEN_COMMENTS) reading.openComments.add(id)
}

/** Ranges that begin or end in another paragraph are told by the block. */
function completeCommentsOf(root: XNode): Set<string> {
  const idsOf = (name: string): string[] => collectNodes([root], name).flatMap(mark => attrsOf(mark)['w:id'] ?? [])
  const ends = new Set(idsOf('w:commentRangeEnd'))
  return new Set(idsOf('w:commentRangeStart').filter(id => ends.has(id)))
}

function sortedIds(ids: readonly string[] | undefined, added: readonly string[]): string[] {
  return [...new Set([...(ids ?? []), ...added])].toSorted()
}
