// The parts of footnotes and endnotes: read as plain text with formats, and written so that unchanged notes keep their XML.

import type { ZipArchive } from '../../files/zip'
import { MATH_NS, R_NS, W_NS, XML_DECLARATION } from '../../office-graphics/package'
import { escapeXmlText } from '../../office-graphics/xml'
import {
  element,
  elementsOf,
  filledElement,
  firstElement,
  hasTag,
  openTag,
  rawAttr,
  readAttr,
  rootStartTag,
  startTagOf,
  wholeAttr,
} from '../../office-graphics/markup'
import { rawBool } from '../markup/on-off'
import { plainFormatXml, sizeXml, valued } from '../markup/valued-elements'
import { present, presentOrNone, type NoteRecord, type NoteRun, type NoteSpacing } from '../model'
import { itemText, patchParagraphTexts, decodedTextOf, withLeadingRuns } from './item-text'

export type NoteKind = 'footnote' | 'endnote'

/**
 * Reading looks nowhere else; `moveToUsualPaths` brings parts stored under other names here where
 * it can.
 */
export const NOTE_PART_PATH: Record<NoteKind, string> = { footnote: 'word/footnotes.xml', endnote: 'word/endnotes.xml' }

const NOTE_NS = { 'xmlns:w': W_NS, 'xmlns:r': R_NS }
/**
 * Under the rule "auto", `w:line` counts in 240ths of a line, so 240 is single spacing. Separators
 * and new notes with rich paragraphs get this; new notes from plain text get no `w:pPr`.
 */
const SINGLE_SPACING = element('w:pPr', {}, element('w:spacing', { 'w:after': '0', 'w:line': '240', 'w:lineRule': 'auto' }))
const SUPERSCRIPT = valued('w:vertAlign', 'superscript')

export async function parseNotesPart(zip: ZipArchive, kind: NoteKind): Promise<NoteRecord[]> {
  const xml = await zip.text(NOTE_PART_PATH[kind])
  return xml === undefined ? [] : parseNotesXml(xml, kind)
}

/**
 * Separators and entries without an id are left out, so the records hold only real notes, in the
 * order of the part.
 */
export function parseNotesXml(xml: string, kind: NoteKind): NoteRecord[] {
  return noteEntriesOf(xml, kind).map(({ id, text, xml: entry }) =>
    present({
      id,
      text,
      richParas: noteRichParas(entry),
      styleId: readAttr(firstElement(entry, 'w:pStyle'), 'w:val'),
      spacing: noteDirectSpacing(entry),
    }),
  )
}

/** `notes` is the complete list: notes of the part that it lacks go. Only a changed `text` changes a note. */
export function buildNotesXml(kind: NoteKind, notes: readonly NoteRecord[], current: string | undefined): string {
  // If two stored notes share an id, the later one is used.
  const entries = new Map(noteEntriesOf(current ?? '', kind).map(entry => [entry.id, entry]))
  const written = notes.map(note => {
    const old = entries.get(note.id)?.xml
    // A patch is refused when, for instance, the number of paragraphs changes. The note is then
    // built anew from its record, as a new one is, and its old XML is lost.
    return (old && patchParagraphTexts(old, note.text, true)) ?? noteEntryXml(kind, note)
  })
  // Stored separators are kept as they are but always come before the notes. A part without any
  // gets the default pair.
  const structural = elementsOf(current ?? '', `w:${kind}`).filter(isStructural)
  const content = (structural.length > 0 ? structural : separatorEntries(kind)).concat(written)
  return `${XML_DECLARATION}\n${rootStartTag(current, `w:${kind}s`, NOTE_NS)}${content.join('')}</w:${kind}s>`
}

/**
 * The part with other contents of its notes: elements, or null for a note that goes. A note that it lacks is added. All others stay as
 * they are.
 */
