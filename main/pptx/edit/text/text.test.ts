/*
 * Runs edit ops on small decks built from XML strings and compares the XML that comes out, or the
 * refusal, with what is wanted. Tables of cases go through one helper, which puts a single text
 * body on a slide, applies one op and returns the paragraphs written. Other tests call the deck
 * helper themselves where several shapes, slides or ops in a row matter, and keep the opened deck
 * when they need to look into its parts. Cases that hand over XML strings start from a deck of
 * their own, so their order does not matter.
 */
import { expect, test } from 'vitest'
import { editDeck } from '../../../../test/fakes/edited-deck'
import { shapeXml } from '../../../../test/fakes/pptx'

/**
 * A shape that is built without an id answers to this one in these tests; those that need a second
 * shape give it an id.
 */
const target = { slide: 0, el: 'e_2' }
const place = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="10" cy="10"/></a:xfrm>'

/** The paragraphs of a shape after an op on it. */
async function textAfter(text: string, op: string, fields: object): Promise<string> {
  // The fields are spread last, so a case could also replace the op or its target.
  const { shapes, refusal } = await editDeck({ slides: [shapeXml({ spPr: place, text })] }, { op, target, ...fields })
  // A refusal comes back as the result, so that tables can mix it with wanted XML. Otherwise the
  // text between the body properties and the end of the body is cut out. This needs body
  // properties that are still empty after the op: with an attribute in them the pattern finds
  // nothing, and the index on null throws.
  return refusal ?? /(?<=<a:bodyPr\/>).*(?=<\/p:txBody>)/.exec(shapes())![0]
}

test('an edited text says in the file what it says on the screen, and keeps what the edit does not name', async () => {
  // Two runs that differ in one thing, the bold label, in a paragraph aligned to the right. A lost
  // alignment, language or weight therefore shows at once in the compared string.
  const FEE =
    '<a:p><a:pPr algn="r"/><a:r><a:rPr lang="pt-PT" b="1"/><a:t>Total:</a:t></a:r><a:r><a:rPr lang="pt-PT"/><a:t> 5 EUR</a:t></a:r></a:p>'
  // Besides splitting and joining, the cases show when a given value is dropped. "strike: false"
  // on a run without a line through it writes nothing, and "underline: true" leaves the double
  // underline alone. A baseline of 25 keeps the old 30, since both raise the text. Level 1 on a
  // margin of 100 with an indent of -100 gives 100 * (1 + 1) = 200. The number "7" stays a slide
  // number because it names its old run and consists of digits; "one" does neither and becomes
  // plain text.
  for (const [text, paragraphs, after] of [
    // Enter behind the bold word.
    [
      FEE,
      [{ runs: [{ text: 'Total:', srcRun: 0 }] }, { srcPara: 0, runs: [{ text: ' 5 EUR', srcRun: 1 }] }],
      '<a:p><a:pPr algn="r"/><a:r><a:rPr lang="pt-PT" b="1"/><a:t>Total:</a:t></a:r></a:p>' +
        '<a:p><a:pPr algn="r"/><a:r><a:rPr lang="pt-PT"/><a:t> 5 EUR</a:t></a:r></a:p>',
    ],
    // Backspace at the beginning of a paragraph.
    [
      `<a:p><a:r><a:rPr/><a:t>Fee. </a:t></a:r></a:p>${FEE}`,
      [
        {
          srcPara: 0,
          runs: [
            { text: 'Fee. ', srcRun: 0 },
            { text: 'Total:', srcPara: 1, srcRun: 0 },
            { text: ' 5 EUR', srcPara: 1, srcRun: 1 },
          ],
        },
      ],
      '<a:p><a:r><a:rPr/><a:t>Fee. </a:t></a:r><a:r><a:rPr lang="pt-PT" b="1"/><a:t>Total:</a:t></a:r>' +
        '<a:r><a:rPr lang="pt-PT"/><a:t> 5 EUR</a:t></a:r></a:p>',
    ],
    ['<a:p><a:r><a:t>secret</a:t></a:r></a:p>', [], '<a:p/>'],
    [
      '<a:p><a:r><a:rPr/><a:t>a</a:t></a:r></a:p>',
      [{ align: 'center', level: 2, runs: [{ text: 'b <c>', bold: true, fontSize: 20, color: '#ff0000', strike: false }] }],
      '<a:p><a:pPr algn="ctr" lvl="2"/><a:r><a:rPr sz="2000" b="1"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:rPr>' +
        '<a:t>b &lt;c&gt;</a:t></a:r></a:p>',
    ],
    // A text that is written anew looks like the words before, and not like an empty run among them.
    [
      '<a:p><a:r><a:rPr sz="1200"/><a:t></a:t></a:r><a:r><a:rPr sz="4000" b="1"/><a:t>The lease</a:t></a:r></a:p>',
      [{ runs: [{ text: 'O arrendamento' }] }],
      '<a:p><a:r><a:rPr sz="4000" b="1"/><a:t>O arrendamento</a:t></a:r></a:p>',
    ],
    // A new run beyond the old ones looks like the first; a slide number that says something else is no number any more.
    [
      '<a:p><a:r><a:rPr i="1"/><a:t>Page </a:t></a:r><a:fld id="{1}" type="slidenum"><a:rPr i="0"/><a:t>1</a:t></a:fld></a:p>',
      [{ runs: [{ text: 'Page ' }, { text: 'one' }, { text: '!' }] }],
      '<a:p><a:r><a:rPr i="1"/><a:t>Page </a:t></a:r><a:r><a:rPr i="0"/><a:t>one</a:t></a:r><a:r><a:rPr i="1"/><a:t>!</a:t></a:r></a:p>',
    ],
    [
      '<a:p><a:fld id="{1}" type="slidenum"><a:rPr/><a:t>‹#›</a:t></a:fld></a:p>',
      [{ runs: [{ text: '7', srcRun: 0 }] }],
      '<a:p><a:fld id="{1}" type="slidenum"><a:rPr/><a:t>7</a:t></a:fld></a:p>',
    ],
    [
      '<a:p><a:pPr marL="100" indent="-100"/><a:r><a:rPr u="dbl" baseline="30000"/><a:t>a</a:t></a:r></a:p>',
      [{ level: 1, bullet: 'char', runs: [{ text: 'a', underline: true, baseline: 25 }] }],
      '<a:p><a:pPr marL="200" indent="-100" lvl="1"><a:buFont typeface="Arial"/><a:buChar char="•"/></a:pPr><a:r><a:rPr u="dbl" baseline="30000"/><a:t>a</a:t></a:r></a:p>',
    ],
  ] as const)
    expect(await textAfter(text, 'setText', { paragraphs })).toBe(after)
})

