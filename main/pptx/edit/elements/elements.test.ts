/*
 * Runs editing ops on small decks made of XML strings and compares the saved markup, the model
 * read from it or the text of a refusal with what is expected. The helpers write shapes, groups
 * and connectors with chosen ids and boxes, editDeck applies the ops in order, and its result
 * gives the XML of a slide, the opened deck, the records of the ops and a refusal if there was
 * one. An op addresses an element as "e_" and its id in the XML. Tests that hand the opened deck
 * to a further call go on with the same deck, which is changed in place, so the order of their
 * calls matters.
 */
import { buildChartSpaceXml } from '../../../charts/write'
import { expect, test } from 'vitest'
import { editDeck, type EditedDeck } from '../../../../test/fakes/edited-deck'
import { THEME, shapeXml } from '../../../../test/fakes/pptx'
import { copyElementData, standingAlone } from '..'
import type { GroupElement, ShapeElement } from '../../model'

/**
 * Base64 without a header. Some ops get it bare and others behind a "data:" prefix, and both forms
 * have to be accepted.
 */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC'

const WORDS = '<a:p><a:r><a:t>Silva</a:t></a:r></a:p>'

type Box = [x: number, y: number, cx: number, cy: number]

/**
 * The attributes are put right behind the tag name, so they must bring their own leading space.
 */
const xfrm = ([x, y, cx, cy]: Box, attributes = '', inner = ''): string =>
  `<a:xfrm${attributes}><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/>${inner}</a:xfrm>`

const boxed = (id: number, box: Box, attributes = ''): string =>
  shapeXml({ id, spPr: `${xfrm(box, attributes)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>` })

/**
 * Without an inner box the group states no space for its children: space is then undefined, and
 * xfrm falls back to its empty default. With one, children are scaled by box size over inner size,
 * so a group of 200 with an inner size of 100 shows them twice as large.
 */
function groupXml(id: number, box: Box, children: string, inner?: Box): string {
  const space = inner && `<a:chOff x="${inner[0]}" y="${inner[1]}"/><a:chExt cx="${inner[2]}" cy="${inner[3]}"/>`
  const names = `<p:nvGrpSpPr><p:cNvPr id="${id}" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>`
  return `<p:grpSp>${names}<p:grpSpPr>${xfrm(box, '', space)}</p:grpSpPr>${children}</p:grpSp>`
}

/**
 * The glue is a string of a:stCxn and a:endCxn tags that name shapes by id and connection place.
 * The box does not have to fit the glue, since many tests start with a dummy box and look at where
 * an edit puts the line.
 */
function connectorXml(id: number, box: Box, { attributes = '', glue = '', preset = 'bentConnector3' } = {}): string {
  return (
    `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="${id}" name=""/><p:cNvCxnSpPr>${glue}</p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr>` +
    `<p:spPr>${xfrm(box, attributes)}<a:prstGeom prst="${preset}"><a:avLst/></a:prstGeom></p:spPr></p:cxnSp>`
  )
}

/** The places of all shapes by their ids, as saved. */
function placesOf({ shapes }: EditedDeck): Record<string, string> {
  // The search runs from an id to the next a:xfrm behind it, so it suits slides on which each
  // element states its own place. The attributes are appended to the four numbers with their
  // leading space, as in '0 0 10 10 flipH="1"'.
  const places = shapes().matchAll(/<p:cNvPr id="(\d+)".*?<a:xfrm([^>]*)><a:off x="(-?\d+)" y="(-?\d+)"\/><a:ext cx="(\d+)" cy="(\d+)"\/>/g)
  return Object.fromEntries(Array.from(places, ([, id, attributes, ...box]) => [id!, box.join(' ') + attributes!]))
}

/** From the lowest to the topmost. */
const idsOf = ({ shapes }: EditedDeck): string[] => Array.from(shapes().matchAll(/<p:cNvPr id="(\d+)"/g), ([, id]) => id!)

/**
 * Fields are spread last, so they can replace the target. Without an element the target names only
 * the slide, as ops on several elements need it.
 */
const to = (el: string | undefined, fields: object = {}) => ({ target: { slide: 0, el }, ...fields })

test('the look of an element changes in what an op names, and in nothing else', async () => {
  const place = xfrm([0, 0, 10, 10])
  const rect = '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'
  // Half transparent on purpose: a new colour of six digits says nothing about transparency, so
  // the alpha of 50000 has to survive the change of fill.
  const blue = '<a:solidFill><a:srgbClr val="0000FF"><a:alpha val="50000"/></a:srgbClr></a:solidFill>'
  // Each row has the properties before, the op, its fields, and then either the properties after
  // or the refusal. The last but one checks several rules at once: the inner shadow replaces the
  // outer one, glow is put before it, null removes the soft edge, and -90 degrees become 270,
  // which is 16200000. The alpha 80 in hex is 128 of 255, hence 50196. Adjustments are rounded, so
  // 25000.4 is saved as 25000.
  for (const [spPr, op, fields, after] of [
    [place + rect + blue, 'setFill', { fill: '#ff0000' }, place + rect + blue.replace('0000FF', 'FF0000')],
    [place + rect, 'setFill', { fill: 'red' }, 'op "setFill": "fill" must be a hex color "#RRGGBB" (or "#RRGGBBAA"), got "red".'],
    [
      place,
      'setFill',
      { fill: { stops: [{ pos: 0, color: '#000000' }] } },
      'op "setFill": a gradient needs "stops": at least two {pos, color}.',
    ],
    [
      place + rect,
      'setStroke',
      { stroke: { color: '#FF0000', widthEmu: 12_700, dash: 'dash', cap: 'rnd' } },
      `${place}${rect}<a:ln w="12700" cap="rnd"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill><a:prstDash val="dash"/></a:ln>`,
    ],
    [
      `${place}${rect}<a:ln><a:headEnd type="oval"/></a:ln>`,
      'setStroke',
      { stroke: { color: '#FF0000', widthEmu: 12_700, headEnd: 'none', tailEnd: 'triangle' } },
      `${place}${rect}<a:ln w="12700"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill><a:tailEnd type="triangle" w="med" len="med"/></a:ln>`,
    ],
    [
      place + rect,
      'setStroke',
      { stroke: { color: '#FF0000', widthEmu: 1, dash: '"/>' } },
      'op "setStroke": "stroke.dash" must be solid/dot/dash/lgDash/dashDot/lgDashDot/lgDashDotDot/sysDash/sysDot/sysDashDot/sysDashDotDot.',
    ],
    [`${place}<a:custGeom><a:pathLst/></a:custGeom>`, 'setShapeGeometry', { prst: 'rect' }, place + rect],
    [place + rect, 'setShapeGeometry', { prst: 'rectangle' }, 'op "setShapeGeometry" needs "prst": an OOXML preset geometry name.'],
    [
      place + rect,
      'setShapeAdjust',
      { adjust: { adj1: 25_000.4, adj2: -3000 } },
      `${place}<a:prstGeom prst="rect"><a:avLst><a:gd name="adj1" fmla="val 25000"/><a:gd name="adj2" fmla="val -3000"/></a:avLst></a:prstGeom>`,
    ],
    [
      `${place}${rect}<a:effectLst><a:outerShdw dir="0"/><a:softEdge rad="5"/></a:effectLst>`,
      'setEffects',
      { effects: { shadow: { color: '#00000080', dirDeg: -90, inner: true }, glow: { color: '#FF0000', radius: 3 }, softEdge: null } },
      `${place}${rect}<a:effectLst><a:glow rad="3"><a:srgbClr val="FF0000"/></a:glow>` +
        '<a:innerShdw dir="16200000"><a:srgbClr val="000000"><a:alpha val="50196"/></a:srgbClr></a:innerShdw></a:effectLst>',
    ],
    [`${place}${rect}<a:effectLst><a:glow rad="1"/></a:effectLst>`, 'setEffects', { effects: { glow: null } }, place + rect],
  ] as const) {
    const { shapes, refusal } = await editDeck({ slides: [shapeXml({ spPr })] }, { op, ...to('e_2', fields) })
    // A refusal comes first, so a row that expects markup fails with the message of the op and not
    // with a mismatch that is hard to read.
    expect(refusal ?? /(?<=<p:spPr>).*(?=<\/p:spPr>)/.exec(shapes())![0]).toBe(after)
  }
})

