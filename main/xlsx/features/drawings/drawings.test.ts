/*
 * Each case saves edits into an in-memory workbook and then checks the XML text of its parts, and
 * in places the lists of added and removed entries. New objects come from `visualAdditions`, while
 * changes to existing ones go through `visualEdits`, which name a drawing part and the index of an
 * anchor in it. `withDrawing` prepares hand-written drawings for the latter, and `at` and `marker`
 * supply matching positions and their expected XML. Since anchors are counted anew for every save,
 * indexes in a second save refer to what the first one left.
 */
import { expect, test } from 'vitest'
import { packageProblems } from '../../../../test/fakes/package-problems'
import { openXlsx, saveInto, type ZipArchive } from '../../../../test/fakes/saved-workbook'
import { relationshipsXml, type RelationshipTexts } from '../../../../test/fakes/xlsx'
import type { DrawingAnchor, NewChart, NewShape } from '../../contract'

const DRAWING = 'xl/drawings/drawing1.xml'
const SHEET_RELS = 'xl/worksheets/_rels/sheet1.xml.rels'
const PIXEL = 'iVBORw0KGgo='

/**
 * Covers ten rows from `row` on: `at(3)` runs from row 3 to row 12. The unequal offsets, one of
 * them negative, would show up any mix-up of corners or axes.
 */
const at = (row: number, rest: Partial<DrawingAnchor> = {}): DrawingAnchor => ({
  fromRow: row,
  fromColumn: 1,
  fromRowOffset: 0,
  fromColumnOffset: -5,
  toRow: row + 9,
  toColumn: 6,
  toRowOffset: 7,
  toColumnOffset: 0,
  ...rest,
})
const chart: NewChart = { chartType: 'column', title: 'T', series: [{ name: 'A', categories: ['x'], values: [1] }] }
const image = { mediaType: 'image/png', base64: PIXEL } as const
/**
 * Numbers go in the order of the XML: column, its offset, row, its offset. `prefix` includes the
 * colon and is empty for drawings without prefixes. The text is spelled out here so that
 * expectations do not rest on the code under test.
 */
const marker = (name: string, prefix: string, ...[col, colOff, row, rowOff]: number[]): string =>
  `<${prefix}${name}><${prefix}col>${col}</${prefix}col><${prefix}colOff>${colOff}</${prefix}colOff>` +
  `<${prefix}row>${row}</${prefix}row><${prefix}rowOff>${rowOff}</${prefix}rowOff></${prefix}${name}>`

const blank = (): Promise<ZipArchive> => openXlsx({ sheets: { Data: '<row r="1"/>', Other: '' } })
const shape = (text?: string, rest: Partial<NewShape> = {}): NewShape => ({ shapeType: 'rect', text, ...rest })
const paths = (archive: ZipArchive, folder: string): string[] =>
  archive.entries().flatMap(({ path }) => (path.startsWith(folder) ? [path.slice(folder.length)] : []))

/** A sheet whose drawing holds what is given, with these relationships. */
async function withDrawing(objects: string, rels: readonly RelationshipTexts[] = [], parts = {}): Promise<ZipArchive> {
  // A real save creates the drawing part together with its content type and the sheet's
  // relationship, so that only the objects need replacing afterwards.
  const archive = await blank()
  await saveInto(archive, { visualAdditions: [{ sheetName: 'Data', anchor: at(0), shape: shape() }] })
  // The leading `>` of the pattern ends the root's start tag, so the namespace declarations on it
  // survive the replacement.
  archive.set(DRAWING, (await archive.text(DRAWING))!.replace(/><xdr:twoCellAnchor.*<\/xdr:wsDr>/, `>${objects}</xdr:wsDr>`))
  if (rels.length > 0) archive.set('xl/drawings/_rels/drawing1.xml.rels', relationshipsXml(...rels))
  for (const [path, text] of Object.entries<string>(parts)) archive.set(path, text)
  return archive
}

