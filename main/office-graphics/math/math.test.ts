/*
 * Checks the conversion of office math to MathML and to LaTeX against the same input. Small
 * builders write the office math, and a table pairs each equation with both expected results.
 * Separate tests cover matrix environments, the search for equations inside other markup, and the
 * time that search takes on a hostile length of text. The two targets differ in strictness: MathML
 * is expected even for constructs where LaTeX gives undefined.
 */
import { expect, test } from 'vitest'
import { ommlFragmentsOf, ommlToLatex, ommlToMathML } from '.'
import { xmlParser } from '../xml'

/**
 * The text goes in unescaped, so a caller writes `&lt;` for a less-than sign.
 */
const r = (text: string, properties = '') => `<m:r>${properties && `<m:rPr>${properties}</m:rPr>`}<m:t>${text}</m:t></m:r>`
/**
 * The `p` style marks upright text, which LaTeX receives as a function name or `\text` instead of
 * single characters.
 */
const plain = (text: string) => r(text, '<m:sty m:val="p"/>')
/** `el('f', { num: 'a', den: 'b' }, { type: 'lin' })`; slots that are plain text become runs. */
const el = (name: string, slots: Record<string, string | string[]>, properties: Record<string, string> = {}) => {
  const set = Object.entries(properties).map(([key, value]) => `<m:${key} m:val="${value}"/>`)
  // A list repeats its slot: `{ e: ['x', 'y'] }` gives two `m:e`. A part that starts with `<` is
  // taken as markup, so literal text must not begin with it, and an empty part stays empty instead
  // of becoming a run.
  const content = Object.entries(slots).flatMap(([key, parts]) =>
    [parts].flat().map(part => `<m:${key}>${part === '' || part.startsWith('<') ? part : r(part)}</m:${key}>`),
  )
  // The properties always hold an `m:ctrlPr` with formatting inside, so the cases also show that
  // the converters pass over it.
  return `<m:${name}><m:${name}Pr>${set.join('')}<m:ctrlPr><w:rPr/></m:ctrlPr></m:${name}Pr>${content.join('')}</m:${name}>`
}
const math = (content: string) => `<m:oMath>${content}</m:oMath>`
/**
 * Each string is one row of two cells. The rows begin with `<` and are therefore not wrapped in a
 * run.
 */
const matrix = el('m', {
  mr: ['<m:e><m:r><m:t>a</m:t></m:r></m:e><m:e><m:r><m:t>b</m:t></m:r></m:e>', `<m:e>${r('c')}</m:e><m:e>${r('d')}</m:e>`],
})
/**
 * An equation array has no `m:mr`, which exercises the other way of reading lines in
 * `inEnvironment`.
 */
const lines = el('eqArr', { e: ['x', 'y'] })

/** The converted equation without what every equation is wrapped in, and without rows around a single element. */
const mathml = (content: string) => {
  const xml = ommlToMathML(math(content))
  // The result must be accepted by the parser before its wrapper is cut off by pattern.
  expect(() => xmlParser.parse(xml)).not.toThrow()
  // If the wrapper is missing, this gives undefined, which equals none of the expected texts, so
  // the case fails.
  const inner = /^<math display="block"><mrow>(.*)<\/mrow><\/math>$/s.exec(xml)?.[1]
  // `<mrow><mi>a</mi></mrow>` shrinks to `<mi>a</mi>`, which keeps the table short. An empty
  // `<mrow></mrow>` is kept, as the case with a missing subscript shows, and so is a row around
  // several elements.
  return inner?.replace(/<mrow>(<m[ino]>[^<]*<\/m[ino]>)<\/mrow>/g, '$1')
}

