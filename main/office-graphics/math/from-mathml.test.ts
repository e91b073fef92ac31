/*
 * Sends LaTeX through temml to MathML, on to office math and back to LaTeX, and compares the
 * result with the spelling expected after that round trip.
 */
import temml from 'temml'
import { expect, test } from 'vitest'
import { mathMLToOmml, ommlToLatex } from '.'

test('a typeset formula means the same as office math', () => {
  // The second text may differ in spelling but not in meaning: `x^2_1` returns as `{x}_{1}^{2}`,
  // with braces added and the subscript first.
  for (const [tex, back] of [
    ['x^2_1 + \\frac{a}{b}', '{x}_{1}^{2}+\\frac{a}{b}'],
    ['\\sum_{i=0}^n i^2', '\\sum_{i=0}^{n} {{i}^{2}}'],
    ['\\int_0^1 x', '\\int_{0}^{1} {x}'],
    ['\\left(\\begin{matrix}a&b\\\\c&d\\end{matrix}\\right)', '\\begin{pmatrix} a & b \\\\ c & d \\end{pmatrix}'],
    ['\\begin{cases}1&x\\\\2&y\\end{cases}', '\\begin{cases} 1 & x \\\\ 2 & y \\end{cases}'],
    ['\\lim_{x\\to 0} \\sin x', '\\lim_{x\\to 0}\\sin x'],
    ['\\hat{a} \\overline{ab} \\sqrt[3]{x} \\sqrt y', '\\hat{a}\\overline{ab}\\sqrt[3]{x}\\sqrt{y}'],
    ['\\text{if } a < b', '\\text{if\u00A0}a<b'],
  ] as const)
    expect(ommlToLatex(mathMLToOmml(temml.renderToString(tex, { displayMode: true }))), tex).toBe(back)
})
