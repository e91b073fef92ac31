import { expect, test } from 'vitest'
import { runContext } from '../../../../test/fakes/docx'
import { ZipArchive } from '../../../files/zip'
import { relationshipsXml } from '../../../office-graphics/package'
import type { BuildContext, DiagramShape } from '../../model'
import { extractChart } from './charts'
import { extractDiagramDrawing, extractDiagramText } from './diagrams'
import { extractLockedCanvas } from './locked-canvas'
import { oleDisplay } from './objects'

/** A context whose relationships name the parts by what stands before their dot. */
function contextOf(parts: Record<string, string>): BuildContext {
  const zip = new ZipArchive()
  const rels: BuildContext['rels'] = new Map()
  for (const [path, content] of Object.entries(parts)) {
    zip.set(`word/${path}`, content)
    rels.set(path.replace(/^.*\/|\..*$/g, ''), { target: path, type: '' })
  }
  const context = runContext({ rels, themeColors: { accent1: '4472C4', lt1: 'FFFFFF' } })
  return { ...context, zip, chartParts: new Map(), mediaByRid: new Map([['r1', 'data:one']]) } as unknown as BuildContext
}

const FRAME = '<wp:extent cx="952500" cy="95250"/>'
const diagram = (id: string) => `<w:p><w:drawing>${FRAME}<dgm:relIds r:dm="${id}"/></w:drawing></w:p>`
const xfrm = (x: number, y: number, cx: number, cy: number, attributes = '') =>
  `<a:xfrm ${attributes}><a:off x="${x * 9525}" y="${y * 9525}"/><a:ext cx="${cx * 9525}" cy="${cy * 9525}"/></a:xfrm>`
const run = (text: string, properties = '') => `<a:r>${properties && `<a:rPr ${properties}</a:rPr>`}<a:t>${text}</a:t></a:r>`

test('the text of a diagram follows its tree', async () => {
  const point = (id: string, text: string, type = 'node') =>
    `<dgm:pt modelId="${id}" type="${type}"><dgm:t><a:p>${run(text)}</a:p></dgm:t></dgm:pt>`
  const link = (from: string, to: string, order: number, type = '') => `<dgm:cxn ${type} srcId="${from}" destId="${to}" srcOrd="${order}"/>`
  const points = point('lone', 'last') + point('a', ' A &amp; ') + point('b', 'B') + point('c', 'C') + point('p', 'no', 'pres')
  for (const [connections, text] of [
    [link('a', 'b', 1) + link('a', 'c', 0) + link('a', 'p', 2) + link('b', 'lone', 0, 'type="presOf"'), 'A &\nC\nB\nlast'],
    [link('a', 'b', 0) + link('b', 'c', 0) + link('c', 'b', 0), 'A &\nB\nC\nlast'],
    ['', 'last\nA &\nB\nC'],
  ] as const) {
    const context = contextOf({ 'diagrams/data1.xml': `<dgm:dataModel><dgm:ptLst>${points}</dgm:ptLst>${connections}</dgm:dataModel>` })
    expect(await extractDiagramText(diagram('data1'), context)).toBe(text)
  }
  const chain = Array.from({ length: 20_000 }, (_, index) => link(String(index), String(index + 1), 0)).join('')
  const deep = contextOf({ 'data.xml': `<d>${point('20000', 'end')}${chain}</d>`, 'broken.xml': '<d>' })
  expect(await extractDiagramText(diagram('data'), deep)).toBe('end')
  expect(await extractDiagramText(diagram('broken'), deep)).toBeUndefined()
  expect(await extractDiagramText(diagram('none'), deep)).toBeUndefined()
})

