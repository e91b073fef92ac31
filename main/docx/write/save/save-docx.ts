// The entry of the writer: a parsed document, its new body and the changes around it in, the bytes of a package out.

import type { ZipArchive } from '../../../files/zip'
import { fromBase64 } from '../../../office-graphics/base64'
import type { ParsedDocx, StoryKey } from '../../model'
import { editChild, element } from '../../../office-graphics/markup'
import { dropOutdatedParts, mendMedia, newRelationshipsPart } from '../../../office-graphics/package'
import { loadDocxZip, needsOoxmlNormalization, normalizeOoxmlXml, resolveMainDocumentPath } from '../../package'
import { NOTE_PART_PATH, buildNotesXml, type NoteKind } from '../../parts/notes'
import { buildSourcesItemPropsXml, buildSourcesXml, findSourcesPart } from '../../parts/sources'
import { THEME_PART_PATH, editedThemeXml } from '../../parts/theme'
import { BLANK_NUMBERING_XML, applyNumberingEdits } from '../numbering'
import { uniqueRevisionIds } from '../revisions/revision-ids'
import { settleRevisions } from '../revisions/settle-revisions'
import { withNamespaces, writeMainPart } from './body'
import { keepBindings } from './bound-data'
import { withWholeCommentRanges } from './comment-ranges'
import { buildCommentsExtendedXml, buildCommentsXml, dropCommentMarkers, withParagraphIds } from './comments'
import { patchCoreProps } from './core-properties'
import { writeHeadersAndFooters, writeWatermark } from './header-parts'
import { SaveMedia } from './media'
import { withBookmarkEnds, withoutDecidedMoves, withoutHalfRanges } from './range-ends'
import { scrubPersonalMetadata } from './metadata-scrub'
import { putNotesInOrder } from './note-order'
import { withNumberStyle } from './note-styles'
import { isUnchanged, type DocxSaveOptions, type FinalBlock } from './options'
import { cleanupDocxOwnedResources } from './owned-parts'
import { PackageEdit } from './package-edit'
import { NEW_SETTINGS_XML, applySettingsEdits, editsSettings } from './settings'
import { writeStories } from './stories'
import { giveBackUntouched } from './untouched-parts'
import { NEW_STYLES_XML, applyStyleUpserts } from './style-upserts'

const COMMENTS_PATH = 'word/comments.xml'
const EXTENDED_COMMENTS_PATH = 'word/commentsExtended.xml'
const EXTENDED_COMMENTS_TYPE = 'http://schemas.microsoft.com/office/2011/relationships/commentsExtended'
const CORE_PATH = 'docProps/core.xml'
const THEME_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.theme+xml'
const ITEM_PROPS_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.customXmlProperties+xml'

/**
 * A save that asks for nothing gives the opened bytes back as they are. Any other starts from them again and changes only what
 * the blocks and options ask for, the properties that tell the last save, and ids of tracked changes that occur twice.
 */
