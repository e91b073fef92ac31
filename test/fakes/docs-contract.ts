// The script of a page with a contract that is edited at random. Each clause begins with a name of its own, by which its number is counted
// as a reader would count it.

import { redo, undo } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import { TextSelection, type Command } from 'prosemirror-state'
import { toBase64 } from '../../main/office-graphics/base64'
import { putContents } from '../../modules/docs/editing/contents/contents'
import { lineOf } from '../../modules/docs/editing/input/select-contents'
import type { DocsEditor } from '../../modules/docs/editing/editor'
import { newParagraph } from '../../modules/docs/editing/input/keys'
import { allowPart } from '../../modules/docs/layout/live-story'
import { insertNote } from '../../modules/docs/editing/notes'
import { settleChanges } from '../../modules/docs/editing/tracking/settle-changes'
import { isDeleted } from '../../modules/docs/model/live-text'
import { bodyOf } from '../../modules/docs/model/stories'
import { findTargets, insertReference, referenceTargets } from '../../modules/docs/editing/references/targets'
import { LOST_REFERENCE } from './docs-file'
import './docs-page'
import { numbersFrom } from './random-numbers'

export interface SavedContract {
  base64: string
  /** What each reference says on the page, by the name of its clause. */
  references: [name: string, text: string][]
}

declare global {
  var beginContract: (base64: string, seed: number) => Promise<void>
  /** Answers what was done, and what a reader would find wrong after it. */
  var editContract: () => Promise<{ edit: string; problems: string[] }>
  var savedContract: () => Promise<SavedContract>
}

let editor: DocsEditor
let random: (below: number) => number

globalThis.beginContract = async (base64, seed) => {
  ;({ editor } = await globalThis.showDocument(base64))
  random = numbersFrom(seed)
  for (const name of clauseNames(editor.view.state.doc).filter((_, index) => index % 4 === 0)) {
    write(editor.view.state.doc.child(0).nodeSize - 1, `; see ${name} at `)
    const [target] = findTargets(referenceTargets(editor), name).filter(({ kind }) => kind === 'clause')
    editor.run(insertReference(target!))
  }
  await putContents(editor)
}

globalThis.editContract = async () => {
  const names = Object.keys(EDITS) as (keyof typeof EDITS)[]
  const edit = names[random(names.length)]!
  await EDITS[edit]()
  return { edit, problems: [...wrongReferences(), ...(edit === 'contents' ? await wrongContents() : [])] }
}

globalThis.savedContract = async () => ({ base64: toBase64((await editor.read()).content), references: shownReferences() })

const EDITS = {
  words: () => write(somewhere(), 'Further words. '),
  wordsInFront: () => write(clauseAt(), 'Orders are in writing. '),
  lineAbove: () => pressEnter(clauseAt()),
  clauseInFront: () => {
    write(clauseAt(), 'Orders are in writing.')
    editor.run(newParagraph)
  },
  enter: () => pressEnter(somewhere()),
  cutAndPaste: () => {
    const [from, to] = wholeClause()
    const { content } = editor.view.state.doc.slice(from, to)
    editor.run(change(tr => tr.delete(from, to)))
    const [at] = wholeClause()
    editor.run(change(tr => tr.insert(at, content)))
  },
  deleteClause: () => void editor.run(change(tr => tr.delete(...wholeClause()))),
  join: () => {
    const at = clauseAt() - 1
    if (editor.view.state.doc.resolve(at).nodeBefore?.isTextblock) editor.run(change(tr => tr.join(at)))
  },
  level: () => {
    const at = clauseAt() - 1
    const { list } = editor.view.state.doc.nodeAt(at)!.attrs
    if (list) editor.run(change(tr => tr.setNodeAttribute(at, 'list', { ...list, ilvl: random(3) })))
  },
  note: () => {
    select(somewhere())
    editor.run(insertNote('footnote', editor.shown))
  },
  track: () => editor.setRecording(!editor.snapshot.isRecording),
  accept: () => void editor.run(settleChanges(true, true)),
  reject: () => void editor.run(settleChanges(false, true)),
  undo: () => {
    for (let count = random(4); count >= 0; count--) editor.run(undo)
  },
  redo: () => void editor.run(redo),
  contents: () => updateContents(),
} satisfies Record<string, () => void | Promise<void>>

async function updateContents(): Promise<void> {
  const { doc } = editor.view.state
  const lines: [number, number][] = []
  doc.forEach((node, at) => {
    if (lineOf(node)) lines.push([at, at + node.nodeSize])
  })
  if (lines.length === 0) select(clauseAt())
  await putContents(editor, lines.length > 0 ? { from: lines[0]![0], to: lines.at(-1)![1] } : undefined)
}

