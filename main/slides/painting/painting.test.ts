/*
 * Turns small decks, written as XML snippets or put together from nodes, into SVG and checks what
 * comes out. Most tests read the markup as a string. Two load it into a browser page, because the
 * colour of a pixel and the width of laid-out letters are known only there. Each test renders its
 * own slide, so they can run in any order.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import type { PictureNode, RenderNode, ShapeNode } from '../render/channels'
import type { RenderStroke } from '../render/paints/channels'
import { inBrowserPage } from '../../../test/fakes/browser-page'
import { shapeXml } from '../../../test/fakes/pptx'
import { renderedSlide } from '../../../test/fakes/rendered-slide'
import { slidePieces, slideSvg } from '.'

const painted = async (shapes: string): Promise<string> => slideSvg(await renderedSlide(shapes), 'a')
/**
 * Lengths are in EMU, 914400 to the inch, so the box is 100 pixels wide and high at 96 dots an
 * inch. `attributes` follows the tag name directly and must begin with a space unless it is empty.
 */
const place = (attributes: string): string => `<a:xfrm${attributes}><a:off x="0" y="0"/><a:ext cx="952500" cy="952500"/></a:xfrm>`

test('nothing that a deck says becomes markup', async () => {
  // Once the XML is parsed this reads `"><script>'`. It stands both as font name and as text,
  // since the two end up in an attribute and in content, which break out in different ways.
  const evil = '&quot;&gt;&lt;script&gt;&apos;'
  const text = `<a:p><a:r><a:rPr><a:latin typeface="${evil}"/></a:rPr><a:t>${evil}</a:t></a:r></a:p>`
  const svg = await painted(shapeXml({ id: 2, spPr: place(''), text }))
  // Shows that the text was drawn at all; without it the next check would also pass for an empty
  // slide.
  expect(svg).toContain('&lt;script')
  expect(svg).not.toContain('<script')
})

test('what an element is drawn with bears names of its own, which stay when others change', async () => {
  const gradient =
    '<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FF0000"/></a:gs><a:gs pos="100000"><a:srgbClr val="0000FF"/></a:gs></a:gsLst></a:gradFill>'
  const shape = (id: number, fill: string) => shapeXml({ id, spPr: `${place('')}<a:prstGeom prst="rect"/>${fill}` })
  const slide = await renderedSlide(shape(2, gradient) + shape(3, gradient))
  const before = slidePieces(slide, 'a').children
  // Only the first node is replaced by a copy. The second stays the same object at the same index,
  // so its names begin with `an1` in both drawings and its markup must be the same string.
  const bare = (slide.nodes as ShapeNode[]).map((node, at) => (at === 0 ? { ...node, fill: { kind: 'none' } as const } : node))
  expect(slidePieces({ ...slide, nodes: bare }, 'a').children.at(-1)).toBe(before.at(-1))
  // Each of the two gradients needs a definition, hence two ids, and the set shows that they
  // differ although the fills are equal.
  const names = [...before.join('').matchAll(/ id="(.*?)"/g)].map(([, name]) => name)
  expect([names.length, new Set(names).size]).toEqual([2, 2])
})

test('text can be read in mirrored shapes and groups', async () => {
  const flip = ' flipH="1"'
  const shape = (attributes: string) => shapeXml({ id: 3, spPr: place(attributes), text: '<a:p><a:r><a:t>word</a:t></a:r></a:p>' })
  const group = (attributes: string, content: string) =>
    `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="2" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>${place(attributes)}</p:grpSpPr>${content}</p:grpSp>`
  for (const drawn of [shape(flip), group(flip, shape('')), group(flip, shape(flip)), group('', shape(flip))]) {
    // Mirroring twice cancels out, so the count must be even, not zero. A flipped shape by itself
    // mirrors only its outline, which makes 0 around the text. A flipped group mirrors once and
    // the text mirrors back once, which makes 2.
    expect(mirrorsAround(await painted(drawn), 'word') % 2).toBe(0)
  }
})

