// Speaker notes as plain text: one line for each paragraph of the notes page, and one for each line break in it.

import {
  editChild,
  element,
  findElements,
  firstTag,
  hasTag,
  intAttr,
  linesOfBody,
  rawAttr,
  startTags,
  withLines,
} from '../../office-graphics/markup'
import {
  THEME_CONTENT_TYPE,
  newRelationshipsPart,
  parseRelationships,
  relationshipKind,
  relsPathFor,
  resolveRelTarget,
} from '../../office-graphics/package'
import { applySplices } from '../../office-graphics/xml'
import { PRESENTATION_PATH, type OpenedDeck, type PackageArchive } from '../model'
import { retargeted } from './bundles/part-bundles'
import { rectangleXml } from './new-elements/placed'
import { addNumberedPart, presentationType, relatePart } from './parts'
import { PRESENTATION_ORDER, editPresentation } from './presentation'
import { COLOUR_MAP, slidePartXml } from './slides/new-slides'

/**
 * The empty `<p:spPr/>` has to stay written exactly so, as `masterShapes` replaces that very text
 * with a place on the page.
 */
const IMAGE_SP =
  '<p:sp><p:nvSpPr><p:cNvPr id="2" name="Slide Image Placeholder"/><p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr>' +
  '<p:nvPr><p:ph type="sldImg"/></p:nvPr></p:nvSpPr><p:spPr/></p:sp>'

const NOTES_STYLE =
  '<p:notesStyle><a:lvl1pPr algn="l"><a:defRPr sz="1200" kern="1200"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill>' +
  '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/></a:defRPr></a:lvl1pPr></p:notesStyle>'

/**
 * Not valid by itself, since a text body needs a paragraph. Each use passes it through `withLines`
 * first.
 */
const NO_TEXT = '<p:txBody><a:bodyPr/><a:lstStyle/></p:txBody>'

/** Without empty lines at the end. */
export function getSlideNotes(archive: PackageArchive, slidePath: string): string {
  // A slide without a notes page, or a page without a body, falls back to empty text.
  const xml = archive.readText(notesPathForSlide(archive, slidePath) ?? '') ?? ''
  return linesOfBody(bodyOf(xml)?.text ?? '')
    .join('\n')
    .replace(/\n+$/, '')
}

/** Paragraphs that the text still has keep their look. False without a slide. */
export function setSlideNotes({ deck, archive }: OpenedDeck, slideIndex: number, text: string): boolean {
  const slide = deck.slides[slideIndex]
  if (!slide) return false
  // Whoever has only looked at the notes changes nothing.
  if (text === getSlideNotes(archive, slide.path)) return true
  // The master comes first, because a new notes page must be related to it. It is reached only
  // after the comparison above, so merely looking at notes adds no parts to the package.
  const master = ensureNotesMaster(archive)
  const path = notesPathForSlide(archive, slide.path) ?? createNotesSlide(archive, slide.path, master)
  const xml = archive.readText(path)
  if (xml === null) return false
  const body = bodyOf(xml)
  const shapes = findElements(xml, 'p:spTree')[0]
  if (body) {
    // The list gives the order of a shape's children, so that a missing text body can be put in
    // its right place. `NO_TEXT` stands in for it then; otherwise the old body is the base for the
    // new lines.
    const insert = editChild(body.text, ['p:nvSpPr', 'p:spPr', 'p:style', 'p:txBody'], 'p:txBody', (old = NO_TEXT) =>
      withLines(old, text.split('\n')),
    )
    // Replaces the one shape by its range in the page and leaves all around it as it was.
    archive.writeText(path, applySplices(xml, [{ from: body.from, to: body.to, insert }]))
  } else if (shapes) {
    // One above the highest id on the page: 1, 2 and 7 give 8. Ids that are no numbers count as 0,
    // and the start at 1 makes the result at least 2.
    const id = startTags(xml, 'p:cNvPr').reduce((highest, tag) => Math.max(highest, Number(rawAttr(tag, 'id')) || 0), 1) + 1
    const insert = bodySpXml(id, withLines(NO_TEXT, text.split('\n')))
    archive.writeText(path, applySplices(xml, [{ from: shapes.contentTo, to: shapes.contentTo, insert }]))
  }
  // False when the page had neither a body to fill nor a shape tree to put one into, in which case
  // nothing was written to it.
  return body !== undefined || shapes !== undefined
}

export function notesPathForSlide(archive: PackageArchive, slidePath: string): string | undefined {
  const notes = [...archive.readRels(slidePath).values()].find(({ type }) => relationshipKind(type) === 'notesSlide')
  const path = notes && resolveRelTarget(slidePath, notes.target)
  // A relationship whose part is not in the package counts as no notes, so callers can read the
  // path that they get.
  return path !== undefined && archive.has(path) ? path : undefined
}

