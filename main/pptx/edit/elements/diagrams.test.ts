/*
 * Runs edits of a deck with one small diagram through editDeck, then checks the XML parts in the
 * archive and the records reread from them. The deck is built in memory from string builders, and
 * the expectations reuse some of those builders, so a text that must stay untouched can be
 * compared whole. The tests cover changing a text, giving a copy on the same slide its own parts,
 * and turning the diagram into plain shapes.
 */
import { expect, test } from 'vitest'
import { editDeck, type EditedDeck } from '../../../../test/fakes/edited-deck'
import type { TestDeck, TestSlide } from '../../../../test/fakes/pptx'

const DIAGRAM = 'http://schemas.openxmlformats.org/drawingml/2006/diagram'
const [DATA, DRAWING] = ['ppt/diagrams/data1.xml', 'ppt/diagrams/drawing1.xml']
const XFRM = '<a:off x="10" y="20"/><a:ext cx="300000" cy="400000"/>'
/**
 * The relationship rId2 leads to the data, and the data in turn name rId3 for the drawing. Both
 * are relationships of the slide, so the order of `rels` below has to fit these numbers.
 */
const FRAME =
  '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
  '<p:xfrm><a:off x="1000" y="2000"/><a:ext cx="900000" cy="900000"/></p:xfrm><a:graphic>' +
  `<a:graphicData uri="${DIAGRAM}"><dgm:relIds xmlns:dgm="${DIAGRAM}" r:dm="rId2"/></a:graphicData></a:graphic></p:graphicFrame>`

/**
 * The point tells just the language of its letters, while the drawing's paragraph below adds size
 * and kerning. That difference shows whether an edit carries the drawing's look into the data.
 */
const point = (id: string, text: string): string =>
  `<dgm:pt modelId="${id}"><dgm:prSet phldr="1"/><dgm:t><a:bodyPr/><a:p><a:r><a:rPr lang="pt"/><a:t>${text}</a:t></a:r></a:p></dgm:t></dgm:pt>`
const paragraph = (text: string): string => `<a:p><a:r><a:rPr lang="pt" sz="900" kern="1200"/><a:t>${text}</a:t></a:r></a:p>`

/** One shape shows the texts of two points, under a picture. */
const deckWith = (textTurn: string, slides = 1, textPlace = XFRM): TestDeck => {
  // Both shapes have the id 0, so it is modelId that tells them apart.
  const shape = (id: string, fill: string, rest: string): string =>
    `<dsp:sp modelId="${id}"><dsp:nvSpPr><dsp:cNvPr id="0" name=""/><dsp:cNvSpPr/></dsp:nvSpPr>` +
    `<dsp:spPr><a:xfrm>${XFRM}</a:xfrm><a:prstGeom prst="ellipse"><a:avLst/></a:prstGeom>${fill}</dsp:spPr>${rest}</dsp:sp>`
  // By default the text lies exactly where its shape does, so ungrouping keeps it inside. The two
  // parameters turn it or move it aside.
  const text = `<dsp:txBody><a:bodyPr/><a:lstStyle/>${paragraph('one')}${paragraph('two')}</dsp:txBody><dsp:txXfrm${textTurn}>${textPlace}</dsp:txXfrm>`
  // Listed against the order of display: b comes first with destOrd 1, a second with destOrd 0.
  // The shape shows a before b, so reading the connections unsorted would mix up the points.
  const connections = ['b', 'a'].map(
    (id, order) => `<dgm:cxn modelId="c${id}" type="presOf" srcId="${id}" destId="s" srcOrd="0" destOrd="${1 - order}"/>`,
  )
  const rels = [
    { kind: 'diagramData', target: '../diagrams/data1.xml' },
    { kind: 'http://schemas.microsoft.com/office/2007/relationships/diagramDrawing', target: '../diagrams/drawing1.xml' },
  ]
  // Each slide gets the same frame and the same targets, so with two slides both parts are shared.
  return {
    slides: Array.from({ length: slides }, () => ({ shapes: FRAME, rels })),
    parts: {
      [DATA]:
        `<dgm:dataModel xmlns:dgm="${DIAGRAM}" xmlns:a="a"><dgm:ptLst>${point('a', 'one')}${point('b', 'two')}</dgm:ptLst>` +
        `<dgm:cxnLst>${connections.join('')}</dgm:cxnLst>` +
        '<dgm:extLst><a:ext uri="{1}"><dsp:dataModelExt xmlns:dsp="dsp" relId="rId3"/></a:ext></dgm:extLst></dgm:dataModel>',
      [DRAWING]:
        '<dsp:drawing xmlns:dsp="dsp" xmlns:a="a" xmlns:r="r"><dsp:spTree><dsp:nvGrpSpPr/><dsp:grpSpPr/>' +
        `${shape('p', '<a:blipFill><a:blip r:embed="rId1"/></a:blipFill>', '')}${shape('s', '<a:noFill/>', text)}</dsp:spTree></dsp:drawing>`,
      'ppt/diagrams/_rels/drawing1.xml.rels':
        '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" ' +
        'Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/image" Target="../media/image1.png"/></Relationships>',
      'ppt/media/image1.png': 'a',
    },
    types: { [DATA]: 'application/xml', [DRAWING]: 'application/xml' },
  }
}

const partsLike = ({ opened: { archive } }: EditedDeck, folder: string): string[] =>
  [...archive.entries.keys()].filter(path => path.startsWith(folder))

