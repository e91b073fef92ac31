// The content of one paragraph as runs: text with its format, and what is shown in line with it.

import {
  attrsOf,
  childrenOf,
  childrenThroughSdt,
  decodeXmlEntities,
  findChild,
  findChildren,
  nameOf,
  serializeXNode,
  textOf,
  type XNode,
} from '../../../office-graphics/xml'
import { present, tableOf, type DocRun, type InlineControl, type RevisionInfo, type RunContext, type RunLink } from '../../model'
import { RECORDS_OF } from '../../parts/paragraph-mark'
import { characterFormatOf, type ParagraphDefaults } from '../formats/character-format'
import { defaultParaVanish } from '../formats/hidden-style'
import { valOf } from '../formats/property-values'
import { revisionInfoOf } from '../formats/revision-marks'
import { elementContents } from '../text/element-text'
import { isBlank } from '../text/visible-text'
import { breakCharacterOf, buildRun, type RunScope } from './build-run'
import { addLoneComment, closeComment, commentsOver, coverRun, openComment, type CommentsOverRuns } from './comments-over-runs'
import { mergeRuns } from './merge-runs'
import { addInstruction, isShown, passFieldMark, withFieldBegin, type OpenField } from './open-field'
import { fieldsOf, liftChange, type ParagraphFields } from './paragraph-fields'
import { fieldRuns, formatOf } from './run-fields'
import { drawingsOf, hasOwnMark, isMoreThanText, piecesOf } from './run-pieces'

export interface RunOptions {
  /** Pictures become runs too, when the context has their media. */
  withPictures?: boolean
  /** Equations become runs, and phonetic guides keep their XML. */
  withFragments?: boolean
  /** Fields that the system does not know become runs that keep their XML, or have such runs around them. */
  withFields?: boolean
  /** Comments that reach into other paragraphs lie on their runs, too. */
  withWideComments?: boolean
  /** Called for every bookmark mark, with the runs read before it. */
  visitBookmark?(mark: XNode, runs: readonly DocRun[]): void
}

const KEPT_OF_LINKS = ['w:history', 'w:tgtFrame', 'w:docLocation']

/** What encloses the nodes that are being read. */
interface Enclosing {
  link?: RunLink
  ins?: RevisionInfo
  del?: RevisionInfo
  controls?: readonly InlineControl[]
}

interface Reading extends RunScope {
  options: RunOptions
  fields?: ParagraphFields
  runs: DocRun[]
  field?: OpenField
  comments: CommentsOverRuns
}

export function extractRuns(paragraph: XNode, context: RunContext, options: RunOptions = {}): DocRun[] {
  const reading: Reading = {
    context,
    paragraph: paragraphDefaultsOf(paragraph, context),
    withPictures: options.withPictures ?? false,
    options,
    ...(options.withFields && { fields: fieldsOf(paragraph) }),
    runs: [],
    comments: commentsOver(paragraph, options.withWideComments),
  }
  readNodes(reading.fields?.nodes ?? childrenOf(paragraph), {}, reading)
  // A field that ends in a later paragraph: what it shows here is text of this one.
  const runs = mergeRuns([...reading.runs, ...(reading.field?.results ?? [])])
  for (const { text, controls } of runs) for (const control of controls ?? []) control.text += text
  return runs
}

/** The texts of an equation. */
function mathTokens(omml: string): string[] {
  return elementContents(omml, 'm:t').map(decodeXmlEntities)
}

function paragraphDefaultsOf(paragraph: XNode, { styles }: RunContext): ParagraphDefaults {
  const styleId = valOf(findChild(paragraph, 'w:pPr') ?? {}, 'w:pStyle')
  const display = styles.get(styleId ?? '')?.display
  return { rtl: display?.rtl, vanish: styleId === undefined ? defaultParaVanish(styles) : display?.vanish }
}

/** What these say holds for all that they enclose. */
const ENCLOSING = tableOf<(node: XNode, around: Enclosing, context: RunContext) => Enclosing>({
  'w:ins': (node, around) => ({ ...around, ins: revisionInfoOf(node) }),
  'w:moveTo': (node, around) => ({ ...around, ins: revisionInfoOf(node) }),
  'w:del': (node, around) => ({ ...around, del: revisionInfoOf(node) }),
  'w:moveFrom': (node, around) => ({ ...around, del: revisionInfoOf(node) }),
  'w:hyperlink': (node, around, context) => ({ ...around, link: linkOf(node, context) }),
  'w:sdt': (node, around) => ({ ...around, controls: [...(around.controls ?? []), controlOf(node)] }),
  'w:smartTag': (_, around) => around,
  'w:sdtContent': (_, around) => around,
  'w:customXml': (_, around) => around,
})

