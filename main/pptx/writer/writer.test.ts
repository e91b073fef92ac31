/*
 * Checks the writer's entry points on decks that are built in memory, opened, edited and saved.
 * The tests cover which slides a save touches, how elements and slides are named by ids from their
 * XML, how a creation id is put in, and the shapes that a diagram is made of. Where a file is
 * saved, it is opened again or searched for problems, so that the record and the written XML are
 * both held to account.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import {
  addSmartArt,
  appendRawElements,
  commitSaved,
  elementCNvPrId,
  elementDurableId,
  ensureCreationId,
  findGroupChild,
  groupChildDurableId,
  matchesElementRef,
  savePptx,
  slideDurableId,
  slideIsDirty,
} from '.'
import type { GroupElement, OpenedDeck, SlideElement } from '../model'
import { openPptx, wasRead } from '../reader'

async function deckOf(...slides: string[]): Promise<OpenedDeck> {
  return openPptx(await pptxBytes({ slides }))
}

/**
 * A bare element around some XML. The id tests need no deck, as the functions under test look at
 * the original XML and the id.
 */
const elementOf = (originalXml: string): SlideElement => ({
  id: 'sp_1',
  type: 'passthrough',
  kind: 'unknown',
  anchor: { originalXml },
  transform: { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false },
})

test('a save writes the edited slide and leaves the others unread', async () => {
  const opened = await deckOf(shapeXml({}), shapeXml({}))
  const added = appendRawElements(opened, 0, [shapeXml({ id: 3 }), shapeXml({ id: 4 })])!
  expect(added.elementIds).toEqual(added.slide.elements.slice(1).map(({ id }) => id))
  // Taking an element out of the list leaves no trace by itself, so the flag below has to tell the
  // save that the slide's structure changed.
  added.slide.elements.pop()
  added.slide.structureDirty = true
  const saved = await savePptx(opened)
  // Asked before anything else touches the second slide, since reading its elements would spoil
  // the answer.
  expect(opened.deck.slides.map(wasRead)).toEqual([true, false])
  expect((await openPptx(saved)).deck.slides[0]!.elements.map(({ name }) => name)).toEqual(['Shape 2', 'Shape 3'])

  commitSaved(opened)
  expect(opened.deck.slides.map(slideIsDirty)).toEqual([false, false])
  // With nothing left to write, a second save has to give the same bytes.
  expect(await savePptx(opened)).toEqual(saved)
})

test('an element is found by what its file says of it', () => {
  const creation = '<a16:creationId xmlns:a16="x" id="{3F2504E0-4F89-41D3-9A0C-0305E82C3301}"/>'
  // In the first case the creation id belongs to a later cNvPr and must not count for the element.
  // In the second its first eight digits, in lower case, make the durable id, while the drawing id
  // still comes from the number. The third has no number and no braces, the last no cNvPr at all.
  for (const [cNvPr, durable, drawing] of [
    [`<p:cNvPr id="12" name=""/><p:cNvPr id="13">${creation}</p:cNvPr>`, 'e_12', 'e_12'],
    [`<p:cNvPr id="12"><a:extLst><a:ext>${creation}</a:ext></a:extLst></p:cNvPr>`, 'e_3f2504e0', 'e_12'],
    [`<p:cNvPr id="x">${creation.replace(/[{}]/g, '')}</p:cNvPr>`, 'e_3f2504e0', null],
    ['', null, null],
  ] as const) {
    const element = elementOf(`<p:sp>${cNvPr}</p:sp>`)
    expect([elementDurableId(element), elementCNvPrId(element)], cNvPr).toEqual([durable, drawing])
    // An element answers to its id in the session and to both ids from the file. "e_1" is there
    // because it is the beginning of "e_12" and must not match it.
    expect(['sp_1', 'e_12', 'e_3f2504e0', 'e_1'].map(reference => matchesElementRef(element, reference))).toEqual([
      true,
      drawing === 'e_12',
      durable === 'e_3f2504e0',
      false,
    ])
  }
  // A path without a slide number falls back to the whole path, with other signs turned into
  // underscores.
  expect(['ppt/slides/slide12.xml', 'ppt/other.xml'].map(path => slideDurableId({ path }))).toEqual(['s_12', 's_ppt_other_xml'])
})

