/*
 * Checks what the content of a paragraph becomes when it is read into runs of the model:
 * characters, fields, pictures, links, tracked changes, comments, notes and formats. Small
 * builders write WordprocessingML as strings, which are wrapped in a paragraph, parsed and given
 * to `extractRuns` with a context and options. Most tests walk a table that pairs such a string
 * with the runs expected from it. The tests share only these builders, which hold no state, so
 * each can run alone and in any order. Options decide how much is kept: the same field is plain
 * text in one test and a piece with its XML in another.
 */
import { expect, test } from 'vitest'
import { node, runContext } from '../../../../test/fakes/docx'
import type { DocRun, RunContext, StyleInfo } from '../../model'
import { extractRuns, type RunOptions } from './runs'

/**
 * `data` goes inside the `w:fldChar` itself, since the form data of a field is looked up there, on
 * its begin mark.
 */
const mark = (type: string, data = ''): string => `<w:r><w:fldChar w:fldCharType="${type}">${data}</w:fldChar></w:r>`
const text = (content: string): string => `<w:r><w:t>${content}</w:t></w:r>`
/**
 * Without a result the separate mark is left out too, while an empty string writes the mark with
 * nothing behind it. The result goes in as markup, so it can hold runs, tracked changes or another
 * whole field.
 */
const field = (instruction: string, result?: string, data?: string): string => {
  const shown = result === undefined ? '' : mark('separate') + result
  return `${mark('begin', data)}<w:r><w:instrText xml:space="preserve">${instruction}</w:instrText></w:r>${shown}${mark('end')}`
}
/**
 * A test names only the parts of the context that its cases depend on.
 */
const runsOf = (content: string, context?: Partial<RunContext>, options?: RunOptions): DocRun[] =>
  extractRuns(node(`<w:p>${content}</w:p>`), runContext(context), options)

test('characters of a run', () => {
  // Plain spaces at the ends go unless `xml:space` preserves them, but a no-break space stays, so
  // an ordinary `trim` would be too greedy. Entities are decoded once: `&amp;#65;` must end as
  // `&#65;`, not as the letter A.
  for (const [content, expected] of [
    ['<w:t> a </w:t>', 'a'],
    ['<w:t xml:space="preserve"> a </w:t>', ' a '],
    ['<w:t>\u00a0a &amp;#65;</w:t>', '\u00a0a &#65;'],
    ['<w:t>a</w:t><w:tab/><w:br/><w:br w:type="page"/><w:br w:type="column"/><w:cr/><w:noBreakHyphen/>', 'a\t\n\f\v\n\u2011'],
    ['<w:sym w:font="Wingdings" w:char="F0FC"/><w:sym w:font="MS Gothic" w:char="2612"/>', '\u2713\u2612'],
    ['<w:t>Donau</w:t><w:softHyphen/><w:t>dampf</w:t>', 'Donau\u00addampf'],
    [
      '<mc:AlternateContent><mc:Choice Requires="w16se"><w16se:symEx/></mc:Choice><mc:Fallback><w:t>\u{1F431}</w:t></mc:Fallback></mc:AlternateContent>',
      '\u{1F431}',
    ],
  ] as const) {
    expect(runsOf(`<w:r>${content}</w:r>`)).toEqual([{ text: expected }])
  }
  // A symbol without a known character keeps its private code, which means nothing without its
  // font. So the font stays on the run, and that also keeps it from merging with the "a" before
  // it.
  const unknown = { text: '\uf0c3', font: 'Wingdings', fontAscii: 'Wingdings' }
  expect(runsOf('<w:r><w:t>a</w:t><w:sym w:font="Wingdings" w:char="F0C3"/></w:r>')).toEqual([{ text: 'a' }, unknown])
  // The context gives the default for the whole document; the attribute on a `w:t` overrides it.
  const preserving = { xmlSpacePreserve: true }
  expect(runsOf(text(' a '), preserving)).toEqual([{ text: ' a ' }])
  expect(runsOf('<w:r><w:t xml:space="default"> a </w:t></w:r>', preserving)).toEqual([{ text: 'a' }])
})

