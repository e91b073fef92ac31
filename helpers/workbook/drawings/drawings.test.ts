/*
 * Small drawings, written as XML by hand, go the whole way from a workbook file to the visuals of
 * its description. The helpers build the XML from the inside out: a shape or picture is put into
 * an anchor, and readVisuals wraps the anchors in a drawing, packs it with its relationships,
 * opens the file and parses the answer with the schema of the contract. So the tests also fail if
 * the answer breaks that contract. The last test packs its own file, because it needs elements in
 * the sheet that readVisuals does not write.
 */
import { expect, test } from 'vitest'
import { sidecarOpenResultSchema, type VisualObject } from '../../../main/xlsx/contract'
import { relationshipsXml, withXlsxFile } from '../../../test/fakes/xlsx'
import { OpenWorkbook } from '../workbook'

/**
 * The description asks for an id, but no test looks at it.
 */
const ID = '0a1b2c3d-0000-4000-8000-000000000000'
/**
 * A column is 64 pixels wide at 9525 EMU each, 609600 in all, and a row 15 points high at 12700
 * each, 190500 in all. The expected cells below hold only for these default measures.
 */
const EMU_OF_COLUMN = 64 * 9525
const EMU_OF_ROW = 15 * 12_700

/**
 * Given parts are spread last, so a test can replace a default one, as that of the diagrams does
 * with the relationships of the drawing. The ids are what the XML refers to: "d" the drawing, "c"
 * a chart, "p" a picture in the file and "o" one outside it.
 */
async function readVisuals(drawing: string, parts: Record<string, string> = {}): Promise<VisualObject[]> {
  const texts = {
    sheets: { A: '<sheetData/><drawing r:id="d"/>' },
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['d', 'drawing', '../drawings/drawing1.xml']),
      'xl/drawings/drawing1.xml': `<xdr:wsDr>${drawing}</xdr:wsDr>`,
      'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(
        ['c', 'chart', '../charts/chart1.xml'],
        ['p', 'image', '../media/image1.png'],
        ['o', 'image', 'https://example.org/x.png'],
      ),
      'xl/media/image1.png': 'x',
      ...parts,
    },
  }
  const opened = await withXlsxFile(texts, path => OpenWorkbook.open({ path, locale: 'en' }))
  return sidecarOpenResultSchema.parse(await opened.describe(ID, { path: 'book.xlsx', locale: 'en' })).visuals
}

/**
 * Offsets are zero, so a corner lies exactly on the corner of a cell.
 */
