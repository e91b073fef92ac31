import { expect, test } from 'vitest'
import type { IrSpan, IrTextBlock } from '../layout'
import { preflightFitBlock } from './fit-block'

/** Every character is as wide as `ems` of its size. */
function fitted(
  text: string,
  { widthPt, size = 10, ems = 0.5, ...more }: { widthPt: number; size?: number; ems?: number } & Partial<IrTextBlock>,
) {
  const span = { text, fontSize: size, fontFamily: 'Any', script: /\p{Script=Han}/u.test(text) ? 'cjk' : 'latin' } as IrSpan
  const block = { kind: 'text', dir: 'ltr', align: 'left', firstLineIndentPt: 0, lines: [{ spans: [span] }], ...more } as IrTextBlock
  preflightFitBlock(block, widthPt, (words, _, sizePt) => words.length * sizePt * ems)
  return [span.fontSize, span.charSpacingPt]
}

test('full lines are tightened, then made smaller, but only so far', () => {
  const line = 'x'.repeat(40)
  for (const [result, expected] of [
    [fitted(line, { widthPt: 201 }), [10, undefined]],
    // Spaces at the end of a line take no room.
    [fitted(`${line}  `, { widthPt: 201 }), [10, undefined]],
    [fitted(line, { widthPt: 198 }), [10, -0.1]],
    [fitted(line, { widthPt: 150, size: 12 }), [10.5, -0.6]],
    [fitted(line, { widthPt: 100, size: 8 }), [7, -0.4]],
    [fitted(line, { widthPt: 198, firstLineIndentPt: 10 }), [10, -0.35]],
    // An ideograph is as wide as its size, whatever the font says.
    [fitted('借地借家法', { widthPt: 49.5, ems: 0 }), [10, -0.15]],
    [fitted('x\tx'.repeat(20), { widthPt: 100 }), [10, undefined]],
    [fitted(line, { widthPt: 100, list: { kind: 'bullet', level: 0, marker: '•' } }), [10, undefined]],
  ] as const) {
    expect(result).toEqual(expected)
  }
})