test('a shadow of the theme goes when it is taken away', async () => {
  // The shape has no effect list, only a reference with index 2, so its shadow can come from
  // nowhere but the theme.
  const style = '<a:lnRef idx="0"/><a:fillRef idx="0"/><a:effectRef idx="2"/><a:fontRef idx="minor"/>'
  const shadow = '<a:effectLst><a:outerShdw dist="9"><a:srgbClr val="000000"/></a:outerShdw></a:effectLst>'
  const deck = { slides: [shapeXml({ spPr: xfrm([0, 0, 9, 9]), style })], theme: THEME.replaceAll('<a:effectLst/>', shadow) }
  const shadowOf = ({ opened }: EditedDeck): unknown => (opened.deck.slides[0]!.elements[0] as ShapeElement).shadow
  // This op does not touch the shadow. It is there to get an opened deck whose model can be read
  // before the real edit.
  const styled = await editDeck(deck, { op: 'setHidden', target: { slide: 0 } })
  expect(shadowOf(styled)).toMatchObject({ dist: 9 })
  // Removing the shadow has to leave an empty a:effectLst in the shape. Were the list left out
  // altogether, the shape would fall back to its theme and show the shadow again.
  expect(shadowOf(await editDeck(styled.opened, { op: 'setEffects', ...to('e_2', { effects: { shadow: null } }) }))).toBeUndefined()
})

test('the children of groups are edited like elements', async () => {
  // The group shows a space of 100 by 100 at 200 by 200 from (100, 100), so slide coordinates turn
  // into those of a child by taking off 100 and halving.
  const slides = [groupXml(4, [100, 100, 200, 200], boxed(5, [0, 0, 50, 50]) + boxed(6, [50, 50, 50, 50]), [0, 0, 100, 100])]
  const child = to('e_5', { group: 'e_4' })
  const edited = await editDeck(
    { slides },
    { op: 'setFill', ...child, fill: '#ff0000' },
    { op: 'setTransform', ...child, absBox: { x: 200, y: 100, cx: 100, cy: 50 }, rotDeg: 45.5 },
    { op: 'flipElements', ...to(undefined, { group: 'e_4', els: ['e_5'], axis: 'h' }) },
    { op: 'setText', ...child, paragraphs: [{ level: 1, runs: [{ text: 'a' }] }] },
  )
  // The absolute box (200, 100, 100, 50) becomes (50, 0, 50, 25) in the space of the group, and
  // 45.5 degrees become 2730000. The sibling must keep its place, which shows that the group
  // itself was neither moved nor fitted anew.
  expect(placesOf(edited)).toMatchObject({ 5: '50 0 50 25 rot="2730000" flipH="1"', 6: '50 50 50 50' })
  expect(edited.shapes()).toContain('<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>')
  expect(edited.shapes()).toContain('<a:pPr algn="ctr" lvl="1"/>')
  // Two ways to miss a child: the named group is a plain shape, or the group is right but holds no
  // such id. The fields are spread last in the op, so they override the valid group and target.
  for (const [fields, refusal] of [
    [{ group: 'e_5' }, expect.stringMatching(/^op "setStroke": no group "e_5" on slide 0\. Available groups: \[grp_\w+ \(e_4\)\]\.$/)],
    [
      { group: 'e_4', target: { slide: 0, el: 'e_9' } },
      expect.stringMatching(/no child "e_9" in group "grp_\w+", or it does not support strokes\.$/),
    ],
  ] as const)
    expect((await editDeck({ slides }, { op: 'setStroke', ...child, stroke: null, ...fields })).refusal).toEqual(refusal)
})

test('an element of a group is deleted, and the group with the last one', async () => {
  const group = groupXml(4, [0, 0, 100, 100], boxed(5, [0, 0, 50, 50]) + boxed(6, [50, 50, 50, 50]))
  // The line stands outside of the group but is glued to a child in it, so deleting the child has
  // to reach beyond the group.
  const line = connectorXml(7, [0, 0, 10, 10], { glue: '<a:endCxn id="5" idx="0"/>' })
  const remove = (id: string) => ({ op: 'deleteElement', ...to(id, { group: 'e_4' }) })
  const edited = await editDeck({ slides: [group + line] }, remove('e_5'))
  // The group stays as long as one child is left, while the glue to the deleted one is gone from
  // the line.
  expect([idsOf(edited), edited.shapes().includes('endCxn')]).toEqual([['4', '6', '7'], false])
  // With its last child the group goes too, since ids 4 and 6 are both missing now. The line is
  // all that remains.
  expect(idsOf(await editDeck(edited.opened, remove('e_6')))).toEqual(['7'])
})

