// The table of contents: made of the headings, and brought up to date as the one that stands there was made.

import type { Node } from 'prosemirror-model'
import { NodeSelection, type Command, type Transaction } from 'prosemirror-state'
import type { PassthroughBlock, TabStop } from '../../../../main/docx'
import type { DocsEditor } from '../editor'
import { recordOf } from '../tracking/change-records'
import { alreadyRecorded } from '../tracking/tracked-changes'
import { withText } from '../insert-block'
import { canvasFont, textTwips } from '../../look/text-width'
import { withBlockChange } from '../../model/block-change'
import { bookmarkPlaces } from '../../model/bookmarks'
import type { Bookmark } from '../../records/bookmarks'
import { liveWords } from '../../model/live-text'
import type { ContentsLine } from '../../records/made-blocks'
import { bodyOf } from '../../model/stories'
import type { ShownDocument } from '../../records/messages'
import { styleNamed } from '../../records/styles'
import { numberedCaptions } from '../references/captions'
import { freeName } from '../references/targets'
import { instructionOf, levelsIn, type Levels } from './instruction'
import { lineOf, type ContentsPlace } from '../input/select-contents'

const USUAL_LEVELS = 3
/** Of headings, as a rule. */
const MOST_LETTERS = 120
/** Each level begins so much further in, and words so far behind a usual number. */
const LEVEL_TWIPS = 220
const NUMBER_TWIPS = 480

/** At the cursor, or in the place of an old one. False when there is no heading to name. */
export async function putContents(editor: DocsEditor, old?: ContentsPlace): Promise<boolean> {
  const field = old && lineOf(editor.view.state.doc.nodeAt(old.from)!)?.instruction
  const caption = captionIn(field)
  const levels = (old && levelsOf(editor, old, field)) ?? headingLevels(editor.view.state.doc, editor.shown.styles)
  const entriesOf = (doc: Node): Entry[] => (caption ? captionsOf(doc, caption) : headingsOf(doc, levels))
  await editor.paged.whole()
  const isPut = editor.run(replaceContents(editor, entriesOf, field ?? instructionOf(levels, editor.shown.styles), old))
  if (!isPut) return false
  // The table of contents has moved the pages that it names.
  await editor.paged.whole()
  editor.run(renumbered(editor))
  return true
}

function replaceContents(
  editor: DocsEditor,
  entriesOf: (doc: Node) => Entry[],
  instruction: string,
  old: ContentsPlace | undefined,
): Command {
  return (state, dispatch) => {
    const { doc, schema } = state
    const headings = entriesOf(doc)
    if (headings.length === 0) return false
    const taken = new Set<string>()
    const named = headings.map(heading => {
      const known = (heading.node.attrs.bookmarks as readonly Bookmark[]).find(({ name }) => name.startsWith('_Toc'))
      const bookmark = known?.name ?? freeName(doc, '_Toc', taken)
      taken.add(bookmark)
      return { ...heading, bookmark, isNew: !known }
    })
    const lines = named.map(({ node, at, level, bookmark }) => {
      const number = node.attrs.list ? (editor.blocks.markers(doc, doc.resolve(at).index(0))[0]?.trim() ?? '') : ''
      const page = editor.paged.pageNumberAt(at + 1)
      const styleOf = (name: string): string | undefined => styleNamed(editor.shown.styles, name)?.styleId
      const styleId = (captionIn(instruction) && styleOf('table of figures')) ?? styleOf(`toc ${level}`) ?? `TOC${level}`
      return lineNode(schema, {
        kind: 'contents-line',
        styleId,
        level,
        number,
        words: liveWords(node).trim(),
        page,
        bookmark,
        format: lineFormat(editor, styleId, level, number),
        instruction,
      })
    })
    const tr = old ? replaceLines(state.tr, old, lines) : withText(state, ...lines)
    for (const { node, at, bookmark, isNew } of named) {
      if (isNew) tr.setNodeAttribute(tr.mapping.map(at, 1), 'bookmarks', [...node.attrs.bookmarks, { name: bookmark }] satisfies Bookmark[])
    }
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

/** Lines that say the same as before stay. */
function replaceLines(tr: Transaction, { from, to }: ContentsPlace, made: readonly Node[]): Transaction {
  const old = tr.doc.slice(from, to).content.content
  // What follows from the headings is nobody's change, but contents that are one as a whole stay so.
  const change = recordOf(old[0]!)
  const lines = made.map(line => withBlockChange(line, change))
  const isSame = (line: Node | undefined, other: Node | undefined): boolean => line !== undefined && other !== undefined && line.eq(other)
  const most = Math.min(old.length, lines.length)
  let head = 0
  while (head < most && isSame(old[head], lines[head])) head++
  let tail = 0
  while (tail < most - head && isSame(old.at(-1 - tail), lines.at(-1 - tail))) tail++
  const sizeOf = (nodes: readonly Node[]): number => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0)
  const [start, end] = [from + sizeOf(old.slice(0, head)), to - sizeOf(old.slice(old.length - tail))]
  return head + tail === old.length && head + tail === lines.length
    ? tr
    : alreadyRecorded(tr.replaceWith(start, end, lines.slice(head, lines.length - tail)))
}

/** The pages of lines that were just put in; no step of its own. */
function renumbered(editor: DocsEditor): Command {
  return ({ doc, tr, schema, selection }, dispatch) => {
    const places = bookmarkPlaces(doc)
    doc.forEach((node, at) => {
      const line = node.attrs.made as ContentsLine | null | undefined
      const place = line?.kind === 'contents-line' ? places.get(line.bookmark) : undefined
      const page = place && editor.paged.pageNumberAt(place.at + 1)
      if (line && page !== undefined && page !== line.page) {
        tr.replaceWith(at, at + node.nodeSize, withBlockChange(lineNode(schema, { ...line, page }), recordOf(node)))
      }
    })
    // A line is as long as the one before.
    if (tr.docChanged && selection instanceof NodeSelection) tr.setSelection(NodeSelection.create(tr.doc, selection.from))
    if (tr.docChanged) dispatch?.(alreadyRecorded(tr).setMeta('addToHistory', false))
    return tr.docChanged
  }
}

function lineNode(schema: Node['type']['schema'], made: ContentsLine): Node {
  const { styleId, level, number, words, page, bookmark, format, instruction } = made
  const wordsAt = format.tabStops?.find(({ val }) => val === 'left')?.pos
  const block: Partial<PassthroughBlock> = {
    type: 'passthrough',
    styleId,
    fieldDisplay: {
      kind: 'tocLine',
      left: words,
      right: page,
      level,
      ...(number && { num: number }),
      ...(format.indentLeft && { indentLeft: format.indentLeft }),
      ...(wordsAt && { wordsAt }),
      anchor: bookmark,
      instruction,
    },
  }
  return schema.node('kept', { block, made })
}

/** A paragraph that contents name. */
interface Entry {
  node: Node
  at: number
  level: number
}

/** What a list of figures counts, or of tables. */
function captionIn(instruction = ''): string | undefined {
  const [, quoted, plain] = /\\c\s*(?:"([^"]+)"|([^\s\\]+))/.exec(instruction) ?? []
  return (quoted ?? plain)?.toLowerCase()
}