test('fields that are shown as text', () => {
  // The result is there but empty, so the box shown can only come from the form data.
  const checkbox = (state: string): string => field(' FORMCHECKBOX ', '', `<w:ffData>${state}</w:ffData>`)
  const link = { href: 'http://a.example', tooltip: 'Tip' }
  // Without a result a reference shows its bookmark and PAGE a single space, so that the run still
  // has text. PAGEREF must not pass for PAGE or REF: its result stays ordinary text. Of the two
  // states of a checkbox `w:checked` wins over `w:default`, so 1 as default and 0 as checked give
  // the empty box.
  for (const [content, expected] of [
    [field(' REF _Ref1 \\h ', text('Table 1')), [{ text: 'Table 1', refField: '_Ref1', refInstr: ' REF _Ref1 \\h ' }]],
    [field('REF "a b"'), [{ text: 'a b', refField: 'a b', refInstr: 'REF "a b"' }]],
    [field('XE "term"'), [{ text: '', xeTerm: 'term' }]],
    [field('XE"term"'), [{ text: '', xeTerm: 'term' }]],
    [field(' PAGE \\* MERGEFORMAT ', text('3')), [{ text: '3', instrField: 'PAGE \\* MERGEFORMAT' }]],
    [field('PAGE'), [{ text: ' ', instrField: 'PAGE' }]],
    [field('PAGEREF x', text('3')), [{ text: '3' }]],
    [field('HYPERLINK "http://a.example" \\o "Tip"', text('a') + text('b')), [{ text: 'ab', link }]],
    [field('HYPERLINK \\l "place"', text('a')), [{ text: 'a' }]],
    [checkbox('<w:checkBox><w:default w:val="1"/></w:checkBox>'), [{ text: '\u2612', instrField: 'FORMCHECKBOX' }]],
    [checkbox('<w:checkBox><w:default w:val="1"/><w:checked w:val="0"/></w:checkBox>'), [{ text: '\u2610', instrField: 'FORMCHECKBOX' }]],
    [checkbox(''), []],
    ['<w:fldSimple w:instr="PAGE"><w:r><w:t>7</w:t></w:r></w:fldSimple>', [{ text: '7' }]],
  ] as const) {
    // Further properties of a run, such as `fldBeginXml`, are let through here, but the number of
    // runs must be exact.
    expect(runsOf(content)).toMatchObject(expected)
  }
  expect(runsOf(checkbox('<w:checkBox/>'))[0]!.fldBeginXml).toContain('<w:ffData><w:checkBox/></w:ffData>')
})

test('no text is lost beside or inside fields', () => {
  // Only the joined text is compared, however it is divided into runs. In the first case the field
  // has no result, so its one space stands between "a" and "b".
  for (const [content, expected] of [
    // One run may hold a whole field, and text around it.
    [
      '<w:r><w:t>a</w:t><w:fldChar w:fldCharType="begin"/><w:instrText>PAGE</w:instrText><w:fldChar w:fldCharType="end"/><w:t>b</w:t></w:r>',
      'a b',
    ],
    // The result of a field inside another belongs to both; its instruction does not.
    [field('QUOTE', text('a') + field('MERGEFIELD x', text('b')) + text('c')), 'abc'],
    // A field may end in a later paragraph, or have begun in an earlier one.
    [mark('begin') + mark('separate') + text('first'), 'first'],
    [text('last') + mark('end') + text('.'), 'last.'],
    [
      '<w:customXml><w:r><w:t>A</w:t></w:r></w:customXml><w:bdo w:val="rtl"><w:r><w:t>B</w:t></w:r></w:bdo><w:dir><w:r><w:t>C</w:t></w:r></w:dir>',
      'ABC',
    ],
  ] as const) {
    expect(
      runsOf(content)
        .map(run => run.text)
        .join(''),
    ).toBe(expected)
  }
  // An update that was tracked: the old result is deleted and the new one inserted. `fieldRuns`
  // leaves deleted runs out as long as others remain, else the text would be "100120".
  const updated = field(
    'REF x',
    `<w:del w:author="A"><w:r><w:delText>100</w:delText></w:r></w:del><w:ins w:author="A">${text('120')}</w:ins>`,
  )
  expect(runsOf(updated)[0]!.text).toBe('120')
})

