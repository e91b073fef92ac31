// The table of contents: made of the headings, and brought up to date as the one that stands there was made.

import type { Node } from 'prosemirror-model'
import { NodeSelection, type Command } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../main/docx'
import type { DocsEditor } from '../editing/editor'
import { withText } from '../editing/insert-block'
import { textWidth } from '../layout/geometry'
import { TWIPS_PER_PX } from '../look/lengths'
import { bookmarkPlaces, type Bookmark } from '../model/bookmarks'
import { liveWords } from '../model/live-text'
import { contentsStops, type ContentsLine } from '../model/made-blocks'
import { bodyOf } from '../model/stories'
import { freeName } from '../references/targets'
import { lineOf, type ContentsPlace } from './select-contents'

/**
 * Deepest heading level that goes into a table whose styles cannot be learned from an old one.
 */
const USUAL_LEVELS = 3

/** Styles of paragraphs that stand in it, and their levels. */
type Levels = ReadonlyMap<string, number>

/** At the cursor, or in the place of an old one. False when there is no heading to name. */
export async function putContents(editor: DocsEditor, old?: ContentsPlace): Promise<boolean> {
  // The styles have to be read from the old table before it is replaced, since its lines are what
  // names them.
  const levels = (old && levelsOf(editor.view.state.doc, old)) ?? headingLevels(editor)
  // The command reads page numbers while it builds the lines, so the pages have to be complete
  // before it runs.
  await editor.paged.whole()
  const isPut = editor.run(replaceContents(editor, levels, old))
  if (!isPut) return false
  // It has moved the pages that it names.
  await editor.paged.whole()
  // When the new table takes up a page, a heading told as on page 3 is on page 4 by now. The
  // result stays true even if no number had to change.
  editor.run(renumbered(editor))
  return true
}