const marker = (name: string, column: number, row: number): string =>
  `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
/**
 * The frame covers four columns and four rows from the first cell, which the expected places of
 * group members are worked out from.
 */
const anchored = (content: string): string =>
  `<xdr:twoCellAnchor>${marker('from', 0, 0)}${marker('to', 4, 4)}${content}</xdr:twoCellAnchor>`
/**
 * Only position and size; callers put them into the transform that turns or flips them.
 */
const frame = (x: number, y: number, width: number, height: number): string =>
  `<a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/>`
const shape = (properties: string, text = ''): string =>
  `<xdr:sp><xdr:nvSpPr><xdr:cNvPr id="1" name="S"/></xdr:nvSpPr><xdr:spPr>${properties}</xdr:spPr>${text}</xdr:sp>`
/**
 * The whole attribute is passed, because embed and link make the difference between a picture in
 * the file and one outside.
 */
const picture = (relationship: string): string => `<xdr:pic><xdr:blipFill><a:blip r:${relationship}/></xdr:blipFill><xdr:spPr/></xdr:pic>`

test('objects are found by the place of their anchor, alternatives counted too', async () => {
  // Both branches hold an anchor but only the first is shown. The second still counts as number 1,
  // so the pictures after it are 2 and 3. If it were skipped, a change by index would hit the
  // wrong object.
  const alternatives = `<mc:AlternateContent><mc:Choice Requires="a14">${anchored(shape('<a:prstGeom prst="star5"/>'))}</mc:Choice><mc:Fallback>${anchored(shape(''))}</mc:Fallback></mc:AlternateContent>`
  const found = await readVisuals(alternatives + anchored(picture('embed="p"')) + anchored(picture('link="o"')))
  expect(found.map(({ kind, shapeType, mediaPath, drawingIndex }) => [kind, shapeType ?? mediaPath, drawingIndex])).toEqual([
    ['shape', 'star5', 0],
    ['image', 'xl/media/image1.png', 2],
    // A picture from outside is never loaded.
    ['image', undefined, 3],
  ])
})

test('measures become cells: of anchors without an end, and of members of a group', async () => {
  // Two columns, three rows and 5 EMU more: from column 1 and row 1 the end is column 3 and row 4,
  // with a rest of 5 in the row.
  const size = `<xdr:ext cx="${EMU_OF_COLUMN * 2}" cy="${EMU_OF_ROW * 3 + 5}"/>`
  // The group's inner space starts at 100, 100 and is 100 wide and high. A member at 150, 100 with
  // a size of 50 fills the right half of the width and the upper half of the height, so in an
  // anchor of four by four cells it spans columns 2 to 4 and rows 0 to 2.
  const member = shape(`<a:xfrm>${frame(150, 100, 50, 50)}</a:xfrm>`)
  const group = `<xdr:grpSp><xdr:grpSpPr><a:xfrm>${frame(0, 0, 1, 1)}<a:chOff x="100" y="100"/><a:chExt cx="100" cy="100"/></a:xfrm></xdr:grpSpPr>${member}</xdr:grpSp>`
  const found = await readVisuals(
    `<xdr:oneCellAnchor>${marker('from', 1, 1)}${size}${picture('embed="p"')}</xdr:oneCellAnchor>${anchored(group)}`,
  )
  expect(found[0]!.anchor).toMatchObject({ fromRow: 1, fromColumn: 1, toRow: 4, toColumn: 3, toRowOffset: 5, toColumnOffset: 0 })
  expect(found[1]!.anchor).toMatchObject({ fromRow: 0, fromColumn: 2, toRow: 2, toColumn: 4 })
  // The anchor belongs to the group, so a member must not claim its index.
  expect(found[1]).not.toHaveProperty('drawingIndex')
})

test('diagrams are seen as their maker has drawn them', async () => {
  // The box lies one column and one row inside the diagram and is one cell large. As the diagram
  // starts at the first cell, that is column 1 and row 1 up to column 2 and row 2.
  const box = `<dsp:sp><dsp:spPr><a:xfrm>${frame(EMU_OF_COLUMN, EMU_OF_ROW, EMU_OF_COLUMN, EMU_OF_ROW)}</a:xfrm></dsp:spPr><dsp:txBody><a:p><a:r><a:t>Holding</a:t></a:r></a:p></dsp:txBody></dsp:sp>`
  // The way to the drawn shapes has three steps: the frame names the data by "m", the data names
  // the drawing by "w", and that id is looked up among the relationships of the worksheet's
  // drawing, not of the data.
  const found = await readVisuals(
    anchored('<xdr:graphicFrame><a:graphic><a:graphicData><dgm:relIds r:dm="m"/></a:graphicData></a:graphic></xdr:graphicFrame>'),
    {
      'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(
        ['m', 'diagramData', '../diagrams/data1.xml'],
        ['w', 'diagramDrawing', '../diagrams/drawing1.xml'],
      ),
      'xl/diagrams/data1.xml': '<dgm:dataModel><dgm:extLst><a:ext><dsp:dataModelExt relId="w"/></a:ext></dgm:extLst></dgm:dataModel>',
      'xl/diagrams/drawing1.xml': `<dsp:drawing><dsp:spTree>${box}</dsp:spTree></dsp:drawing>`,
    },
  )
  expect(found).toMatchObject([{ kind: 'shape', text: 'Holding', anchor: { fromRow: 1, fromColumn: 1, toRow: 2, toColumn: 2 } }])
  // Its anchor is that of the whole diagram.
  expect(found[0]).not.toHaveProperty('drawingIndex')
})

test('shapes show fills, lines and text', async () => {
  // Positions are in thousandths of a percent, so 100000 becomes 1, and angles in 60000ths of a
  // degree, so 5400000 becomes 90.
  const gradient =
    '<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FF0000"/></a:gs><a:gs pos="100000"><a:schemeClr val="tx1"/></a:gs></a:gsLst><a:lin ang="5400000"/></a:gradFill>'
  // Points are divided by the size of the path: 10, 5 in a path of 10 by 10 becomes 1, 0.5.
  const outline =
    '<a:custGeom><a:pathLst><a:path w="10" h="10"><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="10" y="5"/></a:lnTo></a:path></a:pathLst></a:custGeom>'
  // The break between the runs must appear both in the plain text and as a run of its own.
  const text =
    '<xdr:txBody><a:bodyPr anchor="ctr"/><a:p><a:pPr algn="ctr"/><a:r><a:rPr b="1" sz="1200"/><a:t>One</a:t></a:r><a:br/><a:r><a:t>two</a:t></a:r></a:p></xdr:txBody>'
  const [found] = await readVisuals(
    anchored(
      shape(
        `<a:xfrm rot="2700000" flipH="1">${frame(0, 0, 7, 9)}</a:xfrm>${outline}${gradient}<a:ln w="25400"><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill></a:ln>`,
        text,
      ),
    ),
  )
  // The turn of 2700000 is 45 degrees, and a line of 25400 EMU is 2 points wide. The frame keeps
  // its own 7 by 9, although the anchor is far larger.
  expect(found).toMatchObject({
    name: 'S',
    rotation: 45,
    flipH: true,
    frameWidth: 7,
    frameHeight: 9,
    customPath: { width: 1, height: 1, d: 'M 0 0 L 1 0.5' },
    fillGradient: {
      angle: 90,
      stops: [
        { position: 0, color: '#FF0000' },
        { position: 1, color: '#000000' },
      ],
    },
    lineColor: '#00FF00',
    lineWidth: 2,
    textAnchor: 'ctr',
    text: 'One\ntwo',
    paragraphs: [{ align: 'ctr', runs: [{ text: 'One', bold: true, size: 12 }, { text: '\n' }, { text: 'two' }] }],
  })
})

test('a turned line has a length and no width, and text may stay upright on a turned shape', async () => {
  const [line, box] = await readVisuals(
    anchored(shape(`<a:xfrm rot="5400000">${frame(0, 0, 0, 9)}</a:xfrm><a:prstGeom prst="line"/>`)) +
      anchored(shape('<a:xfrm rot="5400000"/>', '<xdr:txBody><a:bodyPr upright="1"/><a:p><a:r><a:t>Paid</a:t></a:r></a:p></xdr:txBody>')),
  )
  // A width of 0 has to arrive as 0; dropped as if it were missing, it would leave the line
  // without its proportions.
  expect(line).toMatchObject({ rotation: 90, frameWidth: 0, frameHeight: 9 })
  expect(box).toMatchObject({ rotation: 90, isTextUpright: true })
})

test('charts tell what their part keeps, whatever positions it claims', async () => {
  // The index is given with each value, so that a test can leave gaps or claim absurd positions.
  const points = (...values: [index: number, value: string][]): string =>
    values.map(([index, value]) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`).join('')
  // The name has a reference but no cached text, so it stays empty and nameRef steps in. The
  // categories skip position 1, and the last value claims a position far beyond the limit, so it
  // must vanish without stretching the list.
  const series = [
    '<c:ser><c:idx val="2"/><c:tx><c:strRef><c:f>A!B1</c:f></c:strRef></c:tx><c:spPr><a:solidFill><a:srgbClr val="112233"/></a:solidFill></c:spPr>',
    '<c:dPt><c:idx val="1"/><c:spPr><a:solidFill><a:srgbClr val="445566"/></a:solidFill></c:spPr></c:dPt>',
    `<c:cat><c:strRef><c:f>A!A2:A4</c:f><c:strCache>${points([0, 'x'], [2, 'z'])}</c:strCache></c:strRef></c:cat>`,
    `<c:val><c:numRef><c:f>A!B2:B4</c:f><c:numCache><c:formatCode>0.0</c:formatCode><c:ptCount val="3"/>${points([0, '1'], [2, '3'], [999_999_999, '9'])}</c:numCache></c:numRef></c:val></c:ser>`,
  ].join('')
  const plot = `<c:barChart><c:barDir val="bar"/><c:grouping val="stacked"/>${series}<c:dLbls><c:dLblPos val="inEnd"/><c:showVal val="1"/></c:dLbls><c:gapWidth val="0"/></c:barChart>`
  // The bars lie, so the categories are on the left and the values at the bottom. "Euro" must
  // still be the title of the values.
  const axes =
    '<c:catAx><c:axPos val="l"/></c:catAx><c:valAx><c:scaling><c:orientation val="maxMin"/><c:max val="9"/></c:scaling><c:axPos val="b"/><c:majorGridlines/><c:title><c:tx><c:rich><a:p><a:r><a:t>Euro</a:t></a:r></a:p></c:rich></c:tx></c:title></c:valAx>'
  const chart = `<c:chartSpace><c:chart><c:plotArea>${plot}${axes}</c:plotArea><c:legend><c:legendPos val="t"/></c:legend></c:chart></c:chartSpace>`
  const graphic = '<xdr:graphicFrame><a:graphic><a:graphicData><c:chart r:id="c"/></a:graphicData></a:graphic></xdr:graphicFrame>'
  // The chart has relationships of its own, which lead to the shapes drawn on top of it. Their XML
  // is handed on as it stands.
  const [found] = await readVisuals(anchored(graphic), {
    'xl/charts/chart1.xml': chart,
    'xl/charts/_rels/chart1.xml.rels': relationshipsXml(['s', 'chartUserShapes', '../drawings/drawing9.xml']),
    'xl/drawings/drawing9.xml': '<c:userShapes/>',
  })
  expect(found).toMatchObject({ kind: 'chart', chartPath: 'xl/charts/chart1.xml', chartShapes: '<c:userShapes/>' })
  expect(found!.chart).toEqual({
    type: 'bar',
    title: '',
    series: [
      {
        name: '',
        nameRef: 'A!B1',
        categories: ['x', '', 'z'],
        values: [1, null, 3],
        numberFormat: '0.0',
        color: '#112233',
        paletteIdx: 2,
        valuesRef: 'A!B2:B4',
        categoriesRef: 'A!A2:A4',
        pointColors: [{ index: 1, color: '#445566' }],
      },
    ],
    legend: 'top',
    axisTitles: { category: null, value: 'Euro' },
    dataLabels: 'value',
    dataLabelPosition: 'inside-end',
    grouping: 'stacked',
    gridlines: true,
    valueAxis: { max: 9 },
    gapWidthPct: 0,
  })
})