test('text behind a picture of the same run stays behind it', () => {
  const picture = '<w:drawing><wp:inline><a:blip r:embed="rId1"/></wp:inline></w:drawing>'
  // The run is cut behind the picture, not before it: "a" and the picture share the first run, and
  // "b" gets the second.
  const runs = runsOf(
    `<w:r><w:t>a</w:t>${picture}<w:t>b</w:t></w:r>`,
    { mediaByRid: new Map([['rId1', 'data:,']]) },
    { withPictures: true },
  )
  expect(runs.map(run => [run.text, run.image !== undefined])).toEqual([
    ['a', true],
    ['b', false],
  ])
})

test('links, changes and comments reach the runs they enclose, and only like runs merge', () => {
  const rels = new Map([['rId1', { target: 'http://a.example/', type: 'hyperlink' }]])
  const author = { author: 'A', date: 'D', id: '1' }
  const wrap = (name: string, content: string): string => `<w:${name} w:author="A" w:date="D" w:id="1">${content}</w:${name}>`
  // The relationship id stays only where the address is the bare target; with an anchor added the
  // two would no longer agree. Moved text counts as deleted where it was and inserted where it
  // went. Comment 8 starts but does not end here, and the run does not carry it. The ids are
  // expected as 10, 9 although 9 starts first; `mergeRuns` compares them in order, so a different
  // order would keep like runs apart. A comment with only a reference belongs to the text before
  // it, or at the start to the text behind it.
  for (const [content, expected] of [
    [
      `<w:hyperlink r:id="rId1" w:tooltip="">${text('a')}${text('b')}</w:hyperlink>`,
      [{ text: 'ab', link: { href: 'http://a.example/', rId: 'rId1' } }],
    ],
    [`<w:hyperlink r:id="rId1" w:anchor="x">${text('a')}</w:hyperlink>`, [{ text: 'a', link: { href: 'http://a.example/#x' } }]],
    [`<w:hyperlink w:anchor="x">${text('a')}</w:hyperlink>`, [{ text: 'a', link: { href: '#x', isInside: true } }]],
    [
      text('a') + wrap('ins', text('b') + wrap('del', text('c'))),
      [{ text: 'a' }, { text: 'b', ins: author }, { text: 'c', ins: author, del: author }],
    ],
    [
      wrap('moveFrom', text('a')) + wrap('moveTo', text('b')),
      [
        { text: 'a', del: author },
        { text: 'b', ins: author },
      ],
    ],
    [
      `<w:commentRangeStart w:id="9"/><w:commentRangeStart w:id="8"/><w:commentRangeStart w:id="10"/>${text('a')}<w:commentRangeEnd w:id="9"/><w:commentRangeEnd w:id="10"/>${text('b')}`,
      [{ text: 'a', commentIds: ['10', '9'] }, { text: 'b' }],
    ],
    [`<w:r><w:commentReference w:id="5"/></w:r>${text('a')}`, [{ text: 'a', commentIds: ['5'] }]],
    [`${text('a')}<w:r><w:commentReference w:id="5"/></w:r>${text('b')}`, [{ text: 'a', commentIds: ['5'] }, { text: 'b' }]],
  ] as const) {
    // Compared in full, so a stray link, change or comment id fails the case.
    expect(runsOf(content, { rels, referenceOnlyComments: new Set(['5']) })).toEqual(expected)
  }
})

