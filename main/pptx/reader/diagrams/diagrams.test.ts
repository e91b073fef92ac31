/*
 * Short strings of connections become the XML of a diagram, which the tests run through the tree
 * reader and on through the fallback layout. The organisation chart's geometry is tested on
 * hand-made nodes, and the colours and stored drawing on small pieces of XML. All of it shares one
 * context with the theme of the fakes, so the expected colours are that theme's accents.
 */
import { expect, test } from 'vitest'
import { THEME } from '../../../../test/fakes/pptx'
import type { ShapeElement, SlideElement } from '../../model'
import { parseTheme } from '../theme/theme'
import { diagramCycleColors, diagramTextColors } from './diagram-colors'
import { parseDiagramDrawing } from './drawing'
import { layoutDiagramFallback } from './fallback-layout'
import { fitSize, fitSizeW } from './stage'
import { layoutHierTree, parseHierConstraints } from './tree-layout'
import { readDiagramTree, type DiagramNode } from './data-model'

const ctx = { theme: parseTheme(THEME), mediaRels: new Map<string, string>() }

/** Each name stands below the one before its arrow; "doc" is above all. Further points may follow. */
function dataOf(connections: string, points = ''): string {
  const pairs = connections.split(' ').map(pair => pair.split('>') as [string, string])
  // A name with two parents, as in "a>c b>c", must still give one point. Names that stand only
  // before an arrow get none, which is how "x>a" comes to hang from nothing.
  const names = [...new Set(pairs.map(([, name]) => name))]
  const texts = names.map(name => `<dgm:pt modelId="${name}"><dgm:t><a:p><a:r><a:t>${name}</a:t></a:r></a:p></dgm:t></dgm:pt>`)
  // Neither type nor srcOrd is written, so the reader takes each link as "parOf" with order 0 and
  // keeps the order of the string.
  const links = pairs.map(([parent, name]) => `<dgm:cxn srcId="${parent}" destId="${name}"/>`)
  return `<dgm:dataModel><dgm:ptLst><dgm:pt modelId="doc" type="doc"/>${texts.join('')}${points}</dgm:ptLst><dgm:cxnLst>${links.join('')}</dgm:cxnLst></dgm:dataModel>`
}

const layoutOf = (layoutId: string): string => `<dgm:layoutDef uniqueId="urn:layout/${layoutId}"/>`
const draw = (dataXml: string, layoutId = '', width = 6_000_000, height = 2_000_000): ShapeElement[] =>
  layoutDiagramFallback({ dataXml, layoutXml: layoutOf(layoutId) }, width, height, ctx) as ShapeElement[]
const textOf = (element: SlideElement): string | undefined =>
  'text' in element ? element.text?.paragraphs.flatMap(({ runs }) => runs.map(({ text }) => text)).join('|') : undefined
/**
 * A leaf becomes its first text, a node with children an object under that text, so trees compare
 * as short literals.
 */
const outline = ({ children, texts }: DiagramNode): unknown => (children.length > 0 ? { [texts[0]!]: children.map(outline) } : texts[0])

test('points become a tree, whatever the file connects', () => {
  // The second case gives c two parents: a is read first and keeps it, and b stays a leaf. In the
  // third, a is already placed when b asks for it, which ends the circle. In the last, nothing
  // hangs from the document point.
  for (const [connections, tree] of [
    ['doc>a doc>b a>c', [{ a: ['c'] }, 'b']],
    ['doc>a doc>b a>c b>c', [{ a: ['c'] }, 'b']],
    ['doc>a a>b b>a', [{ a: ['b'] }]],
    ['x>a', []],
  ] as const) {
    expect(readDiagramTree(dataOf(connections), ctx).map(outline), connections).toEqual(tree)
  }
  const ordered = dataOf('doc>a doc>b').replace('destId="a"', 'srcOrd="2" destId="a"').replace('destId="b"', 'srcOrd="1" destId="b"')
  expect(readDiagramTree(ordered, ctx).map(outline)).toEqual(['b', 'a'])
  // Far deeper than the reader's limit of 100 levels. Without that limit, recursion this deep
  // could exhaust the stack.
  const chain = Array.from({ length: 20_000 }, (_, index) => `${index === 0 ? 'doc' : `n${index}`}>n${index + 1}`).join(' ')
  expect(readDiagramTree(dataOf(chain), ctx)).toHaveLength(1)
})

