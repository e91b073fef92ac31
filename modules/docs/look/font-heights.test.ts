import { expect, test } from 'vitest'
import { lineHeightOf } from './font-heights'

test('lines are as high as word processors make them', () => {
  const none = { typoAscender: null, typoDescender: null, typoLineGap: null, winAscent: null, winDescent: null, useTypoMetrics: false }
  const face = { ...none, unitsPerEm: 1000, hheaAscender: 800, hheaDescender: -200, hheaLineGap: 90 }
  const typo = { typoAscender: 900, typoDescender: -300, typoLineGap: 100 }
  for (const [metrics, height] of [
    [face, 1.09],
    // The room that whole letters need takes the gap, in part or whole.
    [{ ...face, winAscent: 850, winDescent: 200 }, 1.09],
    [{ ...face, winAscent: 950, winDescent: 350 }, 1.3],
    [{ ...face, ...typo, winAscent: 950, winDescent: 350 }, 1.3],
    [{ ...face, ...typo, winAscent: 950, winDescent: 350, useTypoMetrics: true }, 1.3],
    [{ ...face, ...typo, typoLineGap: 0, winAscent: 950, winDescent: 350, useTypoMetrics: true }, 1.2],
  ] as const) {
    expect(lineHeightOf(metrics)).toBeCloseTo(height)
  }
})