test('on paper a shadow is made of dots, and what throws it is not', async () => {
  const shadow =
    '<a:effectLst><a:outerShdw blurRad="50800" dist="38100" dir="2700000"><a:srgbClr val="123456"/></a:outerShdw></a:effectLst>'
  const fill = '<a:solidFill><a:srgbClr val="ABCDEF"/></a:solidFill>'
  const text = `<a:p><a:r><a:rPr>${shadow}</a:rPr><a:t>word</a:t></a:r></a:p>`
  const slide = await renderedSlide(shapeXml({ id: 2, spPr: `${place('')}<a:prstGeom prst="rect"/>${fill}${shadow}`, text }))
  // Drops each filtered group up to its first closing tag. What remains is what is drawn without a
  // filter: nothing of the shape or its word on screen, but a second copy of both on paper.
  const besideFilters = (svg: string): string => svg.replace(/<g filter=.*?<\/g>/g, '')
  for (const drawn of ['#ABCDEF', 'word']) {
    expect(besideFilters(slideSvg(slide, 'a'))).not.toContain(drawn)
    expect(besideFilters(slideSvg(slide, 'a', true))).toContain(drawn)
  }
})

test('a browser shows lines, shadows, reflections and fills as the slide says', async () => {
  const picture = createCanvas(40, 40)
  const context = picture.getContext('2d')
  // The index serves as the column: red covers 0 to 20 and blue 20 to 40, so a place shows which
  // half of the picture landed there.
  for (const [x, colour] of ['#FF0000', '#0000FF'].entries()) {
    context.fillStyle = colour
    context.fillRect(20 * x, 0, 20, 40)
  }
  const dataUrl = picture.toDataURL('image/png')
  const stroke = (compound: RenderStroke['compound']): Partial<ShapeNode> => ({
    stroke: { color: '#0000FF', widthPx: 30, widthPt: 22.5, compound },
  })
  // Aligned to the right in a box of 50, a tile covers 10 to 50, with red up to 30 and blue after
  // it. The strip from 0 to 10 is the blue end of the tile before, which is why 5 is blue and 15
  // is red.
  const tile = { widthPx: 40, heightPx: 40, txPx: 0, tyPx: 0, algn: 'r' }
  const stops = ['#FF0000', '#0000FF'].map((color, pos) => ({ pos, color }))
  // `offsetX` and `offsetY` repeat what `distPx` and `dirDeg` say: 10 pixels at 180 degrees is -10
  // across and 0 down. Change them together.
  const shadow = { color: '#0000FF', blurPx: 0, distPx: 10, dirDeg: 180, offsetX: -10, offsetY: 0, inner: true } as const
  // Each in a red box of 50 pixels, with the colours at some places of it.
  const cases: [Partial<ShapeNode> | Partial<PictureNode>, Record<string, string>][] = [
    [{ reflection: { blurPx: 0, startAlpha: 1, endPos: 0.5, distPx: 4 } }, { '25 52': 'white', '25 56': 'red', '25 82': 'white' }],
    [{ shadow }, { '5 25': 'blue', '45 25': 'red', '-5 25': 'white' }],
    [stroke('dbl'), { '-12 25': 'blue', '-2 25': 'white', '2 25': 'red', '12 25': 'blue' }],
    [stroke('tri'), { '-13 25': 'blue', '-8 25': 'white', '0 25': 'blue', '8 25': 'red', '13 25': 'blue' }],
    [stroke('thickThin'), { '-6 25': 'blue', '6 25': 'red', '12 25': 'blue' }],
    [stroke('thinThick'), { '-12 25': 'blue', '-6 25': 'white', '6 25': 'blue' }],
    [{ fill: { kind: 'image', mode: 'tile', dataUrl, tile } }, { '5 25': 'blue', '15 25': 'red', '45 25': 'blue' }],
    [{ fill: { kind: 'gradient', radial: true, path: 'rect', angleDeg: 0, stops } }, { '25 20': 'red', '25 10': 'blue', '10 25': 'blue' }],
    [
      { type: 'picture', dataUrl, fill: { kind: 'none' }, clrChange: { from: '#FF0000', to: '#FF000000' } },
      { '10 25': 'white', '40 25': 'blue' },
    ],
    [
      { type: 'picture', dataUrl, clrChange: { from: '#0000FF', to: '#FF0000' } },
      { '10 25': 'red', '40 25': 'red' },
    ],
  ]
  const nodes = cases.map(([fields], at) => {
    // Boxes start 100 pixels apart and are 50 wide, which leaves 50 between neighbours. A stroke
    // of 30 reaches 15 beyond its box, so no case draws into the next.
    const box = { x: 100 * at + 25, y: 25, w: 50, h: 50, rotationDeg: 0, flipH: false, flipV: false }
    // The fields of the case come last, so that they can replace the type and the red fill.
    return { type: 'shape', id: `${at}`, sourceId: `${at}`, box, fill: { kind: 'solid', color: '#FF0000' }, ...fields } as RenderNode
  })
  const slide = { ...(await renderedSlide('')), nodes }
  const shown = await inBrowserPage(undefined, async page => {
    await page.setViewportSize({ width: 1280, height: 200 })
    // Without the margin gone, the page would shift the slide and every place would be read beside
    // its target.
    await page.setContent(`<style>body { margin: 0 }</style>${slideSvg(slide, 'a')}`)
    return loadImage(await page.screenshot())
  })
  const screen = createCanvas(shown.width, shown.height).getContext('2d')
  screen.drawImage(shown, 0, 0)
  const colourAt = (x: number, y: number): string => {
    const [red, green, blue] = screen.getImageData(x, y, 1, 1).data
    // Rough on purpose, so that smoothed edges do not matter. White is the only expected colour
    // with much green, so it is asked for first; whatever is neither white nor mostly red counts
    // as blue.
    return green! > 127 ? 'white' : red! > blue! ? 'red' : 'blue'
  }
  const seen = cases.map(([, places], at) =>
    Object.fromEntries(
      Object.keys(places).map(place => {
        const [x, y] = place.split(' ').map(Number)
        // Places count from the corner of the box and may be negative: `-12 25` in the third case
        // is read at 200 + 25 - 12 = 213 across and 50 down.
        return [place, colourAt(100 * at + 25 + x!, 25 + y!)]
      }),
    ),
  )
  expect(seen).toEqual(cases.map(([, places]) => places))
})