test('the name of the layout tells how a diagram is drawn', () => {
  // Three nodes without children each time, so differing presets come from the name alone. The
  // empty name fits no family and gets the plain grid.
  for (const [layoutId, presets] of [
    ['', ['rect', 'rect', 'rect']],
    ['equation1', ['ellipse', 'mathPlus', 'ellipse', 'mathEqual', 'ellipse']],
    ['hProcess3', ['rightArrow', 'rect', 'rect', 'rect']],
    ['hProcess4', ['roundRect', 'roundRect', 'rightArrow', 'roundRect', 'roundRect', 'rightArrow', 'roundRect', 'roundRect']],
    ['vList5', ['roundRect', 'roundRect', 'roundRect']],
    ['chevron1', ['chevron', 'chevron', 'chevron']],
    ['pyramid1', ['triangle', 'trapezoid', 'trapezoid']],
    ['radial1', ['ellipse', 'ellipse', 'ellipse']],
  ] as const) {
    expect(
      draw(dataOf('doc>a doc>b doc>c'), layoutId).map(({ presetGeometry }) => presetGeometry),
      layoutId,
    ).toEqual(presets)
  }
})

test('boxes of a grid are as large as the frame allows, the last row in its middle', () => {
  const five = draw(dataOf('doc>a doc>b doc>c doc>d doc>e'), '', 3_000_000, 1_200_000)
  const [first, second, , fourth] = five.map(({ transform }) => transform.offset)
  // Three boxes stand in the first row and two in the second. Centring shifts the second row by
  // half a step, to midway between the first two boxes; a precision of -1 allows almost 5 EMU for
  // rounding.
  expect(fourth!.x).toBeCloseTo((first!.x + second!.x) / 2, -1)
  expect(first!.cy / first!.cx).toBeCloseTo(0.6, 3)
  expect(five.map(({ fill }) => fill)).toEqual(Array(5).fill({ type: 'solid', color: '#4472C4' }))
  expect([fitSize(1, 9), fitSizeW(1, 1, ['word'])]).toEqual([8, 6])
})

test('an organisation chart hangs its children from a common line', () => {
  const leaf: DiagramNode = { texts: [], children: [] }
  const root = { texts: [], children: [leaf, { ...leaf }] }
  // The frame fits the chart exactly: two boxes of 1,000,000 and a gap of 210,000 across, two of
  // 500,000 and the same gap down. The root is centred at (2,210,000 - 1,000,000) / 2 = 605,000.
  const geometry = layoutHierTree([root], parseHierConstraints(undefined), 2_210_000, 1_210_000)!
  const rounded = (record: object): unknown =>
    Object.fromEntries(Object.entries(record).map(([key, value]) => [key, Math.round(value as number)]))
  expect(geometry.boxes.map(({ x, y, w, h }) => rounded({ x, y, w, h }))).toEqual([
    { x: 605_000, y: 0, w: 1_000_000, h: 500_000 },
    { x: 0, y: 710_000, w: 1_000_000, h: 500_000 },
    { x: 1_210_000, y: 710_000, w: 1_000_000, h: 500_000 },
  ])
  // The first line drops from the root to half the gap, 500,000 + 105,000 = 605,000. Each child
  // then adds a piece along that height to its own centre and a drop to its top.
  expect(geometry.lines.map(rounded)).toEqual([
    { x: 1_105_000, y: 500_000, cx: 0, cy: 105_000 },
    { x: 500_000, y: 605_000, cx: 605_000, cy: 0 },
    { x: 500_000, y: 605_000, cx: 0, cy: 105_000 },
    { x: 1_105_000, y: 605_000, cx: 605_000, cy: 0 },
    { x: 1_710_000, y: 605_000, cx: 0, cy: 105_000 },
  ])

  // In a deep tree the lowest children hang one under the other.
  const deep = { texts: [], children: [{ texts: [], children: [root] }] }
  // Left edges in box widths, whatever the scale. Index 2 is the parent of the two leaves, and
  // both start a quarter of a width to its right.
  const centers = layoutHierTree([deep], parseHierConstraints(undefined), 1e6, 1e6)!.boxes.map(({ x, w }) => x / w)
  expect(centers.slice(-2).map(x => x - centers[2]!)).toEqual([expect.closeTo(0.25), expect.closeTo(0.25)])
  const constraints = parseHierConstraints(
    '<dgm:constr type="primFontSz" val="0"/><dgm:constr type="sp" for="des" forName="hierRoot1" fact="0.4"/>',
  )
  expect(constraints).toMatchObject({ fontMax: 65, sp: 0.4 })
})