test('what stands in a group of a group is edited and found too', async () => {
  // Each group shows its children twice as large.
  const inner = groupXml(5, [50, 50, 50, 50], shapeXml({ id: 6, spPr: xfrm([0, 0, 10, 10]), text: WORDS }), [0, 0, 25, 25])
  // Both levels scale by two, so a child of the inner group is seen four times as large as its own
  // numbers say.
  const slides = [groupXml(4, [100, 100, 200, 200], inner, [0, 0, 100, 100])]
  const child = to('e_6', { group: 'e_4' })
  const edited = await editDeck(
    { slides },
    { op: 'setTransform', ...child, absBox: { x: 240, y: 200, cx: 40, cy: 80 } },
    // Whoever reads the slide names the group in which he finds it.
    { op: 'setFill', ...to('e_6', { group: 'e_5' }), fill: '#ff0000' },
    { op: 'findReplace', find: 'Silva', replace: 'Costa' },
  )
  expect(edited.refusal).toBeUndefined()
  // Worked from the outside in: 240 less 100, halved, is 70 in the outer space, and 70 less 50,
  // halved, is 10 in the inner one. The y of 200 goes through 50 to 0. The size of 40 by 80 is
  // divided by four. Neither group may change its own box.
  expect(placesOf(edited)).toEqual({ 4: '100 100 200 200', 5: '50 50 50 50', 6: '10 0 10 20' })
  expect(edited.shapes()).toContain('<a:t>Costa</a:t>')
  // Copied, it stands by itself where it is seen.
  const [slide] = edited.opened.deck.slides
  const [outer] = slide!.elements as [GroupElement]
  const [copied] = (outer.children[0] as GroupElement).children
  // The child is first taken out of its groups by standingAlone, as its own numbers mean nothing
  // on a slide without them.
  const items = [copyElementData(edited.opened, slide!, standingAlone(outer, copied!))]
  const pasted = await editDeck(edited.opened, { op: 'pasteElements', ...to(undefined, { items, dx: 0, dy: 0 }) })
  // The copy gets 7, the next id after 4, 5 and 6. Its box is the one that was asked for in slide
  // coordinates above, so both directions of the conversion agree.
  expect(placesOf(pasted)[7]).toBe('240 200 40 80')
})

test('a mirrored element stays where it is, at every angle', async () => {
  const slides = [boxed(2, [100, 100, 400, 50], ' rot="10800000"') + boxed(3, [0, 0, 10, 10])]
  const edited = await editDeck({ slides }, { op: 'flipElements', ...to(undefined, { els: ['e_2', 'e_3', 'e_3'], axis: 'h' }) })
  // The half turn of 10800000 stays as it is and only flipH is added. Naming e_3 twice mirrors it
  // twice, which leaves it as it was.
  expect(placesOf(edited)).toEqual({ 2: '100 100 400 50 rot="10800000" flipH="1"', 3: '0 0 10 10' })
  // The answer counts the names that were given, a repeated one too, and not the elements that
  // look different.
  expect(edited.records[0]!.after).toEqual({ flipped: 3 })
})

test('connectors follow what they are glued to, turned ones too', async () => {
  // Its ends are (100, 100) and (200, 300): a quarter turn lets it leave the upper box downwards.
  const glue = '<a:stCxn id="2" idx="2"/><a:endCxn id="3" idx="0"/>'
  const shapes = boxed(2, [50, 0, 100, 100]) + boxed(3, [150, 300, 100, 100])
  // A turned box is stored as if it were upright around the same centre. Here the centre is (150,
  // 200), and 200 by 100 is seen as 100 wide and 200 high.
  const turned = connectorXml(4, [50, 150, 200, 100], { attributes: ' rot="5400000" flipV="1"', glue })
  const moved = { op: 'setTransform', ...to('e_3', { box: { x: 200, y: 300, cx: 100, cy: 100 } }) }
  // The upper side of the moved box has its middle at (250, 300), so the line spans 150 by 200
  // around (175, 200). Stored upright that is 200 by 150, which starts at 175 - 100 = 75 and 200 -
  // 75 = 125. Turn and flip remain.
  expect(placesOf(await editDeck({ slides: [shapes + turned] }, moved))[4]).toBe('75 125 200 150 rot="5400000" flipV="1"')

  // The upper side of a shape that was turned to the right, and the left one of a flipped shape, are both on its right.
  for (const [attributes, rotDeg, idx] of [
    ['', 90, 0],
    [' flipH="1"', 0, 1],
  ] as const) {
    const other = boxed(2, [50, 0, 100, 100]) + boxed(3, [150, 300, 100, 100], attributes)
    const line = connectorXml(4, [0, 0, 10, 10], { glue: glue.replace('id="3" idx="0"', `id="3" idx="${idx}"`), preset: 'line' })
    // Either way the line ends at the right side of the moved box, at (300, 350). From (100, 100)
    // that makes 200 by 250. If turn or flip were ignored, the end would be at the upper or the
    // left side instead.
    expect(placesOf(await editDeck({ slides: [other + line] }, { ...moved, rotDeg }))[4], attributes).toBe('100 100 200 250')
  }

  const end = { glue: '<a:endCxn id="3" idx="0"/>', preset: 'line' }
  // The odd rotation is there to be dropped: two given points describe a straight line completely,
  // and a leftover turn would move its ends away from them.
  const straight = connectorXml(4, [0, 0, 10, 10], { attributes: ' rot="123"', ...end })
  const points = { p1: { x: 300, y: 200 }, p2: { x: 100, y: 100 } }
  const ends = { op: 'setConnectorEndpoints', ...to('e_4', { ...points, start: { targetId: 'e_2', idx: 3 } }) }
  const edited = await editDeck({ slides: [shapes + straight] }, ends)
  // The first point lies to the right of and below the second, so the box starts at the smaller
  // values (100, 100) and both flips give the direction. The points win over the glue, whose place
  // on e_2 would be (150, 50).
  expect(placesOf(edited)[4]).toBe('100 100 200 100 flipH="1" flipV="1"')
  // The op names only a start. The end that was glued before has to stay, as leaving it out is not
  // the same as null.
  expect(edited.shapes()).toContain('<p:cNvCxnSpPr><a:stCxn id="2" idx="3"/><a:endCxn id="3" idx="0"/></p:cNvCxnSpPr>')
  // An id that is not on the slide is refused, so a mistyped target does not quietly cut the line
  // loose.
  const lost = await editDeck({ slides: [shapes + straight] }, { ...ends, start: { targetId: 'e_9', idx: 0 } })
  expect(lost.refusal).toBe('op "setConnectorEndpoints": start.targetId "e_9" does not resolve on this slide (null detaches explicitly).')
})