function readNodes(nodes: readonly XNode[], enclosing: Enclosing, reading: Reading): void {
  for (let at = 0; at < nodes.length; at++) {
    const node = nodes[at]!
    const fieldLength = reading.fields ? keptFieldLength(nodes, at, reading.fields) : 0
    if (fieldLength > 0) {
      addKeptField(nodes.slice(at, at + fieldLength), enclosing, reading)
      at += fieldLength - 1
      continue
    }
    const name = nameOf(node) ?? ''
    const enclose = ENCLOSING[name]
    if (enclose) readNodes(childrenOf(node), enclose(node, enclosing, reading.context), reading)
    else if (name !== 'w:r') readNode(node, name, enclosing, reading)
    else if (isPlainRun(node)) addBuiltRun(node, enclosing, reading)
    else for (const piece of piecesOf(node, reading.withPictures)) readRun(piece, enclosing, reading)
  }
}

/** How many nodes from `at` on are one piece: a whole field, or the marks of one; 0 when none begins there. */
function keptFieldLength(nodes: readonly XNode[], at: number, { marks, pieces }: ParagraphFields): number {
  const first = nodes[at]!
  const last = pieces.get(first)
  let to = at
  if (marks.has(first)) while (to < nodes.length && marks.has(nodes[to]!)) to++
  else if (last) to = nodes.indexOf(last, at) + 1
  else if (nameOf(first) === 'w:fldSimple') to++
  return to - at
}

/** What is neither a run nor around runs. */
function readNode(node: XNode, name: string, enclosing: Enclosing, reading: Reading): void {
  const { options, comments } = reading
  switch (name) {
    case 'm:oMathPara':
      // Equations on lines of their own are one piece.
      if (options.withFragments) addMath(serializeXNode(node), enclosing, reading)
      else readNodes(childrenOf(node), enclosing, reading)
      break
    case 'w:dir':
    case 'w:bdo':
      // Runs say nothing of a direction that is forced on them.
      if (options.withFragments) addKeptField([node], enclosing, reading)
      else readNodes(childrenOf(node), enclosing, reading)
      break
    case 'w:permStart':
    case 'w:permEnd':
      if (options.withFragments) addRun({ text: '', rangeMarkXml: serializeXNode(node) }, enclosing, reading)
      break
    case 'w:fldSimple':
      if (isShown(reading.field)) readNodes(childrenOf(node), enclosing, reading)
      break
    case 'm:oMath':
      if (options.withFragments) addMath(serializeXNode(node), enclosing, reading)
      break
    case 'w:br':
      addRun({ text: breakCharacterOf(node) }, enclosing, reading)
      break
    case 'w:commentRangeStart':
      openComment(comments, node)
      break
    case 'w:commentRangeEnd':
      closeComment(comments, node, reading.runs)
      break
    case 'w:bookmarkStart':
    case 'w:bookmarkEnd':
      options.visitBookmark?.(node, reading.runs)
      break
    default:
  }
}

/** Marks of bookmarks and comments in it are those of the paragraph, which is written with them. */
function addKeptField(nodes: readonly XNode[], enclosing: Enclosing, reading: Reading): void {
  const isMark = (node: XNode): boolean => /^w:(?:bookmark|commentRange)(?:Start|End)$/.test(nameOf(node) ?? '')
  const isStart = (node: XNode): boolean => nameOf(node)!.endsWith('Start')
  const marks = nodes.filter(isMark)
  const field = nodes.filter(node => !isMark(node))
  const inserted = liftChange(field, RECORDS_OF.ins)
  const deleted = liftChange(inserted?.nodes ?? field, RECORDS_OF.del)
  const kept = (deleted ?? inserted)?.nodes ?? field
  readNodes(marks.filter(isStart), enclosing, reading)
  const shown = resultOf(field, reading)
  addRun(
    {
      ...formatOf(shown[0]),
      ...(enclosing.link && { link: enclosing.link }),
      text: shown.map(run => run.text).join(''),
      fieldXml: kept.map(serializeXNode).join(''),
    },
    { ...enclosing, ...(inserted && { ins: inserted.change }), ...(deleted && { del: deleted.change }) },
    reading,
  )
  readNodes(
    marks.filter(mark => !isStart(mark)),
    enclosing,
    reading,
  )
}