/** How many of the elements around a text mirror it from left to right. */
function mirrorsAround(svg: string, text: string): number {
  // If the text were missing, `indexOf` would give -1, the slice would be empty and the count 0,
  // which the caller would take for a pass.
  expect(svg).toContain(`>${text}<`)
  const open: boolean[] = []
  for (const [tag] of svg.slice(0, svg.indexOf(`>${text}<`) + 1).matchAll(/<[^>]*>/g)) {
    // A stack of the elements still open: a closing tag removes the latest, and one that closes
    // itself never enters. At the end only those around the text are left.
    if (tag.startsWith('</')) open.pop()
    else if (!tag.endsWith('/>')) open.push(tag.includes('scale(-1 1)'))
  }
  return open.filter(Boolean).length
}

test('letters are as wide on a small slide as on a large one, also for a system that moves them to whole dots', async () => {
  const text = '<a:p><a:r><a:rPr sz="2000"><a:latin typeface="Liberation Serif"/></a:rPr><a:t>Development</a:t></a:r></a:p>'
  const shape = shapeXml({ id: 2, spPr: place(''), text })
  const [small, large] = await inBrowserPage(undefined, async page => {
    const widths: number[] = []
    // The second slide is ten times as wide, so its letters should be too. Widths are summed
    // because a text may be split over several elements.
    for (const fitWidthPx of [1280, 12_800]) {
      await page.setContent(slideSvg(await renderedSlide(shape, { fitWidthPx }), 'a', true))
      widths.push(
        await page
          .locator('text')
          .evaluateAll(words => words.reduce((sum, word) => sum + (word as SVGTextElement).getComputedTextLength(), 0)),
      )
    }
    return widths
  })
  // One digit of precision allows the ratio to be off by less than 0.05.
  expect(large! / small!).toBeCloseTo(10, 1)
})