test('connectors follow shapes that move with their group, and those that move inside of it', async () => {
  // Glued from the right side of shape 2 to the left side of shape 3. Every case below moves the
  // second one, directly or along with its group.
  const line = connectorXml(4, [0, 0, 10, 10], { glue: '<a:stCxn id="2" idx="3"/><a:endCxn id="3" idx="1"/>', preset: 'line' })
  const [left, right] = [boxed(2, [0, 0, 100, 100]), boxed(3, [300, 0, 100, 100])]
  // The group is twice as large as the space of its children.
  const group = (children: string): string => groupXml(5, [0, 0, 800, 200], children, [0, 0, 400, 100])
  const down = { op: 'setTransform', ...to('e_5', { box: { x: 0, y: 500, cx: 800, cy: 200 } }) }
  const inside = { op: 'setTransform', ...to('e_3', { group: 'e_5', absBox: { x: 600, y: 400, cx: 200, cy: 200 } }) }
  // The group doubles its children, so shape 3 is seen at (600, 0) with a size of 200. Moved down
  // with the group, its left side is at (600, 600), which is 500 by 550 from (100, 50). Moved
  // inside to y 400, that side is at (600, 500), which gives 500 by 450. In the last case the line
  // is a child as well, so its place is in the space of the group: from (100, 50) to (300, 250).
  for (const [slide, op, place] of [
    [boxed(2, [0, 0, 100, 100]) + group(right) + line, down, '100 50 500 550'],
    [boxed(2, [0, 0, 100, 100]) + group(right) + line, inside, '100 50 500 450'],
    [group(left + right + line), inside, '100 50 200 200'],
  ] as const)
    expect(placesOf(await editDeck({ slides: [slide] }, op))[4]).toBe(place)
})

test('a line lets go of a shape that is deleted, and holds on to no later one', async () => {
  const shapes = [2, 3].map(id => shapeXml({ id })).join('')
  const glue = '<a:stCxn id="2" idx="0"/><a:endCxn id="3" idx="1"/>'
  const edited = await editDeck({ slides: [connectorXml(4, [0, 0, 10, 10], { glue }) + shapes] }, { op: 'deleteElement', ...to('e_3') })
  // The glue to shape 2 stays and the one to 3 goes. An id that is free may be given to a later
  // element, and a leftover reference would then tie the line to that one.
  expect(edited.shapes()).toContain('<a:stCxn id="2" idx="0"/></p:cNvCxnSpPr>')
})

test('a connector that bends leaves shapes straight, and holds on to the places that all programs count alike', async () => {
  const size = 1_000_000
  // Both shapes start in the same place. The op in the loop moves shape 3 to x and y times the
  // size, which makes the connector find its way anew.
  const [above, behind] = [boxed(2, [0, 0, size, size]), boxed(3, [0, 0, size, size])]
  // A row holds the places at both ends, the position of shape 3 in sizes, its outline and the
  // expected connector. On a rectangle the places count from the top against the clock: 0 top, 1
  // left, 2 bottom, 3 right. Adjustments are in 100000ths of the width or height, and a line that
  // goes around keeps 228600 away: -7620 of 3000000 is -228600. Where the ends are level the size
  // is 12700 instead of 0, since nothing can be a share of zero, and 1800000 of 12700 is again
  // 228600.
  for (const [start, end, [x, y], outline, line] of [
    [3, 1, [2, 2], 'rect', 'x 1000000 500000 1000000 2000000 bentConnector3'],
    [2, 0, [2, 2], 'rect', 'x rot="5400000" flipV="1" 1000000 500000 1000000 2000000 bentConnector3'],
    [3, 0, [2, 2], 'rect', 'x 1000000 500000 1500000 1500000 bentConnector2'],
    // It turns back behind the other one, which stands straight below.
    [3, 3, [0, 2], 'rect', 'x 1000000 500000 12700 2000000 bentConnector3 adj1 1800000'],
    [1, 3, [2, 2], 'rect', 'x 0 500000 3000000 2000000 bentConnector5 adj1 -7620 adj2 50000 adj3 107620'],
    [3, 2, [2, 0], 'rect', 'x 1000000 500000 1500000 500000 bentConnector4 adj1 50000 adj2 145720'],
    // Around the shapes, and above both.
    [0, 0, [2, 2], 'rect', 'x rot="5400000" flipV="1" 500000 0 2000000 2000000 bentConnector3 adj1 -11430'],
    [1, 3, [2, 0], 'rect', 'x 0 500000 3000000 12700 bentConnector5 adj1 -7620 adj2 -5737008 adj3 107620'],
    [0, 2, [0, 2], 'rect', 'x rot="5400000" -1000000 1500000 3000000 12700 bentConnector5 adj1 -7620 adj2 -5737008 adj3 107620'],
    // An ellipse has eight places: this one is on its left.
    [3, 2, [2, 2], 'ellipse', 'x 1000000 500000 1000000 2000000 bentConnector3'],
  ] as const) {
    const glue = `<a:stCxn id="2" idx="${start}"/><a:endCxn id="3" idx="${end}"/>`
    // The connector is written last, so that everything behind its opening tag belongs to it when
    // the XML is split below.
    const shapes = above + behind.replace('"rect"', `"${outline}"`) + connectorXml(4, [0, 0, 9, 9], { glue })
    const box = { x: x * size, y: y * size, cx: size, cy: size }
    const edited = await editDeck({ slides: [shapes] }, { op: 'setTransform', ...to('e_3', { box }) })
    const [, connector] = edited.shapes().split('<p:cxnSp>')
    // Picks out in the order of the markup the attributes of the transform, position, size, preset
    // and each adjustment. A match fills only the groups of its own alternative, so the others are
    // undefined.
    const told = connector!.matchAll(
      /<a:xfrm([^>]*)>|<a:(?:off|ext) \w+="(-?\d+)" \w+="(\d+)"|prst="(\w+)"|name="(adj\d)" fmla="val (-?\d+)"/g,
    )
    // Only undefined parts are filtered out. A transform without attributes leaves an empty
    // string, which is why every expected line starts with "x" and a space, turned or not.
    expect(`x${Array.from(told, ([, ...parts]) => parts.filter(part => part !== undefined).join(' ')).join(' ')}`).toBe(line)
  }
})

