/*
 * Whole paragraphs are put together from small markup builders, sent through `extractTextboxes`,
 * and the boxes that come back are compared field by field. The helpers `boxes` and `box` turn
 * paragraphs into plain text, so that expectations can be written in one line. The cases run from
 * look and visibility, through numbering, placement and groups, to the older VML forms and very
 * deep nesting. Lengths in the markup are EMU, 9,525 to a pixel, whereas the section is given in
 * twips of 635 EMU; most expected numbers follow from these two factors.
 */
import { expect, test } from 'vitest'
import { runContext } from '../../../../test/fakes/docx'
import type { BuildContext, DocTextbox, SectionSettings } from '../../model'
import { extractTextboxes, type TextboxOptions } from './text-boxes'

/**
 * `r1` resolves to a picture and `r5` to box content kept outside the paragraph, under a prefix of
 * its own.
 */
const CONTEXT = {
  ...runContext({ themeColors: { accent1: '4472C4' } }),
  mediaByRid: new Map([['r1', 'data:one']]),
  externalTxbxByRid: new Map([['r5', `<x:txbx><w:p><w:r><w:t>outside</w:t></w:r></w:p></x:txbx>`]]),
} as unknown as BuildContext
/**
 * The text area is 11,906 less twice 1,440, or 9,026 twips wide. That is 5,731,510 EMU, the width
 * from which centred places and free room below are worked out.
 */
const SECTION = {
  pageWidth: 11_906,
  pageHeight: 16_838,
  marginLeft: 1440,
  marginRight: 1440,
  marginTop: 1440,
  marginBottom: 1440,
  columns: 1,
} as SectionSettings
/**
 * The section's margin of 1,440 twips in EMU. Places relative to the page have it subtracted when
 * they are expressed from the text area.
 */
const MARGIN = 914_400
const ALL: TextboxOptions = { shapes: true, pictures: true }

const paragraph = (...content: string[]) => `<w:p>${content.join('')}</w:p>`
const text = (words: string) => paragraph(`<w:r><w:t>${words}</w:t></w:r>`)
const content = (...paragraphs: string[]) => `<wps:txbx><w:txbxContent>${paragraphs.join('')}</w:txbxContent></wps:txbx>`
/**
 * `xfrm` takes attributes such as a rotation or flip. The offset stays at zero unless a test
 * replaces it.
 */
const geometry = (prst: string, cx: number, cy: number, xfrm = '') =>
  `<a:xfrm ${xfrm}><a:off x="0" y="0"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm><a:prstGeom prst="${prst}"/>`
/**
 * Without an id the shape has no `wps:cNvPr`, and a shape that also lacks text then comes out
 * read-only.
 */
const shape = (properties: string, inside = '', id = '') =>
  `<wps:wsp>${id && `<wps:cNvPr id="${id}"/>`}<wps:spPr>${properties}</wps:spPr>${inside}</wps:wsp>`
const RED = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>'
const inline = (inside: string) => `<w:r><w:drawing><wp:inline>${inside}</wp:inline></w:drawing></w:r>`
/**
 * A number becomes an offset and a string an alignment, so one helper covers both ways of placing
 * a drawing.
 */
const position = (axis: 'H' | 'V', from: string, place: number | string) =>
  `<wp:position${axis} relativeFrom="${from}">${typeof place === 'number' ? `<wp:posOffset>${place}</wp:posOffset>` : `<wp:align>${place}</wp:align>`}</wp:position${axis}>`
/**
 * The anchor's extent is fixed at 1,828,800 by 95,250. Centring and the bands kept clear of text
 * are computed from it, not from the size of the shape inside.
 */
const anchored = (place: string, inside: string, wrap = '<wp:wrapNone/>') =>
  `<w:r><w:drawing><wp:anchor>${place}<wp:extent cx="1828800" cy="95250"/>${wrap}<a:graphic>${inside}</a:graphic></wp:anchor></w:drawing></w:r>`

/** Boxes with their texts in place of paragraphs. */
const boxes = (xml: string, options?: TextboxOptions) =>
  extractTextboxes(xml, CONTEXT, options).map(({ paras, ...box }) => ({
    text: paras.map(({ runs }) => runs.map(run => run.text).join('')).join('|'),
    ...box,
  }))