test('series of a combined chart stand in the order of the file, by which changes name them, with or without values', async () => {
  // Names are typed in directly and there is neither a value nor a category, so nothing but the
  // order of the elements can place the series.
  const plot = (name: string, ...series: string[]): string =>
    `<c:${name}>${series.map(one => `<c:ser><c:tx><c:v>${one}</c:v></c:tx></c:ser>`).join('')}</c:${name}>`
  // Line, area and bar stand in an order that sorting by kind or drawing bars first would change.
  const plots = plot('lineChart', 'A', 'B') + plot('areaChart', 'C') + plot('barChart', 'D')
  const chart = `<c:chartSpace><c:chart><c:plotArea>${plots}<c:catAx/><c:valAx/></c:plotArea></c:chart></c:chartSpace>`
  const graphic = '<xdr:graphicFrame><a:graphic><a:graphicData><c:chart r:id="c"/></a:graphicData></a:graphic></xdr:graphicFrame>'
  const [found] = await readVisuals(anchored(graphic), { 'xl/charts/chart1.xml': chart })
  expect(found!.chart!.type).toBe('combo')
  expect(found!.chart!.series.map(({ name }) => name)).toEqual(['A', 'B', 'C', 'D'])
})

test('embedded documents are seen by their pictures, and hidden objects are not', async () => {
  // The picture helper writes no properties, so they are put in afterwards to carry the hidden
  // mark.
  const hidden = anchored(picture('embed="p"')).replace(
    '<xdr:pic>',
    '<xdr:pic><xdr:nvPicPr><xdr:cNvPr id="1" name="P" hidden="1"/></xdr:nvPicPr>',
  )
  // A damaged distance keeps no workbook from opening.
  const box = (id: string, relationship: string): string =>
    `<v:shape id="${id}"><v:imagedata o:relid="${relationship}"/><x:ClientData ObjectType="Pict"><x:Anchor> 0, 2, 4, 0, 5, 1, 10, 1e300</x:Anchor></x:ClientData></v:shape>`
  // Both boxes are alike except for their numbers, and only 1025 is named by an embedded object.
  // The other stands for any other box in the old drawing and must not show up.
  const texts = {
    sheets: {
      A: '<sheetData/><drawing r:id="d"/><legacyDrawing r:id="v"/><oleObjects><oleObject progId="Worksheet" shapeId="1025" r:id="e"/></oleObjects>',
    },
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(
        ['d', 'drawing', '../drawings/drawing1.xml'],
        ['v', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
      ),
      'xl/drawings/drawing1.xml': `<xdr:wsDr>${hidden}</xdr:wsDr>`,
      'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(['p', 'image', '../media/image1.png']),
      'xl/drawings/vmlDrawing1.vml': `<xml>${box('_x0000_s1025', 'i')}${box('_x0000_s1026', 'i')}</xml>`,
      'xl/drawings/_rels/vmlDrawing1.vml.rels': relationshipsXml(['i', 'image', '../media/image1.png']),
      'xl/media/image1.png': 'x',
    },
  }
  const opened = await withXlsxFile(texts, path => OpenWorkbook.open({ path, locale: 'en' }))
  const { visuals } = sidecarOpenResultSchema.parse(await opened.describe(ID, { path: 'book.xlsx', locale: 'en' }))
  // A single result shows that the hidden picture and the second box are gone. The offset of 2
  // pixels has become 19050 EMU.
  expect(visuals).toMatchObject([
    { kind: 'image', mediaPath: 'xl/media/image1.png', anchor: { fromRow: 4, fromColumnOffset: 2 * 9525, toColumn: 5, toRow: 10 } },
  ])
})