test('a group takes up its elements, and gives them back where they stood, hidden ones too', async () => {
  const slides = [boxed(2, [100, 100, 200, 50]) + boxed(3, [250, 80, 100, 100]) + boxed(4, [0, 0, 5, 5])]
  // An element that is named twice is taken up once.
  const grouped = await editDeck({ slides }, { op: 'groupElements', ...to(undefined, { els: ['e_2', 'e_3', 'e_2'] }) })
  // The group spans both boxes: from 100 to 350 across and from 80 to 180 down. Its inner space
  // equals that box, so the numbers of the children do not change.
  expect(placesOf(grouped)).toEqual({ 2: '100 100 200 50', 3: '250 80 100 100', 4: '0 0 5 5', 5: '100 80 250 100' })
  expect(grouped.opened.deck.slides[0]!.elements.map(({ id }) => id)).toContain(grouped.records[0]!.created![0])

  // Whatever the order in which they were chosen, nothing covers what it did not cover before.
  const four = { slides: [[2, 3, 4, 5].map(id => boxed(id, [0, 0, id, id])).join('')] }
  const between = await editDeck(four, { op: 'groupElements', ...to(undefined, { els: ['e_4', 'e_2'] }) })
  // The group, with the new id 6, takes the place of its topmost member 4, so 3 is now below it
  // and 5 above. Inside, 2 stays below 4 although 4 was named first.
  expect(idsOf(between)).toEqual(['3', '6', '2', '4', '5'])
  const apart = await editDeck(between.opened, { op: 'ungroupElement', ...to(between.records[0]!.created![0]) })
  // The children come back at the position of the group and not at their former ones, so 2 remains
  // above 3.
  expect(idsOf(apart)).toEqual(['3', '2', '4', '5'])

  // The hidden mark is in the properties of the element and has to come through ungrouping
  // untouched.
  const hidden = boxed(5, [0, 0, 10, 10]).replace('<p:cNvPr', '<p:cNvPr hidden="1"')
  const children = hidden + boxed(6, [500, 500, 250, 250], ' flipH="1"')
  const scaled = await editDeck(
    { slides: [groupXml(2, [1000, 1000, 2000, 2000], children, [0, 0, 1000, 1000])] },
    { op: 'ungroupElement', ...to('e_2') },
  )
  // The whole markup is compared, so nothing of the group may be left. At twice the size and
  // shifted by 1000, (0, 0, 10, 10) becomes (1000, 1000, 20, 20) and (500, 500, 250, 250) becomes
  // (2000, 2000, 500, 500).
  expect(scaled.shapes()).toBe(
    hidden.replace(xfrm([0, 0, 10, 10]), xfrm([1000, 1000, 20, 20])) + boxed(6, [2000, 2000, 500, 500], ' flipH="1"'),
  )
  // What is turned by a quarter is stretched across its height.
  const turned = await editDeck(
    { slides: [groupXml(2, [0, 0, 2000, 1000], boxed(3, [400, 400, 200, 100], ' rot="5400000"'), [0, 0, 1000, 1000])] },
    { op: 'ungroupElement', ...to('e_2') },
  )
  // Only the width is doubled. The child is seen 100 wide and 200 high, so its stored height of
  // 100 is what grows to 200. Its centre moves from (500, 450) to (1000, 450), which puts the
  // corner at (900, 350). Scaling the stored width instead would give 400 by 100.
  expect(placesOf(turned)).toEqual({ 3: '900 350 200 200 rot="5400000"' })
  // Without a space of its own the group has that of the slide.
  const plain = await editDeck(
    { slides: [groupXml(2, [1000, 1000, 500, 500], boxed(3, [1200, 1200, 9, 9]))] },
    { op: 'ungroupElement', ...to('e_2') },
  )
  expect(placesOf(plain)).toEqual({ 3: '1200 1200 9 9' })
  // Children stay as the group shows them: mirrored first, then turned.
  for (const [attributes, place] of [
    ['rot="5400000"', '50 -50 100 100 rot="7200000"'],
    ['rot="5400000" flipH="1"', '50 50 100 100 rot="3600000" flipH="1"'],
    ['flipH="1" flipV="1"', '100 0 100 100 rot="1800000" flipH="1" flipV="1"'],
  ] as const) {
    // The child is turned by 30 degrees and its centre is 50 to the left of the group's centre at
    // (100, 50).
    const upright = groupXml(2, [0, 0, 200, 100], boxed(3, [0, 0, 100, 100], ' rot="1800000"'))
    // Only the group has a transform without attributes, so the replacement cannot hit the child.
    const slides = [upright.replace('<a:xfrm>', `<a:xfrm ${attributes}>`)]
    // A quarter turn takes the centre of the child to (100, 0) and adds up to 120 degrees. With a
    // flip before it the child is first on the right at -30 degrees, and then at (100, 100) with
    // 60. Two flips cancel each other in the angle, so 30 degrees remain and only the side
    // changes.
    expect(placesOf(await editDeck({ slides }, { op: 'ungroupElement', ...to('e_2') }))[3]!.trim()).toBe(place)
  }
  // What has the colour of its group keeps it.
  const red = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>'
  // An a:grpFill refers to the fill of the group around it and would point to nothing once that is
  // gone.
  const filled = groupXml(2, [0, 0, 9, 9], shapeXml({ id: 3, spPr: `${xfrm([0, 0, 9, 9])}<a:grpFill/>` }))
  // The fill is added to the group's own properties, from where ungrouping has to copy it into the
  // child in place of the reference.
  const alone = await editDeck({ slides: [filled.replace('</p:grpSpPr>', `${red}</p:grpSpPr>`)] }, { op: 'ungroupElement', ...to('e_2') })
  expect(alone.shapes()).toContain(`${xfrm([0, 0, 9, 9])}${red}</p:spPr>`)
})

test('a text that its layout places is in no group, and a picture states its place there', async () => {
  // The picture below has empty properties, so its box (5, 5, 20, 20) comes from this placeholder
  // with the same type and idx.
  const layout = { shapes: shapeXml({ placeholder: 'type="pic" idx="7"', spPr: xfrm([5, 5, 20, 20]) }) }
  const picture =
    '<p:pic><p:nvPicPr><p:cNvPr id="3" name=""/><p:cNvPicPr/><p:nvPr><p:ph type="pic" idx="7"/></p:nvPr></p:nvPicPr><p:blipFill/><p:spPr/></p:pic>'
  const shapes = shapeXml({ id: 2, placeholder: 'type="title"', text: '<a:p/>' }) + picture + boxed(4, [0, 0, 9, 9])
  const group = (...els: string[]) => editDeck({ slides: [shapes], layout }, { op: 'groupElements', ...to(undefined, { els }) })
  // Placeholders like this title are refused, and the plain box named along with it does not
  // change that.
  expect((await group('e_2', 'e_4')).refusal).toMatch(/placeholders are not/)
  const grouped = await group('e_3', 'e_4')
  // In the group the picture no longer is a placeholder, so it cannot inherit. The box of the
  // layout and a rectangle are written into it, and the p:ph is gone.
  expect(grouped.shapes()).toContain(
    `<p:nvPr></p:nvPr></p:nvPicPr><p:blipFill/><p:spPr>${xfrm([5, 5, 20, 20])}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr>`,
  )
})