test('lines that are given anew keep their levels when one is added, left out, changed or moved', async () => {
  // The first character of a line is also its level, so the wanted levels can be checked against
  // the words by eye.
  const line = (text: string): string => `<a:p><a:pPr lvl="${text[0]}"/><a:r><a:rPr/><a:t>${text}</a:t></a:r></a:p>`
  const before = ['0 Rent', '1 Due', '2 May', '0 Costs', '1 Shared']
  for (const [wanted, levels] of [
    [['0 Rent', '1 Due', 'New', '2 May', '0 Costs', '1 Shared'], '011201'],
    [['0 Rent', '0 Costs', '1 Shared', 'New'], '0011'],
    [['0 Rent', '0 Costs', '1 Shared', 'New', 'More'], '00111'],
    [['0 Costs', '1 Shared', '0 Rent', '1 Due', '2 May'], '01012'],
    [['New', '0 Rent', 'Late', '2 May', '0 Costs', '1 Shared'], '001201'],
    [['Renda', 'Vence', 'Maio', 'Custas', 'Partilhadas'], '01201'],
  ] as const) {
    // No paragraph names its source here: a single srcPara among them would switch off the
    // comparison by words for the whole text.
    const paragraphs = wanted.map(text => ({ runs: [{ text }] }))
    const after = await textAfter(before.map(line).join(''), 'setText', { paragraphs })
    // A paragraph whose properties are absent, or do not begin with a level, counts as level 0.
    const found = Array.from(after.matchAll(/<a:p>(?:<a:pPr(?: lvl="(\d)")?)?/g), ([, level = '0']) => level)
    expect(found.join(''), wanted.join()).toBe(levels)
  }
})

