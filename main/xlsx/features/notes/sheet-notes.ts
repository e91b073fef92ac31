// The notes of a sheet, written from their complete list: once as texts, once as the boxes that show them. Those that stay keep their look.

import { element, rawAttr, readRoot, startTags, withoutElements, type MarkupElement } from '../../../office-graphics/markup'
import { relationshipIdOf, resolveRelTarget, type PackageEditor } from '../../../office-graphics/package'
import { cutOut } from '../../../office-graphics/xml'
import { editWorksheetChild, toA1Address, RefusedError } from '../../package'
import { writeAnswers } from './answers'
import { commentsPartXml, type Note } from './comments-part'
import { noteMoves, withMovedBoxes, withMovedNotes, type NoteMoves } from './moved-notes'
import { hasShapes, noteBoxesPartXml, replaceNoteBoxes } from './note-boxes'

const COMMENTS_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.comments+xml'
const VML_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.vmlDrawing'
/** What the author of a note is called that stands for a conversation, which older programs do not know. */
const CONVERSATION = 'tc='

/** Refuses a change of notes. The text reaches the user. */
class NoteEditError extends RefusedError {}

/**
 * Takes the complete list for the sheet. Moves come first, because all later steps match stored
 * notes, boxes and threads by the address they have now.
 */
export async function applySheetNotes(editor: PackageEditor, worksheetPath: string, notes: readonly Note[]): Promise<void> {
  const comments = await editor.relatedPart(worksheetPath, 'comments')
  // A sheet that has no notes and gets none stays untouched.
  if (notes.length === 0 && comments === undefined) return
  if (notes.some(({ was }) => was)) await moveNotes(editor, worksheetPath, noteMoves(notes))
  await writeTexts(editor, worksheetPath, comments, notes)
  await writeBoxes(editor, worksheetPath, notes)
  await dropConversations(editor, worksheetPath, notes)
}

async function moveNotes(editor: PackageEditor, worksheetPath: string, moves: NoteMoves): Promise<void> {
  // All three parts get the same moves, or a note would lose its box or its thread in the steps
  // that follow.
  const parts = [
    [await editor.relatedPart(worksheetPath, 'comments'), xml => withMovedNotes(xml, 'comment', moves)],
    [await editor.relatedPart(worksheetPath, 'threadedComment'), xml => withMovedNotes(xml, 'threadedComment', moves)],
    [await boxesPartOf(editor, worksheetPath), xml => withMovedBoxes(xml, moves)],
  ] satisfies [string | undefined, (xml: string) => string][]
  // A relationship may name a part that the package does not hold, which is skipped.
  for (const [path, move] of parts) if (path !== undefined && editor.has(path)) await editor.change(path, move)
}

async function writeTexts(editor: PackageEditor, worksheetPath: string, stored: string | undefined, notes: readonly Note[]): Promise<void> {
  if (stored !== undefined && notes.length === 0) return editor.removePartOf(worksheetPath, stored)
  const path = stored ?? freePath(editor, 'xl/comments', '.xml')
  // If the part is named but not there, it is written from nothing under the same path, and the
  // relationship it already has goes on serving.
  editor.write(path, commentsPartXml(notes, stored && editor.has(stored) ? await editor.readText(stored) : undefined))
  await editor.addContentTypes({ [path]: COMMENTS_CONTENT_TYPE })
  if (stored === undefined) await editor.relate(worksheetPath, 'comments', path)
}

async function writeBoxes(editor: PackageEditor, worksheetPath: string, notes: readonly Note[]): Promise<void> {
  const stored = await boxesPartOf(editor, worksheetPath)
  if (stored !== undefined && editor.has(stored)) {
    // An empty list is fine here: it cuts out the boxes of all notes and leaves other shapes
    // alone.
    const xml = replaceNoteBoxes(await editor.readText(stored), notes)
    if (xml === undefined) throw new NoteEditError(`${stored} is not a VML drawing.`)
    // Buttons and the like keep the part alive even without notes. Layout and shape type alone do
    // not.
    if (hasShapes(xml)) return editor.write(stored, xml)
    // The sheet must not go on naming a relationship whose part is removed.
    await editor.change(worksheetPath, worksheet => cutOut(worksheet, boxesElements(worksheet)))
    return editor.removePartOf(worksheetPath, stored)
  }
  // Also reached when the sheet names a part that is not in the package.
  if (notes.length === 0) return
  const path = freePath(editor, 'xl/drawings/vmlDrawing', '.vml')
  editor.add(path, noteBoxesPartXml(notes))
  await editor.addContentTypes({}, { vml: VML_CONTENT_TYPE })
  // The id is known once the part is related, so the sheet can name it only after that.
  const id = await editor.relate(worksheetPath, 'vmlDrawing', path)
  await editor.change(worksheetPath, worksheet =>
    editWorksheetChild(worksheet, 'legacyDrawing', () => element('legacyDrawing', { 'r:id': id })),
  )
}

/** A sheet may be related to a second part of the kind, with the pictures of its page header. */
async function boxesPartOf(editor: PackageEditor, worksheetPath: string): Promise<string | undefined> {
  // The reference in the sheet decides, not the kind of the relationship, which the header's
  // pictures share.
  const worksheet = await editor.readText(worksheetPath)
  const [child] = boxesElements(worksheet)
  // The element found may be the wrapper, so the reference is looked for inside it.
  const [tag] = child ? startTags(worksheet.slice(child.from, child.to), 'legacyDrawing') : []
  const id = tag && relationshipIdOf(tag)
  const relationship = (await editor.relationshipsOf(worksheetPath)).find(one => one.id === id)
  return id === undefined ? undefined : relationship && resolveRelTarget(worksheetPath, relationship.target)
}

/** Workbooks in the strict vocabulary name them among alternatives. */
function boxesElements(worksheet: string): MarkupElement[] {
  // A sheet that cannot be read has no such elements.
  const { children = [] } = readRoot(worksheet) ?? {}
  return children.filter(
    ({ name, from, to }) =>
      name === 'legacyDrawing' || (name === 'mc:AlternateContent' && startTags(worksheet.slice(from, to), 'legacyDrawing').length > 0),
  )
}

/** Newer programs would bring a note back from its conversation. */
async function dropConversations(editor: PackageEditor, worksheetPath: string, notes: readonly Note[]): Promise<void> {
  const path = await editor.relatedPart(worksheetPath, 'threadedComment')
  if (path === undefined || !editor.has(path)) return
  // Addresses are those after the moves, which the threads have by now as well.
  const kept = new Set(notes.filter(({ author }) => author.startsWith(CONVERSATION)).map(({ row, column }) => toA1Address(row, column)))
  if (kept.size === 0) return editor.removePartOf(worksheetPath, path)
  // An entry without an address matches no note and is dropped too.
  await editor.change(path, xml => withoutElements(xml, 'threadedComment', conversation => !kept.has(rawAttr(conversation, 'ref') ?? '')))
  // Comes after the dropping, so that an answer cannot join a thread whose note is gone.
  await writeAnswers(editor, path, notes)
}

/**
 * Puts the first number that the editor finds free between the two, as in "xl/comments1.xml".
 */
function freePath(editor: PackageEditor, before: string, after: string): string {
  return `${before}${editor.freeNumber(number => [`${before}${number}${after}`])}${after}`
}