test('notes, phonetic guides and equations', () => {
  const ruby = '<w:ruby><w:rt><w:r><w:t>guide</w:t></w:r></w:rt><w:rubyBase><w:r><w:t>base</w:t></w:r></w:rubyBase></w:ruby>'
  const omml = '<m:oMath><m:r><m:t>a&lt;b</m:t></m:r></m:oMath>'
  // The key joins the kind and the id of a note. The endnote has no entry and therefore shows an
  // asterisk.
  const noteNumbers = new Map([['footnote:7', 3]])
  const content = `<w:r><w:t>x</w:t><w:footnoteReference w:id="7"/></w:r><w:r><w:endnoteReference w:id="1"/></w:r><w:r>${ruby}</w:r>${omml}`
  expect(runsOf(content, { noteNumbers }, { withFragments: true })).toEqual([
    { text: 'x' },
    { text: '3', noteRef: { kind: 'footnote', id: '7' } },
    { text: '*', noteRef: { kind: 'endnote', id: '1' } },
    { text: 'base', ruby: { rt: 'guide', xml: ruby } },
    { text: 'a<b', math: { omml } },
  ])
  // Without fragments the guide is dropped and its base stays as plain text, while the equation
  // leaves no run at all.
  expect(runsOf(`<w:r>${ruby}</w:r>${omml}`)).toEqual([{ text: 'base' }])
  // A reference with a mark of its own is not cut from the text behind it, so "**" becomes the
  // text of the note's run instead of a number.
  expect(runsOf('<w:r><w:footnoteReference w:customMarkFollows="1" w:id="7"/><w:t>**</w:t></w:r>')).toEqual([
    { text: '**', noteRef: { kind: 'footnote', id: '7', hasOwnMark: true } },
  ])
})

test('the format of a run', () => {
  const style = (styleId: string, display: StyleInfo['display']): [string, StyleInfo] => [
    styleId,
    { styleId, name: styleId, type: 'character', display },
  ]
  const styles = new Map([style('Rtl', { rtl: true, vanish: true }), style('Hyperlink', { vanish: true })])
  const themeFonts = { major: 'M', minor: '', eaLang: 'ja-JP', minorScripts: { Jpan: 'Script font' } }
  const context = { styles, themeFonts, themeColors: { accent1: '112233' } }
  // Right-to-left text takes its look from the complex script properties: with the style `Rtl` the
  // size is 30 from `w:szCs`, not 20 from `w:sz`. Once `w:rtl` is switched off on the run, `w:bCs`
  // no longer makes it bold. A flag set to 0 is kept as false, since it may override a style. In
  // the last case an offset of 50000 is half of full lightness: black becomes 127.5 of 255,
  // rounded to 128, which is 80 in hexadecimal.
  for (const [rPr, expected] of [
    [
      '<w:b/><w:i w:val="0"/><w:u w:val="none"/><w:sz w:val="0"/><w:w w:val="100"/><w:caps w:val="0"/>',
      { bold: true, italic: false, underline: false, caps: 'none' },
    ],
    [
      '<w:u/><w:vanish/><w:specVanish/><w:spacing w:val="-5"/><w:em w:val="none"/><w:highlight w:val="yellow"/>',
      { charSpacingTwips: -5, highlight: 'yellow' },
    ],
    [
      '<w:rStyle w:val="Rtl"/><w:bCs/><w:szCs w:val="30"/><w:sz w:val="20"/>',
      { styleId: 'Rtl', vanish: true, cs: true, bold: true, sizeHalfPoints: 30 },
    ],
    ['<w:rStyle w:val="Rtl"/><w:rtl w:val="0"/><w:vanish w:val="0"/><w:bCs/>', { styleId: 'Rtl', rtl: false }],
    [
      '<w:rStyle w:val="Hyperlink"/><w:color w:val="auto" w:themeColor="accent1"/>',
      { vanish: true, color: '112233', derivedColor: '112233' },
    ],
    ['<w:rFonts w:ascii="A" w:asciiTheme="minorHAnsi" w:hAnsi="H" w:cs="C"/>', { font: 'A', fontAscii: 'A', fontCs: 'C', csFont: 'C' }],
    [
      '<w:rFonts w:asciiTheme="majorHAnsi" w:eastAsiaTheme="minorEastAsia"/>',
      { font: 'Script font', eaSlotEmpty: true, fontAscii: 'M', themeRFonts: { font: 'Script font', fontAscii: 'M' } },
    ],
    [
      '<w:i/><w:rPrChange w:author="A" w:id="1"><w:rPr><w:b/><w:rFonts w:ascii="Old"/></w:rPr></w:rPrChange>',
      { italic: true, rPrChange: { author: 'A', id: '1', old: { bold: true, font: 'Old', fontAscii: 'Old' } } },
    ],
    [
      '<w14:textFill><w14:solidFill><w14:schemeClr w14:val="tx1"><w14:lumOff w14:val="50000"/></w14:schemeClr></w14:solidFill></w14:textFill>',
      { color: '808080', derivedColor: '808080' },
    ],
  ] as const) {
    const [{ rawRPr, ...run } = { text: '' }] = runsOf(`<w:r><w:rPr>${rPr}</w:rPr><w:t>x</w:t></w:r>`, context)
    expect(run).toEqual({ text: 'x', ...expected })
    // The properties must come back letter for letter: `mergeRuns` compares this string to decide
    // whether two runs are alike.
    expect(rawRPr).toBe(`<w:rPr>${rPr}</w:rPr>`)
  }
  // The letter has become the Greek character itself, so the font that gave it that shape goes
  // from the raw properties as well; bold stays.
  const symbols = '<w:r><w:rPr><w:rFonts w:ascii="Symbol"/><w:b/></w:rPr><w:t>a</w:t></w:r>'
  expect(runsOf(symbols)).toEqual([{ text: '\u03b1', bold: true, rawRPr: '<w:rPr><w:b/></w:rPr>' }])
})

