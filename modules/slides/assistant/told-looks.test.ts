/*
 * Hands toldLooks lines built by hand, each a paragraph of its own, and compares the groups of
 * lines that it reports by look.
 */
import { expect, test } from 'vitest'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import { toldLooks } from './told-looks'

const [PLAIN, HEADING] = [
  { color: '#000000', srcFontSizePt: 20 },
  { color: '#FF0000', srcFontSizePt: 20, bold: true },
]
const BULLET = { text: '•', isBullet: true, ...PLAIN }
const line = (...runs: object[]) => ({ paraStart: true, runs })
/**
 * A level lowers the size by 4 points, so level 1 has 16. Looks are compared only within a level,
 * hence this difference alone is not told.
 */
const point = (text: string, level = 0) => ({ ...line(BULLET, { text, ...PLAIN, srcFontSizePt: 20 - level * 4 }), level })

test.each([
  [
    'a heading between points',
    [point('Rent'), line({ text: 'Risks', ...HEADING }), line({ text: '', ...HEADING }), point('Tax')],
    [
      { lines: [0, 3], sizePt: 20, color: '#000000', bullet: true },
      { lines: [1], sizePt: 20, color: '#FF0000', bold: true },
    ],
  ],
  ['points whose first word is bold', [line(BULLET, { text: 'Tax', ...HEADING }, { text: ' is due', ...PLAIN }), point('Rent')], []],
  ['points below others', [point('Rent'), point('Due in May', 1), point('Tax')], []],
])('of %s a model hears only what it could not know', (_, lines, told) => {
  expect(toldLooks({ lines } as unknown as TextLayout, 1)).toEqual(told)
})