test('the drawing of a file is shown with the text colours that the diagram gives', () => {
  const colors =
    '<dgm:colorsDef><dgm:styleLbl name="node0"><dgm:fillClrLst><a:schemeClr val="accent2"/><a:srgbClr val="abcdef"/></dgm:fillClrLst>' +
    '<dgm:txFillClrLst><a:schemeClr val="accent3"><a:lumMod val="1"/></a:schemeClr></dgm:txFillClrLst></dgm:styleLbl></dgm:colorsDef>'
  expect(diagramCycleColors(colors, ctx)).toEqual(['#ED7D31', '#ABCDEF'])
  // Now the only colour left has a modifier, so no plain one remains and the theme's accent1 is
  // the answer.
  expect(
    diagramCycleColors(
      colors
        .replace('"node0"', '"node1"')
        .replace('<a:srgbClr val="abcdef"/>', '')
        .replace('accent2"/>', 'accent2"><a:lumMod/></a:schemeClr>'),
      ctx,
    ),
  ).toEqual(['#4472C4'])
  const data = dataOf('doc>a', '<dgm:pt modelId="p" type="pres"><dgm:prSet presStyleLbl="node0"/></dgm:pt>')
  const textColors = diagramTextColors(data, colors, ctx)
  // The lumMod would make the text almost black; the result is accent3 as the theme has it, since
  // modifiers are dropped.
  expect([...textColors]).toEqual([['p', '#A5A5A5']])

  const xfrm = (name: string): string => `<${name} rot="5400000"><a:off x="1" y="2"/><a:ext cx="3" cy="4"/></${name}>`
  const drawing = `<dsp:drawing><dsp:spTree><dsp:sp modelId="p"><dsp:spPr>${xfrm('a:xfrm')}<a:prstGeom prst="ellipse"/></dsp:spPr><dsp:txBody><a:p><a:r><a:t>x</a:t></a:r></a:p></dsp:txBody>${xfrm('dsp:txXfrm')}</dsp:sp></dsp:spTree></dsp:drawing>`
  const [shape, text] = parseDiagramDrawing(drawing, ctx, textColors, '2')
  // Shape and text box are each turned by 5,400,000, a quarter turn. The text becomes an element
  // of its own with the sum, 10,800,000, and the shape keeps none.
  expect([shape!.transform.rot, textOf(shape!), text!.transform.rot, textOf(text!)]).toEqual([5_400_000, undefined, 10_800_000, 'x'])
  // The run states no colour, so it shows the one that was put into the style by model id.
  expect(text).toMatchObject({ nvId: '2-p', text: { paragraphs: [{ runs: [{ color: '#A5A5A5' }] }] } })
})