test('fields are text, one piece, or marks around what they show', () => {
  const result = text('r')
  const picture = '<w:r><w:drawing><wp:inline/></w:drawing></w:r>'
  const deleted = '<w:del w:author="A"><w:r><w:delText>r</w:delText></w:r></w:del>'
  const ends = mark('end')
  // A run that only marks a field has no text, just the XML of its part of the field.
  const sign = { text: '', fieldXml: expect.stringContaining('fldChar') as string }
  // A picture in the result turns even a known field into two marks, except a link, which can hold
  // it. A change of only part of the result does the same, as does an end mark that lies outside
  // the `w:ins` where the field begins. A simple field has no marks to put around a picture, so it
  // is first rewritten as a complex one.
  for (const [content, expected] of [
    [field('REF x', result), [{ text: 'r', refField: 'x' }]],
    [field('XE "Lease" \\t "See Rent"'), [{ text: '', fieldXml: expect.stringContaining('See Rent') as string }]],
    [field('MERGEFIELD x', result), [{ text: 'r', fieldXml: expect.stringMatching(/begin.*x.*r.*end/) as string }]],
    [field('HYPERLINK "u"', result + picture), [{ text: 'r', link: { href: 'u' } }, { rangeMarkXml: picture }]],
    [field('REF x', result + picture), [sign, { text: 'r' }, { rangeMarkXml: picture }, sign]],
    [field('SEQ x', result + deleted), [sign, { text: 'r' }, { text: 'r', del: { author: 'A' } }, sign]],
    [`<w:ins>${field('SEQ x', result).replace(ends, '')}</w:ins>${ends}`, [sign, { text: 'r', ins: {} }, sign]],
    [`<w:fldSimple w:instr="SEQ x">${result}${picture}</w:fldSimple>`, [sign, { text: 'r' }, { rangeMarkXml: picture }, sign]],
    // A field that began in an earlier paragraph, and one that ends in a later one.
    [text('a') + ends + text('b') + field('TOC', result).replace(ends, ''), [{ text: 'a' }, sign, { text: 'b' }, sign, { text: 'r' }]],
    // What is calculated with is not seen.
    [field(`IF ${field('SEQ y', text('7'))} = 1`, result), [{ text: 'r', fieldXml: expect.any(String) as string }]],
  ] as const) {
    // The content is given as the message too, so that a failure names its case.
    expect(runsOf(content, {}, { withFields: true, withFragments: true }), content).toMatchObject(expected)
  }
})