test('a picture is cropped, faded and replaced, and its old file goes', async () => {
  const added = await editDeck(
    { slides: [''] },
    { op: 'addPicture', ...to(undefined, { bytes: `data:image/png;base64,${PNG}`, offset: { x: 0, y: 0, cx: 9, cy: 9 } }) },
  )
  const [el] = added.records[0]!.created!
  // Reads the archive of the first result at each call. As the later edits work on that same deck,
  // the list shows what they left behind.
  const pictures = (): string[] => [...added.opened.archive.entries.keys()].filter(path => path.startsWith('ppt/media/'))
  expect(pictures()).toEqual(['ppt/media/image1.png'])
  const edited = await editDeck(
    added.opened,
    { op: 'setPictureSrcRect', ...to(el, { srcRect: { l: 0.25 }, box: { x: 1, y: 2, cx: 3, cy: 4 } }) },
    { op: 'setPictureOpacity', ...to(el, { opacity: 0.5 }) },
    { op: 'replacePicture', ...to(el, { bytes: PNG, ext: 'GIF', keepSrcRect: true }) },
  )
  // The new file is named while the old one still exists, hence the 2. Afterwards the old one
  // goes, since no picture uses it. The extension follows the given format in lower case.
  expect(pictures()).toEqual(['ppt/media/image2.gif'])
  // keepSrcRect carries the crop over to the new file, and 0.25 is saved as 25000. The opacity
  // survives too, and it stands inside of the blip while the crop follows it.
  expect(edited.shapes()).toContain('<a:alphaModFix amt="50000"/></a:blip><a:srcRect l="25000"/>')
  expect(edited.shapes()).toContain(xfrm([1, 2, 3, 4]))
  // The two crops add up to exactly 1, the first sum that leaves nothing to see, so this checks
  // the limit itself.
  const crop = { op: 'setPictureSrcRect', ...to(el, { srcRect: { l: 0.6, r: 0.4 } }) }
  expect((await editDeck(added.opened, crop)).refusal).toBe(
    'op "setPictureSrcRect": opposing crops must leave a visible strip (< 1 combined).',
  )
  const wrong = { op: 'replacePicture', ...to(el, { bytes: PNG, ext: 'svg' }) }
  expect((await editDeck(added.opened, wrong)).refusal).toMatch(/is not a picture or the format "\.svg" is unsupported\.$/)
})

test('a picture in two forms, as a Mac writes it, is shown and cropped in both', async () => {
  const form = (id: string): string => `<p:blipFill><a:blip r:embed="${id}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>`
  const shapes =
    `<p:pic><p:nvPicPr><p:cNvPr id="3" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><mc:AlternateContent><mc:Choice Requires="ma">${form('rId2')}</mc:Choice>` +
    `<mc:Fallback>${form('rId3')}</mc:Fallback></mc:AlternateContent><p:spPr>${xfrm([0, 0, 9, 9])}<a:prstGeom prst="rect"/></p:spPr></p:pic>`
  // The relations get their ids in this order from rId2 on, so the first form shows the PDF and
  // the fallback the PNG.
  const rels = ['pdf', 'png'].map(ext => ({ kind: 'image', target: `../media/image1.${ext}` }))
  const parts = { 'ppt/media/image1.pdf': 'x', 'ppt/media/image1.png': 'x' }
  const types = { 'ppt/media/image1.pdf': 'application/pdf' }
  const deck = { slides: [{ shapes, rels }], parts, types }
  const edited = await editDeck(deck, { op: 'setPictureSrcRect', ...to('e_3', { srcRect: { l: 0.25 } }) })
  // The model names the PNG of the fallback, and the crop is read back from the same picture.
  expect(edited.opened.deck.slides[0]!.elements[0]).toMatchObject({ mediaRef: 'ppt/media/image1.png', srcRect: { l: 0.25 } })
  // Three pieces mean that the crop was written twice, once in each form. With only one of them
  // cropped, programs that read different forms would show different pictures.
  expect(edited.shapes().split('<a:srcRect l="25000"/>')).toHaveLength(3)
})

test('a logo on a layout is replaced on all of its slides', async () => {
  const logo =
    '<p:pic><p:nvPicPr><p:cNvPr id="7" name="Logo"/></p:nvPicPr><p:blipFill><a:blip r:embed="rId9"/></p:blipFill><p:spPr/></p:pic>'
  const layout = { shapes: logo, rels: [{ kind: 'image', id: 'rId9', target: '../media/logo.png' }] }
  // The target names a part instead of a slide, which is how something that slides merely inherit
  // is reached.
  const target = { part: 'ppt/slideLayouts/slideLayout1.xml', el: 'e_7' }
  const { opened } = await editDeck({ slides: ['', ''], layout }, { op: 'replacePicture', target, bytes: PNG, ext: 'png' })
  // Neither slide has elements of its own. The logo reaches their models as a decoration, so both
  // have to be read anew after the layout has changed.
  const shown = opened.deck.slides.map(({ decorations }) => decorations?.map(el => el.type === 'picture' && el.mediaRef))
  expect(shown).toEqual([['ppt/media/image1.png'], ['ppt/media/image1.png']])
})