/** Brought up to date again, they stay as they are, and so do the pages, which are those of a document that was just opened. */
async function wrongContents(): Promise<string[]> {
  const { doc } = editor.view.state
  const starts = await globalThis.pageStarts(editor)
  await updateContents()
  const again = await globalThis.pageStarts(editor)
  const fresh = await globalThis.pageStarts(editor, true)
  return [
    ...(editor.view.state.doc.eq(doc) ? [] : ['contents change without a reason']),
    ...(again.join() === starts.join() ? [] : [`pages move with the contents: ${again.join(' ')} instead of ${starts.join(' ')}`]),
    ...(fresh.join() === starts.join() ? [] : [`pages are not those of the document: ${starts.join(' ')} instead of ${fresh.join(' ')}`]),
  ]
}

function shownReferences(): [string, string][] {
  const found: [string, string][] = []
  editor.view.state.doc.descendants((node, _, parent, index) => {
    const { refField, text } = node.attrs.fields ?? {}
    const name = refField && parent!.maybeChild(index - 1)?.text?.match(/see (K\d+K) at $/)?.[1]
    if (name && !isDeleted(node)) found.push([name, text])
  })
  return found
}

function wrongReferences(): string[] {
  const numbers = countedNumbers(bodyOf(editor.view.state.doc))
  return shownReferences().flatMap(([name, text]) => {
    const expected = numbers.get(name) ?? LOST_REFERENCE
    return text === expected ? [] : [`the reference to ${name} says "${text}" instead of "${expected}"`]
  })
}

/**
 * "2", "2.1" and "2.1(a)", as the document numbers its clauses. A level that is left out counts, but is not named. Of a clause that was moved,
 * the words that are left tell its place.
 */
function countedNumbers(doc: Node): Map<string, string> {
  const counts = [0, 0, 0]
  const names: string[] = []
  const numbers = new Map<string, string>()
  const deleted = new Map<string, string>()
  doc.descendants(node => {
    if (!node.isTextblock) return true
    const level: number | undefined = node.attrs.list?.ilvl
    if (level !== undefined) {
      counts[level]!++
      counts.fill(0, level + 1)
      for (let above = 0; above < level; above++) counts[above] ||= 1
      const [clause, part, letter] = counts as [number, number, number]
      const before = names.slice(0, level).findLast(Boolean) ?? ''
      names[level] = [`${clause}`, `${clause}.${part}`, `${before}(${String.fromCharCode(96 + letter)})`][level]!
      names.length = level + 1
    }
    node.forEach(child => {
      for (const [name] of child.text?.matchAll(/K\d+K(?=:)/g) ?? []) {
        ;(isDeleted(child) ? deleted : numbers).set(name, level === undefined ? '0' : names[level]!)
      }
    })
    return false
  })
  return new Map([...deleted, ...numbers])
}

function clauseNames(doc: Node): string[] {
  return Array.from(bodyOf(doc).textContent.matchAll(/K\d+K(?=:)/g), ([name]) => name)
}

/** Where the text of a clause begins. */
function clauseAt(): number {
  const places: number[] = []
  bodyOf(editor.view.state.doc).forEach((node, at) => {
    if (node.isTextblock && /^\S*K\d+K:/.test(node.textContent)) places.push(at + 1)
  })
  return places[random(places.length)] ?? 1
}

function wholeClause(): [number, number] {
  const at = clauseAt() - 1
  return [at, at + editor.view.state.doc.nodeAt(at)!.nodeSize]
}

/** Behind the names, which nobody writes into. */
function somewhere(): number {
  const at = clauseAt()
  const { size } = editor.view.state.doc.nodeAt(at - 1)!.content
  const behindName = editor.view.state.doc.nodeAt(at - 1)!.textContent.indexOf('K: ') + 3
  return at + behindName + random(Math.max(1, size - behindName))
}

function pressEnter(at: number): void {
  select(at)
  editor.run(newParagraph)
}

function select(at: number): void {
  const { tr, doc } = editor.view.state
  // The cursor may stand in a note.
  editor.view.dispatch(allowPart(tr.setSelection(TextSelection.create(doc, at))))
}

function write(at: number, words: string): void {
  select(at)
  editor.run(change(tr => tr.insertText(words)))
}

function change(make: (tr: DocsEditor['view']['state']['tr']) => unknown): Command {
  return ({ tr }, dispatch) => {
    make(tr)
    dispatch?.(tr)
    return true
  }
}