export function editNotesXml(kind: NoteKind, edits: ReadonlyMap<string, string | null>, current: string | undefined): string {
  const entryXml = (id: string, content: string): string => element(`w:${kind}`, { 'w:id': id }, withReference(kind, content))
  const stored = elementsOf(current ?? '', `w:${kind}`)
  // Separators and entries without an id give an empty string, so an edit under a real id can't
  // replace them.
  const idOf = (entry: string): string => (isNote(entry) && readAttr(startTagOf(entry), 'w:id')) || ''
  const entries = stored.map(entry => {
    // `undefined` means no edit and null means removal, so the two must stay apart.
    const content = edits.get(idOf(entry))
    return content === undefined
      ? entry
      : content === null
        ? ''
        : openTag(startTagOf(entry)) + withReference(kind, content, entry) + `</w:${kind}>`
  })
  // Stored ids have already been handled above. Without this check an edited note would be written
  // twice.
  const known = new Set(stored.map(idOf))
  const added = Array.from(edits, ([id, content]) => (known.has(id) || content === null ? '' : entryXml(id, content)))
  const content = (stored.length > 0 ? entries : separatorEntries(kind)).concat(added).join('')
  // XML that uses an undeclared prefix is not well-formed for namespaces, so the root must declare
  // those that the new contents bring along.
  const needed = { ...(content.includes('<m:') && { 'xmlns:m': MATH_NS }), ...(/\sr:(?:id|embed)=/.test(content) && { 'xmlns:r': R_NS }) }
  return `${XML_DECLARATION}\n${rootStartTag(current, `w:${kind}s`, NOTE_NS, needed)}${content}</w:${kind}s>`
}

/** A note begins with its own number, which is no part of its text. */
function withReference(kind: NoteKind, content: string, old = ''): string {
  const isReference = (xml: string): boolean => hasTag(xml, `w:${kind}Ref`)
  // Contents that already have the mark stay as they are, so a note never gets a second one here.
  if (isReference(content)) return content
  const own = elementsOf(old, 'w:r').find(isReference)
  // A stored note without an automatic mark doesn't gain one; only an added note, for which `old`
  // is empty, does.
  if (old && !own) return content
  // Some writers put the note's text into the same run.
  const size = firstElement(firstElement(firstElement(content, 'w:r') ?? '', 'w:rPr') ?? '', 'w:sz') ?? ''
  // Only the start tag and the format of the old run are taken. Copying the whole run could bring
  // the note's old text back beside the new.
  const [tag, format] = own
    ? [openTag(startTagOf(own)), firstElement(own, 'w:rPr') ?? '']
    : ['<w:r>', `<w:rPr>${size}${SUPERSCRIPT}</w:rPr>`]
  return withLeadingRuns(content, `${tag}${format}<w:${kind}Ref/></w:r>`)
}

interface NoteEntry {
  id: string
  text: string
  xml: string
}

function noteEntriesOf(xml: string, kind: NoteKind): NoteEntry[] {
  return elementsOf(xml, `w:${kind}`).flatMap(entry => {
    const id = readAttr(startTagOf(entry), 'w:id')
    // Id "0" is a non-empty string and passes; only a missing or empty id is dropped.
    if (!id || isStructural(entry)) return []
    return [{ id, text: itemText(entry, true), xml: entry }]
  })
}

export function isNote(entry: string): boolean {
  return !isStructural(entry)
}

/** Separators and notices, which every part of notes has beside the notes. */
function isStructural(entry: string): boolean {
  // An entry without a type is an ordinary note.
  return (rawAttr(startTagOf(entry), 'w:type') ?? 'normal') !== 'normal'
}

/** Nothing when no run has a format: the plain text says it all. */
function noteRichParas(entry: string): NoteRun[][] | undefined {
  // A paragraph without text stays as an empty list, so the lists still match the paragraphs.
  const paragraphs = elementsOf(entry, 'w:p').map(paragraph =>
    elementsOf(paragraph, 'w:r').flatMap(run => {
      const text = decodedTextOf(run)
      return text ? [{ text, ...noteRunFormat(run) }] : []
    }),
  )
  // Drops the blank behind the mark as `itemText` does, so that the rich text agrees with `text`.
  // A first run that held nothing else goes: " " and "plain " become just "plain ".
  const first = paragraphs[0]?.[0]
  if (first) {
    first.text = first.text.trimStart()
    if (!first.text) paragraphs[0]!.shift()
  }
  // Each run has its `text`, so a second key means a format. This relies on formats that are off
  // being absent, not false.
  return paragraphs.flat().some(run => Object.keys(run).length > 1) ? paragraphs : undefined
}

