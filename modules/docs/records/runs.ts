// The content of a paragraph: the engine's runs as the editor's text with marks, and back. What stands in a line without being
// text, such as a picture, a note's number or a field, is one piece that keeps its run whole.

import { Fragment, type Mark, type Node, type Schema } from 'prosemirror-model'
import { PAGE_MARK, TOTAL_PAGES_MARK, tableOf } from '../../../common'
import type { CharacterFormat, DocRun, DrawingDisplay } from '../../../main/docx'
import type { BoxEdit } from './boxes'

export interface ShownRun extends DocRun {
  /** What is drawn in the place of a run that keeps its XML. */
  drawing?: DrawingDisplay & { edit?: BoxEdit }
}

/** What a run can have beside its text and its format; all else is format. */
const OWN_FIELDS = [
  'image',
  'xeTerm',
  'refField',
  'refInstr',
  'instrField',
  'fldBeginXml',
  'fieldXml',
  'noteRef',
  'ruby',
  'math',
  'rangeMarkXml',
  'drawing',
] as const satisfies (keyof ShownRun)[]
const MARKED_FIELDS = ['controls', 'link', 'commentIds', 'ins', 'del'] as const satisfies (keyof DocRun)[]

export type PieceFields = Partial<Pick<ShownRun, (typeof OWN_FIELDS)[number]>> & { text: string }

/** Whatever is an element of its own among the letters. */
export const CHARACTERS_ALONE = new RegExp(`([\\t\\n\\f\\v${PAGE_MARK}${TOTAL_PAGES_MARK}])`)
const BREAKS = tableOf({ '\n': 'line', '\f': 'page', '\v': 'column' })
const CHARACTERS: Record<string, string> = { line: '\n', page: '\f', column: '\v' }

/** How text with these marks looks, as far as it says so itself. */
export function formatOf(marks: readonly Mark[]): CharacterFormat {
  return (marks.find(mark => mark.type.name === 'format')?.attrs.format as CharacterFormat | undefined) ?? {}
}

/** The characters that stand for the number of the page and that of all pages. */
export function isPageNumber(text: string): boolean {
  return text === PAGE_MARK || text === TOTAL_PAGES_MARK
}

/** What stands where nothing is filled in: without any width nobody could find it. */
export const BLANKS = '\u2002'.repeat(5)

/** Such as the end of a field: it takes no room in its line. */
export function isUnseen(fields: PieceFields): boolean {
  const { text, image, drawing, math, noteRef, ruby, rangeMarkXml = '' } = fields
  if (text !== '' || asksForText(fields)) return false
  return !(image ?? drawing ?? math ?? noteRef ?? ruby) && !/<w:(?:foot|end)noteRef[\s/>]/.test(rangeMarkXml)
}

/** A field of a form, which is pressed to fill it in. */
export function asksForText({ fieldXml }: PieceFields): boolean {
  return fieldXml?.includes('<w:textInput') === true
}

/** The piece takes no room in its line either. */
export function isOffLine({ image, drawing }: PieceFields): boolean {
  if (drawing) return drawing.textboxes?.every(({ floating }) => floating) === true
  return image?.wrap === 'front' || image?.wrap === 'behind'
}

export function contentOf(runs: readonly ShownRun[], schema: Schema): Fragment {
  const nodes: Node[] = []
  for (const run of runs) {
    const marks = marksOf(run, schema)
    const own = pick(run, OWN_FIELDS)
    if (Object.keys(own).length > 0) {
      nodes.push(schema.node('piece', { fields: { ...own, text: run.text } satisfies PieceFields }, undefined, marks))
      continue
    }
    for (const text of run.text.split(CHARACTERS_ALONE)) {
      if (isPageNumber(text)) nodes.push(schema.node('piece', { fields: { text } satisfies PieceFields }, undefined, marks))
      else if (text === '\t') nodes.push(schema.node('tab', null, undefined, marks))
      else if (BREAKS[text]) nodes.push(schema.node('break', { kind: BREAKS[text] }, undefined, marks))
      else if (text) nodes.push(schema.text(text, marks))
    }
  }
  return Fragment.fromArray(nodes)
}

/** Neighbours with the same marks become one run, as the engine reads them. */
export function runsOf(content: Fragment): DocRun[] {
  const runs: DocRun[] = []
  let last: readonly Mark[] | undefined
  content.forEach(node => {
    const { marks } = node
    if (node.type.name === 'piece') {
      runs.push({ ...fieldsOf(marks), ...(node.attrs.fields as PieceFields) })
      last = undefined
      return
    }
    const text = node.isText ? node.text! : node.type.name === 'tab' ? '\t' : CHARACTERS[node.attrs.kind as string]!
    if (last && sameMarks(last, marks)) runs.at(-1)!.text += text
    else runs.push({ ...fieldsOf(marks), text })
    last = marks
  })
  return runs
}

function marksOf(run: ShownRun, schema: Schema): Mark[] {
  const { controls, link, commentIds, ins, del } = run
  const { text: _, ...rest } = run
  const format: CharacterFormat = omit(rest, [...OWN_FIELDS, ...MARKED_FIELDS])
  return [
    ...(controls ? [schema.mark('control', { controls })] : []),
    ...(link ? [schema.mark('link', { link })] : []),
    ...(commentIds?.length ? [schema.mark('comment', { ids: commentIds })] : []),
    ...(ins ? [schema.mark('inserted', { change: ins })] : []),
    ...(del ? [schema.mark('deleted', { change: del })] : []),
    ...(Object.keys(format).length > 0 ? [schema.mark('format', { format })] : []),
  ]
}

function fieldsOf(marks: readonly Mark[]): Partial<DocRun> {
  const fields: Partial<DocRun> = {}
  for (const { type, attrs } of marks) {
    if (type.name === 'format') Object.assign(fields, attrs.format)
    else if (type.name === 'control') fields.controls = attrs.controls
    else if (type.name === 'link') fields.link = attrs.link
    else if (type.name === 'comment') fields.commentIds = attrs.ids
    else if (type.name === 'inserted') fields.ins = attrs.change
    else if (type.name === 'deleted') fields.del = attrs.change
  }
  return fields
}

function sameMarks(a: readonly Mark[], b: readonly Mark[]): boolean {
  return a === b || (a.length === b.length && a.every((mark, index) => mark.eq(b[index]!)))
}

function pick<Fields extends object, Name extends keyof Fields>(fields: Fields, names: readonly Name[]): Partial<Pick<Fields, Name>> {
  const picked: Partial<Pick<Fields, Name>> = {}
  for (const name of names) if (fields[name] !== undefined) picked[name] = fields[name]
  return picked
}

function omit<Fields extends object>(fields: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name))) as Fields
}
