import { expect, test } from 'vitest'
import { openPptx } from '../../../pptx'
import { HeuristicMetrics } from '../../../fonts/text-metrics'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { buildPagePptx, parsePageSpec, type PageSpec } from '.'

const box = { x: 0, y: 0, w: 100, h: 50 }
const text = { type: 'text', ...box, paragraphs: [{ runs: [{ text: 'a' }] }] }
const parse = (...elements: unknown[]) => parsePageSpec(JSON.stringify({ elements }))

test('a description is found in other text, and one that holds nothing says why', () => {
  // Numbers may come as strings, with an empty one read as 0. Colours are trimmed, given their #
  // and written in capitals, short ones are doubled to six digits, and a shape without a name is a
  // rect.
  expect(
    parsePageSpec(
      'Here it is: {"background":" #abc ","elements":[{"type":"shape","x":"12","y":"","w":10,"h":10,"fill":"ff000080"}]} Enjoy!',
    ),
  ).toEqual({
    ok: true,
    spec: { background: '#AABBCC', elements: [{ type: 'shape', shape: 'rect', x: 12, y: 0, w: 10, h: 10, fill: '#FF000080' }] },
    warnings: [],
  })
  // In the second case both braces exist but in the wrong order. The last one shows that the
  // reasons for dropping elements end up in the error when none is left.
  for (const [raw, error] of [
    ['Sorry, no.', 'no JSON object found in the output'],
    ['} {', 'no JSON object found in the output'],
    ['{"elements":[]}', 'the "elements" array is missing or empty'],
    ['{"elements":[{"type":"text"}]}', 'no valid elements (element 0: missing/non-numeric x/y/w/h, dropped)'],
  ] as const) {
    expect(parsePageSpec(raw)).toEqual({ ok: false, error })
  }
  // The rest of the message comes from the JSON parser and depends on the engine, so just its
  // beginning is fixed.
  expect(parsePageSpec('{a}')).toMatchObject({ ok: false, error: expect.stringMatching(/^invalid JSON: ./) })
})

test('what is wrong is held within limits or left out', () => {
  // A string is the warning of a dropped element; an object is what remains of one that was
  // corrected silently. In the first case the right edge stays at -100 + 300 = 200 while the left
  // one moves to 0.
  for (const [element, expected] of [
    [
      { ...text, x: -100, w: 300 },
      { x: 0, w: 200 },
    ],
    [
      { ...text, x: 1279.5, w: 10 },
      { x: 1279, w: 1 },
    ],
    [{ ...text, x: 1280 }, 'element 0: outside the 1280x720 canvas, dropped'],
    [{ ...text, x: '12px' }, 'element 0: missing/non-numeric x/y/w/h, dropped'],
    [{ ...text, paragraphs: [{ runs: [{ text: ' ' }] }] }, 'element 0: text element without any text, dropped'],
    [
      { ...text, paragraphs: [{ runs: [{ text: 'a', sizePt: 200, color: 'red' }], lineSpacingPct: 20 }] },
      { paragraphs: [{ runs: [{ text: 'a', sizePt: 160 }], lineSpacingPct: 60 }] },
    ],
    [{ type: 'shape', ...box }, 'element 0: shape without fill or stroke, dropped'],
    [{ type: 'shape', shape: 'line', ...box }, { shape: 'line' }],
    [{ type: 'image', url: 'file:///etc/passwd', ...box }, 'element 0: image url must be http(s), dropped'],
    [{ type: 'video', ...box }, 'element 0: unknown type "video", dropped'],
  ] as const) {
    // The valid text behind the element keeps the page from being refused when the element is
    // dropped.
    const result = parse(element, text)
    if (typeof expected === 'string') expect(result).toMatchObject({ spec: { elements: [{}] }, warnings: [expected] })
    else expect(result).toMatchObject({ spec: { elements: [expected, {}] }, warnings: [] })
  }
  expect(parse({ type: 'shape', shape: 'star6', fill: '#000', ...box })).toMatchObject({
    spec: { elements: [{ shape: 'rect' }] },
    warnings: ['element 0: unknown shape "star6", using rect'],
  })
  // Two elements are over the cap, yet there is a single warning.
  expect(parse(...Array.from({ length: 50 }, () => text))).toMatchObject({ warnings: ['element cap 48 reached; the rest were dropped'] })
  const image = { type: 'image', url: 'https://a.example/b.png', ...box }
  const crowded = parse(...Array.from({ length: 9 }, () => image), text)
  expect(crowded).toMatchObject({ warnings: ['element 8: image cap 8 reached, dropped'] })
  // Eight pictures and the text remain: reaching the cap for pictures does not end the reading of
  // later elements.
  expect(crowded.ok && crowded.spec.elements).toHaveLength(9)
})

test('a page becomes a presentation, whose text boxes are as high as their text', async () => {
  const spec: PageSpec = {
    background: '#102030',
    elements: [
      {
        type: 'text',
        x: 10,
        y: 100,
        w: 200,
        h: 10,
        valign: 'middle',
        paragraphs: [{ runs: [{ text: 'Title', sizePt: 30 }], bullet: true }],
      },
      { type: 'image', x: 0, y: 0, w: 100, h: 100, url: 'https://a.example/wide.png' },
      { type: 'image', x: 0, y: 0, w: 100, h: 100, url: 'https://a.example/gone.png' },
      { type: 'shape', shape: 'lineArrow', x: 0, y: 0, w: 100, h: 100 },
    ],
  }
  // One address throws, which must not make the whole build fail but show up in imageFailures.
  const { bytes, imageFailures } = await buildPagePptx(spec, {
    fetchImage: async url => {
      if (url.includes('gone')) throw new Error('gone')
      return { bytes: Buffer.from('GIF89a\xd0\x07\xe8\x03', 'latin1'), ext: 'gif' }
    },
    fontMetrics: new HeuristicMetrics(),
  })
  expect(imageFailures).toEqual(['https://a.example/gone.png'])
  const opened = await openPptx(bytes)
  expect(await deckProblems(bytes)).toEqual([])
  const [slide] = opened.deck.slides
  expect(slide).toMatchObject({ background: { type: 'solid', color: '#102030' }, bgOwn: true })
  // The background is no longer among the elements, and the missing picture leaves no gap. The
  // other one is twice as wide as its square frame allows, so (1 - 1 / 2) / 2 = 0.25 is cut off on
  // either side.
  expect(slide!.elements).toMatchObject([
    // A line of 30 points is 48 pixels high: 38 more than the box, half of them above it.
    { type: 'text', transform: { offset: { x: 95_250, y: 81 * 9525, cy: 48 * 9525 } }, text: { paragraphs: [{ bullet: { char: '•' } }] } },
    { type: 'picture', srcRect: { l: 0.25, r: 0.25 } },
    { presetGeometry: 'straightConnector1', stroke: { tailEnd: { type: 'triangle' } } },
  ])
})