test('a line that is given anew as one text has the looks that it had', async () => {
  // Stretches between double asterisks become bold runs: splitting puts them at the odd places.
  // Empty pieces, such as the one before a leading mark, give no run.
  const runs = (text: string): string =>
    text
      .split('**')
      .map((words, at) => (words ? `<a:r><a:rPr${at % 2 ? ' b="1"' : ''}/><a:t>${words}</a:t></a:r>` : ''))
      .join('')
  // Equal beginnings and ends keep their looks, and the middle takes the look that covered most of
  // the replaced letters. For 900 to 950, 13 letters agree in front and 7 behind, so the "5"
  // replaces a bold "0" and is bold. In "Pay now." only the full stop is kept; of the 11 letters
  // replaced, 4 were bold and 7 plain, so the line is plain. With a colon in both texts, the parts
  // before and after it are compared separately, which keeps "Imposto:" bold.
  for (const [before, text, after] of [
    ['**Tax**: due in May', 'Tax: due in June', '**Tax**: due in June'],
    ['**Tax:** due in May', 'Imposto: vence em maio', '**Imposto:** vence em maio'],
    ['**Tax** is due', 'Tax is due', '**Tax** is due'],
    ['The rent is **900** euros', 'The rent is 950 euros', 'The rent is **950** euros'],
    ['The rent is **due** now', 'The rent is due right now', 'The rent is **due** right now'],
    ['**Rent** is due.', 'Pay now.', 'Pay now.'],
    ['**Rent** is due', '', ''],
  ] as const) {
    const changed = await textAfter(`<a:p>${runs(before)}</a:p>`, 'setText', { paragraphs: [{ runs: [{ text }] }] })
    // Turns the runs back into the notation with asterisks, so that result and expectation read
    // alike.
    const found = Array.from(changed.matchAll(/<a:rPr( b="1")?[^>]*\/><a:t>([^<]*)/g), ([, bold, words]) => (bold ? `**${words}**` : words))
    expect(found.join(''), text).toBe(after)
  }
})

test('what no record knows stays with its paragraph', async () => {
  const equation = '<a14:m xmlns:a14="a"><m:oMath xmlns:m="m"/></a14:m>'
  const line = (text: string, more = ''): string => `<a:p><a:r><a:rPr/><a:t>${text}</a:t></a:r>${more}</a:p>`
  // Names both the paragraph and the run it goes on with, so nothing is guessed from the words.
  const kept = (srcPara: number, text: string): object => ({ srcPara, runs: [{ text, srcRun: 0 }] })
  const before = line('First') + line('Second', equation) + line('Third')
  // The equation must follow its paragraph and not its place: it moves up when the first line
  // goes. When its line is split, the first half keeps it and the second gets none, or it would
  // stand there twice.
  for (const [paragraphs, after] of [
    [[kept(1, 'Second'), kept(2, 'Third')], line('Second', equation) + line('Third')],
    [
      [kept(0, 'First'), kept(1, 'Sec'), kept(1, 'ond'), kept(2, 'Third')],
      line('First') + line('Sec', equation) + line('ond') + line('Third'),
    ],
  ] as const)
    expect(await textAfter(before, 'setText', { paragraphs })).toBe(after)
})