type Box = Partial<DocTextbox> & { text?: string }
/**
 * Gives the first box, or undefined if the shape was dropped; tests use the latter to check that
 * nothing is shown.
 */
const box = (inside: string, options: TextboxOptions = { shapes: true }) => boxes(paragraph(inline(inside)), options)[0]

test('a shape with text: fill, outline, size, insets', () => {
  const look =
    `${geometry('roundRect', 952_500, 190_500, 'rot="-5400000"')}${RED}` +
    '<a:ln w="12700"><a:solidFill><a:schemeClr val="accent1"/></a:solidFill><a:prstDash val="sysDot"/></a:ln>'
  const style = '<wps:style><a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></wps:style>'
  // The rotation is in 60,000ths of a degree, so -5,400,000 gives -90. The width of 952,500 gives
  // 100 pixels and the outline of 12,700 gives 1.33. The negative right inset and the missing
  // bottom one are both absent from the result.
  expect(
    box(shape(look, `${style}${content(text('one'), text('two'))}<wps:bodyPr lIns="0" tIns="45720" rIns="-1" anchor="ctr"/>`, '7')),
  ).toEqual({
    text: 'one|two',
    txbxIndex: 0,
    shapeId: '7',
    fill: 'FF0000',
    borderColor: '4472C4',
    borderWidthPx: 1.33,
    borderDash: 'dotted',
    textColor: 'FFFFFF',
    prst: 'roundRect',
    rotDeg: -90,
    widthPx: 100,
    heightPx: 20,
    minHeightPx: 20,
    insetLeftPx: 0,
    insetTopPx: 4.8,
    vAlign: 'center',
  })
})

test('where a fill and an outline come from', () => {
  // Style colours are green and occur nowhere else in the table, so a green result proves that the
  // style was used.
  const styled = (name: string, idx: number) => `<wps:style><a:${name} idx="${idx}"><a:srgbClr val="00FF00"/></a:${name}></wps:style>`
  const size = geometry('ellipse', 9525, 9525)
  // The rows pair a property of the shape with a competing style. The shape wins whenever it says
  // something, including "none"; index 0 switches the style off. The last row has its own outline:
  // a path 2 units wide in a box of 1 pixel is halved, so the point 2,1 becomes 1,0.5.
  for (const [properties, inside, expected] of [
    [size, styled('fillRef', 1), { fill: '00FF00' }],
    [size, styled('fillRef', 0), undefined],
    [`${size}<a:noFill/>`, styled('fillRef', 1), undefined],
    [`${size}<a:pattFill><a:fgClr><a:srgbClr val="0000FF"/></a:fgClr></a:pattFill>`, styled('fillRef', 1), { fill: '0000FF' }],
    [
      `${size}<a:blipFill><a:blip r:embed="r1"/><a:tile sx="50000" sy="50000"/></a:blipFill>`,
      styled('fillRef', 1),
      { fillImageDataUrl: 'data:one', fillTile: true, tileScale: 0.5 },
    ],
    [size, styled('lnRef', 2), { borderColor: '00FF00' }],
    [`${size}<a:ln><a:noFill/></a:ln>`, styled('lnRef', 2), undefined],
    [
      `<a:xfrm><a:ext cx="9525" cy="9525"/></a:xfrm>${RED}<a:custGeom><a:pathLst><a:path w="2" h="2"><a:lnTo><a:pt x="2" y="1"/></a:lnTo></a:path></a:pathLst></a:custGeom>`,
      '',
      { fill: 'FF0000', pathData: { path: 'L 1 0.5' }, prst: undefined },
    ],
  ] as [string, string, Box | undefined][]) {
    const common = { text: '', readOnly: true, prst: 'ellipse', widthPx: 1, heightPx: 1, minHeightPx: 1 }
    // Undefined in the table means that no box is expected at all; otherwise the row's fields are
    // laid over the common ones. That is how the last row removes the preset.
    expect(box(shape(properties, inside)), properties + inside).toEqual(expected && { ...common, ...expected })
  }
})