test('a text of a diagram changes in its drawing and in its data', async () => {
  // What follows the dash is the modelId of the shape in the drawing.
  const text = { target: { slide: 0, el: 'e_2-s' }, group: 'e_2' }
  const runs = (words: string, look: object = {}): object[] => [{ srcRun: 0, text: words, ...look }]
  // The last two paragraphs both stem from the old second one, so they belong to point b.
  const paragraphs = [
    { srcPara: 0, runs: runs('one') },
    { srcPara: 1, runs: runs('2', { bold: true }) },
    { srcPara: 1, runs: runs('3') },
  ]
  const edited = await editDeck(deckWith('', 2), { op: 'setText', ...text, paragraphs })
  const read = (path: string): string => edited.opened.archive.readText(path)!
  // The other slide keeps the parts that both had.
  expect([read(DATA), read(DRAWING)].map(xml => /2<|3</.test(xml))).toEqual([false, false])
  const [data, drawing] = [read('ppt/diagrams/data2.xml'), read('ppt/diagrams/drawing2.xml')]
  // Its text is the same as before, so point a is not written at all and even keeps phldr.
  expect(data).toContain(point('a', 'one'))
  const run = '<a:r><a:rPr lang="pt"/><a:t>3</a:t></a:r>'
  // Point b holds one paragraph with a line break, since a second paragraph would be another
  // point. Size 900 and kerning came from the drawing and are left out; the new bold stays.
  expect(data).toContain(`<dgm:prSet/><dgm:t><a:bodyPr/><a:p><a:r><a:rPr lang="pt" b="1"/><a:t>2</a:t></a:r><a:br/>${run}</a:p></dgm:t>`)
  expect(drawing).toMatch(/<a:t>one<.*<a:rPr lang="pt" sz="900" kern="1200" b="1"\/><a:t>2<.*<a:t>3<.*<\/dsp:txBody><dsp:txXfrm>/)
  // The copied drawing has its own relationships, without which its picture would be lost.
  expect(partsLike(edited, 'ppt/diagrams/_rels/')).toHaveLength(2)

  // Size 800 is not in the old shape, so it counts as new and reaches the point. The later
  // replacement keeps it because the point already has it.
  await editDeck(edited.opened, { op: 'setFont', ...text, font: { fontSizePt: 8 } }, { op: 'findReplace', find: 'one', replace: 'five' })
  expect(read('ppt/diagrams/data2.xml')).toContain('<a:rPr lang="pt" sz="800"/><a:t>five<')
  const { refusal } = await editDeck(edited.opened, { op: 'deleteElement', ...text })
  expect(refusal).toContain('of which only the texts can be edited')
  // A link that comes with new words is let through, but one that is the sole change, as in
  // `same`, is refused.
  const linked = [{ srcPara: 0, runs: runs('five', { link: { kind: 'url', url: 'https://a.example' } }) }]
  expect((await editDeck(deckWith(''), { op: 'setText', ...text, paragraphs: linked })).refusal).toBeUndefined()
  const same = [
    { srcPara: 0, runs: runs('one', { link: { kind: 'url', url: 'https://a.example' } }) },
    { srcPara: 1, runs: runs('two') },
  ]
  expect((await editDeck(deckWith(''), { op: 'setText', ...text, paragraphs: same })).refusal).toContain('links')
})

test('a copy beside the diagram keeps its texts and its size', async () => {
  const deck = deckWith('')
  // Both frames name the same relationship rId2, so the sharing lies within one slide.
  const slides = deck.slides!.map(slide => ({ ...(slide as TestSlide), shapes: FRAME + FRAME.replace('id="2"', 'id="3"') }))
  const paragraphs = [{ srcPara: 0, runs: [{ srcRun: 0, text: 'new' }] }]
  const { opened } = await editDeck(
    { ...deck, slides },
    { op: 'setText', target: { slide: 0, el: 'e_3-s' }, group: 'e_3', paragraphs },
    { op: 'setTransform', target: { slide: 0, el: 'e_2' }, box: { x: 0, y: 0, cx: 90_000, cy: 90_000 } },
  )
  const shapes = opened.deck.slides[0]!.elements.map(el => (el.type === 'passthrough' ? el.previewShapes!.at(-1) : undefined))
  expect(shapes).toMatchObject([
    { transform: { offset: { cx: 30_000 } }, text: { paragraphs: [{ runs: [{ text: 'one' }] }, {}] } },
    { transform: { offset: { cx: 300_000 } }, text: { paragraphs: [{ runs: [{ text: 'new' }] }] } },
  ])
})

test('a diagram that is ungrouped leaves its shapes with their pictures', async () => {
  // A shift by 98990 is beyond the allowed 5 % of 300000, which is 15000, so the text becomes a
  // third shape. So does a turned text, however well it is placed.
  for (const [textTurn, textPlace, types] of [
    ['', XFRM, ['shape', 'shape']],
    ['', XFRM.replace('x="10"', 'x="99000"'), ['shape', 'shape', 'shape']],
    [' rot="5400000"', XFRM, ['shape', 'shape', 'shape']],
  ] as const) {
    const freed = await editDeck(deckWith(textTurn, 1, textPlace), { op: 'ungroupElement', target: { slide: 0, el: 'e_2' } })
    const { elements } = freed.opened.deck.slides[0]!
    expect(elements.map(({ type }) => type)).toEqual(types)
    // The frame's 1000 and 2000 are added to the shape's 10 and 20. The picture is found only if
    // its relationship was carried over from the drawing to the slide.
    expect(elements[0]).toMatchObject({
      fill: { mediaRef: 'ppt/media/image1.png' },
      transform: { offset: { x: 1010, y: 2020, cx: 300_000 } },
    })
    // The last shape holds both paragraphs, whether it is the ellipse itself or the text box laid
    // over it.
    expect(elements.at(-1)).toMatchObject({ text: { paragraphs: [{}, {}] }, transform: { rot: textTurn ? 5_400_000 : 0 } })
    expect(partsLike(freed, 'ppt/diagrams/')).toEqual([])
  }
})