export async function saveDocx(document: ParsedDocx, blocks: readonly FinalBlock[], options: DocxSaveOptions = {}): Promise<Uint8Array> {
  // `isNameless` wins over everything. Otherwise an explicit `removePersonalInfo`, even false,
  // beats what the document says, and the document's own setting counts only where the option is
  // undefined.
  const removesPersonalInfo = options.isNameless || (options.removePersonalInfo ?? document.removePersonalInfo)
  // A document that wants personal information removed can't take this short way: even with
  // nothing else asked, the scrub near the end has to run over its parts.
  if (!removesPersonalInfo && isUnchanged(document, blocks, options)) return document.internal.originalBytes
  const savedAt = options.savedAt ?? new Date().toISOString()
  const zip = await loadDocxZip(document.internal.originalBytes)
  // Taken before anything is mended or edited, because `giveBackUntouched` needs it at the very
  // end as the picture of the opened package.
  const read = zip.entries()
  if (document.damagedPictures) {
    for (const path of document.damagedPictures) await zip.mend(path)
    // Those that are not shown, too.
    await mendMedia(zip)
  }
  const mainPath = (await resolveMainDocumentPath(zip)) ?? 'word/document.xml'
  // The writers below gather their parts in `edit`, and `applyTo` hands them to `zip`. Until then
  // a step that looks into `zip` finds the package as opened and mended.
  const edit = await PackageEdit.open(zip, mainPath)

  // This comes before the writers, so it settles the tracked changes that the stored notes,
  // headers and footers came with. What the later steps write doesn't pass through it.
  await settleStories(edit, options)
  const media = new SaveMedia(edit, document.internal.documentXml)
  const ownReferences = await writeStories(edit, media, document, options)
  const references = await writeHeadersAndFooters(edit, document, options)
  // Both maps are keyed by section, and a section may have tags in both. They are joined, not
  // replaced: one with a header tag from the options and a footer tag from a story ends up with
  // the two in one string.
  for (const [section, tags] of ownReferences) references.sections.set(section, (references.sections.get(section) ?? '') + tags)
  await writeListsAndStyles(edit, document, options)
  await writeComments(edit, options)
  await writeNotes(edit, options)
  await writeSources(edit, zip, options)
  await writeTheme(edit, blocks, options)
  // The body waits for the stories, headers and footers, since it needs the finished `references`
  // to put into its sections.
  const mainXml = await writeMainPart(document, blocks, options, { edit, media, references })
  const { watermark, evenAndOddHeaders = document.evenAndOddHeaders } = options
  // Only undefined leaves the watermark alone. Any other value goes to `writeWatermark`, which
  // returns the changed body, so the result must be taken on and not `mainXml`.
  const markedXml = watermark === undefined ? mainXml : await writeWatermark(edit, mainXml, watermark, evenAndOddHeaders)
  edit.put(mainPath, finishedMainPart(markedXml, document.internal.documentXml, options))
  await writeSettings(edit, options)
  await edit.finishLists()
  await writeUntouchedParts(edit, options, savedAt)
  edit.applyTo(zip, new Date(savedAt))

  // From here on the steps work on the whole package in `zip`, old parts and new ones together, so
  // they must stay behind `applyTo`.
  await putNotesInOrder(zip, mainPath, document.internal.documentXml)
  await uniqueRevisionIds(zip, mainPath)
  await keepBindings(zip, mainPath, document.internal.documentXml)
  await cleanupDocxOwnedResources(zip, mainPath, document.internal)
  await dropOutdatedParts(zip)
  // After all the writers, so that comments and properties written by this very save are scrubbed
  // as well.
  if (removesPersonalInfo) await scrubPersonalMetadata(zip)
  await giveBackUntouched(zip, read, document.internal.originalBytes, mainPath)
  return zip.write()
}

/** Rewrites a part that the document is related to. A new one begins with undefined; what has no relationship yet gets one. */
async function editPart(
  edit: PackageEdit,
  path: string,
  type: string,
  write: (stored: string | undefined) => string,
  contentType = type,
): Promise<void> {
  // A part can exist without a relationship from the document. Its text is then kept and only the
  // relationship is added. For a missing part `write` gets undefined, which sets off the default
  // parameter of callers such as the numbering and styles writers.
  const stored = await edit.text(path)
  if (stored === undefined || !edit.isRelated(path)) edit.relate(type, path)
  edit.put(path, write(stored), contentType)
}

async function writeListsAndStyles(edit: PackageEdit, document: ParsedDocx, options: DocxSaveOptions): Promise<void> {
  const { numbering, styleUpserts = [] } = options
  // Empty lists count as no request, so a document without numbering doesn't get a part for
  // nothing.
  if (numbering?.newDefs?.length || numbering?.restartNums?.length || numbering?.levels?.length) {
    await editPart(edit, 'word/numbering.xml', 'numbering', (stored = BLANK_NUMBERING_XML) => applyNumberingEdits(stored, numbering))
  }
  const notes = kindsOfNewNotes(document, options)
  if (styleUpserts.length > 0 || notes.length > 0) {
    // The upserts go in first and `withNumberStyle` then runs once for each kind of new note, on
    // styles that already hold them. Without new notes the reduce returns the upserted styles as
    // they are.
    const write = (stored = NEW_STYLES_XML): string => notes.reduce(withNumberStyle, applyStyleUpserts(stored, styleUpserts))
    await editPart(edit, 'word/styles.xml', 'styles', write)
  }
}