test('charts, pictures and shapes share the drawing that the first of them brings', async () => {
  const archive = await blank()
  const plan = await saveInto(archive, {
    visualAdditions: [
      { sheetName: 'Data', anchor: at(0), chart },
      { sheetName: 'Data', anchor: at(20), image },
      { sheetName: 'Data', anchor: at(40), shape: shape('a < b\nc\u000B', { isTextBox: true }) },
      { sheetName: 'Data', anchor: at(60), shape: shape(undefined, { fillColor: '#4472c4' }) },
      { sheetName: 'Other', anchor: at(0), image: { ...image, mediaType: 'image/jpeg' } },
    ],
  })
  // Checks the package as a whole, which the text comparisons below cannot do.
  expect(await packageProblems(archive)).toEqual([])
  // Five additions on two sheets bring two drawings only. Both pictures are number 1, as their
  // extensions differ.
  expect(plan.addedEntries).toEqual([
    'xl/charts/chart1.xml',
    'xl/drawings/_rels/drawing1.xml.rels',
    'xl/drawings/_rels/drawing2.xml.rels',
    'xl/drawings/drawing1.xml',
    'xl/drawings/drawing2.xml',
    'xl/media/image1.jpeg',
    'xl/media/image1.png',
    'xl/theme/theme1.xml',
    'xl/worksheets/_rels/sheet1.xml.rels',
    'xl/worksheets/_rels/sheet2.xml.rels',
  ])
  const drawing = (await archive.text(DRAWING))!
  // The anchor's own tag carries no namespaces here, because the root of a new drawing already
  // declares both prefixes.
  expect(drawing).toContain(`<xdr:twoCellAnchor>${marker('from', 'xdr:', 1, -5, 0, 0)}${marker('to', 'xdr:', 6, 0, 9, 7)}<xdr:graphicFrame`)
  // Ids run on across kinds of objects, and each name repeats its id.
  expect(Array.from(drawing.matchAll(/<xdr:cNvPr id="(\d)" name="(.*?)"/g), ([, id, name]) => [id, name])).toEqual([
    ['2', 'Chart 2'],
    ['3', 'Picture 3'],
    ['4', 'TextBox 4'],
    ['5', 'Shape 5'],
  ])
  // The line feed splits the text into two paragraphs, `<` is escaped, and the vertical tab, which
  // XML 1.0 does not allow, is dropped.
  expect(drawing).toContain(
    '<a:p><a:r><a:rPr sz="1100"/><a:t>a &lt; b</a:t></a:r></a:p><a:p><a:r><a:rPr sz="1100"/><a:t>c</a:t></a:r></a:p></xdr:txBody>',
  )
  // A shape without text that is no text box ends right after its properties, with neither an
  // outline nor a text body. The colour loses its `#` and is written in capitals.
  expect(drawing).toContain('<a:solidFill><a:srgbClr val="4472C4"/></a:solidFill></xdr:spPr></xdr:sp>')
})

test('a drawing without prefixes gets objects that declare their own', async () => {
  const archive = await blank()
  await saveInto(archive, { visualAdditions: [{ sheetName: 'Data', anchor: at(0), shape: shape() }] })
  // Binds the drawing namespace as the default one, so neither `xdr` nor `a` is known in this
  // part.
  archive.set(DRAWING, '<wsDr xmlns="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing"/>')
  await saveInto(archive, { visualAdditions: [{ sheetName: 'Data', anchor: at(0), shape: shape() }] })
  expect(await archive.text(DRAWING)).toMatch(
    /^<wsDr xmlns="[^"]*"><xdr:twoCellAnchor xmlns:xdr="[^"]*" xmlns:a="[^"]*"><xdr:from>.*<\/wsDr>$/,
  )
})

test('a moved object keeps all but its place', async () => {
  const rest = '<sp><xfrm/></sp><clientData/>'
  const turned = '<sp><a:xfrm rot="9"><a:off/><a:ext cx="1" cy="1"/></a:xfrm></sp><clientData/>'
  // Where `at(3)` starts and ends, written without prefixes like the anchors below.
  const moved = marker('from', '', 1, -5, 3, 0)
  const end = marker('to', '', 6, 0, 12, 7)
  // Each row holds an anchor, what its edit adds to or replaces in the plain move, and the anchor
  // expected afterwards. A two-cell anchor gets both markers and keeps its `editAs`; a one-cell
  // anchor gets only its start and keeps its extent, unless `explicitTo` asks for an end as well,
  // which turns it into a two-cell anchor. With a frame size, the extent inside of the object
  // changes while its rotation stays.
  for (const [before, edit, after] of [
    [
      `<twoCellAnchor editAs="absolute"><from/><to/>${rest}</twoCellAnchor>`,
      {},
      `<twoCellAnchor editAs="absolute">${moved}${end}${rest}</twoCellAnchor>`,
    ],
    [`<oneCellAnchor><from/><ext cx="1"/>${rest}</oneCellAnchor>`, {}, `<oneCellAnchor>${moved}<ext cx="1"/>${rest}</oneCellAnchor>`],
    [
      `<oneCellAnchor><from/><ext cx="1"/>${rest}</oneCellAnchor>`,
      { anchor: at(3, { explicitTo: true }) },
      `<twoCellAnchor editAs="oneCell">${moved}${end}${rest}</twoCellAnchor>`,
    ],
    [
      `<twoCellAnchor><from/><to/>${turned}</twoCellAnchor>`,
      { frameSize: { width: 5, height: 6 } },
      `<twoCellAnchor>${moved}${end}${turned.replace('cx="1" cy="1"', 'cx="5" cy="6"')}</twoCellAnchor>`,
    ],
  ] as const) {
    // Two equal anchors with a blank between them: editing index 1 must leave the first one and
    // the blank as they were.
    const archive = await withDrawing(`${before} ${before}`)
    await saveInto(archive, { visualEdits: [{ drawingPath: DRAWING, drawingIndex: 1, anchor: at(3), ...edit }] })
    expect(await archive.text(DRAWING)).toContain(`>${before} ${after}</xdr:wsDr>`)
  }
})