test('which shapes without text are shown', () => {
  // The two heights lie on either side of the limit between a rule and a shape. The flat one gives
  // nothing because the options do not ask for rules.
  const flat = geometry('rect', 9525, 130_000) + RED
  const high = geometry('rect', 9525, 130_001) + RED
  expect(box(shape(flat))).toBeUndefined()
  // Asking for pictures does not bring in shapes without text.
  expect(box(shape(high), { pictures: true })).toBeUndefined()
  expect(box(shape(high))).toMatchObject({ readOnly: true })
  // An id makes a shape without text editable, and text typed into it will be centred.
  expect(box(shape(high, '', '3'))).toMatchObject({ shapeId: '3', vAlign: 'center' })
  // A box with an empty paragraph but no look is dropped. The same box with a fill stays, keeps
  // its number, and has no height because it fits its text.
  expect(box(shape(geometry('rect', 9525, 9525), content('<w:p/>')))).toBeUndefined()
  expect(box(shape(geometry('rect', 9525, 9525) + RED, `${content('<w:p/>')}<wps:bodyPr><a:spAutoFit/></wps:bodyPr>`))).toEqual({
    text: '',
    txbxIndex: 0,
    fill: 'FF0000',
    widthPx: 1,
  })
})

test('lines and their arrows', () => {
  const [head, tail] = ['<a:headEnd type="triangle"/>', '<a:tailEnd type="triangle"/>']
  // A plain flat line is a rule and so gives nothing here; a flip or arrow turns it into a shape,
  // 12 pixels high if it has no height of its own. An arrow at the head is expressed by turning
  // the whole line around, so both flips are inverted: with `flipH` already set, only `flipV`
  // remains. Bent connectors are not turned but keep their flips and ends in `bend`.
  for (const [prst, height, xfrm, ends, expected] of [
    ['line', 0, '', '', undefined],
    ['line', 200_000, '', '', { prst: 'line', heightPx: 21, minHeightPx: 21, lineDiag: true }],
    ['line', 0, 'flipV="1"', '', { prst: 'line', heightPx: 12, flipV: true }],
    ['line', 9525, 'flipH="true"', '', { prst: 'line', heightPx: 1, minHeightPx: 1, lineDiag: true, flipH: true }],
    ['straightConnector1', 0, '', tail, { prst: 'lineArrow', heightPx: 12 }],
    ['straightConnector1', 0, '', head, { prst: 'lineArrow', heightPx: 12, flipH: true, flipV: true }],
    ['straightConnector1', 0, 'flipH="1"', head, { prst: 'lineArrow', heightPx: 12, flipV: true }],
    ['line', 0, '', head + tail, { prst: 'lineArrowDouble', heightPx: 12 }],
    [
      'bentConnector3',
      200_000,
      'flipH="1" rot="5400000"',
      head,
      {
        prst: 'lineBent',
        heightPx: 21,
        minHeightPx: 21,
        rotDeg: 90,
        bend: { preset: 'bentConnector3', flipH: true, flipV: false, hasHead: true, hasTail: false },
      },
    ],
  ] as [string, number, string, string, Box | undefined][]) {
    // Lines carry four explicit zero insets, unlike ordinary shapes, where missing insets stay
    // undefined.
    const common = {
      text: '',
      readOnly: true,
      borderColor: 'FF0000',
      widthPx: 1,
      insetLeftPx: 0,
      insetTopPx: 0,
      insetRightPx: 0,
      insetBottomPx: 0,
    }
    const line = shape(`${geometry(prst, 9525, height, xfrm)}<a:ln>${RED}${ends}</a:ln>`)
    expect(box(line), `${prst} ${height} ${xfrm} ${ends}`).toEqual(expected && { ...common, ...expected })
  }
  // Text that flows around a line makes it a shape of its own, whatever the caller wants.
  const wrapped = anchored('', shape(geometry('line', 9525, 0)), '<wp:wrapSquare/>')
  // No options are passed, so the wrapping alone keeps the line. Black is the colour of a line
  // that names none.
  expect(boxes(paragraph(wrapped))).toMatchObject([{ prst: 'line', borderColor: '000000' }])
})

