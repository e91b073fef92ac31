import { readFileSync, writeFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pdfBytes } from '../../../../test/fakes/pdf'
import { shapeXml, pptxBytes } from '../../../../test/fakes/pptx'
import { openSlidesDesk, type SlidesDesk, type SlidesTab } from '../../../../test/fakes/slides-desk'
import { openPptx } from '../../../pptx'
import type { PictureNode, RenderNode, ShapeNode, TableNode } from '../../../slides/render/channels'

/** One pixel. */
const PNG = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR4nGNgYGBgAAAABQABh6FO1AAAAABJRU5ErkJggg==', 'base64')
const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="2857500" cy="476250"/></a:xfrm><a:prstGeom prst="rect"/>'

let desk: SlidesDesk
beforeEach(async () => {
  desk = await openSlidesDesk()
})
afterEach(() => desk.dispose())

async function openDeck(shapes = '', parts: Parameters<typeof pptxBytes>[0] = {}): Promise<SlidesTab> {
  const tab = await desk.openTab(desk.file('pitch.pptx', await pptxBytes({ slides: [shapes], ...parts })))
  await tab.ask('openDeck')
  return tab
}

async function nodes(tab: SlidesTab, slide = 's_1'): Promise<RenderNode[]> {
  return (await tab.draw(slide)).nodes
}

const text = (fit: string) => shapeXml({ id: 2, spPr: PLACE, text: `<a:bodyPr>${fit}</a:bodyPr><a:p><a:r><a:t>Short</a:t></a:r></a:p>` })
const longText = {
  op: 'setText',
  target: { slide: 's_1', el: 'e_2' },
  paragraphs: [{ runs: [{ text: 'the seller delivers '.repeat(30) }] }],
}

function userOfComputer(): string {
  try {
    return userInfo().username
  } catch {
    // The system knows him by a number alone.
    return 'User'
  }
}

test('a box that follows its text grows with it, a text that shrinks gets smaller, and one undo takes back both', async () => {
  const grown = await openDeck(text('<a:spAutoFit/>'))
  const heightOf = async (): Promise<number> => (await nodes(grown))[0]!.box.h
  const before = await heightOf()
  await grown.edit(longText)
  const [node] = (await nodes(grown)) as [ShapeNode]
  expect(node.box.h).toBeGreaterThan(before * 3)
  expect(node.box.h).toBeCloseTo(node.text!.contentHeight + node.text!.insets.t + node.text!.insets.b, 0)
  await grown.ask('undo')
  expect([await heightOf(), await grown.ask('undo')]).toEqual([before, false])

  await desk.shell.closeTab(grown.id)
  const shrunk = await openDeck(text('<a:normAutofit/>'))
  await shrunk.edit(longText)
  expect(((await nodes(shrunk))[0] as ShapeNode).text!.fontScale).toBeLessThan(0.7)
})

test('the frame of a table follows its rows, and a text its place on another layout', async () => {
  const tab = await openDeck()
  await tab.edit({ op: 'addTable', target: { slide: 's_1' }, rows: 2, cols: 1, offset: { x: 0, y: 0, cx: 952_500, cy: 952_500 } })
  const target = { slide: 's_1', el: (await nodes(tab))[0]!.durableId! }
  const heights = async (): Promise<number[]> => {
    const [{ box, gridY }] = (await nodes(tab)) as [TableNode]
    return [box.h, gridY.at(-1)!].map(Math.round)
  }
  const write = (words: string) => ({ op: 'setTableCell', target, row: 0, col: 0, paragraphs: [{ runs: [{ text: words }] }] })
  const [before] = await heights()
  await tab.edit(write('the seller delivers '.repeat(5)))
  const [high] = await heights()
  expect(high).toBeGreaterThan(before! * 2)
  await tab.edit(write(''))
  expect(await heights()).toEqual([before, before])

  const layoutPath = async (name: string) => (await tab.ask('readLayouts')).find(layout => layout.name === name)!.path
  await tab.edit({ op: 'addSlideWithLayout', target: { slide: 's_1' }, layoutPath: await layoutPath('Title and Content') })
  const scale = async (): Promise<number> => ((await nodes(tab, 's_2'))[1] as ShapeNode).text!.fontScale
  const [, body] = await nodes(tab, 's_2')
  const paragraphs = [{ runs: [{ text: 'the seller delivers '.repeat(80) }] }]
  await tab.edit({ op: 'setText', target: { slide: 's_2', el: body!.durableId! }, paragraphs })
  const wide = await scale()
  await tab.edit({ op: 'setSlideLayout', target: { slide: 's_2' }, layoutPath: await layoutPath('Two Content') })
  expect(await scale()).toBeLessThan(wide)
  await tab.edit({ op: 'setSlideLayout', target: { slide: 's_2' }, layoutPath: await layoutPath('Title and Content') })
  expect(await scale()).toBe(wide)
})

