// Speaker notes as plain text: one line for each paragraph of the notes page, and one for each line break in it.

import {
  addChildren,
  editChild,
  element,
  elementsOf,
  findElements,
  firstElement,
  firstTag,
  hasTag,
  intAttr,
  rawAttr,
  startTags,
  withEditedText,
  withoutElements,
  type TextPiece,
} from '../../office-graphics/markup'
import {
  THEME_CONTENT_TYPE,
  newRelationshipsPart,
  parseRelationships,
  relationshipKind,
  relsPathFor,
  resolveRelTarget,
} from '../../office-graphics/package'
import { applySplices, decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { PRESENTATION_PATH, type OpenedDeck, type PackageArchive } from '../model'
import { retargeted } from './bundles/part-bundles'
import { rectangleXml } from './new-elements/placed'
import { addNumberedPart, presentationType, relatePart } from './parts'
import { PRESENTATION_ORDER, editPresentation } from './presentation'
import { COLOUR_MAP, slidePartXml } from './slides/new-slides'
import { BODY_ORDER } from './text/text-body'

const IMAGE_SP =
  '<p:sp><p:nvSpPr><p:cNvPr id="2" name="Slide Image Placeholder"/><p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr>' +
  '<p:nvPr><p:ph type="sldImg"/></p:nvPr></p:nvSpPr><p:spPr/></p:sp>'

const NOTES_STYLE =
  '<p:notesStyle><a:lvl1pPr algn="l"><a:defRPr sz="1200" kern="1200"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill>' +
  '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/></a:defRPr></a:lvl1pPr></p:notesStyle>'

/** Without empty lines at the end. */
export function getSlideNotes(archive: PackageArchive, slidePath: string): string {
  const xml = archive.readText(notesPathForSlide(archive, slidePath) ?? '') ?? ''
  const lines = elementsOf(bodyOf(xml)?.text ?? '', 'a:p').flatMap(linesOf)
  return lines.join('\n').replace(/\n+$/, '')
}

/** Paragraphs that the text still has keep their look. False without a slide. */
export function setSlideNotes({ deck, archive }: OpenedDeck, slideIndex: number, text: string): boolean {
  const slide = deck.slides[slideIndex]
  if (!slide) return false
  // Whoever has only looked at the notes changes nothing.
  if (text === getSlideNotes(archive, slide.path)) return true
  const master = ensureNotesMaster(archive)
  const path = notesPathForSlide(archive, slide.path) ?? createNotesSlide(archive, slide.path, master)
  const xml = archive.readText(path)
  if (xml === null) return false
  const body = bodyOf(xml)
  const shapes = findElements(xml, 'p:spTree')[0]
  if (body) {
    const insert = editChild(body.text, ['p:nvSpPr', 'p:spPr', 'p:style', 'p:txBody'], 'p:txBody', old => withLines(old, text.split('\n')))
    archive.writeText(path, applySplices(xml, [{ from: body.from, to: body.to, insert }]))
  } else if (shapes) {
    const id = startTags(xml, 'p:cNvPr').reduce((highest, tag) => Math.max(highest, Number(rawAttr(tag, 'id')) || 0), 1) + 1
    const insert = bodySpXml(id, withLines(undefined, text.split('\n')))
    archive.writeText(path, applySplices(xml, [{ from: shapes.contentTo, to: shapes.contentTo, insert }]))
  }
  return body !== undefined || shapes !== undefined
}

export function notesPathForSlide(archive: PackageArchive, slidePath: string): string | undefined {
  const notes = [...archive.readRels(slidePath).values()].find(({ type }) => relationshipKind(type) === 'notesSlide')
  const path = notes && resolveRelTarget(slidePath, notes.target)
  return path !== undefined && archive.has(path) ? path : undefined
}

/** For a copy of the slide in the same presentation. */
export function copySlideNotes(archive: PackageArchive, slidePath: string, copyPath: string): void {
  const notes = notesPathForSlide(archive, slidePath)
  if (notes === undefined) return
  const type = presentationType('notesSlide')
  const copy = addNumberedPart(archive, 'ppt/notesSlides/notesSlide', '.xml', archive.readBytes(notes)!, type)
  const rels = parseRelationships(archive.readText(relsPathFor(notes)) ?? '')
  const own = rels.map(relationship => retargeted(relationship, notes, copy, new Map([[slidePath, copyPath]])))
  archive.writeText(relsPathFor(copy), newRelationshipsPart(own))
  relatePart(archive, copyPath, 'notesSlide', copy)
}

function bodyOf(xml: string): { from: number; to: number; text: string } | undefined {
  const shapes = findElements(xml, 'p:sp').map(({ from, to }) => ({ from, to, text: xml.slice(from, to) }))
  return shapes.find(({ text }) => startTags(text, 'p:ph').some(tag => rawAttr(tag, 'type') === 'body'))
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

function linesOf(paragraph: string): string[] {
  return piecesOf(paragraph)
    .map(({ text }) => text)
    .join('')
    .split('\n')
}

function withLines(txBody: string | undefined, lines: readonly string[]): string {
  const old = elementsOf(txBody ?? '', 'a:p').map(xml => ({ xml, lines: linesOf(xml) }))
  const body = withoutElements(txBody ?? '<p:txBody><a:bodyPr/><a:lstStyle/></p:txBody>', 'a:p')
  return addChildren(body, BODY_ORDER, 'a:p', paragraphsXml(old, lines).join(''))
}

interface OldParagraph {
  xml: string
  lines: readonly string[]
}

/**
 * Paragraphs at the start and the end that did not change stay. Between them, as many lines as before stand in as many paragraphs, and
 * letters that stay keep their look.
 */
function paragraphsXml(old: readonly OldParagraph[], lines: readonly string[]): string[] {
  const rest = [...lines]
  const changed = [...old]
  const isNext = (paragraph: OldParagraph | undefined, next: readonly string[]): boolean =>
    paragraph !== undefined && next.length === paragraph.lines.length && next.every((line, index) => line === paragraph.lines[index])
  const before: string[] = []
  while (isNext(changed[0], rest.slice(0, changed[0]?.lines.length))) {
    rest.splice(0, changed[0]!.lines.length)
    before.push(changed.shift()!.xml)
  }
  const after: string[] = []
  while (isNext(changed.at(-1), rest.slice(-(changed.at(-1)?.lines.length ?? 0)))) {
    rest.splice(-changed.at(-1)!.lines.length)
    after.unshift(changed.pop()!.xml)
  }
  const isSameCount = changed.reduce((count, paragraph) => count + paragraph.lines.length, 0) === rest.length
  const counts = isSameCount ? changed.map(paragraph => paragraph.lines.length) : rest.map(() => 1)
  const between = counts.map((count, at) => paragraphXml(rest.splice(0, count), changed[at] ?? changed.at(-1)))
  return [...before, ...between, ...after]
}

function paragraphXml(lines: readonly string[], old?: OldParagraph): string {
  const write = (text: string): string => `<a:t>${escapeXmlText(text)}</a:t>`
  const edited = old && withEditedText(old.xml, piecesOf(old.xml), lines.join('\n'), write)
  if (edited !== undefined) return edited
  const runs = lines.map(line => (line === '' ? '' : `<a:r><a:rPr dirty="0"/><a:t>${escapeXmlText(line)}</a:t></a:r>`))
  return element('a:p', {}, (firstElement(old?.xml ?? '', 'a:pPr') ?? '') + runs.join('<a:br/>'))
}

function bodySpXml(id: number, txBody: string): string {
  const names = element('p:cNvPr', { id, name: 'Notes Placeholder' })
  return (
    `<p:sp><p:nvSpPr>${names}<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph type="body" idx="1"/></p:nvPr></p:nvSpPr>` +
    `<p:spPr/>${txBody}</p:sp>`
  )
}

function createNotesSlide(archive: PackageArchive, slidePath: string, master: string): string {
  const xml = slidePartXml('p:notes', { shapes: IMAGE_SP + bodySpXml(3, withLines(undefined, [''])) })
  const path = addNumberedPart(archive, 'ppt/notesSlides/notesSlide', '.xml', xml, presentationType('notesSlide'))
  relatePart(archive, path, 'notesMaster', master)
  relatePart(archive, path, 'slide', slidePath)
  relatePart(archive, slidePath, 'notesSlide', path)
  return path
}

/** Other programs show the slide and the notes where the master has places for them. */
function ensureNotesMaster(archive: PackageArchive): string {
  const existing = [...archive.entries.keys()].find(path => /^ppt\/notesMasters\/notesMaster\d+\.xml$/.test(path))
  if (existing) {
    const master = archive.readText(existing)!
    const [tree] = hasTag(master, 'p:ph') ? [] : findElements(master, 'p:spTree')
    if (tree)
      archive.writeText(existing, applySplices(master, [{ from: tree.contentTo, to: tree.contentTo, insert: masterShapes(archive) }]))
    return existing
  }
  const xml = slidePartXml('p:notesMaster', { shapes: masterShapes(archive), end: COLOUR_MAP + NOTES_STYLE })
  const path = addNumberedPart(archive, 'ppt/notesMasters/notesMaster', '.xml', xml, presentationType('notesMaster'))
  // Programs refuse masters that share a theme.
  const theme = [...archive.entries.keys()].find(part => /^ppt\/theme\/theme\d+\.xml$/.test(part))
  const themeXml = theme === undefined ? undefined : archive.readText(theme)
  if (themeXml) relatePart(archive, path, 'theme', addNumberedPart(archive, 'ppt/theme/theme', '.xml', themeXml, THEME_CONTENT_TYPE))
  const id = relatePart(archive, PRESENTATION_PATH, 'notesMaster', path)
  const list = element('p:notesMasterIdLst', {}, element('p:notesMasterId', { 'r:id': id }))
  editPresentation(archive, presentation => editChild(presentation, PRESENTATION_ORDER, 'p:notesMasterIdLst', () => list))
  return path
}

/** The slide in the upper half of an upright page, the notes in the lower one. */
function masterShapes(archive: PackageArchive): string {
  const page = firstTag(archive.readText(PRESENTATION_PATH) ?? '', 'p:notesSz')
  const [width, height] = [intAttr(page, 'cx') ?? 6_858_000, intAttr(page, 'cy') ?? 9_144_000]
  const { cx, cy } = archive.readPresentation().size
  const scale = Math.min((width * 0.8) / cx, (height * 0.35) / cy)
  const image = { cx: cx * scale, cy: cy * scale }
  const place = (y: number, size: { cx: number; cy: number }): string =>
    element('p:spPr', {}, rectangleXml({ x: (width - size.cx) / 2, y, ...size }))
  const text = place(height * 0.48, { cx: width * 0.8, cy: height * 0.4 })
  return IMAGE_SP.replace('<p:spPr/>', place(height * 0.1, image)) + bodySpXml(3, withLines(undefined, [''])).replace('<p:spPr/>', text)
}