test('new elements stand above the others and are known by the ids that the script answers', async () => {
  const offset = { x: 0, y: 0, cx: 900, cy: 600 }
  const to0 = { target: { slide: 0 }, offset }
  for (const [op, fields, type] of [
    ['addElement', { kind: 'textbox', paragraphs: [{ runs: [{ text: 'a', link: { kind: 'url', url: 'https://a.example' } }] }] }, 'text'],
    ['addElement', { kind: 'lineArrow' }, 'shape'],
    ['addTable', { rows: 2, cols: 3 }, 'table'],
    ['addChart', { kind: 'bar', categories: ['a', 1], series: [{ name: 's', values: [1, null] }] }, 'chart'],
    ['pasteChart', { xml: buildChartSpaceXml({ kind: 'line', categories: ['a'], series: [{ name: 's', values: [1] }] }, 'rId1') }, 'chart'],
    ['addSmartArt', { layout: 'list', items: ['a', 'b'] }, 'group'],
    ['addMedia', { kind: 'video', bytes: `data:video/mp4;base64,${PNG}`, poster: { bytes: PNG, ext: 'png' } }, 'picture'],
  ] as const) {
    // Each kind starts with a deck of its own that holds one box, and the last element of the
    // slide is the topmost.
    const { opened, records, refusal } = await editDeck({ slides: [boxed(2, [0, 0, 9, 9])] }, { op, ...to0, ...fields })
    expect([refusal, opened.deck.slides[0]!.elements.at(-1)!.type]).toEqual([undefined, type])
    // Footers have the slide read anew.
    const numbered = { op: 'applyHeaderFooter', settings: { slideNum: true } }
    // The id comes from the record of the first edit and is used after the slide was read again.
    // It has to name the same element still, or the deletion would be refused.
    const later = await editDeck(opened, numbered, { op: 'deleteElement', target: { slide: 0, el: records[0]!.created![0] } })
    // The box and the slide number are left. A count of 3 would mean that the new element was not
    // deleted. The opened deck is the one changed by the later call.
    expect([later.refusal, opened.deck.slides[0]!.elements.length]).toEqual([undefined, 2])
  }
  // What is wrong in each row is checked before anything is written: an unknown kind, a negative
  // width, a table of far too many cells, XML that is no chart, and a series without name and
  // values.
  for (const [op, fields, refusal] of [
    ['addElement', { kind: 'box' }, 'op "addElement" needs "kind": "textbox" or a preset geometry name.'],
    ['addElement', { kind: 'rect', offset: { ...offset, cx: -1 } }, 'op "addElement" needs "offset": an EMU rect {x, y, cx, cy}.'],
    ['addTable', { rows: 1e6, cols: 1e6 }, 'op "addTable": a table has at most 10000 cells.'],
    ['pasteChart', { xml: '<a/>' }, 'op "pasteChart" needs "xml": the text of a chart part.'],
    ['addChart', { kind: 'bar', categories: ['a'], series: [{}] }, 'op "addChart" needs "series": at least one {name, values[]}.'],
  ] as const)
    expect((await editDeck({ slides: [''] }, { op, ...to0, ...fields })).refusal).toBe(refusal)
})

test('copies bring along what they show, and keep to themselves', async () => {
  // Shape 2 is copied together with the line, while nothing has the id 9. One end must follow its
  // shape to a new id and the other must be let go.
  const glue = '<a:stCxn id="2" idx="0"/><a:endCxn id="9" idx="0"/>'
  const link = '<p:cNvPr id="2" name="Shape 2"><a:hlinkClick r:id="rId2"/></p:cNvPr>'
  const source = {
    shapes: boxed(2, [0, 0, 9, 9]).replace('<p:cNvPr id="2" name="Shape 2"/>', link) + connectorXml(4, [0, 0, 9, 9], { glue }),
    rels: [{ kind: 'hyperlink', target: 'https://a.example', isExternal: true }],
  }
  const { opened } = await editDeck({ slides: [source, boxed(2, [5, 5, 9, 9])] }, { op: 'setHidden', target: { slide: 0 } })
  const items = opened.deck.slides[0]!.elements.map(el => copyElementData(opened, opened.deck.slides[0]!, el))
  // The round trip through JSON shows that copied data is plain text and values, with no tie to
  // the deck from which it came.
  const paste = { op: 'pasteElements', target: { slide: 1 }, items: JSON.parse(JSON.stringify(items)), dx: 10, dy: 20 }
  // The same data is pasted twice to check that the second copy gets ids of its own and is glued
  // to its own shape, not to the first copy.
  const pasted = await editDeck(opened, paste, paste)
  // The slide had a shape 2 itself, and nothing that is 9.
  expect(pasted.shapes(1)).toBe(
    boxed(2, [5, 5, 9, 9]) +
      [3, 5]
        .map(id => {
          // The ids 3 and 5 are for the shapes and the next ones for their lines. The link still
          // reads rId2 in both copies, since that id was free on the second slide.
          const shape = boxed(2, [10, 20, 9, 9]).replace('<p:cNvPr id="2" name="Shape 2"/>', link.replace('id="2"', `id="${id}"`))
          return shape + connectorXml(id + 1, [10, 20, 9, 9], { glue: `<a:stCxn id="${id}" idx="0"/>` })
        })
        .join(''),
  )
  // Three relations would mean that the second paste had added the same link again instead of
  // using the one that was there.
  expect(opened.archive.readRels('ppt/slides/slide2.xml').size).toBe(2)
  // An inner tag is never closed. Such items have to be refused as a whole, as pasting them would
  // leave a slide that no parser can read.
  const hostile = [{ xml: '<p:sp><p:oops></p:sp>', rels: [] }]
  expect((await editDeck(opened, { ...paste, items: hostile })).refusal).toBe('op "pasteElements" needs "items": copied element data.')
})

test('an embedded object takes its picture along, also from the drawing of its old slide', async () => {
  const ole = 'http://schemas.openxmlformats.org/presentationml/2006/ole'
  const frame =
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
    '<p:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></p:xfrm><a:graphic>' +
    `<a:graphicData uri="${ole}"><p:oleObj spid="s1" r:id="rId2"><p:embed/></p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`
  // The object has no picture in its own markup. Its spid leads to the shape with this id, whose
  // relid is looked up in the relations of the drawing and not in those of the slide.
  const drawing =
    '<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office">' +
    '<v:shape id="s1"><v:imagedata o:relid="rId1"/></v:shape></xml>'
  const image = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
  const rels = `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${image}" Target="../media/image1.png"/></Relationships>`
  const { opened } = await editDeck(
    {
      slides: [
        {
          shapes: frame,
          rels: [
            { kind: 'oleObject', target: '../embeddings/a.bin' },
            { kind: 'vmlDrawing', target: '../drawings/vmlDrawing1.vml' },
          ],
        },
        '',
      ],
      parts: {
        'ppt/embeddings/a.bin': 'a',
        'ppt/drawings/vmlDrawing1.vml': drawing,
        'ppt/drawings/_rels/vmlDrawing1.vml.rels': rels,
        'ppt/media/image1.png': 'a',
      },
      types: { 'ppt/embeddings/a.bin': 'application/a', 'ppt/drawings/vmlDrawing1.vml': 'application/b' },
    },
    { op: 'setHidden', target: { slide: 0 } },
  )
  const [slide] = opened.deck.slides
  const items = [copyElementData(opened, slide!, slide!.elements[0]!)]
  await editDeck(opened, { op: 'pasteElements', target: { slide: 1 }, items, dx: 0, dy: 0 })
  // The second slide has no such drawing, so the copy can show its picture only if the file was
  // found at copying and is now linked from the new slide itself.
  expect(opened.deck.slides[1]!.elements[0]).toMatchObject({ kind: 'ole', previewPicture: { mediaRef: 'ppt/media/image1.png' } })
  // Who chooses another picture for what looks like one gets it, in the same place.
  const { refusal } = await editDeck(opened, { op: 'replacePicture', ...to('e_2', { bytes: PNG, ext: 'png' }) })
  // Replacing the picture turns the object on the first slide into a plain picture with the same
  // box. The new file is the second one, as the pasted copy still uses the first.
  expect([refusal, opened.deck.slides[0]!.elements]).toMatchObject([
    undefined,
    [{ type: 'picture', mediaRef: 'ppt/media/image2.png', transform: { offset: { x: 0, y: 0, cx: 9, cy: 9 } } }],
  ])
  // Some programs would show the old one over it.
  expect(opened.archive.has('ppt/drawings/vmlDrawing1.vml')).toBe(false)
})