// Undefined in the third place means that LaTeX refuses the equation as a whole. In the last case
// a single foreign run behind a convertible part is enough for that, while MathML merely leaves
// the run out.
test.for([
  // Office math, MathML, LaTeX
  [r('x2+10.5'), '<mi>x</mi><mn>2</mn><mo>+</mo><mn>10.5</mn>', 'x2+10.5'],
  [r('a &lt;\u{1D465}) §'), '<mi>a</mi><mo>&lt;</mo><mi>\u{1D465}</mi><mo stretchy="false">)</mo><mtext>§</mtext>', 'a <\u{1D465}) §'],
  [r('α+β'), '<mi>α</mi><mo>+</mo><mi>β</mi>', '\\alpha +\\beta'],
  [r('≤50%'), '<mo>≤</mo><mn>50</mn><mo>%</mo>', '\\le 50\\%'],
  [r('a\\'), '<mi>a</mi><mtext>\\</mtext>', undefined],
  [plain('if  x'), '<mi>if  x</mi>', '\\text{if x}'],
  [r('sin', '<m:nor m:val="0"/>') + plain(' '), '<mi>sin</mi><mi> </mi>', '\\sin'],
  [plain('{'), '<mi>{</mi>', undefined],
  [el('f', { num: 'a', den: 'b' }), '<mfrac><mi>a</mi><mi>b</mi></mfrac>', '\\frac{a}{b}'],
  [el('f', { num: 'a', den: 'b' }, { type: 'lin' }), '<mfrac bevelled="true"><mi>a</mi><mi>b</mi></mfrac>', undefined],
  [el('sSup', { e: 'x', sup: '2' }), '<msup><mi>x</mi><mn>2</mn></msup>', '{x}^{2}'],
  [el('sSub', { e: 'x' }), '<msub><mi>x</mi><mrow></mrow></msub>', '{x}_{}'],
  [el('sSubSup', { e: 'x', sub: '1', sup: '2' }), '<msubsup><mi>x</mi><mn>1</mn><mn>2</mn></msubsup>', '{x}_{1}^{2}'],
  [el('sPre', { sub: '1', sup: '2', e: 'x' }), '<mmultiscripts><mi>x</mi><mprescripts/><mn>1</mn><mn>2</mn></mmultiscripts>', undefined],
  [el('rad', { deg: '', e: 'x' }, { degHide: 'on' }), '<msqrt><mi>x</mi></msqrt>', '\\sqrt{x}'],
  [el('rad', { e: 'x' }), '<msqrt><mi>x</mi></msqrt>', '\\sqrt{x}'],
  [el('rad', { deg: '3', e: 'x' }, { degHide: 'off' }), '<mroot><mi>x</mi><mn>3</mn></mroot>', '\\sqrt[3]{x}'],
  [
    el('nary', { sub: 'i', sup: 'n', e: 'x' }),
    '<mrow><msubsup><mo stretchy="false">∫</mo><mi>i</mi><mi>n</mi></msubsup><mi>x</mi></mrow>',
    '\\int_{i}^{n} {x}',
  ],
  [
    el('nary', { sub: 'i', sup: 'n', e: 'x' }, { chr: '∑' }),
    '<mrow><munderover><mo stretchy="false">∑</mo><mi>i</mi><mi>n</mi></munderover><mi>x</mi></mrow>',
    '\\sum_{i}^{n} {x}',
  ],
  [
    el('nary', { sub: 'i', sup: '', e: 'x' }, { chr: '∑', supHide: '1' }),
    '<mrow><munder><mo stretchy="false">∑</mo><mi>i</mi></munder><mi>x</mi></mrow>',
    '\\sum_{i} {x}',
  ],
  [
    el('nary', { sub: '', sup: '', e: 'x' }, { chr: '⨁', limLoc: 'subSup', supHide: '1', subHide: '1' }),
    '<mrow><mo stretchy="false">⨁</mo><mi>x</mi></mrow>',
    undefined,
  ],
  [el('func', { fName: plain('sin'), e: 'x' }), '<mrow><mi>sin</mi><mo>\u2061</mo><mi>x</mi></mrow>', '\\sin {x}'],
  [el('func', { fName: plain('sgn'), e: 'x' }), '<mrow><mi>sgn</mi><mo>\u2061</mo><mi>x</mi></mrow>', '\\operatorname{sgn} {x}'],
  [el('func', { fName: '', e: 'x' }), '<mrow><mrow></mrow><mo>\u2061</mo><mi>x</mi></mrow>', undefined],
  [
    el('limLow', { e: plain('lim'), lim: 'x→0' }),
    '<munder><mi>lim</mi><mrow><mi>x</mi><mo>→</mo><mn>0</mn></mrow></munder>',
    '\\lim_{x\\to 0}',
  ],
  [el('limUpp', { e: 'x', lim: 'y' }), '<mover><mi>x</mi><mi>y</mi></mover>', undefined],
  [el('acc', { e: 'x' }), '<mover accent="true"><mi>x</mi><mo>\u0302</mo></mover>', '\\hat{x}'],
  [el('bar', { e: 'x' }, { pos: 'top' }), '<mover><mi>x</mi><mo stretchy="true">\u00AF</mo></mover>', '\\overline{x}'],
  [el('bar', { e: 'x' }), '<munder><mi>x</mi><mo stretchy="true">_</mo></munder>', '\\underline{x}'],
  [el('groupChr', { e: 'x' }, { chr: '\u23DE', pos: 'top' }), '<mover><mi>x</mi><mo stretchy="true">\u23DE</mo></mover>', '\\overbrace{x}'],
  [
    el('d', { e: 'x' }, { begChr: '⟨', endChr: '⟩' }),
    '<mrow><mo stretchy="true">⟨</mo><mi>x</mi><mo stretchy="true">⟩</mo></mrow>',
    '\\left\\langle x \\right\\rangle',
  ],
  [el('d', { e: ['x', 'y'] }, { begChr: '' }), '<mrow><mi>x</mi><mo>|</mo><mi>y</mi><mo stretchy="true">)</mo></mrow>', undefined],
  [
    el('d', { e: el('f', { num: 'n', den: 'k' }, { type: 'noBar' }) }),
    '<mrow><mo stretchy="true">(</mo><mrow><mfrac linethickness="0"><mi>n</mi><mi>k</mi></mfrac></mrow><mo stretchy="true">)</mo></mrow>',
    '\\binom{n}{k}',
  ],
  [
    matrix,
    '<mtable><mtr><mtd><mi>a</mi></mtd><mtd><mi>b</mi></mtd></mtr><mtr><mtd><mi>c</mi></mtd><mtd><mi>d</mi></mtd></mtr></mtable>',
    '\\begin{matrix} a & b \\\\ c & d \\end{matrix}',
  ],
  [lines, '<mtable><mtr><mtd><mi>x</mi></mtd></mtr><mtr><mtd><mi>y</mi></mtd></mtr></mtable>', undefined],
  [el('phant', { e: 'x' }) + '<w:r><w:t>lost</w:t></w:r>', '<mi>x</mi>', undefined],
] as const)('%s', ([omml, expectedMathml, latex]) => {
  // Both conversions start from the same office math, so a case that fails on one line alone
  // points to that converter.
  expect(mathml(omml)).toBe(expectedMathml)
  expect(ommlToLatex(math(omml))).toBe(latex)
})