test('a box whose text never breaks is as wide as its lines, and stays where they begin', async () => {
  const line = await openDeck(text('<a:spAutoFit/>').replace('<a:bodyPr>', '<a:bodyPr wrap="none">'))
  const boxOf = async (): Promise<[x: number, w: number]> => {
    const [{ box }] = (await nodes(line)) as [ShapeNode]
    return [box.x, box.w]
  }
  await line.edit({ ...longText, paragraphs: [{ runs: [{ text: 'One' }] }] })
  const [x, width] = await boxOf()
  expect([x, width < 80]).toEqual([100, true])
  await line.edit({ op: 'setParagraphFormat', target: longText.target, format: { align: 'right' } })
  await line.edit(longText)
  const [left, long] = await boxOf()
  expect(left + long).toBeCloseTo(x + width, 0)
})

test('what only the program knows is added: who comments, and layouts that every deck can have', async () => {
  const tab = await openDeck()
  await tab.edit({ op: 'addComment', target: { slide: 's_1' }, text: 'Too long', author: 'Somebody else' })
  expect((await tab.ask('readSlideDetails', 's_1'))!.comments).toMatchObject([{ author: userOfComputer(), text: 'Too long' }])
  const layout = (await tab.ask('readLayouts')).find(({ name }) => name === 'Two Content')!
  await tab.edit({ op: 'addSlideWithLayout', target: { slide: 's_1' }, layoutPath: layout.path })
  expect(await nodes(tab, 's_2')).toHaveLength(3)
  // It is one of the deck's own by now.
  expect((await tab.ask('readSlideDetails', 's_2'))!.layoutPath).toMatch(/^ppt\/slideLayouts\//)
  const { failures } = await tab.ask('edit', { ops: [{ op: 'setSlideLayout', target: { slide: 's_9' }, layoutPath: 'builtin:blank' }] })
  expect(failures).toHaveLength(1)
  expect((await tab.ask('readLayouts')).map(({ path }) => path)).toContain('builtin:blank')
})

test('a table takes one of the looks of this program, and the deck defines it', async () => {
  const tab = await openDeck()
  const target = { slide: 's_1', el: '' }
  await tab.edit({ op: 'addTable', target, rows: 2, cols: 2, offset: { x: 0, y: 0, cx: 5e6, cy: 1e6 } })
  const table = async (): Promise<TableNode> => (await nodes(tab))[0] as TableNode
  target.el = (await table()).durableId!
  await tab.edit({ op: 'setTableStyle', target, edit: { shadingColor: '#FF0000' } })
  await tab.edit({ op: 'setTableStyle', target, styleName: 'headerOrange' })
  const { cells, styleFlags } = await table()
  expect([cells.map(({ fill }) => fill), styleFlags.firstRow]).toEqual([
    ['#ED7D31', '#ED7D31', '#FFFFFF', '#FFFFFF'].map(color => ({ kind: 'solid', color })),
    true,
  ])
})

test('a chart of another program is written anew only with the consent of the user, who is asked once', async () => {
  const made = await openDeck()
  const chart = { kind: 'bar', categories: ['2025', '2026'], series: [{ name: 'Fees', values: [1, 2] }] }
  await made.edit({ op: 'addChart', target: { slide: 's_1' }, offset: { x: 0, y: 0, cx: 5e6, cy: 3e6 }, ...chart })
  await made.ask('save')
  const { archive } = await openPptx(readFileSync(desk.path('pitch.pptx')))
  const slide = archive.readText('ppt/slides/slide1.xml')!
  archive.writeText('ppt/slides/slide1.xml', slide.replace(/ descr="[^"]*"/, ''))
  const tab = await desk.openTab(desk.file('foreign.pptx', await archive.write()))
  await tab.ask('openDeck')

  const [{ durableId }] = (await nodes(tab)) as [RenderNode]
  const changed = (patch: object) => ({ ops: [{ op: 'setChart', target: { slide: 's_1', el: durableId }, patch }] })
  const [consent, cancel] = [0, 1]
  desk.runtime.answers.message.push(cancel, consent)
  const applied: boolean[] = []
  for (const patch of [{ title: 'Fees' }, { kind: 'radar' }, { kind: 'radar' }, { kind: 'scatter' }, { title: 'Costs' }]) {
    applied.push((await tab.ask('edit', changed(patch))).applied)
  }
  expect([applied, desk.runtime.shown.message.length]).toEqual([[true, false, true, true, true], 2])
  expect(await tab.ask('readChart', 's_1', durableId!)).toMatchObject({ title: 'Costs', categories: chart.categories })
})

test('pages of a language model are slides, with the pictures that come along', async () => {
  const tab = await openDeck()
  const picture = { type: 'image', x: 0, y: 0, w: 200, h: 100 }
  const spec = {
    elements: [
      { type: 'text', x: 100, y: 100, w: 500, h: 80, paragraphs: [{ runs: [{ text: 'Three ways to settle' }] }] },
      { ...picture, url: 'https://a.example/logo' },
      { ...picture, url: 'https://a.example/gone.png' },
    ],
  }
  const pictures = [{ url: 'https://a.example/logo', ext: 'png', bytes: PNG }]
  const added = await tab.ask('addGeneratedPage', { spec: JSON.stringify(spec), pictures, at: 0, replaces: true })
  expect(added).toEqual({ ok: true, slideId: 's_2', imageFailures: ['https://a.example/gone.png'], warnings: [] })
  expect(await nodes(tab, 's_2')).toHaveLength(2)
  const [image] = (await nodes(tab, 's_2')).filter(node => node.type === 'picture') as [PictureNode]
  // A square picture covers a frame that is twice as wide as it is high.
  expect(image.srcRect).toEqual({ l: 0, t: 0.25, r: 0, b: 0.25 })
  expect(await tab.ask('addGeneratedPage', { spec: 'Sorry, I cannot do that.' })).toMatchObject({ ok: false })
})

test('films go into the middle of the slide, and their bytes only to pages that show the deck', async () => {
  const tab = await openDeck()
  const film = desk.path('hearing.mp4')
  writeFileSync(film, 'a film')
  desk.runtime.answers.open.push([film])
  const { records } = await tab.ask('insertMedia', 's_1', 'video')
  const address = await tab.ask('mediaAddress', 's_1', records![0]!.created![0]!)
  const answer = await desk.runtime.schemeAnswer(address!, tab.page)
  expect([answer.headers!['Content-Type'], Buffer.from(answer.body as Uint8Array).toString()]).toEqual(['video/mp4', 'a film'])
  const stranger = await desk.openTab(desk.file('other.pptx', await pptxBytes({ slides: [''] })))
  await stranger.ask('openDeck')
  expect(await desk.runtime.schemeAnswer(address!, stranger.page)).toEqual({ status: 403 })
})

test('a 3D model is shown as a picture that names its file', async () => {
  const tab = await openDeck()
  const path = desk.path('chair & table.glb')
  writeFileSync(path, 'a model')
  desk.runtime.answers.open.push([path])
  const drawn: string[] = []
  vi.spyOn(desk.runtime.printing, 'toPdf').mockImplementation(async html => pdfBytes([`BT (${drawn.push(html)}) Tj ET`]))
  const { applied } = await tab.ask('insertMedia', 's_1', 'model')
  expect([applied, drawn[0]]).toEqual([true, expect.stringContaining('chair &amp; table.glb')])
  expect((await nodes(tab)).map(({ type }) => type)).toEqual(['picture'])
})

test('icons have the colours of the theme, also of one that they get later', async () => {
  const svg = '<svg><style>.MsftOfcThm_Accent1_Fill_v2 { fill : #123456; opacity: 1 } .own { fill: red }</style></svg>'
  const picture =
    '<p:pic><p:nvPicPr><p:cNvPr id="2" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr>' +
    `<p:blipFill><a:blip r:embed="rId2"/><a:stretch/></p:blipFill><p:spPr>${PLACE}</p:spPr></p:pic>`
  const slide = { shapes: picture, rels: [{ kind: 'image', target: '../media/icon.svg' }] }
  const tab = await openDeck('', {
    slides: [slide],
    parts: { 'ppt/media/icon.svg': svg },
    types: { 'ppt/media/icon.svg': 'image/svg+xml' },
  })
  const icon = async (): Promise<string> => {
    const [{ dataUrl }] = (await nodes(tab)) as [PictureNode]
    const { body } = await desk.runtime.schemeAnswer(dataUrl!, tab.page)
    return `${dataUrl} ${Buffer.from(body as Uint8Array).toString()}`
  }
  const before = await icon()
  expect(before).toContain('{ fill:#4472C4; opacity: 1 } .own { fill: red }')
  await tab.edit({ op: 'applyTheme', name: 'Green', colors: { accent1: '#00AA00' } })
  const after = await icon()
  expect(after).toContain('{ fill:#00AA00; opacity: 1 }')
  expect(after.split(' ')[0]).not.toBe(before.split(' ')[0])
})
