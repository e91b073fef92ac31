// An index of words, made anew from the marks that stand beside them in the text (the fields XE and INDEX).

import type { Node } from 'prosemirror-model'
import { Selection, type Command, type EditorState } from 'prosemirror-state'
import { bodyOf } from '../../model/stories'
import { inAllBlocks } from '../../model/once-per-node'
import { NO_BOOKMARKS } from '../../records/bookmarks'
import { instructionOf } from '../../records/field-xml'
import { fieldEnd, fieldStart } from '../../records/made-blocks'
import type { PieceFields } from '../../records/runs'
import { styleNamed } from '../../records/styles'
import type { DocsEditor } from '../editor'
import type { ContentsPlace } from '../input/select-contents'
import { alreadyRecorded } from '../tracking/tracked-changes'

/** A word below another begins so much further in, if no style says it. */
const LEVEL_TWIPS = 220

interface Mark {
  at: number
  fields: PieceFields
  instruction: string
  /** The field ends in another paragraph, or began in one. */
  isOpen: boolean
}

const marksOfFields = inAllBlocks(block => {
  const found: Mark[] = []
  block.descendants((node, at) => {
    const fields = node.attrs.fields as PieceFields | undefined
    const xml = fields?.fieldXml ?? fields?.rangeMarkXml ?? ''
    const instruction = fields?.xeTerm === undefined ? instructionOf({ text: '', fieldXml: xml }) : `XE "${fields.xeTerm}"`
    const [isBegun, isEnded] = ['begin', 'end'].map(type => xml.includes(`w:fldCharType="${type}"`))
    const isOpen = isBegun !== isEnded
    if (fields && (isOpen || /^(?:XE|INDEX)\b/.test(instruction))) found.push({ at: at + 1, fields, instruction, isOpen })
  })
  return found
})

/** The index with the cursor: whole paragraphs, from the one in which its field begins. */
export function indexAt({ doc, selection }: EditorState): (ContentsPlace & { instruction: string }) | undefined {
  const marks = marksOfFields(doc)
  for (const [index, { at, instruction, isOpen }] of marks.entries()) {
    if (!/^INDEX\b/.test(instruction)) continue
    const end = isOpen ? marks.slice(index + 1).find(mark => mark.isOpen)?.at : at
    if (end === undefined) continue
    const [from, to] = [doc.resolve(at).before(), doc.resolve(end).after()]
    const isTopLevel = doc.resolve(from).depth === 0
    if (isTopLevel && selection.from >= from && selection.to <= to) return { from, to, instruction }
  }
  return undefined
}

interface Line {
  words: string
  level: number
}

/** `pageOf` tells the page of a place. */
export function indexLines(doc: Node, instruction: string, pageOf: (at: number) => string): Line[] {
  // Some programs write a tab, which the instruction does not tell.
  const separator = /\\e\s*"([^"]+)"/.exec(instruction)?.[1] ?? ', '
  const { size } = bodyOf(doc).content
  const entries = new Map<string, Set<string>>()
  for (const { at, instruction: says } of marksOfFields(doc)) {
    const [, quoted, plain, switches = ''] = /^XE\s*(?:"((?:[^"\\]|\\.)*)"|([^\s"]+))(.*)$/s.exec(says) ?? []
    const term = quoted ?? plain
    if (!term || at >= size) continue
    const path = term.split(/(?<!\\):/).map(word => word.replaceAll('\\', '').trim())
    // What is above it stands there too, without a page of its own.
    path.forEach((_, index) => {
      const key = path.slice(0, index + 1).join('\n')
      entries.set(key, entries.get(key) ?? new Set())
    })
    const [, instead] = /\\t\s*"([^"]*)"/.exec(switches) ?? []
    entries.get(path.join('\n'))!.add(instead === undefined ? separator + pageOf(at) : `. ${instead}`)
  }
  return [...entries]
    .toSorted(([one], [other]) => one.localeCompare(other, undefined, { sensitivity: 'base' }))
    .map(([key, places]) => {
      const path = key.split('\n')
      const told = [...places].map((place, index) =>
        index > 0 && place.startsWith(separator) ? `, ${place.slice(separator.length)}` : place,
      )
      return { words: path.at(-1)! + told.join(''), level: path.length }
    })
}

export async function updateIndex(editor: DocsEditor): Promise<void> {
  await editor.paged.whole()
  editor.run(replaceIndex(editor))
}

export function replaceIndex({
  paged,
  shown,
}: {
  paged: Pick<DocsEditor['paged'], 'pageNumberAt'>
  shown: Pick<DocsEditor['shown'], 'styles'>
}): Command {
  return (state, dispatch) => {
    const { doc, schema, tr } = state
    const place = indexAt(state)
    const lines = place ? indexLines(doc, place.instruction, at => paged.pageNumberAt(at)) : []
    if (!place || lines.length === 0) return false
    const markOf = (rangeMarkXml: string): Node => schema.node('piece', { fields: { text: '', rangeMarkXml } satisfies PieceFields })
    const [first, last] = [doc.resolve(place.from).nodeAfter!, doc.resolve(place.to).nodeBefore!]
    const made = lines.map(({ words, level }, index) => {
      const old = index === lines.length - 1 ? last : first
      const style = styleNamed(shown.styles, `index ${level}`)
      const format = style ? old.attrs.format : { ...old.attrs.format, indentLeft: (level - 1) * LEVEL_TWIPS }
      const content = [
        ...(index === 0 ? [markOf(fieldStart(place.instruction))] : []),
        schema.text(words),
        ...(index === lines.length - 1 ? [markOf(fieldEnd())] : []),
      ]
      const sectionEnd = index === lines.length - 1 ? last.attrs.sectionEnd : null
      return schema.node(
        'paragraph',
        { ...old.attrs, source: null, styleId: style?.styleId ?? old.attrs.styleId, format, sectionEnd, bookmarks: NO_BOOKMARKS },
        content,
      )
    })
    tr.replaceWith(place.from, place.to, made)
    // What follows from the text is nobody's change.
    // Behind the mark of the field, which has no place on the page.
    const start = Selection.near(tr.doc.resolve(place.from + 2))
    dispatch?.(alreadyRecorded(tr.setSelection(start)).scrollIntoView())
    return true
  }
}
