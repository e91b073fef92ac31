// Headers and footers: which there are, and new ones.

import { Fragment, Slice, type Node } from 'prosemirror-model'
import { Selection, type Command, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { HeaderReference, StoryKey, TabStop } from '../../../main/docx'
import type { HeaderChoices, ShownDocument } from '../records/messages'
import { textWidth } from '../layout/geometry'
import { allowPart } from '../layout/live-story'
import type { PageFrame } from '../layout/next-frame'
import type { SectionPart, Sections } from '../layout/sections'
import { TWIPS_PER_PX } from '../look/lengths'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { contentOf } from '../records/runs'
import { allStories, bodyOf, isInHeader, storyAt, storyOf } from '../model/stories'
import { styleNamed } from '../records/styles'
import { addStory } from './notes'

export interface HeaderPlace {
  kind: HeaderReference['kind']
  page: number
  frame: PageFrame
  /** On the screen; else the cursor goes to the end. */
  point?: { left: number; top: number }
}

const NOTHING: HeaderChoices = { references: [] }
const NEW_HEADER = 'header:new-'

/** Puts the cursor there. A page that has none gets one, which all others without one share. */
export function enterHeader(view: EditorView, place: HeaderPlace, sections: Sections, { styles }: Pick<ShownDocument, 'styles'>): void {
  const { kind, page, frame, point } = place
  const { tr } = view.state
  const { part, pageOfSection, number } = frame
  let key = sections.header(`${kind}s`, part, pageOfSection, number)
  const style = styleNamed(styles, kind)
  const lookIn = (section: SectionPart): Partial<ParagraphAttrs> =>
    style ? { styleId: style.styleId } : { format: { tabStops: edgeStops(section) } }
  const begun = key && storyOf(tr.doc, key)
  if (!key || !begun) {
    // Later sections show what the first one has.
    const first = sections.atPlace(bodyOf(view.state.doc), 0)
    key = addHeader(tr, view.state.schema.node('paragraph', lookIn(first)))
    const type = sections.headerType(part, pageOfSection, number)
    setReference(tr, { kind, type, lastBlockIndex: first.section.lastBlockIndex, story: key })
  } else if (key.startsWith(NEW_HEADER) && begun.node.content.eq(Fragment.from(view.state.schema.node('paragraph')))) {
    tr.setNodeMarkup(begun.at + 1, undefined, lookIn(part))
  }
  const story = storyOf(tr.doc, key)!
  const end = Selection.near(tr.doc.resolve(story.at + story.node.nodeSize - 1), -1)
  view.dispatch(allowPart(tr.setSelection(end), page).scrollIntoView())
  if (point) pressInStory(view, point)
  view.focus()
}

/** As styles of headers have them: one tab leads to the middle of the line, the next to its end. */
function edgeStops({ box }: SectionPart): TabStop[] {
  return stopsUpTo(Math.round(textWidth(box) * TWIPS_PER_PX))
}

function stopsUpTo(widthTwips: number): TabStop[] {
  return [
    { pos: Math.round(widthTwips / 2), val: 'center' },
    { pos: widthTwips, val: 'right' },
  ]
}

/** A header for pages of another width: where its tabs led to the middle and to the end they do so there, too. */
export function fittedTo(part: SectionPart, content: Fragment): Fragment {
  return Fragment.fromArray(
    content.content.map(node => {
      const { format } = node.attrs as Partial<ParagraphAttrs>
      const width = format?.tabStops?.at(-1)?.pos ?? 0
      if (JSON.stringify(format?.tabStops) !== JSON.stringify(stopsUpTo(width))) return node
      return node.type.create({ ...node.attrs, format: { ...format, tabStops: edgeStops(part) } }, node.content, node.marks)
    }),
  )
}

/** The cursor to the letter at this point, now that the story lies there. */
export function pressInStory(view: EditorView, point: { left: number; top: number }): void {
  const found = view.posAtCoords(point)
  const { state } = view
  const place = found && state.doc.resolve(found.pos)
  if (!place || storyAt(place)?.key !== storyAt(state.selection.$head)?.key) return
  view.dispatch(state.tr.setSelection(Selection.near(place)))
}

export function headerChoices(doc: Node): HeaderChoices {
  return (doc.attrs.headers as HeaderChoices | null) ?? NOTHING
}

/** Answers the name of a new header or footer, which some section is to show. */
export function addHeader(tr: Transaction, content: Node | Fragment): StoryKey {
  const key: StoryKey = `${NEW_HEADER}${allStories(tr.doc).length}`
  addStory(tr, tr.doc.type.schema.node('story', { key }, content))
  return key
}

/** Whether even pages have their own. */
export function setEvenPages(sections: Sections, evenPages: boolean): Command {
  return ({ tr, doc }, dispatch) => {
    tr.setDocAttribute('headers', { ...headerChoices(doc), evenPages } satisfies HeaderChoices)
    const { place: last } = sections.at(bodyOf(doc), bodyOf(doc).childCount - 1)
    for (let place = 0; evenPages && place <= last; place++) keepWatermark(tr, sections, place, 'even')
    dispatch?.(tr)
    return true
  }
}

/** The watermark belongs to the header: pages that get their own, and have none yet, get an empty one, which takes it over. */
export function keepWatermark(tr: Transaction, sections: Sections, place: number, type: 'first' | 'even'): void {
  const doc = bodyOf(tr.doc)
  const headers = sections.headersOf(doc, 'headers', place)
  if (headers[type] || !sections.watermarkOf(headers.default)) return
  const { lastBlockIndex } = sections.atPlace(doc, place).section
  const { styleId = null } = storyOf(tr.doc, headers.default!)?.node.firstChild?.attrs ?? {}
  const story = addHeader(tr, tr.doc.type.schema.node('paragraph', { styleId }))
  setReference(tr, { kind: 'header', type, lastBlockIndex, story })
}

/** A section shows this story from now on. */
export function setReference(tr: Transaction, reference: HeaderReference): void {
  const choices = headerChoices(tr.doc)
  const isSame = ({ kind, type, lastBlockIndex }: HeaderReference): boolean =>
    kind === reference.kind && type === reference.type && lastBlockIndex === reference.lastBlockIndex
  const others = choices.references.filter(other => !isSame(other))
  tr.setDocAttribute('headers', { ...choices, references: [...others, reference] } satisfies HeaderChoices)
}

/** In headers and footers only: a text in which `PAGE_MARK` and `TOTAL_PAGES_MARK` stand for the number of each page and that of all. */
export function insertPageNumber(text: string): Command {
  return (state, dispatch) => {
    const { $from } = state.selection
    if (!isInHeader($from) || !$from.parent.isTextblock) return false
    const marks = state.storedMarks ?? $from.marks()
    const pieces = contentOf([{ text }], state.schema).content.map(piece => piece.mark(marks))
    dispatch?.(state.tr.replaceSelection(new Slice(Fragment.fromArray(pieces), 0, 0)).scrollIntoView())
    return true
  }
}
