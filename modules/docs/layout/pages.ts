// The pages of the document as the editor knows them: where each begins, and which of them are near the screen. Only blocks of near
// pages are real elements; the others take no room, and the first near page is simply put where it belongs. So a key costs the same
// in a long document as in a short one.

import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type EditorState, type Transaction } from 'prosemirror-state'
import { ReplaceStep } from 'prosemirror-transform'
import type { DecorationSet } from 'prosemirror-view'
import type { StoryKey } from '../../../main/docx'
import { bodyOf } from '../model/stories'
import type { BlockDom } from './block-dom'
import type { BlockMarkers } from './numbers/list-numbers'
import { noteNumbers } from './numbers/note-numbers'
import { pageDecorations } from './page-decorations'
import { isSameStart, type PagePlace } from './page-places'
import type { Sections } from './sections'
import { withPagesInLongEdit } from './supposed-pages'
import { joinedRange, touchedByNotes, touchedRange, type Range } from './touched-range'

export interface Pages {
  /** The first is the start of the document. */
  starts: readonly PagePlace[]
  /** The last page is known. */
  isWhole: boolean
  /** Pages whose blocks are real: from the first, up to but without the second. */
  near: readonly [from: number, to: number]
  decorations: DecorationSet
  markers: BlockMarkers
  notes: ReadonlyMap<StoryKey, string>
}

export interface PagesChange extends Partial<Pick<Pages, 'starts' | 'near' | 'isWhole'>> {
  /** All of the document looks different. */
  isRestyled?: true
}

export const pagesKey = new PluginKey<Pages>('pages')

export function pagesOf(state: EditorState): Pages {
  return pagesKey.getState(state)!
}

export function pagesPlugin(blocks: BlockDom, markersOf: (doc: Node) => BlockMarkers, sections: Sections): Plugin<Pages> {
  const decorated = (doc: Node, pages: Omit<Pages, 'decorations'>): Pages => ({
    ...pages,
    decorations: pageDecorations(doc, pages, blocks, sections),
  })
  return new Plugin<Pages>({
    key: pagesKey,
    state: {
      init: (_, { doc }) => {
        const start = { starts: [{ at: 0, isForced: true }], isWhole: false, near: [0, 1] as const }
        return decorated(doc, { ...start, markers: markersOf(bodyOf(doc)), notes: noteNumbers(doc) })
      },
      apply(tr: Transaction, pages: Pages) {
        const change = tr.getMeta(pagesKey) as PagesChange | undefined
        if (!change && !tr.docChanged) return pages
        const near = change?.near ?? pages.near
        const isWhole = change?.isWhole ?? pages.isWhole
        const body = bodyOf(tr.doc)
        const markers = markersOf(body)
        const notes = noteNumbers(body)
        const touched = (): Range | undefined =>
          // Other sections may share their pages now.
          tr.before.attrs.sections !== tr.doc.attrs.sections
            ? { from: 0, to: body.content.size }
            : joinedRange(touchedRange(bodyOf(tr.before), body, pages.markers, markers), touchedByNotes(tr.before, tr.doc, pages.notes))
        const starts = change?.starts ?? withPagesInLongEdit(bodyOf(tr.before), body, movedStarts(tr, pages.starts, touched()))
        const isSameRange = near === pages.near || near.join() === pages.near.join()
        if (
          change &&
          !change.isRestyled &&
          !tr.docChanged &&
          isSameRange &&
          isWhole === pages.isWhole &&
          (isSamePages(starts, pages.starts) || (!sections.hasColumns(body) && isFurtherOn(starts, pages.starts, near[1])))
        ) {
          return { ...pages, starts }
        }
        if (!change && markers === pages.markers && notes === pages.notes && starts.length === pages.starts.length && isTyping(tr)) {
          return { ...pages, starts, decorations: pages.decorations.map(tr.mapping, tr.doc) }
        }
        return decorated(tr.doc, {
          starts,
          isWhole,
          near: [Math.min(near[0], starts.length - 1), Math.min(near[1], starts.length)],
          markers,
          notes,
        })
      },
    },
    props: { decorations: state => pagesOf(state).decorations },
  })
}

function isSamePages(a: readonly PagePlace[], b: readonly PagePlace[]): boolean {
  return a.length === b.length && a.every((place, index) => isSameStart(place, b[index]!))
}

/** Only pages behind the near ones were found, or end elsewhere: nothing that is shown depends on them. */
function isFurtherOn(starts: readonly PagePlace[], old: readonly PagePlace[], end: number): boolean {
  return end < Math.min(starts.length, old.length) && isSamePages(starts.slice(0, end + 1), old.slice(0, end + 1))
}

/** Text put into one paragraph or taken out of it: nothing around it looks different. */
function isTyping({ steps, docs }: Transaction): boolean {
  const [step] = steps
  if (steps.length !== 1 || !(step instanceof ReplaceStep)) return false
  const { from, to, slice } = step
  return (
    slice.openStart === 0 &&
    slice.openEnd === 0 &&
    docs[0]!.resolve(from).sameParent(docs[0]!.resolve(to)) &&
    (slice.content.firstChild?.isInline ?? true)
  )
}

/**
 * A page that lost all of its text ends where it begins, and goes. What the change may have touched is to be laid out again, and so are
 * pages around text that gave way to other text, which may look just like it: nobody knows where in it the next page begins.
 */
function movedStarts(tr: Transaction, starts: readonly PagePlace[], changed: Range | undefined): readonly PagePlace[] {
  const { size } = bodyOf(tr.doc).content
  const map = (at: number, side = -1): number => (at === 0 ? 0 : Math.min(tr.mapping.map(at, side), size))
  const lost = starts.filter(({ at }) => at > 0 && tr.mapping.mapResult(at).deletedAcross)
  const touched = lost.reduce((range, { at }) => joinedRange(range, { from: map(at), to: map(at, 1) + 1 }), changed)
  const moved: PagePlace[] = []
  for (const { at: old, isForced, cells, laidOut } of starts) {
    const at = map(old)
    const last = moved.at(-1)
    if (last && at <= last.at) {
      delete last.laidOut
      continue
    }
    const reach = laidOut && map(laidOut.reach, 1)
    const isSame = reach !== undefined && (!touched || at >= touched.to || reach <= touched.from)
    // The table may be gone.
    const isInRow = cells !== undefined && tr.doc.resolve(at).depth > 2
    moved.push({
      at,
      isForced,
      ...(isInRow && { cells: cells.map(cell => map(cell)) }),
      ...(isSame && { laidOut: { ...laidOut!, reach } }),
    })
  }
  return moved
}