test('boxes are numbered as the contents stand in the paragraph', () => {
  // This box lies within the second one of the paragraph. It must give a box of its own, but take
  // no number from those that follow.
  const inner = paragraph(inline(shape('', content(text('inner')))))
  const xml = paragraph(
    inline(shape('', content())),
    inline(shape('', content(text('outer'), inner))),
    inline(shape('', content(text('table')) + '')),
    inline(shape('', content('<w:tbl><w:tr><w:tc><w:p><w:r><w:t>cell</w:t></w:r></w:p></w:tc></w:tr></w:tbl>'))),
    inline('<wps:wsp><wps:txbx r:txbx="r5"/></wps:wsp>'),
    `<w:r><w:pict><v:rect>${content(text('older')).replace(/<\/?wps:txbx>/g, '')}</v:rect></w:pict></w:r>`,
  )
  // The first box is empty and dropped but has used number 0, so "outer" gets 1. Its text includes
  // that of the inner box, with an empty entry for the paragraph holding the inner drawing. The
  // box with content from another part gets no number, which is why the older one after it is 4
  // and not 5. Mixed, tabular and outside content is read-only.
  expect(boxes(xml).map(({ text, txbxIndex, readOnly }) => [text, txbxIndex, readOnly])).toEqual([
    ['outer||inner', 1, true],
    ['inner', undefined, true],
    ['table', 2, undefined],
    ['cell', 3, true],
    ['outside', undefined, true],
    ['older', 4, undefined],
  ])
})

test('where floating boxes stand', () => {
  const boxed = shape('', content(text('x')))
  // Returns the placement fields of the first box. Further drawings are passed merely to see how
  // their presence changes where the first one stands.
  const place = (drawing: string, options: TextboxOptions = { section: SECTION }, ...others: string[]) => {
    const { text: _, txbxIndex: __, ...where } = boxes(paragraph(drawing, ...others), options)[0]!
    return where
  }
  const onPage = position('H', 'page', 100) + position('V', 'page', 200)
  // Being on the first page is what allows a box to be pinned to the page instead of placed from
  // the text area.
  const first = { section: SECTION, firstPage: true }
  // Half of what the box leaves free in the text area: 5,731,510 less 1,828,800, divided by 2.
  const centred = { offsetXEmu: 1_951_355, pageRelX: true, floating: true }
  // Page offsets stay as they are when pinned, lose the margin otherwise, and are left untouched
  // when no section is known. In `beside`, the side is where the box stands: text on the left puts
  // the box on the right. Room on the right runs from the box's left edge, so 5,731,510 less
  // 1,000,000 leaves 4,731,510. A second box in the paragraph turns a box beside the text into a
  // floating one. With two columns, centring in a column gives no offset. The band from 2 to 12
  // pixels is 19,050 and 19,050 plus 95,250.
  for (const [where, expected] of [
    [place(anchored(onPage, boxed), first), { offsetXEmu: 100, offsetYEmu: 200, floating: true, pagePinned: true }],
    [
      place(anchored(onPage, boxed)),
      { offsetXEmu: 100 - MARGIN, offsetYEmu: 200 - MARGIN, pageRelX: true, pageRelV: true, floating: true },
    ],
    [place(anchored(onPage, boxed), {}), { offsetXEmu: 100, offsetYEmu: 200, pageRelX: true, pageRelV: true, floating: true }],
    // One drawing that follows its column keeps the others off the page.
    [
      place(anchored(onPage, boxed), first, anchored(position('H', 'column', 1), boxed)),
      { offsetXEmu: 100 - MARGIN, offsetYEmu: 200 - MARGIN, pageRelX: true, pageRelV: true, floating: true },
    ],
    // Centred between the top and bottom of the page, though its horizontal place is an offset.
    [
      place(anchored(position('H', 'page', 100) + position('V', 'page', 'center'), boxed), first),
      { offsetXEmu: 100, offsetYEmu: (16_838 * 635 - 95_250) / 2, floating: true, pagePinned: true },
    ],
    [place(anchored(position('H', 'margin', 'center'), boxed)), centred],
    [place(anchored(position('H', 'margin', 'center'), boxed, '<wp:wrapSquare/>')), { beside: { side: 'left', roomEmu: 1_951_355 } }],
    [
      place(anchored(position('H', 'column', 1_000_000), boxed, '<wp:wrapSquare wrapText="left"/>')),
      { offsetXEmu: 1_000_000, beside: { side: 'right', roomEmu: 4_731_510 } },
    ],
    // "Behind" is said only of what has no text flow around it.
    ...(['wrapSquare', 'wrapNone'] as const).map((wrap): [unknown, unknown] => [
      place(
        anchored(position('H', 'column', 0), boxed, `<wp:${wrap} wrapText="right"/>`).replace('<wp:anchor', '<wp:anchor behindDoc="1"'),
      ),
      { offsetXEmu: 0, ...(wrap === 'wrapNone' ? { behind: true, floating: true } : { beside: { side: 'left', roomEmu: 0 } }) },
    ]),
    // Next to no room for text on either side.
    [place(anchored(position('H', 'column', 0), boxed, '<wp:wrapSquare wrapText="left"/>')), { offsetXEmu: 0 }],
    [place(anchored(position('V', 'page', 'center'), boxed)), { floating: true, pageYEmu: (16_838 * 635 - 95_250) / 2 - MARGIN }],
    [place(anchored(position('H', 'margin', 'center'), boxed, '<wp:wrapSquare/>'), { section: SECTION }, inline(boxed)), centred],
    [place(anchored(position('H', 'column', 'center'), boxed)), { offsetXEmu: 1_951_355, floating: true }],
    [place(anchored(position('H', 'column', 'center'), boxed), { section: { ...SECTION, columns: 2 } }), { floating: true }],
    [
      place(anchored(position('H', 'column', 5) + position('V', 'paragraph', 19_050), boxed, '<wp:wrapTopAndBottom/>')),
      { offsetXEmu: 5, offsetYEmu: 19_050, bandTopPx: 2, bandBottomPx: 12, floating: true },
    ],
    [place(inline(boxed)), {}],
  ])
    expect(where).toEqual(expected)
})