function kindsOfNewNotes(document: ParsedDocx, options: DocxSaveOptions): NoteKind[] {
  // Stories whose blocks are undefined drop out here. `flatMap` keeps a returned string whole and
  // lets an empty array vanish.
  const edited = Object.entries(options.stories ?? {}).flatMap(([key, blocks]) => (blocks ? key : []))
  return (['footnote', 'endnote'] as const).filter(kind => {
    // Notes are named in two ways, and both are brought to the form of a story key: a footnote
    // with id 7 in the options becomes `footnote:7`. If the opened document has no story of that
    // key, the footnote is new and its kind is returned.
    const keys = [...edited.filter(key => key.startsWith(`${kind}:`)), ...(options[`${kind}s`] ?? []).map(({ id }) => `${kind}:${id}`)]
    return keys.some(key => !document.stories.has(key as StoryKey))
  })
}

async function writeComments(edit: PackageEdit, options: DocxSaveOptions): Promise<void> {
  // Undefined leaves the comments alone. An empty list does not: it goes on, writes the part
  // without comments of its own and drops the markers of all ids.
  if (!options.comments) return
  // Done once, ahead of both parts, because the extended part refers to comments by the ids of
  // their paragraphs and the two must agree.
  const comments = withParagraphIds(options.comments)
  await editPart(edit, COMMENTS_PATH, 'comments', stored => buildCommentsXml(comments, stored))
  // An extended part that exists is always rewritten, so it can't lag behind the comments. A new
  // one is made only for a reply or a stated `done`, and false counts as stated.
  if (edit.has(EXTENDED_COMMENTS_PATH) || comments.some(({ parentId, done }) => parentId !== undefined || done !== undefined)) {
    const write = (): string => buildCommentsExtendedXml(comments)
    await editPart(edit, EXTENDED_COMMENTS_PATH, EXTENDED_COMMENTS_TYPE, write, 'commentsExtended')
  }
  // Markers of removed comments would otherwise point at nothing. This covers notes, headers and
  // footers; `finishedMainPart` does the same for the body.
  const keptIds = new Set(comments.map(comment => comment.id))
  await editStories(edit, xml => dropCommentMarkers(xml, keptIds))
}

async function settleStories(edit: PackageEdit, { settledRevisions }: DocxSaveOptions): Promise<void> {
  // Any set value but `accepted` passes false to `settleRevisions`.
  if (settledRevisions) await editStories(edit, xml => settleRevisions(xml, settledRevisions === 'accepted'))
}

/** Comments and tracked changes may stand in notes, headers and footers too. */
async function editStories(edit: PackageEdit, change: (xml: string) => string): Promise<void> {
  // The note parts are looked up by their fixed paths and may be missing, which the undefined
  // check below passes over. Headers and footers come from the relationships, as their number and
  // names vary.
  for (const path of [...Object.values(NOTE_PART_PATH), ...edit.relatedParts('header', 'footer')]) {
    const stored = await edit.text(path)
    const changed = stored === undefined ? undefined : change(stored)
    // A part that the change leaves equal is not put, so it doesn't count as edited.
    if (changed !== undefined && changed !== stored) edit.put(path, changed)
  }
}

async function writeNotes(edit: PackageEdit, options: DocxSaveOptions): Promise<void> {
  for (const kind of ['footnote', 'endnote'] satisfies NoteKind[]) {
    // The plural serves as option name and as relationship type, as in `footnotes`. An empty list
    // still rewrites the part; only undefined skips it.
    const notes = options[`${kind}s`]
    if (notes) await editPart(edit, NOTE_PART_PATH[kind], `${kind}s`, stored => buildNotesXml(kind, notes, stored))
  }
}