test('a diagram is shown as it was drawn last', async () => {
  const shape = (properties: string, text = '') => `<dsp:sp><dsp:spPr>${properties}</dsp:spPr><dsp:txBody>${text}</dsp:txBody></dsp:sp>`
  const fill = (color: string) => `<a:solidFill>${color}</a:solidFill>`
  const shapes = [
    shape(
      `${xfrm(1, 2, 3, 4, 'rot="5400000"')}<a:prstGeom prst="roundRect"/>${fill('<a:schemeClr val="accent1"><a:shade val="50000"/></a:schemeClr>')}<a:ln>${fill('<a:srgbClr val="FF0000"/>')}</a:ln>`,
      `<a:p>${run(' one', `><a:solidFill><a:schemeClr val="lt1"/></a:solidFill>`)}${run(' line', 'sz="1250">')}</a:p><a:p/><a:p>${run('two', 'sz="9900">')}</a:p>`,
    ),
    `<dsp:grpSp>${shape(`${xfrm(0, 0, 5, 5)}<a:blipFill><a:blip r:embed="rId1"/><a:stretch><a:fillRect l="-25000"/></a:stretch></a:blipFill>`)}</dsp:grpSp>`,
    shape(`${xfrm(0, 0, 5, 0)}<a:prstGeom prst="straightConnector1"/>${fill('<a:schemeClr val="tx1"/>')}`),
    shape(`${xfrm(0, 0, 5, 0)}<a:prstGeom prst="rect"/>`),
    `<dsp:sp><dsp:spPr>${xfrm(0, 0, 5, 5)}<a:gradFill><a:gsLst><a:gs><a:srgbClr val="0000FF"/></a:gs></a:gsLst></a:gradFill></dsp:spPr><dsp:style><a:fontRef><a:schemeClr val="lt1"/></a:fontRef></dsp:style><dsp:txBody><a:p>${run('x')}</a:p></dsp:txBody></dsp:sp>`,
    shape('<a:prstGeom prst="rect"/>'),
  ].join('')
  const parts = {
    'diagrams/data2.xml': '<d/>',
    'diagrams/drawing2.xml': `<dsp:drawing><dsp:spTree>${shapes}</dsp:spTree></dsp:drawing>`,
    'diagrams/_rels/drawing2.xml.rels': '<Relationships><Relationship Id="rId1" Target="../media/a.png"/></Relationships>',
    'media/a.png': 'PNG',
    'other.xml': '<d/>',
  }
  expect(await extractDiagramDrawing(`<w:p>${diagram('data2')}${FRAME.replace('952500', '1')}</w:p>`, contextOf(parts))).toEqual({
    widthPx: 100,
    heightPx: 10,
    shapes: [
      {
        xPx: 1,
        yPx: 2,
        wPx: 3,
        hPx: 4,
        rotDeg: 90,
        prst: 'roundRect',
        lnHex: 'FF0000',
        lnWPx: 1,
        fillHex: '32538F',
        texts: [' one line', 'two'],
        fontSizePt: 13,
        textColorHex: 'FFFFFF',
      },
      { xPx: 0, yPx: 0, wPx: 5, hPx: 5, imageDataUrl: 'data:image/png;base64,UE5H', fillRect: { l: -0.25, t: 0, r: 0, b: 0 } },
      { xPx: 0, yPx: 0, wPx: 5, hPx: 0, prst: 'straightConnector1', fillHex: '000000' },
      { xPx: 0, yPx: 0, wPx: 5, hPx: 5, fillHex: '0000FF', texts: ['x'], textColorHex: 'FFFFFF' },
    ],
  })
  expect(await extractDiagramDrawing(diagram('other'), contextOf(parts))).toBeUndefined()
  expect(await extractDiagramDrawing(diagram('data2').replace('cy="95250"', 'cy="0"'), contextOf(parts))).toBeUndefined()
})