test('groups scale and shift what they hold', () => {
  const group = (inside: string, space: string) =>
    `<wpg:wgp><wpg:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="200" cy="200"/><a:chOff x="10" y="0"/>${space}</a:xfrm>${RED}</wpg:grpSpPr>${inside}</wpg:wgp>`
  // The child space is half as large as the group's extent of 200, so everything inside is
  // doubled.
  const twice = '<a:chExt cx="100" cy="100"/>'
  const picture = `<pic:pic><pic:blipFill><a:blip r:embed="r1"/></pic:blipFill><pic:spPr><a:xfrm rot="5400000"><a:off x="30" y="0"/><a:ext cx="9525" cy="9525"/></a:xfrm></pic:spPr></pic:pic>`
  // `a:grpFill` asks for the fill of the group, so the red in the result comes from `grpSpPr`.
  const child = shape('<a:xfrm><a:off x="20" y="5"/><a:ext cx="9525" cy="19050"/></a:xfrm><a:grpFill/>', content(text('x')))
  // The child origin is taken off before scaling: 20 less 10, doubled, gives 20 for the shape, and
  // 30 less 10 gives 40 for the picture. Sizes double as well, from 1 by 2 pixels to 2 by 4.
  expect(boxes(paragraph(inline(group(child + picture, twice))), ALL)).toEqual([
    { text: 'x', txbxIndex: 0, fill: 'FF0000', widthPx: 2, heightPx: 4, minHeightPx: 4, offsetXEmu: 20, offsetYEmu: 10, floating: true },
    {
      text: '',
      readOnly: true,
      fillImageDataUrl: 'data:one',
      widthPx: 2,
      heightPx: 2,
      rotDeg: 90,
      offsetXEmu: 40,
      offsetYEmu: 0,
      floating: true,
      insetLeftPx: 0,
      insetTopPx: 0,
      insetRightPx: 0,
      insetBottomPx: 0,
    },
  ])
  // A picture outside a group takes the drawing's extent, 1 by 2 pixels, instead of its own 1 by
  // 1, and keeps its rotation.
  expect(boxes(paragraph(inline(`<wp:extent cx="9525" cy="19050"/>${picture}`)), ALL)).toMatchObject([
    { widthPx: 1, heightPx: 2, rotDeg: 90 },
  ])
  expect(boxes(paragraph(inline(picture)), { shapes: true })).toEqual([])
})