async function writeSources(edit: PackageEdit, zip: ZipArchive, { sources }: DocxSaveOptions): Promise<void> {
  if (!sources) return
  const stored = await findSourcesPart(zip)
  if (stored !== undefined) {
    // Sources already in the package stay at their path, so no relationship or properties part is
    // added.
    edit.put(stored, buildSourcesXml(sources, await edit.text(stored)))
    return
  }
  // One number ties the new parts together: with 3, `item3.xml` holds the sources,
  // `itemProps3.xml` its properties, and `item3.xml.rels` leads from the first to the second. The
  // target there is relative to the `customXml` folder.
  const number = edit.freeNumber(item => [`customXml/item${item}.xml`])
  edit.relate('customXml', `customXml/item${number}.xml`)
  edit.put(`customXml/item${number}.xml`, buildSourcesXml(sources, undefined))
  edit.put(`customXml/itemProps${number}.xml`, buildSourcesItemPropsXml(), ITEM_PROPS_CONTENT_TYPE)
  edit.put(`customXml/_rels/item${number}.xml.rels`, newRelationshipsPart([{ kind: 'customXmlProps', target: `itemProps${number}.xml` }]))
}

/** New charts take their colours from the theme: without one, other programs draw them without bars and lines. */
async function writeTheme(edit: PackageEdit, blocks: readonly FinalBlock[], { themeFonts, themeColors }: DocxSaveOptions): Promise<void> {
  const isMissing = blocks.some(block => block.kind === 'chart') && !edit.has(THEME_PART_PATH)
  if (!themeFonts && !themeColors && !isMissing) return
  await editPart(edit, THEME_PART_PATH, 'theme', stored => editedThemeXml(stored, themeFonts, themeColors), THEME_CONTENT_TYPE)
}

function finishedMainPart(xml: string, before: string, { comments, pageColor }: DocxSaveOptions): string {
  const ranged = withWholeCommentRanges(xml, before)
  // Markers go only when the save brings a list of comments; without one those in the body belong
  // to comments that stay.
  const marked = comments ? dropCommentMarkers(ranged, new Set(comments.map(comment => comment.id))) : ranged
  const coloured = pageColor === undefined ? marked : applyPageColor(marked, pageColor)
  // Read from the inside out: bookmark ends, half ranges, decided moves. The namespaces come last,
  // when the content of the part is settled.
  return withNamespaces(withoutDecidedMoves(withoutHalfRanges(withBookmarkEnds(coloured), before), before))
}

/** An empty colour takes the background away. */
function applyPageColor(mainXml: string, color: string): string {
  const background = color ? element('w:background', { 'w:color': color }) : undefined
  // The list gives the order of the children: the format wants the background ahead of the body.
  return editChild(mainXml, ['w:background', 'w:body'], 'w:background', () => background)
}

async function writeSettings(edit: PackageEdit, options: DocxSaveOptions): Promise<void> {
  if (!editsSettings(options)) return
  await editPart(edit, 'word/settings.xml', 'settings', (stored = NEW_SETTINGS_XML) => {
    // A package with the usual prefixes elsewhere may still have others here.
    const settings = needsOoxmlNormalization(stored) ? normalizeOoxmlXml(stored) : stored
    // The edits look for children by their `w:` names. With another prefix an existing setting
    // would be missed and a second one written beside it.
    return applySettingsEdits(settings, options)
  })
}

async function writeUntouchedParts(edit: PackageEdit, options: DocxSaveOptions, savedAt: string): Promise<void> {
  const { partXml = {}, partBinary = {} } = options
  for (const [path, xml] of Object.entries(partXml)) edit.replaceUntouched(path, xml)
  for (const [path, base64] of Object.entries(partBinary))
    if (!Object.hasOwn(partXml, path)) edit.replaceUntouched(path, fromBase64(base64))
  // Read after the replacements above, so the time of this save goes on top of a replaced part
  // too. A package without core properties doesn't get any.
  const properties = await edit.text(CORE_PATH)
  if (properties !== undefined) edit.put(CORE_PATH, patchCoreProps(properties, savedAt))
}
