import { expect, test } from 'vitest'
import { setUiLang } from '../../../common'
import { pptxBytes, shapeXml, type TestDeck } from '../../../test/fakes/pptx'
import { renderedSlide } from '../../../test/fakes/rendered-slide'
import { openPptx } from '../../pptx'
import type { GroupNode, PictureNode, ShapeNode, TableNode } from './channels'
import { buildRenderSlide } from '.'

/** Slides are 1280 pixels wide at 96 dots to the inch. */
const PX = 9525

const xfrm = (x: number, y: number, w: number, h: number, attributes = ''): string =>
  `<a:xfrm${attributes}><a:off x="${x * PX}" y="${y * PX}"/><a:ext cx="${w * PX}" cy="${h * PX}"/></a:xfrm>`
const shape = (spPr: string, text?: string, id = 2): string => shapeXml({ id, spPr, ...(text !== undefined && { text }) })
const solid = (color: string): string => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`
const words = (text: string): string => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`

test('a slide tells its size and its background', async () => {
  const background = `<p:bg><p:bgPr>${solid('112233')}</p:bgPr></p:bg>`
  const deck: TestDeck = { slides: [{ background, attributes: 'showMasterSp="0"' }, ''] }
  expect(await renderedSlide(deck)).toEqual({
    widthPx: 1280,
    heightPx: 720,
    scale: 1,
    background: { kind: 'solid', color: '#112233' },
    bgOwn: true,
    bgGraphicsHidden: true,
    nodes: [],
  })
  expect(await renderedSlide(deck, { fitWidthPx: 640 }, 1)).toEqual({
    widthPx: 640,
    heightPx: 360,
    scale: 0.5,
    background: { kind: 'none' },
    nodes: [],
  })
})

test('shapes of the layout lie below, and leading shapes that cover the slide count as its background', async () => {
  const full = (id: number) => shape(xfrm(0, 0, 1280, 720) + `<a:prstGeom prst="rect"/>${solid('FFFFFF')}`, undefined, id)
  const { nodes } = await renderedSlide({
    layout: { shapes: shape(xfrm(1, 1, 5, 5) + '<a:prstGeom prst="ellipse"/>', undefined, 9) },
    slides: [full(2) + shape(xfrm(9, 9, 9, 9), words('Title'), 3) + full(4)],
  })
  expect(nodes.map(({ durableId, decoration, background }) => [durableId, decoration, background])).toEqual([
    [undefined, true, undefined],
    ['e_2', undefined, true],
    ['e_3', undefined, undefined],
    ['e_4', undefined, undefined],
  ])
})