test('older text boxes, alone and in groups', () => {
  const rect = (style: string, attributes = '', tag = 'v:rect') =>
    `<${tag} style="${style}" ${attributes}><v:textbox><w:txbxContent>${text('x')}</w:txbxContent></v:textbox></${tag}>`
  const older = (inside: string) => boxes(paragraph(`<w:r><w:pict>${inside}</w:pict></w:r>`))
  const group = (inside: string) => `<v:group style="width:100pt;height:50pt" coordsize="1000,1000">${inside}</v:group>`
  // Points become pixels by 4/3, so 75 give 100, and EMU by 12,700, so 72 give 914,400. In the
  // group, 600 of 1,000 units across 100 points are 80 pixels; the height of 34 fits a group of 67
  // whole pixels, half of which is 33.5. The box in the group does not float, as the group itself
  // is not placed absolutely. An outline that is neither named nor switched off is black.
  for (const [xml, expected] of [
    [
      rect('position:absolute;margin-left:72pt;margin-top:0;width:75pt;height:36pt', 'fillcolor="#ff0000" strokecolor="blue [1]"'),
      {
        fill: 'ff0000',
        borderColor: '0000FF',
        widthPx: 100,
        heightPx: 48,
        minHeightPx: 48,
        floating: true,
        offsetXEmu: 914_400,
        offsetYEmu: 0,
      },
    ],
    [rect('width:75pt', 'filled="f" fillcolor="red" stroked="f" strokecolor="red"', 'v:shape'), { widthPx: 100 }],
    [
      group(rect('position:absolute;margin-left:72pt;width:600;height:500')),
      { widthPx: 80, heightPx: 34, minHeightPx: 34, borderColor: '000000' },
    ],
  ] as [string, Box][])
    expect(older(xml), xml).toEqual([{ text: 'x', txbxIndex: 0, ...expected }])
})

test('decorative letters are as large as their box allows', () => {
  const art = (string: string, shapeStyle: string, textStyle = '', attributes = '') =>
    extractTextboxes(
      paragraph(
        `<w:r><w:pict><v:shape style="${shapeStyle}" ${attributes}><v:textpath string="${string}" style="${textStyle}"/></v:shape></w:pict></w:r>`,
      ),
      CONTEXT,
    )[0]
  // The fill of the shape becomes the colour of the letters and its outline the outline of the
  // text. The missing `margin-top` counts as 0 once the shape is placed absolutely.
  expect(
    art(
      'DRAFT',
      'position:absolute;margin-left:36pt;width:200pt;height:70pt',
      'font-family:&quot;Arial Black&quot;;font-weight:bold',
      'fillcolor="silver"',
    ),
  ).toEqual({
    paras: [{ runs: [{ text: 'DRAFT', sizeHalfPoints: 100, fontAscii: 'Arial Black', color: 'C0C0C0', bold: true }], align: 'center' }],
    readOnly: true,
    nowrap: true,
    widthPx: 267,
    heightPx: 93,
    floating: true,
    offsetXEmu: 457_200,
    offsetYEmu: 0,
    textOutline: { colorHex: '000000', widthPx: 1 },
    insetLeftPx: 0,
    insetTopPx: 0,
    insetRightPx: 0,
    insetBottomPx: 0,
  })
  // Sizes are half-points, so 12 means 6 points. The stated font size holds only in the row
  // without a box: 1 point gives 2. Given a width, the letters grow or shrink to it, and 36 points
  // come down to 20.
  for (const [string, style, textStyle, size] of [
    ['x', 'width:10pt', 'font-size:1pt', 12],
    ['x', '', 'font-size:1pt', 2],
    ['0123456789', 'width:165px', 'font-size:36pt', 40],
  ] as const)
    expect(art(string, style, textStyle)!.paras[0]!.runs[0]!.sizeHalfPoints, style + textStyle).toBe(size)
  // Letters that are nothing but blanks give no box.
  expect(art(' ', 'width:10pt')).toBeUndefined()
})