test('delimiters around a matrix choose its environment', () => {
  // The same matrix without delimiters gives `matrix` in the table above; square brackets around
  // it turn that into `bmatrix` and are not written again.
  expect(ommlToLatex(math(el('d', { e: matrix }, { begChr: '[', endChr: ']' })))).toBe('\\begin{bmatrix} a & b \\\\ c & d \\end{bmatrix}')
  expect(ommlToLatex(math(el('d', { e: lines }, { begChr: '{', endChr: '' })))).toBe('\\begin{cases} x \\\\ y \\end{cases}')
  // With the brace on the closing side the lookup finds no environment, and an equation array has
  // no form outside one.
  expect(ommlToLatex(math(el('d', { e: lines }, { begChr: '', endChr: '{' })))).toBeUndefined()
})

test('equations are found among other text', () => {
  // Four equations, of which two are empty: one closed in its own tag with an attribute, one
  // without. An empty tag must not be taken for a start tag, or it would swallow everything up to
  // the next end tag.
  const two = `<w:p><m:oMathPara>${math(r('x'))}</m:oMathPara><m:oMath w:a="1"/><m:oMath/><m:oMath w:a="1">${r('y')}</m:oMath></w:p>`
  // The fragments keep their exact text, attributes included, and the empty ones are left out.
  expect(ommlFragmentsOf(two)).toEqual([math(r('x')), `<m:oMath w:a="1">${r('y')}</m:oMath>`])
  // MathML gets one `math` element for each equation found, whereas LaTeX takes a single equation
  // and gives nothing for two.
  expect(ommlToMathML(two).match(/<math /g)).toHaveLength(2)
  expect(ommlToLatex(two)).toBeUndefined()
  // The first equation holds a run that never ends. It is dropped, and the sound one after it is
  // still converted.
  expect(ommlToMathML(`${math('<m:r>')}${math(r('y'))}`)).toBe('<math display="block"><mrow><mi>y</mi></mrow></math>')
  // LaTeX tells a text without an equation, undefined, from an empty equation, an empty text.
  // MathML gives an empty text for both.
  expect([ommlToMathML('<w:p/>'), ommlToMathML(math('')), ommlToLatex('<w:p/>'), ommlToLatex(math(''))]).toEqual(['', '', undefined, ''])
})

test('a text full of equations that never end is searched in one pass', () => {
  // Looking for an end tag anew from each of the 300,000 start tags would take time that grows
  // with the square of their number. With no end tag anywhere, there is no fragment to return.
  expect(ommlFragmentsOf('<m:oMath>'.repeat(300_000))).toEqual([])
})