function replaceContents(editor: DocsEditor, levels: Levels, old: ContentsPlace | undefined): Command {
  return (state, dispatch) => {
    const { doc, schema } = state
    const headings = headingsOf(doc, levels)
    if (headings.length === 0) return false
    // Names chosen in this run are not in the document yet. Without this set two headings that are
    // new to the table could be given the same bookmark.
    const taken = new Set<string>()
    const named = headings.map(heading => {
      // A heading that has such a bookmark keeps it and gets no second one, however often the
      // table is made again.
      const known = (heading.node.attrs.bookmarks as readonly Bookmark[]).find(({ name }) => name.startsWith('_Toc'))
      const bookmark = known?.name ?? freeName(doc, '_Toc', taken)
      taken.add(bookmark)
      return { ...heading, bookmark, isNew: !known }
    })
    const instruction = instructionOf(editor, levels)
    const widthTwips = Math.round(textWidth(editor.paged.sections.mainBox) * TWIPS_PER_PX)
    const lines = named.map(({ node, at, level, bookmark }) => {
      // The position of a heading is turned into the index of its top-level block, for which the
      // markers are asked. The number is used only if the paragraph is in a list.
      const number = editor.blocks.markers(doc, doc.resolve(at).index(0))[0]?.trim() ?? ''
      // One position further on is inside the heading. This is its page before the lines are put
      // in, which is why putContents goes over the numbers again.
      const page = editor.paged.pageNumberAt(at + 1)
      return lineNode(schema, {
        kind: 'contents-line',
        level,
        number: node.attrs.list ? number : '',
        words: liveWords(node).trim(),
        page,
        bookmark,
        widthTwips,
        instruction,
      })
    })
    // Lines and bookmarks go into one transaction, so that a single undo takes back both.
    const tr = old ? state.tr.replaceWith(old.from, old.to, lines) : withText(state, ...lines)
    // The positions were taken before the lines went in and have to be mapped. With 1 as the side,
    // a heading that begins just where the lines are inserted is found behind them; with -1 the
    // position would be that of the first line.
    for (const { node, at, bookmark, isNew } of named) {
      if (isNew) tr.setNodeAttribute(tr.mapping.map(at, 1), 'bookmarks', [...node.attrs.bookmarks, { name: bookmark }] satisfies Bookmark[])
    }
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

/** The pages of lines that were just put in; no step of its own. */
function renumbered(editor: DocsEditor): Command {
  // Each line is built again from its "made" data with only the page replaced. A line whose
  // bookmark is no longer found keeps the page it has.
  return ({ doc, tr, schema, selection }, dispatch) => {
    const places = bookmarkPlaces(doc)
    doc.forEach((node, at) => {
      const line = node.attrs.made as ContentsLine | null | undefined
      const place = line?.kind === 'contents-line' ? places.get(line.bookmark) : undefined
      const page = place && editor.paged.pageNumberAt(place.at + 1)
      // Positions of the old document can be used unmapped here, because a line is replaced by one
      // of the same size.
      if (line && page !== undefined && page !== line.page) tr.replaceWith(at, at + node.nodeSize, lineNode(schema, { ...line, page }))
    })
    // A line is as long as the one before.
    if (tr.docChanged && selection instanceof NodeSelection) tr.setSelection(NodeSelection.create(tr.doc, selection.from))
    // Kept out of the history, so that undo takes back the table itself and does not stop at
    // corrected page numbers.
    if (tr.docChanged) dispatch?.(tr.setMeta('addToHistory', false))
    return tr.docChanged
  }
}

/**
 * The page is stored twice, in the block that is displayed and in "made", from which renumbered
 * builds the line again. Making both here keeps them equal.
 */
function lineNode(schema: Node['type']['schema'], made: ContentsLine): Node {
  const { level, number, words, page, bookmark } = made
  const block: Partial<PassthroughBlock> = {
    type: 'passthrough',
    styleId: `TOC${level}`,
    fieldDisplay: {
      kind: 'tocLine',
      left: words,
      right: page,
      level,
      ...(number && { num: number }),
      ...contentsStops(level),
      anchor: bookmark,
    },
  }
  return schema.node('kept', { block, made })
}

function headingsOf(doc: Node, levels: Levels): { node: Node; at: number; level: number }[] {
  const found: { node: Node; at: number; level: number }[] = []
  bodyOf(doc).forEach((node, at) => {
    const level = levels.get(node.attrs.styleId ?? '')
    // Empty headings are left out: their lines would have no words.
    if (node.isTextblock && level !== undefined && liveWords(node).trim()) found.push({ node, at, level })
  })
  return found
}

function headingLevels({ shown }: DocsEditor): Levels {
  const levels = new Map<string, number>()
  for (const [styleId, { headingLevel }] of shown.styles) {
    if (headingLevel !== undefined && headingLevel <= USUAL_LEVELS) levels.set(styleId, headingLevel)
  }
  return levels
}

/** What its lines name tells by which styles it was made. Nothing when none of them can be found. */
function levelsOf(doc: Node, { from, to }: ContentsPlace): Levels | undefined {
  // Each line leads by its anchor to the paragraph it names. If a line of level 2 leads to a
  // paragraph of the style "Annex", Annex is taken in at level 2, and other paragraphs of that
  // style get into the new table too. If lines disagree about a style, the last one counts.
  const places = bookmarkPlaces(doc)
  const levels = new Map<string, number>()
  doc.nodesBetween(from, to, node => {
    const line = lineOf(node)
    const styleId = line?.anchor && (places.get(line.anchor)?.paragraph.attrs.styleId as string | null | undefined)
    if (line && styleId) levels.set(styleId, line.level)
    return false
  })
  // An empty map would count as an answer; undefined lets putContents fall back on the heading
  // levels.
  return levels.size > 0 ? levels : undefined
}

/** Headings by their levels, other styles by their names. */
function instructionOf({ shown }: DocsEditor, levels: Levels): string {
  // A heading style that the table shows at another level than its own does not count as a heading
  // here, and is listed by name with the level it has in the table.
  const isHeading = ([styleId, level]: [string, number]): boolean => shown.styles.get(styleId)?.headingLevel === level
  const headings = [...levels].filter(isHeading).map(([, level]) => level)
  const others = [...levels].filter(entry => !isHeading(entry)).map(([styleId, level]) => `${shown.styles.get(styleId)?.name},${level}`)
  const byLevel = headings.length > 0 ? ` \\o "1-${Math.max(...headings)}"` : ''
  // Heading levels 1 to 3 give TOC \o "1-3" \h \z, and a style named Annex at level 1 adds \t
  // "Annex,1" before \h.
  return `TOC${byLevel}${others.length > 0 ? ` \\t "${others.join(',')}"` : ''} \\h \\z`
}