/** What is seen of a field. */
function resultOf(field: readonly XNode[], reading: Reading): DocRun[] {
  const alone: Reading = { ...reading, options: {}, fields: undefined, field: undefined, runs: [], comments: commentsOver({}) }
  readNodes(field, {}, alone)
  return [...alone.runs, ...(alone.field?.results ?? [])]
}

/** Most runs hold text alone: nothing else needs to be looked for in them. */
function isPlainRun(run: XNode): boolean {
  return childrenOf(run).every(child => {
    const name = nameOf(child)
    return name === 'w:t' || name === 'w:rPr'
  })
}

function addBuiltRun(run: XNode, enclosing: Enclosing, reading: Reading): void {
  if (!isShown(reading.field)) return
  const built = buildRun(run, enclosing.link, reading)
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
  if (field) addInstruction(field, run)
  if (!isShown(field)) return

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
  if (commentId !== undefined && context.referenceOnlyComments?.has(commentId)) addLoneComment(reading.comments, commentId, runs.at(-1))
  addBuiltRun(run, enclosing, reading)
}

function readFieldMark(run: XNode, type: string | undefined, enclosing: Enclosing, reading: Reading): void {
  const { field } = reading
  if (type === 'begin') reading.field = withFieldBegin(field, run)
  else if (field && passFieldMark(field, type)) {
    reading.field = undefined
    for (const shown of fieldRuns(field)) addRun(shown, enclosing, reading)
  }
}

/** Into the list of runs, or into the result of the field that is open. */
function addRun(run: DocRun, { ins, del, controls }: Enclosing, { field, runs, comments }: Reading): void {
  if (controls) run.controls ??= controls
  if (ins) run.ins ??= ins
  if (del) run.del ??= del
  coverRun(comments, run)
  const list = field ? field.results : runs
  list.push(run)
}

function addMath(omml: string, enclosing: Enclosing, reading: Reading): void {
  if (isShown(reading.field)) addRun({ text: mathTokens(omml).join(''), math: { omml } }, enclosing, reading)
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
  const { 'r:id': rId, 'w:anchor': anchor, 'w:tooltip': tooltip, ...others } = attrsOf(hyperlink)
  const kept = Object.entries(others).filter(([name]) => KEPT_OF_LINKS.includes(name))
  const target = rId === undefined ? '' : (rels.get(rId)?.target ?? '')
  const hasPlace = Boolean(anchor) && !target.includes('#')
  return present<RunLink>({
    href: hasPlace ? `${target}#${anchor}` : target,
    rId: hasPlace ? undefined : rId,
    tooltip: tooltip || undefined,
    isInside: (target === '' && Boolean(anchor)) || undefined,
    attributes: kept.length > 0 ? Object.fromEntries(kept) : undefined,
  })
}

/** The text of the control is added when all runs are known. */
function controlOf(sdt: XNode): InlineControl {
  const properties = childrenOf(sdt).filter(child => nameOf(child) !== 'w:sdtContent')
  return { xml: properties.map(serializeXNode).join(''), text: '' }
}

/** What is filled in, and not text of any length. Without a number nobody could tell later that it has moved into the line. */
const FILLED_IN = ['w14:checkbox', 'w:date', 'w:dropDownList', 'w:comboBox', 'w:showingPlcHdr', 'w:text']

/** Controls that hold one of these parts alone, such as a cell of a form, by that part. */
export function controlsAround(parent: XNode, names: string | readonly string[]): ReadonlyMap<XNode, InlineControl> {
  const found = new Map<XNode, InlineControl>()
  for (const sdt of findChildren(parent, 'w:sdt')) {
    const properties = findChild(sdt, 'w:sdtPr')
    const [part, ...others] = childrenThroughSdt(findChild(sdt, 'w:sdtContent') ?? {}, names)
    const isField = properties && findChild(properties, 'w:id') && FILLED_IN.some(name => findChild(properties, name))
    if (part && others.length === 0 && isField) found.set(part, controlOf(sdt))
  }
  return found
}

function rubyPartText(ruby: XNode, part: 'w:rubyBase' | 'w:rt'): string {
  const runs = findChildren(findChild(ruby, part) ?? {}, 'w:r')
  return runs.flatMap(run => findChildren(run, 'w:t').map(textOf)).join('')
}