test('a locked canvas, with lettering set upright where it overflows', () => {
  const canvas = (shapes: string, space = '') =>
    `<w:p>${FRAME}<lc:lockedCanvas><a:grpSpPr><a:xfrm>${space}</a:xfrm></a:grpSpPr>${shapes}</lc:lockedCanvas></w:p>`
  const shape = (properties: string, text = '') =>
    `<a:sp><a:spPr>${properties}</a:spPr><a:txSp><a:txBody><a:p>${text}</a:p></a:txBody></a:txSp></a:sp>`
  const read = (xml: string) => extractLockedCanvas(xml, contextOf({}))
  const green = '<a:solidFill><a:srgbClr val="00FF00"/></a:solidFill>'
  const picture = `<a:pic><a:blipFill><a:blip r:embed="r1"/></a:blipFill><a:spPr>${xfrm(0, 0, 4, 4)}</a:spPr></a:pic>`

  // The canvas counts twice as many units as its frame.
  const space = '<a:chOff x="19050" y="0"/><a:chExt cx="1905000" cy="190500"/>'
  expect(
    read(
      canvas(
        `<a:grpSp>${picture}</a:grpSp>${shape(`${xfrm(4, 4, 8, 8)}<a:prstGeom prst="rect"/>${green}`)}${picture}${shape(xfrm(0, 0, 0, 9))}`,
        space,
      ),
    ),
  ).toEqual({
    widthPx: 100,
    heightPx: 10,
    canvas: true,
    shapes: [
      { xPx: 1, yPx: 2, wPx: 4, hPx: 4, fillHex: '00FF00' },
      { xPx: -1, yPx: 0, wPx: 2, hPx: 2, imageDataUrl: 'data:one' },
    ],
  })

  const letters = read(
    canvas(shape(xfrm(7, 9, 20, 30), run('ABCD', 'sz="1200">')) + shape(xfrm(0, 20, 50, 50), run('fits', 'sz="1200">'))),
  )!.shapes
  const letter = (text: string, yPx: number): DiagramShape => ({ xPx: 7, yPx, wPx: 20, hPx: 20, texts: [text], fontSizePt: 12 })
  expect(letters).toEqual([
    letter('A', 0),
    letter('B', 19),
    { xPx: 0, yPx: 20, wPx: 50, hPx: 50, texts: ['fits'], fontSizePt: 12 },
    letter('C', 38),
    letter('D', 58),
  ])
  for (const xml of [canvas(''), canvas(shape(xfrm(0, 0, 1, 1))).replace(FRAME, ''), '<w:p/>']) expect(read(xml)).toBeUndefined()
})

test('embedded objects and charts', async () => {
  const chartXml =
    '<c:chartSpace><c:chart><c:plotArea><c:barChart><c:ser><c:val><c:numLit><c:ptCount val="1"/></c:numLit></c:val></c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>'
  const context = contextOf({
    'charts/_rels/chart1.xml.rels': relationshipsXml([{ kind: 'chartUserShapes', target: 'drawn.xml' }]),
    'media/p.png': 'PNG',
    'media/m.emf': 'EMF',
    'charts/chart1.xml': chartXml,
    'charts/empty.xml': '<x/>',
    'charts/drawn.xml': '<c:userShapes/>',
  })
  const object = (style: string, id: string) =>
    `<w:p><w:pPr><w:jc w:val="center"/></w:pPr><w:object w:dxaOrig="1440" w:dyaOrig="0"><v:shape style="${style}"><v:imagedata r:id="${id}"/></v:shape><o:OLEObject ProgID="Sheet.12"/></w:object></w:p>`
  expect(await oleDisplay(object('width:72pt;height:36pt', 'p'), context)).toEqual({
    oleProgId: 'Sheet.12',
    imageDataUrl: 'data:image/png;base64,UE5H',
    imageWidthPx: 96,
    imageHeightPx: 48,
    imageAlign: 'center',
  })
  expect(await oleDisplay(object('', 'm'), context)).toEqual({ oleProgId: 'Sheet.12', imageWidthPx: 96, imageAlign: 'center' })

  expect(await extractChart(`<w:p>${FRAME}<c:chart r:id="chart1"/></w:p>`, context)).toMatchObject({
    partPath: 'word/charts/chart1.xml',
    widthPx: 100,
    heightPx: 10,
    userShapes: '<c:userShapes/>',
  })
  expect([...context.chartParts]).toEqual([['word/charts/chart1.xml', chartXml]])
  expect(await extractChart('<w:p><c:chart r:id="empty"/></w:p>', context)).toBeUndefined()
  expect(await extractChart('<w:p><c:chart r:id="none"/></w:p>', context)).toBeUndefined()
})