test('a line that comes with a click still does when the one above it is deleted', async () => {
  const line = (text: string): string => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`
  // Paragraphs are counted from 0, so this is the second line.
  const items = [{ sourceId: 'e_2', effect: 'fade', trigger: 'onClick', durationMs: 500, delayMs: 0, paragraph: 1 }]
  // The animation has to be set before the text changes, since the second op must carry it along.
  // With the first line gone, the second is paragraph 0, and the range in the timing must say so.
  const { opened } = await editDeck(
    { slides: [shapeXml({ spPr: place, text: line('First') + line('Second') })] },
    { op: 'setAnimations', target: { slide: 0 }, items },
    { op: 'setText', target, paragraphs: [{ srcPara: 1, runs: [{ text: 'Second', srcRun: 0 }] }] },
  )
  expect(opened.deck.slides[0]!.bodySuffix).toContain('<p:pRg st="0" end="0"/>')
})

test('a box with an equation moves, and no edit takes its text or its picture', async () => {
  const picture = '<a:blipFill><a:blip/><a:stretch><a:fillRect/></a:stretch></a:blipFill>'
  const meant = shapeXml({
    spPr: place,
    text: '<a:p><a:r><a:t>Let</a:t></a:r></a:p><a:p><a14:m xmlns:a14="a"><m:t xmlns:m="m">x</m:t></a14:m></a:p>',
  })
  const shown = shapeXml({ id: 9, spPr: place + picture, text: '<a:p><a:r><a:t> </a:t></a:r></a:p>' })
  // The box exists twice: the choice holds the equation, the fallback a picture of it for programs
  // that cannot show it. Changing one alone would make the two disagree.
  const box = `<mc:AlternateContent><mc:Choice xmlns:a14="a" Requires="a14">${meant}</mc:Choice><mc:Fallback>${shown}</mc:Fallback></mc:AlternateContent>`
  for (const [op, fields] of Object.entries({
    setFont: { font: { bold: true } },
    setParagraphFormat: { format: { align: 'center' } },
    setText: { paragraphs: [{ runs: [{ text: 'y' }] }] },
    setFill: { fill: '#FF0000' },
  })) {
    const { shapes, refusal } = await editDeck({ slides: [box] }, { op, target, ...fields })
    // A refusal must also leave the XML untouched, to the letter.
    expect([refusal !== undefined, shapes()]).toEqual([true, box])
  }
  const { shapes } = await editDeck({ slides: [box] }, { op: 'setTransform', target, box: { x: 5, y: 6, cx: 10, cy: 10 } })
  // Two matches, because the choice and the fallback both have to move.
  expect(shapes().match(/x="5" y="6"/g)).toHaveLength(2)
  expect(shapes()).toContain('<m:t xmlns:m="m">x</m:t>')
})

test('text is refused where it cannot be, and in a form that no file could hold', async () => {
  const slides = [
    `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="2" name=""/><p:cNvCxnSpPr/><p:nvPr/></p:nvCxnSpPr><p:spPr>${place}</p:spPr></p:cxnSp>`,
  ]
  // The first four cases are refused for their form although the target is a connector, so the
  // form is checked before the element. Only the last is well formed and gets as far as the
  // connector.
  for (const [paragraphs, refusal] of [
    ['a', 'op "setText" needs "paragraphs": an EditParagraph array.'],
    [[{}], 'op "setText": "paragraphs[0].runs" must be an array.'],
    [[{ runs: [{ text: 1 }] }], 'op "setText": "paragraphs[0].runs[0].text" must be a text.'],
    [[{ runs: [], align: 'middle' }], 'op "setText": "paragraphs[0].align" must be left/center/right/justify.'],
    [[{ runs: [] }], expect.stringMatching(/^op "setText": element "cxn_\w+" is a connector, which cannot hold text\.$/)],
  ] as const)
    expect((await editDeck({ slides }, { op: 'setText', target, paragraphs })).refusal).toEqual(refusal)
})

test('a shape takes its first text in the middle, a text box where text begins', async () => {
  const textBox = shapeXml({ id: 3 }).replace('<p:cNvSpPr/>', '<p:cNvSpPr txBox="1"/>')
  const paragraphs = [{ runs: [{ text: 'a' }] }]
  const { shapes } = await editDeck(
    { slides: [shapeXml({}) + textBox] },
    { op: 'setText', target, paragraphs },
    { op: 'setText', target: { slide: 0, el: 'e_3' }, paragraphs },
  )
  // The pattern stops at the first closing tag, so both bodies are found separately, in the order
  // of the shapes.
  expect(shapes().match(/<p:txBody>.*?<\/p:txBody>/g)).toEqual([
    '<p:txBody><a:bodyPr anchor="ctr"/><a:lstStyle/><a:p><a:pPr algn="ctr"/><a:r><a:rPr/><a:t>a</a:t></a:r></a:p></p:txBody>',
    '<p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr/><a:t>a</a:t></a:r></a:p></p:txBody>',
  ])
})

test('words in a place for charts make it one for anything, since other programs would not show them', async () => {
  // Empty words leave the type of the placeholder alone; it goes only when there is something to
  // show.
  for (const [words, placeholder] of [
    ['Fees', '<p:ph idx="10"/>'],
    ['', '<p:ph type="chart" idx="10"/>'],
  ] as const) {
    const empty = shapeXml({ placeholder: 'type="chart" idx="10"', spPr: place, text: '<a:p/>' })
    const { shapes } = await editDeck({ slides: [empty] }, { op: 'setText', target, paragraphs: [{ runs: [{ text: words }] }] })
    expect(shapes()).toContain(placeholder)
  }
})

test('links come and go with their text, also on layouts', async () => {
  const layout = { shapes: shapeXml({ text: '<a:p><a:r><a:t>a</a:t></a:r></a:p>' }) }
  const linked = { op: 'setText', target: { part: 'ppt/slideLayouts/slideLayout1.xml', el: 'e_2' } }
  const link = { kind: 'url', url: 'https://a.example' }
  const { opened } = await editDeck({ slides: [''], layout }, { ...linked, paragraphs: [{ runs: [{ text: 'a', link }] }] })
  // Reads the relationships anew at each call, as the second edit works on the same opened deck.
  const targets = (): string[] => Array.from(opened.archive.readRels(linked.target.part).values(), ({ target: address }) => address)
  expect(targets()).toContain('https://a.example')
  // Null takes the link away, whereas leaving it out would keep it. The relationship has to go
  // with it.
  await editDeck(opened, { ...linked, paragraphs: [{ runs: [{ text: 'a', link: null }] }] })
  expect(targets()).not.toContain('https://a.example')
})

test('fonts and formats reach every paragraph, and replace what hides them', async () => {
  const bullet = '<a:pPr marL="342900" indent="-342900"><a:buFont typeface="Wingdings"/><a:buChar char="§"/></a:pPr>'
  const run = (rPr: string): string => `<a:r>${rPr}<a:t>a</a:t></a:r>`
  // The size of 9999 is cut to 4000 points, written as 400000 hundredths, and the empty paragraph
  // keeps the look for later text. A number at the default 18 points needs 18 * 1.5 * 12700 =
  // 342900 EMU, just what the old indent offers, so the margins stay. At level 2 a hang of 100
  // gives a left margin of 100 * 3 = 300.
  for (const [text, op, fields, after] of [
    [
      `<a:p>${run('<a:rPr u="dbl"><a:latin typeface="A"/><a:cs typeface="B"/></a:rPr>')}</a:p><a:p/>`,
      'setFont',
      { font: { fontFamily: 'Lato', underline: false, fontSizePt: 9999 } },
      `<a:p>${run('<a:rPr u="none" sz="400000"><a:latin typeface="Lato"/><a:ea typeface="Lato"/><a:cs typeface="Lato"/></a:rPr>')}</a:p>` +
        '<a:p><a:endParaRPr sz="400000" u="none"><a:latin typeface="Lato"/><a:ea typeface="Lato"/><a:cs typeface="Lato"/></a:endParaRPr></a:p>',
    ],
    // A number in a font of symbols would be a picture.
    [
      `<a:p>${bullet}${run('<a:rPr/>')}</a:p>`,
      'setParagraphFormat',
      { format: { bullet: 'number', bulletColor: '#ff0000' } },
      '<a:p><a:pPr marL="342900" indent="-342900"><a:buClr><a:srgbClr val="FF0000"/></a:buClr><a:buAutoNum type="arabicPeriod"/></a:pPr>' +
        `${run('<a:rPr/>')}</a:p>`,
    ],
    [
      `<a:p><a:pPr lvl="2"/>${run('<a:rPr/>')}</a:p>`,
      'setParagraphFormat',
      { format: { bullet: 'char', indentDelta: 9 } },
      'op "setParagraphFormat": "format.indentDelta" must be between -8 and 8.',
    ],
    [
      `<a:p><a:pPr lvl="2"/>${run('<a:rPr/>')}</a:p>`,
      'setParagraphFormat',
      { format: { bullet: 'char', bulletHangEmu: 100, lineSpacingPct: 90 } },
      `<a:p><a:pPr lvl="2" marL="300" indent="-100"><a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:buFont typeface="Arial"/><a:buChar char="•"/></a:pPr>${run('<a:rPr/>')}</a:p>`,
    ],
    [
      `<a:p>${bullet}${run('<a:rPr/>')}</a:p>`,
      'setParagraphFormat',
      { format: { bullet: 'none', align: 'left' } },
      `<a:p><a:pPr marL="0" indent="0" algn="l"><a:buNone/></a:pPr>${run('<a:rPr/>')}</a:p>`,
    ],
    [`<a:p>${run('<a:rPr/>')}</a:p>`, 'setFont', { font: { fontSizePt: 0 } }, 'op "setFont": "font.fontSizePt" must be > 0 (points).'],
  ] as const)
    expect(await textAfter(text, op, fields)).toBe(after)
})

test('find and replace takes letters as they are meant, in shapes, groups and tables, and leaves fields', async () => {
  const text = (words: string): string => `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>`
  const cell = `<a:tc><a:txBody><a:bodyPr/>${text('Deal')}</a:txBody><a:tcPr/></a:tc>`
  // The same word stands in a shape, a field, a group and a table cell, in differing case, so the
  // count tells which of them were reached.
  const slides = [
    shapeXml({ text: `${text('a.b DEAL aaaa straße')}<a:p><a:fld id="{1}" type="slidenum"><a:t>deal</a:t></a:fld></a:p>` }),
    `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="4" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapeXml({ id: 5, text: text('deal') })}</p:grpSp>` +
      '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="6" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
      '<p:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></p:xfrm><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table">' +
      `<a:tbl><a:tblGrid><a:gridCol w="9"/></a:tblGrid><a:tr h="9">${cell}</a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`,
  ]
  const texts = async (fields: object): Promise<unknown> => {
    const { shapes, records, refusal } = await editDeck({ slides }, { op: 'findReplace', ...fields })
    return (
      refusal ?? [records[0]!.after, ...[0, 1].flatMap(index => Array.from(shapes(index).matchAll(/<a:t>([^<]*)/g), ([, word]) => word))]
    )
  }
  // "$&" has a special meaning in the replace method of strings, but must arrive here as typed; it
  // is merely escaped for XML.
  expect(await texts({ find: 'deal', replace: '$&' })).toEqual([
    { count: 3, slideIds: ['s_1', 's_2'] },
    'a.b $&amp; aaaa straße',
    'deal',
    '$&amp;',
    '$&amp;',
  ])
  expect(await texts({ find: 'deal', replace: 'x', matchCase: true })).toEqual([
    { count: 1, slideIds: ['s_2'] },
    'a.b DEAL aaaa straße',
    'deal',
    'x',
    'Deal',
  ])
  // "aaaa" holds the word twice, and the deck has more places to look at, yet one replacement ends
  // the search.
  expect(await texts({ find: 'AA', replace: 'b', firstOnly: true })).toEqual([
    { count: 1, slideIds: ['s_1'] },
    'a.b DEAL baa straße',
    'deal',
    'deal',
    'Deal',
  ])
  // Upper case would turn "ß" into two letters and shift every place after it, so this letter
  // stays as it is while the others are compared without case.
  expect(await texts({ find: 'Aße', replace: '' })).toEqual([{ count: 1, slideIds: ['s_1'] }, 'a.b DEAL aaaa str', 'deal', 'deal', 'Deal'])
  const cut = `<a:p><a:r><a:rPr b="1"/><a:t>For Mar</a:t></a:r><a:r><a:rPr err="1"/><a:t>low</a:t></a:r><a:r><a:t> Shipping, London</a:t></a:r></a:p>`
  const { shapes } = await editDeck(
    { slides: [shapeXml({ text: cut })] },
    { op: 'findReplace', find: 'Marlow Shipping', replace: 'Ardent' },
  )
  // The found words cover letters 4 to 19 of the joined runs. The first run takes the whole
  // replacement, the second is left empty and disappears, and the third keeps what follows.
  expect(Array.from(shapes(0).matchAll(/<a:t>([^<]*)/g), ([, word]) => word)).toEqual(['For Ardent', ', London'])
  const quoted = [shapeXml({ text: '<a:p><a:r><a:t>Marlow’s “Rent”</a:t></a:r></a:p>' })]
  const inMarks = async (find: string): Promise<unknown> =>
    (await editDeck({ slides: quoted }, { op: 'findReplace', find, replace: 'x' })).records?.[0]?.after
  expect(await inMarks('Marlow\'s "Rent"')).toEqual({ count: 1, slideIds: ['s_1'] })
  // A search without letters or digits means exactly that mark, so a straight quote does not find
  // the curly ones, and the op leaves no record.
  expect(await inMarks('"')).toBeUndefined()
  expect(await texts({ find: 'b.a', replace: '' })).toBe('op "findReplace": "b.a" was not found anywhere in the deck.')
})