test('what is written into a shape looks like what stood there, and the shape stays where it is', async () => {
  const line = (look: string, text: string): string => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`
  const shape = (...lines: string[]): string =>
    `<xdr:twoCellAnchor><xdr:from/><xdr:to/><xdr:sp><xdr:spPr/><xdr:txBody><a:bodyPr anchor="ctr"/><a:lstStyle/>${lines.join('')}</xdr:txBody></xdr:sp></xdr:twoCellAnchor>`
  // Two paragraphs of different looks, so that the result tells which of them each new line took
  // after.
  const archive = await withDrawing(shape(line('b="1"', 'Due'), line('i="1"', 'soon')))
  await saveInto(archive, { visualEdits: [{ drawingPath: DRAWING, drawingIndex: 0, text: 'Due\nnow\n& here' }] })
  // Lines take the look of the paragraph at their place. The third line has none and takes that of
  // the last, italic. The empty markers show that no move took place.
  expect(await archive.text(DRAWING)).toContain(shape(line('b="1"', 'Due'), line('i="1"', 'now'), line('i="1"', '&amp; here')))
})

test('what only a removed object needed goes with it', async () => {
  const frame = (id: string): string =>
    `<xdr:twoCellAnchor><xdr:from/><xdr:to/><xdr:graphicFrame><c:chart r:id="${id}"/></xdr:graphicFrame><xdr:clientData/></xdr:twoCellAnchor>`
  const picture = (id: string): string =>
    `<xdr:oneCellAnchor><xdr:from/><xdr:ext/><xdr:pic><a:blip r:embed="${id}"/></xdr:pic></xdr:oneCellAnchor>`
  // The same picture twice, for newer and for older programs. Both copies count as anchors, so
  // they have the indexes 4 and 5.
  const newer = `<mc:AlternateContent><mc:Choice>${picture('rId4')}</mc:Choice><mc:Fallback>${picture('rId4')}</mc:Fallback></mc:AlternateContent>`
  const archive = await withDrawing(
    frame('rId1') + frame('rId1') + frame('rId2') + picture('rId3') + newer,
    [
      ['rId1', 'chart', '../charts/chart1.xml'],
      ['rId2', 'chart', '../charts/chart2.xml'],
      ['rId3', 'image', '../media/shared.png'],
      ['rId4', 'image', 'http://example.org/a.png'],
    ],
    {
      'xl/charts/chart1.xml': '<c/>',
      'xl/charts/chart2.xml': '<c/>',
      'xl/charts/style1.xml': '<c/>',
      'xl/media/shared.png': '',
      'xl/media/own.png': '',
      'xl/charts/_rels/chart2.xml.rels': relationshipsXml(
        ['rId1', 'chartStyle', 'style1.xml'],
        ['rId2', 'image', '../media/own.png'],
        ['rId3', 'image', '../media/shared.png'],
      ),
    },
  )
  const remove = (...indexes: number[]) => ({
    visualEdits: indexes.map(drawingIndex => ({ drawingPath: DRAWING, drawingIndex, remove: true as const })),
  })
  // Index 4 is the picture inside of `mc:Choice`, and its removal takes the whole
  // `mc:AlternateContent` along. Index 0 shares `rId1` with index 1, which stays.
  await saveInto(archive, remove(0, 4, 2))
  expect(await archive.text(DRAWING)).toContain(`>${frame('rId1')}${picture('rId3')}</xdr:wsDr>`)
  // The second chart goes with its style and `own.png`. `shared.png` stays, because the remaining
  // picture still needs it, though the removed chart used it too.
  expect([...paths(archive, 'xl/charts/'), ...paths(archive, 'xl/media/')]).toEqual(['chart1.xml', 'shared.png'])
  // `rId4` leads out of the package, so there is no part to remove, but its relationship goes all
  // the same.
  expect(await archive.text('xl/drawings/_rels/drawing1.xml.rels')).not.toMatch(/rId[24]/)

  // Counted anew, the chart is 0 and the picture 1. Edits need not come in document order. With
  // the last object gone, the drawing goes as well, and so does the sheet's relationships part,
  // which held nothing else.
  const plan = await saveInto(archive, remove(1, 0))
  expect(plan.removedEntries).toEqual([
    'xl/charts/chart1.xml',
    'xl/drawings/_rels/drawing1.xml.rels',
    DRAWING,
    'xl/media/shared.png',
    SHEET_RELS,
  ])
  expect(await archive.text('xl/worksheets/sheet1.xml')).not.toContain('<drawing')
  expect(await packageProblems(archive)).toEqual([])
})

test('a picture can be removed whatever its effects have brought along, and one that leads nowhere', async () => {
  const picture = (content: string): string => `<xdr:oneCellAnchor><xdr:from/><xdr:ext/><xdr:pic>${content}</xdr:pic></xdr:oneCellAnchor>`
  // One picture with two relationships, the second of a kind other than `image`. Both media parts
  // have to go.
  const sharpened = picture('<a:blip r:embed="rId1"><a14:imgLayer r:embed="rId2"/></a:blip>')
  const archive = await withDrawing(
    sharpened + picture('<a:blip r:embed="rId9"/>') + picture('<a:blip/>'),
    [
      ['rId1', 'image', '../media/image1.png'],
      ['rId2', 'hdphoto', '../media/hdphoto1.wdp'],
    ],
    { 'xl/media/image1.png': '', 'xl/media/hdphoto1.wdp': '' },
  )
  // Index 1 names `rId9`, which has no relationship, and this must not stop the removal. The third
  // picture stays and keeps the drawing from being removed.
  await saveInto(archive, { visualEdits: [0, 1].map(drawingIndex => ({ drawingPath: DRAWING, drawingIndex, remove: true as const })) })
  expect(await archive.text(DRAWING)).toContain(`>${picture('<a:blip/>')}</xdr:wsDr>`)
  expect(paths(archive, 'xl/media/')).toEqual([])
})

test('what cannot be changed safely is refused', async () => {
  const anchored = (content: string): string => `<xdr:twoCellAnchor><xdr:from/><xdr:to/>${content}</xdr:twoCellAnchor>`
  const remove = { drawingPath: DRAWING, drawingIndex: 0, remove: true as const }
  const move = { drawingPath: DRAWING, drawingIndex: 0, anchor: at(1) }
  // Each row holds the drawing's content, the edits and the message expected. An empty drawing has
  // no anchor 0; a move and a removal of the same anchor collide; absolute anchors and those
  // lacking a marker cannot be moved; a frame holding a diagram is no chart.
  for (const [objects, edits, message] of [
    ['', [move], 'Drawing anchor #0 was not found — the file may have changed.'],
    [anchored(''), [move, remove], 'Duplicate edits target the same drawing anchor.'],
    ['<xdr:absoluteAnchor><xdr:pos/></xdr:absoluteAnchor>', [move], 'This visual uses an absolute anchor — moving it is not supported.'],
    ['<xdr:twoCellAnchor><xdr:from/></xdr:twoCellAnchor>', [move], 'Drawing anchor has no to marker — moving it is not supported.'],
    [anchored('<xdr:graphicFrame><dgm:relIds r:dm="rId1"/></xdr:graphicFrame>'), [remove], 'This graphic frame is not a chart'],
    ['', [{ ...remove, drawingPath: 'xl/drawings/none.xml' }], 'Workbook is missing xl/drawings/none.xml.'],
  ] as const) {
    // The second argument of `expect` names the row when one of them fails.
    await expect(saveInto(await withDrawing(objects), { visualEdits: edits }), message).rejects.toThrow(message)
  }
})