test('texts of drawing canvases', () => {
  // The caller's string has to close the start tag of `a:rPr`, which is why the empty run below
  // passes ">".
  const run = (words: string, properties: string) => `<a:r><a:rPr ${properties}</a:rPr><a:t>${words}</a:t></a:r>`
  const canvas = `<a:txSp><a:txBody><a:p><a:pPr algn="ctr"/>${run('one', 'sz="1100" b="1"><a:latin typeface="+mn-lt"/>')}${run('', '>')}</a:p><a:p/></a:txBody></a:txSp>`
  // The size is in hundredths of a point, so 1,100 becomes 22 half-points. The typeface refers to
  // the theme and gives no font name. The empty run and the empty paragraph leave no trace.
  expect(extractTextboxes(paragraph(inline(canvas)), CONTEXT)).toEqual([
    { paras: [{ runs: [{ text: 'one', sizeHalfPoints: 22, bold: true }], align: 'center' }], readOnly: true },
  ])
  // A paragraph without boxes gives an empty list, not undefined.
  expect(extractTextboxes(text('plain'), CONTEXT)).toEqual([])
})

test('text flows around older boxes as around newer ones', () => {
  const older = (wrap: string) => {
    const style = 'position:absolute;margin-left:0;margin-top:0;width:150pt;height:30pt'
    return `<w:r><w:pict><v:shape style="${style}"><v:textbox><w:txbxContent>${text('in')}</w:txbxContent></v:textbox>${wrap}</v:shape></w:pict></w:r>`
  }
  const place = (wrap: string) => {
    // The default turns an absent `floating` into false, so that the three results can be compared
    // as plain pairs.
    const [{ floating = false, beside }] = boxes(paragraph(older(wrap)), { section: SECTION }) as [Box]
    return [floating, beside?.side]
  }
  // The same style is used each time and the wrapping alone decides: without it the box floats,
  // with text above and below it does not, and with square wrapping it stands beside the text.
  expect(['', '<w10:wrap type="topAndBottom"/>', '<w10:wrap type="square"/>'].map(place)).toEqual([
    [true, undefined],
    [false, undefined],
    [false, 'left'],
  ])
})

test('shapes on a canvas stand where it has them', () => {
  // Replacing the offset in the ready-made geometry moves the dot. The canvas has no transform, so
  // its units are used unscaled.
  const dot = (x: number) => shape(geometry('ellipse', 95_250, 95_250).replace('x="0"', `x="${x}"`) + RED)
  const found = boxes(paragraph(anchored(position('H', 'column', 1000), `<wpc:wpc>${dot(0)}${dot(95_250)}</wpc:wpc>`)), ALL)
  // The place of the anchor is added to that of each dot: 1,000 plus 95,250 gives 96,250.
  expect(found.map(({ offsetXEmu }) => offsetXEmu)).toEqual([1000, 96_250])
})

test('boxes in boxes in boxes do not repeat their text without end', () => {
  // Each level wraps the one below in a further box. Since an outer box repeats the text of the
  // inner ones, reading every level of 60 would repeat the same words over and over; the result
  // stops at five boxes.
  const nest = (depth: number): string => (depth === 0 ? text('deep') : paragraph(inline(shape('', content(nest(depth - 1))))))
  expect(boxes(nest(60))).toHaveLength(5)
  // The older markup is nested in the same way and must come to the same limit.
  const older = (depth: number): string =>
    depth === 0
      ? text('deep')
      : paragraph(`<w:r><w:pict><v:rect><w:txbxContent>${older(depth - 1)}</w:txbxContent></v:rect></w:pict></w:r>`)
  expect(boxes(older(60))).toHaveLength(5)
  // The limit applies to the number of boxes, not to their text: each of the five still reaches
  // the innermost words.
  expect(boxes(nest(60)).every(({ text }) => text.endsWith('deep'))).toBe(true)
})