function captionsOf(doc: Node, caption: string): Entry[] {
  const { size } = bodyOf(doc).content
  return numberedCaptions(doc).flatMap(({ name, at }) => {
    const $at = doc.resolve(at)
    return name === caption && at < size ? { node: $at.parent, at: $at.before(), level: 1 } : []
  })
}

function headingsOf(doc: Node, levels: Levels): Entry[] {
  const found: Entry[] = []
  bodyOf(doc).forEach((node, at) => {
    const level = levels.get(node.attrs.styleId ?? '')
    if (node.isTextblock && level !== undefined && liveWords(node).trim()) found.push({ node, at, level })
  })
  return found
}

/** Many contracts write their clauses in styles of headings: a level of whole sentences, and what is below it, names nothing. */
export function headingLevels(doc: Node, styles: ShownDocument['styles']): Levels {
  const levels = new Map<string, number>()
  for (const [styleId, { headingLevel }] of styles) {
    if (headingLevel !== undefined && headingLevel <= USUAL_LEVELS) levels.set(styleId, headingLevel)
  }
  const headings = headingsOf(doc, levels)
  const isText = (level: number): boolean => {
    const lengths = headings.filter(heading => heading.level === level).map(({ node }) => liveWords(node).length)
    return lengths.reduce((sum, length) => sum + length, 0) > lengths.length * MOST_LETTERS
  }
  const deepest = [2, 3].find(isText) ?? USUAL_LEVELS + 1
  return new Map([...levels].filter(([, level]) => level < deepest))
}

/** By what its field says, and by what its lines name. Nothing when neither is known. */
function levelsOf({ view, shown }: DocsEditor, { from, to }: ContentsPlace, instruction = ''): Levels | undefined {
  const { doc } = view.state
  const places = bookmarkPlaces(doc)
  const levels = new Map(levelsIn(instruction, shown.styles))
  doc.nodesBetween(from, to, node => {
    const line = lineOf(node)
    const styleId = line?.anchor && (places.get(line.anchor)?.paragraph.attrs.styleId as string | null | undefined)
    if (line && styleId) levels.set(styleId, line.level)
    return false
  })
  return levels.size > 0 ? levels : undefined
}

/** Where a line begins and its words do: as the document's own style has it, if the number has room there. */
function lineFormat({ look, textTwipsHere }: DocsEditor, styleId: string, level: number, number: string): ContentsLine['format'] {
  const { indentLeft, firstLine, tabStops } = look.paragraph({ styleId, list: null, format: {} })
  const hasOwnStops = tabStops.some(({ val }) => val === 'right')
  const start = hasOwnStops ? indentLeft + firstLine : (level - 1) * LEVEL_TWIPS
  const room = textTwips(`${number} `, canvasFont(look.styleText(styleId)))
  const hasRoom =
    hasOwnStops && [indentLeft, ...tabStops.filter(({ val }) => val === 'left').map(({ pos }) => pos)].some(at => at >= start + room)
  // Alike for numbers that are about as wide.
  const wordsAt = start + Math.max(NUMBER_TWIPS, Math.ceil(room / LEVEL_TWIPS) * LEVEL_TWIPS)
  const stops: TabStop[] = [
    ...(number && !hasRoom ? [{ pos: wordsAt, val: 'left' } as const] : []),
    ...(hasOwnStops ? [] : [{ pos: Math.round(textTwipsHere), val: 'right', leader: 'dot' } as const]),
  ]
  // Other programs count the stops from the margin, and the line begins where the style of all text has it.
  const isElsewhere = !hasOwnStops && (indentLeft !== start || firstLine !== 0)
  return { ...(stops.length > 0 && { tabStops: stops }), ...(isElsewhere && { indentLeft: start, indentFirstLine: 0 }) }
}