test('a copied object has the form that holds its picture, and not that which looks for it on the old slide', async () => {
  const picture =
    '<p:pic><p:nvPicPr><p:cNvPr id="0" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="rId3"/></p:blipFill>' +
    `<p:spPr>${xfrm([0, 0, 9, 9])}</p:spPr></p:pic>`
  // The first form finds its picture through spid in a drawing of the slide, the second holds it
  // as a p:pic. Both refer to the same embedded file.
  const forms =
    '<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"><mc:Choice xmlns:v="urn:schemas-microsoft-com:vml" ' +
    'Requires="v"><p:oleObj spid="s1" r:id="rId2"><p:embed/></p:oleObj></mc:Choice><mc:Fallback>' +
    `<p:oleObj r:id="rId2"><p:embed/>${picture}</p:oleObj></mc:Fallback></mc:AlternateContent>`
  const frame =
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
    '<p:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></p:xfrm><a:graphic>' +
    `<a:graphicData uri="http://schemas.openxmlformats.org/presentationml/2006/ole">${forms}</a:graphicData></a:graphic></p:graphicFrame>`
  const rels = [
    { kind: 'oleObject', target: '../embeddings/a.bin' },
    { kind: 'image', target: '../media/image1.png' },
  ]
  const parts = { 'ppt/embeddings/a.bin': 'a', 'ppt/media/image1.png': 'a' }
  const types = { 'ppt/embeddings/a.bin': 'application/a' }
  const { opened } = await editDeck({ slides: [{ shapes: frame, rels }, ''], parts, types }, { op: 'setHidden', target: { slide: 0 } })
  const [slide] = opened.deck.slides
  const items = [copyElementData(opened, slide!, slide!.elements[0]!)]
  const { shapes } = await editDeck(opened, { op: 'pasteElements', target: { slide: 1 }, items, dx: 0, dy: 0 })
  // The object has to follow the a:graphicData tag directly and without a spid, so the wrapper
  // with the alternatives is gone and only the form with the picture is left. The number of the
  // relation is left open because it is given anew.
  expect(shapes(1)).toMatch(/ole"><p:oleObj r:id="rId\d"><p:embed\/><p:pic>/)
})

test('a diagram finds its picture again wherever it is pasted', async () => {
  const DIAGRAM = 'http://schemas.openxmlformats.org/drawingml/2006/diagram'
  const DRAWING = 'http://schemas.microsoft.com/office/2007/relationships/diagramDrawing'
  const frame =
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
    '<p:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></p:xfrm><a:graphic>' +
    `<a:graphicData uri="${DIAGRAM}"><dgm:relIds xmlns:dgm="${DIAGRAM}" r:dm="rId2"/></a:graphicData></a:graphic></p:graphicFrame>`
  // The data part names the drawing with relId, but that is an id among the relations of the
  // slide. A paste that gives the drawing another id there has to change this text as well.
  const data =
    `<dgm:dataModel xmlns:dgm="${DIAGRAM}" xmlns:a="a"><dgm:ptLst/><dgm:extLst><a:ext uri="{1}">` +
    '<dsp:dataModelExt xmlns:dsp="dsp" relId="rId3"/></a:ext></dgm:extLst></dgm:dataModel>'
  const shape = '<dsp:sp><dsp:nvSpPr/><dsp:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></a:xfrm></dsp:spPr></dsp:sp>'
  const drawing = `<dsp:drawing xmlns:dsp="dsp" xmlns:a="a"><dsp:spTree><dsp:nvGrpSpPr/><dsp:grpSpPr/>${shape.repeat(2)}</dsp:spTree></dsp:drawing>`
  const deck = {
    slides: [
      {
        shapes: frame,
        rels: [
          { kind: 'diagramData', target: '../diagrams/data1.xml' },
          { kind: DRAWING, target: '../diagrams/drawing1.xml' },
        ],
      },
      { shapes: '', rels: [{ kind: 'hyperlink', target: 'https://a.example', isExternal: true }] },
    ],
    parts: { 'ppt/diagrams/data1.xml': data, 'ppt/diagrams/drawing1.xml': drawing },
    types: { 'ppt/diagrams/data1.xml': 'application/xml', 'ppt/diagrams/drawing1.xml': 'application/xml' },
  }
  const { opened } = await editDeck(deck, { op: 'setHidden', target: { slide: 0 } })
  const [slide] = opened.deck.slides
  const items = [copyElementData(opened, slide!, slide!.elements[0]!)]
  const paste = { op: 'pasteElements', target: { slide: 1 }, items, dx: 0, dy: 0 }
  // In the opened deck the second slide already uses an id for a link, so the ids of the diagram
  // have to move. The other target is a new deck, where the parts must be brought along too.
  for (const target of [opened, { slides: ['', ''] }]) {
    const pasted = await editDeck(target, paste)
    // Two preview shapes are the two in the drawing, which proves that it was found through the
    // data part.
    expect(pasted.opened.deck.slides[1]!.elements).toMatchObject([{ kind: 'smartart', previewShapes: [{}, {}] }])
  }
  // It grows with the diagram, and only with that.
  const box = { x: 0, y: 0, cx: 18, cy: 27 }
  // The shape in the drawing covers the whole diagram, so it must grow from 9 by 9 to the full new
  // box of 18 by 27.
  await editDeck(opened, { op: 'setTransform', target: { slide: 0, el: opened.deck.slides[0]!.elements[0]!.id }, box })
  const sizes = opened.deck.slides.map(({ elements: [el] }) => (el?.type === 'passthrough' ? el.previewShapes![0]!.transform.offset : el))
  // The copy on the second slide stays at 9 by 9. It would grow along if both diagrams were tied
  // to one drawing part.
  expect(sizes).toEqual([box, { x: 0, y: 0, cx: 9, cy: 9 }])
})