test('an element gets a creation id where the format wants it, and only once', () => {
  const id = /<a:ext uri="[^"]+"><a16:creationId xmlns:a16="[^"]+" id="\{[0-9A-F-]{36}\}"\/><\/a:ext>/
  // The three cases are an element that closes itself and has to be opened, one whose child must
  // stay ahead of the new list, and one whose list is there and takes the entry at its end. The
  // name "$&" would be replaced by the match if it got into a replacement string.
  for (const [before, after] of [
    ['<p:cNvPr id="1" name="$&" />', '<p:cNvPr id="1" name="$&"><a:extLst>*</a:extLst></p:cNvPr>'],
    ['<p:cNvPr id="1"><a:hlinkClick/></p:cNvPr>', '<p:cNvPr id="1"><a:hlinkClick/><a:extLst>*</a:extLst></p:cNvPr>'],
    ['<p:cNvPr id="1"><a:extLst><a:ext/></a:extLst>\n</p:cNvPr>', '<p:cNvPr id="1"><a:extLst><a:ext/>*</a:extLst>\n</p:cNvPr>'],
  ] as const) {
    const element = elementOf(`<p:sp>${before}</p:sp>`)
    ensureCreationId(element)
    const once = element.anchor.originalXml
    expect(once.replace(id, () => '*')).toBe(`<p:sp>${after}</p:sp>`)
    // The second call must find the id of the first and leave the text alone, or references to the
    // element would break.
    ensureCreationId(element)
    expect(element.anchor.originalXml).toBe(once)
  }
})

test('a simple diagram is a group of shapes with ids of their own', async () => {
  const offset = { x: 10, y: 20, cx: 6_000_000, cy: 2_000_000 }
  // The second number is that of the items, the third that of the shapes. A list stops at 8 and a
  // venn diagram at 4. An orgchart of 3 items has 3 boxes and 4 lines: one down, the bar and one
  // to each lower box.
  for (const [layout, count, boxes] of [
    ['list', 10, 8],
    ['process', 3, 3],
    ['cycle', 3, 3],
    ['pyramid', 3, 3],
    ['matrix', 3, 3],
    ['venn', 6, 4],
    // The lines between the boxes are shapes too.
    ['orgchart', 3, 7],
    ['orgchart', 1, 1],
  ] as const) {
    const opened = await deckOf(shapeXml({ id: 6 }))
    const items = Array.from({ length: count }, (_, index) => (index === 0 ? 'a < b' : `item ${index}`))
    const { slide, elementId } = addSmartArt(opened, 0, { layout, items, offset })!
    const group = slide.elements[1] as GroupElement
    expect([group.id, group.name, group.transform.offset]).toEqual([elementId, 'SmartArt 7', offset])
    // The shape on the slide has id 6, so the group takes 7 and its children count on from 8
    // without a gap.
    expect(group.children.map(({ nvId }) => nvId)).toEqual(Array.from({ length: boxes }, (_, index) => String(8 + index)))
    expect(group.children[0]).toMatchObject({ text: { paragraphs: [{ runs: [{ text: 'a < b', bold: true }] }] } })
    expect(groupChildDurableId(group, group.children[0]!)).toBe('e_8')
    expect(findGroupChild(slide, elementId, group.children[0]!.id)?.child).toBe(group.children[0])
    expect(await deckProblems(await savePptx(opened)), layout).toEqual([])
  }
  const opened = await deckOf('')
  const chevrons = addSmartArt(opened, 0, { layout: 'process', items: ['a', 'b', 'c'], offset })!.slide.elements[0] as GroupElement
  // Children are placed from the corner of the group, hence the 0 instead of 10. Steps of
  // 1,800,000 at a width of 2,400,000 let the chevrons overlap by 600,000, and the last one ends
  // at the full 6,000,000. A height of 1,200,000 leaves 400,000 above and below.
  expect(chevrons.children.map(({ transform }) => transform.offset)).toEqual(
    [0, 1_800_000, 3_600_000].map(x => ({ x, y: 400_000, cx: 2_400_000, cy: 1_200_000 })),
  )
  // The slide already holds the chevrons, so the new group is the last element. The lines to the
  // lower boxes come right after the bar, so the first three of the rest are those lines.
  const [top, down, bar, ...drops] = (
    addSmartArt(opened, 0, { layout: 'orgchart', items: ['a', 'b', 'c', 'd'], offset })!.slide.elements.at(-1) as GroupElement
  ).children.map(({ transform }) => transform.offset)
  // The bar reaches from the line of the first box to that of the last one, and the upper box hangs on it.
  expect([down!.y, down!.y + down!.cy]).toEqual([top!.cy, bar!.y + bar!.cy])
  expect([bar!.x, bar!.x + bar!.cx]).toEqual([drops[0]!.x, drops[2]!.x + drops[2]!.cx])
  // Without items there is nothing to draw, and the answer is null instead of an empty group.
  expect(addSmartArt(opened, 0, { layout: 'list', items: [], offset })).toBeNull()
})