function noteRunFormat(run: string): Omit<NoteRun, 'text'> {
  const properties = firstElement(run, 'w:rPr') ?? ''
  const property = (name: string): string | undefined => firstElement(properties, name)
  // False becomes `undefined`, or a format switched off would count as one.
  const isOn = (name: string): true | undefined => rawBool(property(name)) || undefined
  const color = rawAttr(property('w:color'), 'w:val')
  // Colours that aren't six hex digits, such as "auto", are left out, and full capitals win over
  // small ones.
  return present({
    bold: isOn('w:b'),
    italic: isOn('w:i'),
    underline: !['', 'none'].includes(rawAttr(property('w:u'), 'w:val') ?? '') || undefined,
    strike: isOn('w:strike'),
    color: color && /^[0-9a-f]{6}$/i.test(color) ? color.toUpperCase() : undefined,
    sizeHalfPoints: wholeAttr(property('w:sz'), 'w:val'),
    caps: isOn('w:caps') ? 'all' : isOn('w:smallCaps') && 'small',
  })
}

function noteDirectSpacing(entry: string): NoteSpacing | undefined {
  const spacing = firstElement(firstElement(entry, 'w:pPr') ?? '', 'w:spacing')
  const lineRawTwips = wholeAttr(spacing, 'w:line')
  // A line height without a known rule is read as "auto": 240 alone gives 240 and "auto". The rule
  // is left out below when there is no line height.
  const lineRule = (['atLeast', 'exact'] as const).find(rule => rule === rawAttr(spacing, 'w:lineRule')) ?? 'auto'
  return presentOrNone<NoteSpacing>({
    beforeTwips: wholeAttr(spacing, 'w:before'),
    afterTwips: wholeAttr(spacing, 'w:after'),
    lineRawTwips,
    lineRule: lineRawTwips === undefined ? undefined : lineRule,
  })
}

/**
 * The names serve both as the entry's type and as the element in its run. Ids -1 and 0 are taken
 * here, so a note must not use them.
 */
function separatorEntries(kind: NoteKind): string[] {
  return [
    ['separator', '-1'],
    ['continuationSeparator', '0'],
  ].map(([type, id]) =>
    element(`w:${kind}`, { 'w:type': type, 'w:id': id }, element('w:p', {}, `${SINGLE_SPACING}<w:r><w:${type}/></w:r>`)),
  )
}

function noteEntryXml(kind: NoteKind, note: NoteRecord): string {
  // Rich paragraphs win over `text`; an empty list falls back to it, with one paragraph for each
  // line.
  const paragraphs = note.richParas?.length
    ? note.richParas.map((runs, index) => {
        // The mark takes the size of the first run, if the paragraph has one, so that it fits the
        // text behind it.
        const size = sizeXml(runs[0]?.sizeHalfPoints)
        return SINGLE_SPACING + (index === 0 ? referenceRuns(kind, size) : '') + runs.map(noteRunXml).join('')
      })
    : note.text.split('\n').map((line, index) => (index === 0 ? referenceRuns(kind, '') : '') + (line ? noteRunXml({ text: line }) : ''))
  return element(`w:${kind}`, { 'w:id': note.id }, paragraphs.map(content => element('w:p', {}, content)).join(''))
}

/** The note's mark and the blank behind it. */
function referenceRuns(kind: NoteKind, size: string): string {
  // The blank has the size but not the superscript. Reading trims it off again, so it never
  // becomes part of the note's text.
  return `<w:r><w:rPr>${size}${SUPERSCRIPT}</w:rPr><w:${kind}Ref/></w:r>${textRun(' ', size)}`
}

function noteRunXml(run: NoteRun): string {
  const { text, font, fontAscii } = run
  const fonts = fontAscii || font ? element('w:rFonts', { 'w:ascii': fontAscii, 'w:hAnsi': fontAscii, 'w:eastAsia': font }) : ''
  return textRun(text, fonts + plainFormatXml(run))
}

function textRun(text: string, properties: string): string {
  // Without `xml:space="preserve"`, word processors may drop blanks at the ends of a text, and the
  // one behind the mark is nothing else.
  return `<w:r>${filledElement('w:rPr', properties)}<w:t xml:space="preserve">${escapeXmlText(text)}</w:t></w:r>`
}