/** For a copy of the slide in the same presentation. */
export function copySlideNotes(archive: PackageArchive, slidePath: string, copyPath: string): void {
  const notes = notesPathForSlide(archive, slidePath)
  if (notes === undefined) return
  const type = presentationType('notesSlide')
  const copy = addNumberedPart(archive, 'ppt/notesSlides/notesSlide', '.xml', archive.readBytes(notes)!, type)
  const rels = parseRelationships(archive.readText(relsPathFor(notes)) ?? '')
  // The page points back to its slide. The map turns that relationship to the copied slide, or the
  // new notes would still belong to the old one.
  const own = rels.map(relationship => retargeted(relationship, notes, copy, new Map([[slidePath, copyPath]])))
  archive.writeText(relsPathFor(copy), newRelationshipsPart(own))
  // The way from the copied slide to its notes. `notesPathForSlide` finds a page by this
  // relationship alone.
  relatePart(archive, copyPath, 'notesSlide', copy)
}

function bodyOf(xml: string): { from: number; to: number; text: string } | undefined {
  const shapes = findElements(xml, 'p:sp').map(({ from, to }) => ({ from, to, text: xml.slice(from, to) }))
  // A notes page may also hold the slide's image, a date or a page number, so the placeholder's
  // type decides. The first match wins, and its range counts from the start of `xml`, ready for a
  // splice.
  return shapes.find(({ text }) => startTags(text, 'p:ph').some(tag => rawAttr(tag, 'type') === 'body'))
}

/**
 * Used for the master and for the pages, so that both have the same type and `idx`, by which
 * programs match a placeholder with the one it inherits its place from.
 */
function bodySpXml(id: number, txBody: string): string {
  const names = element('p:cNvPr', { id, name: 'Notes Placeholder' })
  return (
    `<p:sp><p:nvSpPr>${names}<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph type="body" idx="1"/></p:nvPr></p:nvSpPr>` +
    `<p:spPr/>${txBody}</p:sp>`
  )
}

function createNotesSlide(archive: PackageArchive, slidePath: string, master: string): string {
  const xml = slidePartXml('p:notes', { shapes: IMAGE_SP + bodySpXml(3, withLines(NO_TEXT, [''])) })
  const path = addNumberedPart(archive, 'ppt/notesSlides/notesSlide', '.xml', xml, presentationType('notesSlide'))
  // Three relationships tie the page in: to its master, to its slide, and from the slide back to
  // it. The last makes the notes findable.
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
    // A master that has any placeholder is left alone. One without gets both places appended to
    // its shape tree.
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
  // Being in the package is not enough: the presentation lists its notes master by the id of this
  // relationship, so the relationship has to come before the list.
  const id = relatePart(archive, PRESENTATION_PATH, 'notesMaster', path)
  const list = element('p:notesMasterIdLst', {}, element('p:notesMasterId', { 'r:id': id }))
  editPresentation(archive, presentation => editChild(presentation, PRESENTATION_ORDER, 'p:notesMasterIdLst', () => list))
  return path
}

/** The slide in the upper half of an upright page, the notes in the lower one. */
function masterShapes(archive: PackageArchive): string {
  const page = firstTag(archive.readText(PRESENTATION_PATH) ?? '', 'p:notesSz')
  // The page size falls back to 6,858,000 by 9,144,000 where the presentation does not tell one.
  const [width, height] = [intAttr(page, 'cx') ?? 6_858_000, intAttr(page, 'cy') ?? 9_144_000]
  const { cx, cy } = archive.readPresentation().size
  // The smaller factor keeps the slide's proportions within both limits. A slide of 12,192,000 by
  // 6,858,000 on the fallback page allows 0.45 by width and about 0.467 by height, so the image is
  // 5,486,400 by 3,086,100.
  const scale = Math.min((width * 0.8) / cx, (height * 0.35) / cy)
  const image = { cx: cx * scale, cy: cy * scale }
  const place = (y: number, size: { cx: number; cy: number }): string =>
    element('p:spPr', {}, rectangleXml({ x: (width - size.cx) / 2, y, ...size }))
  // The image begins at 10% of the height and takes at most 35%, so it ends above the notes, which
  // begin at 48%.
  const text = place(height * 0.48, { cx: width * 0.8, cy: height * 0.4 })
  return IMAGE_SP.replace('<p:spPr/>', place(height * 0.1, image)) + bodySpXml(3, withLines(NO_TEXT, [''])).replace('<p:spPr/>', text)
}
