// The inline content of a Markdown text as runs of a Word document, with pictures between them.

import type { Token } from 'markdown-it'
import temml from 'temml'
import type { DocRun } from '../../../main/docx'
import { mathMLToOmml } from '../../../main/office-graphics/math'
import { decoded } from '../decoded'

export interface PictureHere {
  picture: string
  text: string
  /** Where the text wants another than the picture's own. */
  widthPx?: number
}

export type Inline = DocRun | PictureHere

export type Format = Pick<
  DocRun,
  'bold' | 'italic' | 'strike' | 'underline' | 'vertAlign' | 'highlight' | 'font' | 'fontAscii' | 'shading' | 'link'
>

export const CODE_FORMAT: Format = { font: 'Consolas', fontAscii: 'Consolas' }

/** Open and done. A box with a tick would be drawn as a picture by many programs; Word's own boxes have crosses too. */
export const TASK_BOXES: readonly string[] = ['☐', '☒']

/** What tags mean, whether they were written as such or as marks. */
const FORMATS: Readonly<Record<string, Format>> = {
  strong: { bold: true },
  b: { bold: true },
  em: { italic: true },
  i: { italic: true },
  s: { strike: true },
  del: { strike: true },
  u: { underline: true },
  ins: { underline: true },
  sup: { vertAlign: 'superscript' },
  sub: { vertAlign: 'subscript' },
  mark: { highlight: 'yellow' },
  code: CODE_FORMAT,
  kbd: CODE_FORMAT,
}
/** Headings have lower ones. */
const FIRST_NOTE_MARK = 1_000_000
const TAG = /^<(\/?)([a-z][a-z\d]*)/i
const UNSEEN_TAG = /^(?:script|style)$/
const OUTSIDE = /^(?:https?|mailto):/i

/** Bookmarks of the new document, by the names that links give them. */
export type Places = ReadonlyMap<string, string>

export function inlineRuns(tokens: readonly Token[], places: Places, base: Format = {}): Inline[] {
  const runs: Inline[] = []
  /** The formats that hold, by the tags that began them. */
  const open: { tag: string; format: Format }[] = []
  const format = (): Format => Object.assign({}, base, ...open.map(entry => entry.format)) as Format
  const begin = (tag: string, own: Format | undefined): void => {
    if (own) open.push({ tag, format: own })
  }
  const end = (tag: string): void => {
    const index = open.findLastIndex(entry => entry.tag === tag)
    if (index >= 0) open.splice(index, 1)
  }

  let isUnseen = false
  for (const token of tokens) {
    const { type, tag, content, nesting } = token
    if (isUnseen && nesting === 0 && type !== 'html_inline') continue
    if (type === 'text') runs.push({ text: content, ...format() })
    else if (type === 'code_inline') runs.push({ text: content, ...format(), ...CODE_FORMAT })
    else if (type === 'softbreak') runs.push({ text: ' ', ...format() })
    else if (type === 'hardbreak') runs.push({ text: '\n', ...format() })
    else if (type === 'image') runs.push({ picture: String(token.attrGet('src')), text: content })
    else if (type === 'formula') runs.push(formulaRun(content, token.markup === '$$'))
    else if (type === 'footnote_ref') runs.push(...noteRuns(token))
    else if (type === 'html_inline') readTag(content)
    else if (nesting === 1) begin(tag, tag === 'a' ? linkTo(String(token.attrGet('href')), places) : FORMATS[tag])
    else if (nesting === -1) end(tag)
  }
  return runs

  function readTag(html: string): void {
    const [, slash, name = ''] = TAG.exec(html) ?? []
    const tag = name.toLowerCase()
    if (UNSEEN_TAG.test(tag)) isUnseen = !slash
    else if (isUnseen) return
    else if (slash) end(tag)
    else if (tag === 'br') runs.push({ text: '\n' })
    else if (tag === 'img') {
      const [width] = /^\d+(?=(?:px)?$)/.exec(attributeOf(html, 'width')) ?? []
      runs.push({ picture: attributeOf(html, 'src'), text: attributeOf(html, 'alt'), ...(Number(width) > 0 && { widthPx: Number(width) }) })
    } else if (tag === 'input') runs.push({ text: /\schecked/i.test(html) ? '☒' : '☐' })
    else begin(tag, tag === 'a' ? linkTo(attributeOf(html, 'href'), places) : FORMATS[tag])
  }
}

export function isSeen(part: Inline): boolean {
  return 'picture' in part || part.text.trim() !== '' || part.math !== undefined || part.noteRef !== undefined
}

/** Notes are numbered from 1 on; lower numbers are those of the separators. */
export function noteId({ meta }: Token): string {
  return String((meta as { id: number }).id + 1)
}

/** What `markRepeats` has found out. */
interface NoteReference {
  isRepeated?: boolean
  isRepeat?: boolean
}

/** A note has one reference in a Word document. Where it is cited again, a field gives its number. */
export function markRepeats(tokens: readonly Token[]): void {
  const first = new Map<string, Token>()
  for (const token of tokens.flatMap(({ children }) => children ?? [])) {
    if (token.type !== 'footnote_ref') continue
    const known = first.get(noteId(token))
    if (known) Object.assign(known.meta as NoteReference, { isRepeated: true })
    else first.set(noteId(token), token)
    Object.assign(token.meta as NoteReference, { isRepeat: known !== undefined })
  }
}

function noteRuns(token: Token): DocRun[] {
  const { isRepeated, isRepeat } = token.meta as NoteReference
  const id = noteId(token)
  const name = `_note${id}`
  if (isRepeat) return [{ text: id, vertAlign: 'superscript', refField: name, refInstr: ` NOTEREF ${name} \\h ` }]
  const reference: DocRun = { text: '', noteRef: { kind: 'footnote', id } }
  if (!isRepeated) return [reference]
  const mark = FIRST_NOTE_MARK + Number(id)
  return [
    { text: '', rangeMarkXml: `<w:bookmarkStart w:id="${mark}" w:name="${name}"/>` },
    reference,
    { text: '', rangeMarkXml: `<w:bookmarkEnd w:id="${mark}"/>` },
  ]
}

/** As it is written when it cannot be typeset. */
export function formulaRun(tex: string, displayMode: boolean): DocRun {
  try {
    const omml = mathMLToOmml(temml.renderToString(tex, { displayMode, throwOnError: true }))
    return { text: '', math: { omml: displayMode ? `<m:oMathPara>${omml}</m:oMathPara>` : omml } }
  } catch {
    return { text: tex, ...CODE_FORMAT }
  }
}

/** Other files have other names and places in the new document. */
function linkTo(address: string, places: Places): Format | undefined {
  if (OUTSIDE.test(address)) return { link: { href: address } }
  const place = address.startsWith('#') && places.get(decoded(address.slice(1)))
  return place ? { link: { href: `#${place}` } } : undefined
}

export function attributeOf(tag: string, name: string): string {
  const [, double, single, bare] = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, 'i').exec(tag) ?? []
  return (double ?? single ?? bare ?? '').replaceAll('&amp;', '&')
}