test('what cannot be drawn is named in the language of the user', async () => {
  const frame = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="5" name="x"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>${xfrm(9, 9, 90, 90).replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData uri="urn:other"/></a:graphic></p:graphicFrame>`
  setUiLang('pt')
  const { nodes } = await renderedSlide(frame)
  setUiLang('en')
  expect(nodes).toMatchObject([{ type: 'placeholder-chip', label: 'Elemento não suportado' }])
})

test('slide numbers follow the place of the slide', async () => {
  const field = shape(xfrm(0, 0, 100, 50), '<a:p><a:fld id="{0}" type="slidenum"><a:t>‹#›</a:t></a:fld></a:p>')
  const shown = async (slideNo?: number) => ((await renderedSlide(field, { slideNo })).nodes[0] as ShapeNode).text!.lines[0]!.runs[0]!.text
  expect([await shown(), await shown(12)]).toEqual(['‹#›', '12'])
})

test('dates that follow the calendar show the day on which the slide is shown, in the language of the text', async () => {
  const today = { date: new Date(2027, 4, 3), language: 'pt-PT' }
  for (const [field, properties, text] of [
    ['datetime1', '', '03/05/2027'],
    ['datetimeFigureOut', 'lang="en-US"', '5/3/2027'],
    ['datetime4', 'lang="de-DE"', '3. Mai 2027'],
    ['datetime10', 'lang="en-US"', '00:00'],
    ['other', '', 'old'],
  ]) {
    const date = `<a:p><a:fld id="{0}" type="${field}"><a:rPr ${properties}/><a:t>old</a:t></a:fld></a:p>`
    const { nodes } = await renderedSlide(shape(xfrm(0, 0, 900, 50), date), { today })
    expect((nodes[0] as ShapeNode).text!.lines.flatMap(({ runs }) => runs.map(run => run.text)).join('')).toBe(text)
  }
})

test('elements that have not changed keep their nodes, unless they show something of the slide', async () => {
  const paper = shape(xfrm(0, 0, 1280, 720) + `<a:prstGeom prst="rect"/>${solid('FFFFFF')}`)
  const window = shape(xfrm(0, 0, 9, 9), '', 4).replace('<p:sp>', '<p:sp useBgFill="1">')
  const { deck } = await openPptx(await pptxBytes({ slides: [paper + shape(xfrm(0, 0, 9, 9), words('b'), 3) + window] }))
  const slide = deck.slides[0]!
  const first = buildRenderSlide(slide, deck.size, { fitWidthPx: 1280 })
  slide.background = { type: 'solid', color: '#112233' }
  slide.elements = [slide.elements[1]!, slide.elements[0]!, slide.elements[2]!]
  const second = buildRenderSlide(slide, deck.size, { fitWidthPx: 1280, previous: { slide: first, changed: new Set() } })
  expect(second).toEqual(buildRenderSlide(slide, deck.size, { fitWidthPx: 1280 }))
  expect(second.nodes[0]).toBe(first.nodes[1])
})

test('outlines are told in pixels of the box', async () => {
  const line = `<a:ln w="12700">${solid('000000')}<a:prstDash val="dash"/><a:tailEnd type="triangle" w="sm" len="lg"/></a:ln>`
  const curve =
    '<a:custGeom><a:pathLst><a:path w="2" h="2"><a:moveTo><a:pt x="1" y="0"/></a:moveTo><a:lnTo><a:pt x="2" y="1"/></a:lnTo></a:path></a:pathLst></a:custGeom>'
  const { nodes } = await renderedSlide(
    [`<a:prstGeom prst="roundRect"/>`, `<a:prstGeom prst="line"/>${line}`, curve, `<a:prstGeom prst="diamond"/>`]
      .map((geometry, at) => shape(xfrm(0, 0, 100, 60, ' flipH="1"') + geometry, undefined, at + 2))
      .join(''),
  )
  expect(nodes[0]).toMatchObject({ cornerRadiusPx: expect.closeTo(10, 1), box: { flipH: true } })
  expect(nodes[1]).toMatchObject({
    box: { flipH: false },
    line: { points: [100, 0, 0, 60], tailEnd: { type: 'triangle', widthPx: 4, lengthPx: expect.closeTo(6.67, 1) } },
    stroke: { widthPx: expect.closeTo(1.33, 1), widthPt: 1, dash: [expect.closeTo(5.33, 1), 4], dashPreset: 'dash' },
  })
  expect(nodes[2]).toMatchObject({ pathData: 'M 50 0 L 100 30' })
  expect(nodes[3]).toMatchObject({ polygonPoints: [50, 0, 100, 30, 50, 60, 0, 30] })
})

test('freehand outlines have their holes, dashes of their own, and heads where they are open', async () => {
  const point = (x: number, y: number): string => `<a:pt x="${x}" y="${y}"/>`
  const side = `<a:lnTo>${point(2, 0)}</a:lnTo><a:lnTo>${point(0, 2)}</a:lnTo>`
  const own = (path: string): string => `<a:custGeom><a:pathLst><a:path w="2" h="2">${path}</a:path></a:pathLst></a:custGeom>`
  const line = `<a:ln w="12700">${solid('000000')}<a:custDash><a:ds d="600000" sp="300000"/></a:custDash><a:tailEnd type="triangle"/></a:ln>`
  const begin = `<a:moveTo>${point(0, 0)}</a:moveTo>`
  const { nodes } = await renderedSlide(
    [begin + side, `${begin}${side}<a:close/>${begin}${side}<a:close/>`]
      .map((path, at) => shape(xfrm(0, 0, 100, 60) + own(path) + line, undefined, at + 2))
      .join(''),
  )
  expect(nodes[0]).toMatchObject({
    stroke: { dashPreset: 'lgDash' },
    heads: { points: [0, 0, 100, 0, 0, 60], tailEnd: { type: 'triangle' } },
  })
  expect(nodes[0]).not.toHaveProperty('hasHoles')
  expect(nodes[1]).toMatchObject({ hasHoles: true })
  expect(nodes[1]).not.toHaveProperty('heads')
})

test('children of groups are placed in the space of their group', async () => {
  const child = shape(xfrm(110, 100, 20, 10) + '<a:prstGeom prst="rect"/>', undefined, 4)
  const turned = shape(xfrm(110, 100, 20, 10).replace('<a:xfrm', '<a:xfrm rot="5400000"') + '<a:prstGeom prst="rect"/>', undefined, 5)
  const frame = `<a:xfrm><a:off x="${10 * PX}" y="0"/><a:ext cx="${200 * PX}" cy="${100 * PX}"/><a:chOff x="${100 * PX}" y="${100 * PX}"/><a:chExt cx="${100 * PX}" cy="${100 * PX}"/></a:xfrm>`
  const group = `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="3" name=""/></p:nvGrpSpPr><p:grpSpPr>${frame}</p:grpSpPr>${child}${turned}</p:grpSp>`
  const [node] = (await renderedSlide(group)).nodes as GroupNode[]
  expect(node).toMatchObject({
    childScaleX: 2,
    box: { x: 10, w: 200 },
    children: [
      { durableId: 'e_4', box: { x: 20, y: 0, w: 40, h: 10, centerX: 40 } },
      // What is its height stands across, where the group is twice as wide.
      { durableId: 'e_5', box: { x: 30, y: -5, w: 20, h: 20, centerX: 40 } },
    ],
  })
  expect(node).not.toHaveProperty('childScaleY')
})

test('pictures are cut', async () => {
  const picture = (blip: string, spPr = ''): string =>
    `<p:pic><p:nvPicPr><p:cNvPr id="2" name=""/></p:nvPicPr><p:blipFill><a:blip r:embed="rId2">${blip}</a:blip><a:srcRect l="25000"/></p:blipFill><p:spPr>${xfrm(0, 0, 100, 50)}${spPr}</p:spPr></p:pic>`
  const node = async (type: string, blip = '', spPr = '') => {
    const rels = [{ kind: 'image', target: '../media/image1.emf' }]
    const deck = { slides: [{ shapes: picture(blip, spPr), rels }], parts: { 'ppt/media/image1.emf': 'x' } }
    return (await renderedSlide(deck, { media: () => `data:${type};base64,` })).nodes[0] as PictureNode
  }
  expect(await node('image/png', '', '<a:prstGeom prst="ellipse"/>')).toMatchObject({
    dataUrl: 'data:image/png;base64,',
    srcRect: { l: 0.25 },
    clip: { pathData: 'M 0 25 A 50 25 0 1 0 100 25 A 50 25 0 1 0 0 25 Z' },
  })
})

test('rows grow to their text; merged cells and tables from the right find their places', async () => {
  const cell = (text: string, attributes = '', tcPr = ''): string =>
    `<a:tc ${attributes}><a:txBody><a:bodyPr/>${words(text)}</a:txBody><a:tcPr ${tcPr}/></a:tc>`
  const table = (rows: string, tblPr = ''): string => {
    const columns = [100, 50].map(width => `<a:gridCol w="${width * PX}"/>`).join('')
    const grid = `<a:tbl><a:tblPr ${tblPr}/><a:tblGrid>${columns}</a:tblGrid>${rows}</a:tbl>`
    const data = `<a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table">${grid}</a:graphicData>`
    const frame = xfrm(0, 0, 150, 30).replaceAll('a:xfrm', 'p:xfrm')
    return `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/></p:nvGraphicFramePr>${frame}<a:graphic>${data}</a:graphic></p:graphicFrame>`
  }
  const row = (cells: string, height = 20): string => `<a:tr h="${height * PX}">${cells}</a:tr>`
  const placed = async (xml: string) => {
    const { cells, gridY, box } = (await renderedSlide(xml)).nodes[0] as TableNode
    return {
      cells: cells.map(({ col, x, y, w, h }) => [col, x, y, w, h].map(Math.round)),
      gridY: gridY.map(Math.round),
      height: Math.round(box.h),
    }
  }
  // A line of 18 points with its insets is 38 pixels high; the narrow cell has two.
  expect(await placed(table(row(cell('a') + cell('b')) + row(cell('c') + cell('ab ab'), 50)))).toEqual({
    cells: [
      [0, 0, 0, 100, 38],
      [1, 100, 0, 50, 38],
      [0, 0, 38, 100, 67],
      [1, 100, 38, 50, 67],
    ],
    gridY: [0, 38, 106],
    height: 106,
  })
  expect((await placed(table(row(cell('a', 'gridSpan="2"') + cell('', 'hMerge="1"'), 40)))).cells).toEqual([[0, 0, 0, 150, 40]])
  expect((await placed(table(row(cell('a') + cell('b'), 40), 'rtl="1"'))).cells).toEqual([
    [0, 50, 0, 100, 40],
    [1, 0, 0, 50, 40],
  ])
  // A cell over several rows has their room, and takes more from the last one.
  const long = cell('ab ab ab ab', 'rowSpan="2"')
  const covered = row(cell('c') + cell('', 'vMerge="1"'))
  expect((await placed(table(row(cell('a') + long) + covered + row(cell('d') + cell('e'))))).gridY).toEqual([0, 38, 125, 163])
  expect((await placed(table(row(cell('a') + long, 100) + covered))).gridY).toEqual([0, 100, 138])
  // Turned text breaks before its row would grow.
  expect((await placed(table(row(cell('one two', '', 'vert="vert270"') + cell('b'), 60)))).gridY).toEqual([0, 60])
})
