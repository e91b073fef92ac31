/*
 * Feeds small WordprocessingML fragments through `parseDocx` and compares the blocks that come
 * back. The string helpers nest: `text` makes a run, `paragraph` wraps runs, `row` and `table`
 * build on both, and `drawing` is the frame that `picture`, `shape` and `textbox` fill. `parsed`
 * packs a body together with `MEDIA` into an in-memory file, and `firstBlock` takes the first
 * block of the result. Most tests walk a list of pairs of markup and expected fields. They match
 * with `toMatchObject`, so a pair states only the fields that matter to it and others may be
 * present.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import type { DocBlock, ParagraphBlock, ParsedDocx } from '../../model'
import { parseDocx } from '../parse-docx'

/**
 * The content goes in unescaped, so a caller that needs `<` or `&` in the text has to write the
 * entity, as the `a&lt;b` equation does by hand.
 */
const text = (content: string): string => `<w:r><w:t>${content}</w:t></w:r>`
const paragraph = (content: string): string => `<w:p>${content}</w:p>`
const mark = (type: string): string => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
/**
 * A complex field takes five pieces in a fixed order: begin, instruction, separate, result, end.
 * The result is markup, so a caller passes whole runs such as `text('3')` and not bare words. Each
 * mark sits in a run of its own, which lets a test put the whole field inside `w:del`.
 */
const field = (instruction: string, result = ''): string =>
  `${mark('begin')}<w:r><w:instrText>${instruction}</w:instrText></w:r>${mark('separate')}${result}${mark('end')}`
/**
 * Every cell gets a paragraph around its text, as a `w:tc` needs at least one.
 */
const row = (...cells: string[]): string => `<w:tr>${cells.map(cell => `<w:tc>${paragraph(text(cell))}</w:tc>`).join('')}</w:tr>`
const table = (...rows: string[]): string => `<w:tbl>${rows.join('')}</w:tbl>`

/**
 * The bytes 1, 2, 3 are `AQID` in base64, which is why the expected data URL below can be written
 * out as a constant.
 */
const PNG = Uint8Array.of(1, 2, 3)
const PNG_URL = 'data:image/png;base64,AQID'
/**
 * The relationship `p1` is the one that `picture` embeds by default. Its target is relative to the
 * `word` folder and so leads to `word/media/a.png`. An id without an entry here, such as `lost`,
 * gives a picture that cannot be found.
 */
const MEDIA = {
  'word/media/a.png': PNG,
  'word/_rels/document.xml.rels': '<Relationships><Relationship Id="p1" Type="image" Target="media/a.png"/></Relationships>',
}
/**
 * The extent sets the numbers that later tests expect: 952500 EMU at 9525 to the pixel is 100 px
 * wide, and 12700 EMU is one point high. That is flat enough for a shape without text to count as
 * a rule. The description holds an entity to show that previews are decoded to `A & B`.
 */
const drawing = (content: string, frame = 'inline'): string =>
  `<w:r><w:drawing><wp:${frame}><wp:extent cx="952500" cy="12700"/><wp:docPr id="1" name="N" descr="A &amp; B"/>${content}</wp:${frame}></w:drawing></w:r>`
const picture = (id = 'p1', frame = 'inline'): string =>
  drawing(`<a:graphic><pic:pic><a:blip r:embed="${id}"/></pic:pic></a:graphic>`, frame)
const shape = (content: string): string => drawing(`<a:graphic><wps:wsp><wps:spPr>${content}</wps:spPr></wps:wsp></a:graphic>`)
/**
 * Text boxes are framed as `anchor`, so they float, while pictures and shapes are `inline` unless
 * a test asks otherwise.
 */
const textbox = (content: string): string =>
  drawing(`<wps:wsp><wps:txbx><w:txbxContent>${paragraph(text(content))}</w:txbxContent></wps:txbx></wps:wsp>`, 'anchor')

/**
 * `parts` is spread after `MEDIA`, so a test can add parts or replace one of the defaults by using
 * the same path.
 */
async function parsed(body: string, parts = {}): Promise<ParsedDocx> {
  return parseDocx(await docxBytes(body, { ...MEDIA, ...parts }))
}

/**
 * The assertion `!` relies on the body giving at least one block; an empty body would hand
 * `undefined` to the matcher.
 */
async function firstBlock(body: string): Promise<DocBlock> {
  return (await parsed(body)).blocks[0]!
}

test('each element of the body becomes a block of its kind', async () => {
  // Shared by the `w:ins` and `w:del` cases, so that author and id can be checked on the block's
  // revision.
  const change = 'w:author="A" w:date="" w:id="7"'
  // A wrapper around one paragraph or table takes the type of what it holds, while a wrapper
  // around two stays a passthrough with the joined text `ab`. The table case has rows of two, one
  // and one cells and still reads `3×2`, because the columns are counted in the first row.
  for (const [body, expected] of [
    [paragraph(text('x')), { type: 'paragraph', runs: [{ text: 'x' }] }],
    [table(row('a', 'b'), row('c'), row('d')), { type: 'table', label: 'Table 3×2', previewText: 'a b c d' }],
    ['<w:sectPr/>', { type: 'passthrough', label: 'Section properties', hidden: true }],
    ['<w:bookmarkEnd w:id="1"/>', { label: 'w:bookmarkEnd', invisibleMarker: true }],
    ['<w:br w:type="column"/>', { label: 'w:br', invisibleMarker: true }],
    ['<w:br w:type="page"/>', { label: 'Page break', fieldDisplay: { kind: 'pageBreak' } }],
    [`<w:customXml>${paragraph(text('ACME'))}</w:customXml>`, { type: 'paragraph', runs: [{ text: 'ACME' }] }],
    [`<w:ins ${change}>${table(row('a'))}</w:ins>`, { type: 'table', blockRevision: { kind: 'ins', author: 'A', id: '7' } }],
    [
      `<w:ins ${change}>${paragraph(text('a'))}${paragraph(text('b'))}</w:ins>`,
      { label: 'w:ins', previewText: 'ab', blockRevision: { kind: 'ins' } },
    ],
    [`<w:del ${change}><w:bookmarkStart w:id="1" w:name="x"/></w:del>`, { label: 'w:del', previewText: '' }],
    [paragraph('<w:pPr><w:sectPr/></w:pPr><w:bookmarkStart w:id="1" w:name="x"/>'), { label: 'Section break paragraph' }],
    [paragraph(field('PAGE', text('3'))), { type: 'paragraph', runs: [{ text: '3', instrField: 'PAGE' }] }],
    [
      paragraph(`<w:fldSimple w:instr="PAGE">${text('3')}</w:fldSimple>`),
      { runs: [{ text: '3', fieldXml: expect.any(String) as string }] },
    ],
    [paragraph(field('MERGEFIELD x', text('«x»'))), { runs: [{ text: '«x»', fieldXml: expect.any(String) as string }] }],
    [paragraph(`<w:pPr><w:pStyle w:val="TOC2"/></w:pPr>${text('x')}`), { label: 'TOC entry', styleId: 'TOC2', fieldDisplay: { level: 2 } }],
    // Somebody has to decide about it.
    [
      paragraph(`<w:pPr><w:pStyle w:val="TOC2"/></w:pPr><w:ins w:author="A">${text('x')}</w:ins>`),
      { runs: [{ text: 'x', ins: { author: 'A' } }] },
    ],
    [
      paragraph(
        `${field('HYPERLINK "u"', text('x'))}<w:del>${field('PAGE', '<w:r><w:delText>3</w:delText></w:r>').replaceAll('instrText', 'delInstrText')}</w:del>`,
      ),
      { runs: [{ text: 'x' }, { text: '3', del: {} }] },
    ],
    [
      paragraph(
        `<w:del><w:r><w:delText>see:</w:delText></w:r>${field('HYPERLINK "u"', '<w:r><w:delText>here</w:delText></w:r>')}</w:del>`,
      ).replaceAll('instrText', 'delInstrText'),
      {
        runs: [
          { text: 'see:', del: { author: '' } },
          { text: 'here', del: { author: '' }, link: { href: 'u' } },
        ],
      },
    ],
    [paragraph(`${text('x')}<m:oMath><m:r><m:t>a</m:t></m:r></m:oMath>`), { type: 'paragraph', runs: [{ text: 'x' }, { text: 'a' }] }],
    [
      paragraph(`${text('As follows:')}<m:oMathPara><m:oMath><m:r><m:t>a&lt;b</m:t></m:r></m:oMath></m:oMathPara>`),
      {
        type: 'paragraph',
        runs: [{ text: 'As follows:' }, { text: 'a<b', math: { omml: expect.stringContaining('<m:oMathPara>') as string } }],
      },
    ],
  ] as const) {
    const block = await firstBlock(body)
    // `originalXml` must equal the whole body in every case, wrappers included, since a block
    // stands for all the markup it came from. The body doubles as the failure message, which tells
    // the cases of the loop apart.
    expect(block, body).toMatchObject({ id: 'b0', docxIndex: 0, originalXml: body, ...expected })
  }
})

test('a drawing alone is a picture, a text box, a rule; beside anything else it is a piece of the text', async () => {
  // Repeats a text box in the older markup with other words. If the fallback were read as well,
  // `again` would turn up in the preview beside `inside`.
  const fallback = `<mc:Fallback><w:pict><v:shape><w:txbxContent>${paragraph(text('again'))}</w:txbxContent></v:shape></w:pict></mc:Fallback>`
  // The colour is in lower case on purpose: the expected value is `FF0000`. A width of 12700 EMU
  // is 1.33 px and comes out as 1.
  const line = '<a:ln w="12700"><a:solidFill><a:srgbClr val="ff0000"/></a:solidFill></a:ln>'
  // A height of 1.5pt is 2 px at 96 pixels to 72 points, which is the thickness expected wherever
  // this rule appears.
  const rule = '<w:r><w:pict><v:rect style="height:1.5pt" fillcolor="#a0a0a0" o:hr="t"/></w:pict></w:r>'
  const equation = '<m:oMath><m:r><m:t>a</m:t></m:r></m:oMath>'
  // What decides is whether anything shares the paragraph with the drawing. A section break or a
  // surrounding field leaves the picture alone, but text, even deleted text, a second picture or a
  // list number turns the paragraph into runs. In the `AlternateContent` case `slice(5, -6)` cuts
  // `<w:r>` and `</w:r>` off the text box, so that it can sit inside a choice within another run.
  for (const [content, expected] of [
    [picture(), { type: 'image', label: 'Image', imageDataUrl: PNG_URL, imageWidthPx: 100 }],
    [`<w:pPr><w:sectPr/></w:pPr>${picture()}`, { type: 'image', imageDataUrl: PNG_URL }],
    [field('INCLUDEPICTURE x', picture()), { type: 'image', imageDataUrl: PNG_URL }],
    [text('x') + picture(), { type: 'paragraph', runs: [{ text: 'x' }, { text: '', image: { dataUrl: PNG_URL } }] }],
    [
      `<w:del><w:r><w:delText>x</w:delText></w:r></w:del>${picture()}`,
      { type: 'paragraph', runs: [{ text: 'x', del: {} }, { image: { dataUrl: PNG_URL } }] },
    ],
    [picture() + picture(), { type: 'paragraph', runs: [{ image: { dataUrl: PNG_URL } }, { image: { dataUrl: PNG_URL } }] }],
    [
      `<w:pPr><w:numPr><w:numId w:val="5"/></w:numPr></w:pPr>${picture()}`,
      { type: 'listItem', list: { numId: '5' }, runs: [{ image: { dataUrl: PNG_URL } }] },
    ],
    [picture('lost'), { label: 'Image', brokenImage: true, previewText: 'A & B' }],
    [textbox('inside'), { label: 'Text box', previewText: 'inside', textboxes: [{ paras: [{ runs: [{ text: 'inside' }] }] }] }],
    [
      textbox('one') + text('between') + textbox('two') + picture(),
      {
        runs: [
          { drawing: { textboxes: [{ paras: [{ runs: [{ text: 'one' }] }] }] } },
          { text: 'between' },
          { drawing: { textboxes: [{ paras: [{ runs: [{ text: 'two' }] }] }] } },
          { image: { dataUrl: PNG_URL } },
        ],
      },
    ],
    [
      `<w:r><w:br w:type="page"/></w:r>${rule}`,
      { runs: [{ text: '\f' }, { drawing: { decorative: true, ruleColorHex: 'A0A0A0', ruleThicknessPx: 2 } }] },
    ],
    [
      text('Figure') + picture() + field('SEQ Figure', text('1')) + equation,
      {
        runs: [
          { text: 'Figure' },
          { image: { dataUrl: PNG_URL } },
          { text: '1', fieldXml: expect.any(String) as string },
          { math: expect.anything() as object },
        ],
      },
    ],
    [
      `<w:r><mc:AlternateContent><mc:Choice>${textbox('inside').slice(5, -6)}</mc:Choice>${fallback}</mc:AlternateContent></w:r>`,
      { label: 'Text box', previewText: 'inside' },
    ],
    [shape('<a:noFill/><a:ln><a:noFill/></a:ln>'), { label: 'Drawing object', invisibleMarker: true }],
    [shape(line), { label: 'Drawing object', decorative: true, ruleColorHex: 'FF0000', ruleThicknessPx: 1, ruleWidthPx: 100 }],
    [drawing('<a:graphic/>'), { label: 'Drawing object', decorative: true, ruleWidthPx: 100 }],
    [
      `<w:pPr><w:pStyle w:val="Footer"/></w:pPr><w:r><w:pict><v:oval style="position:absolute;width:30pt;height:30pt"><v:textbox><w:txbxContent>${paragraph(text('7'))}</w:txbxContent></v:textbox></v:oval></w:pict></w:r>`,
      {
        label: 'Drawing object',
        strayStyleId: 'Footer',
        textboxes: [{ prst: 'ellipse', floating: true, paras: [{ runs: [{ text: '7' }] }] }],
      },
    ],
    [rule, { label: 'Drawing object', decorative: true, ruleColorHex: 'A0A0A0', ruleThicknessPx: 2 }],
    ['<w:r><w:object><o:OLEObject ProgID="X.1"/></w:object></w:r>', { label: 'Embedded object', oleProgId: 'X.1' }],
  ] as const) {
    expect(await firstBlock(paragraph(content)), content).toMatchObject(expected)
  }
})

test('the parts of a content control tile its text and share its shell', async () => {
  // Opening and closing markup are kept as separate strings because the expected shells must
  // repeat them to the letter.
  const open = '<w:sdt><w:sdtPr><w:alias w:val="Parties"/></w:sdtPr><w:sdtContent>'
  const close = '</w:sdtContent></w:sdt>'
  const control = `${open}${paragraph(text('a'))}${table(row('b'))}${close}`
  // The first control holds a paragraph and a table and is split into two blocks; the second holds
  // one paragraph and stays whole. With the section properties that makes four blocks, and
  // `docxIndex` runs on from 0 to 3 across them.
  const { blocks, extras, internal } = await parsed(`${control}${open}${paragraph(text('c'))}${close}<w:sectPr/>`)
  expect(blocks).toMatchObject([
    { docxIndex: 0, type: 'paragraph', label: 'Parties', sdtShell: { group: 0, openXml: open, closeXml: '' } },
    { docxIndex: 1, type: 'table', label: 'Table 1×1', sdtShell: { group: 0, openXml: '', closeXml: close } },
    {
      docxIndex: 2,
      type: 'paragraph',
      originalXml: `${open}${paragraph(text('c'))}${close}`,
      sdtShell: { openXml: open, closeXml: close },
    },
    { docxIndex: 3, hidden: true },
  ])
  // Checked apart from the rest because `toMatchObject` does not complain about extra fields. A
  // group number belongs only to parts that share a control.
  expect(blocks[2]!.sdtShell).not.toHaveProperty('group')
  // Cutting the document by the returned offsets must give each block's `originalXml` again, in
  // the same order. This fails if the parts of a control overlap, leave a gap or lose their share
  // of the shell.
  expect(extras.elements.map(({ start, end }) => internal.documentXml.slice(start, end))).toEqual(blocks.map(block => block.originalXml))
})

test('notes count by their place, comments without a range stay with their reference', async () => {
  const note = (id: number): string => `<w:footnote w:id="${id}">${paragraph(text('note'))}</w:footnote>`
  // The body refers to footnote 5 alone. It is the second note in the notes part, so its run reads
  // `2`: neither its id nor its rank among the references decides.
  const { blocks, comments, headingStyleIds } = await parsed(
    paragraph('<w:r><w:footnoteReference w:id="5"/></w:r><w:r><w:commentReference w:id="1"/></w:r>'),
    {
      'word/footnotes.xml': `<w:footnotes>${note(2)}${note(5)}</w:footnotes>`,
      'word/comments.xml': `<w:comments><w:comment w:id="1">${paragraph(text('c'))}</w:comment></w:comments>`,
      'word/styles.xml': '<w:styles><w:style w:type="paragraph" w:styleId="H"><w:name w:val="heading 1"/></w:style></w:styles>',
    },
  )
  // The body has no comment range, so the comment can only be tied to the run through its
  // reference.
  expect(blocks[0]).toMatchObject({ runs: [{ text: '2', noteRef: { kind: 'footnote', id: '5' }, commentIds: ['1'] }] })
  expect(comments).toHaveLength(1)
  // The level comes from the style's name, `heading 1`, as the id `H` says nothing about it.
  expect(headingStyleIds).toEqual(new Map([[1, 'H']]))
})

test('files that are no DOCX say what they are', async () => {
  const { ZipArchive } = await import('../../../files/zip')
  const zip = new ZipArchive()
  // The archive is valid and has an entry, so the rejection is about the main part that it lacks
  // and not about a broken file.
  zip.set('other.txt', '')
  await expect(parseDocx(await zip.write())).rejects.toMatchObject({
    code: 'no-main-part',
    message: 'not a docx: missing word/document.xml',
  })
  // The same archive is written again with one more entry, so the `mimetype` alone changes the
  // error. Its line break must not reach the message.
  zip.set('mimetype', 'application/vnd.oasis.opendocument.text\n')
  await expect(parseDocx(await zip.write())).rejects.toMatchObject({
    code: 'open-document',
    message: 'OpenDocument file (application/vnd.oasis.opendocument.text), not OOXML — save as .docx to open',
  })
})

test('text beside shapes and pictures is there once, and so is each shape', async () => {
  // An older shape that carries its text inside itself; the text may show up in the box only and
  // not again as a run of the paragraph.
  const older = `<w:r><w:pict><v:rect style="width:9pt;height:9pt"><v:textbox><w:txbxContent>${paragraph(text('old'))}</w:txbxContent></v:textbox></v:rect></w:pict></w:r>`
  const rule = '<w:r><w:pict><v:line style="position:absolute" from="0,0" to="9pt,0"/></w:pict></w:r>'
  // The empty string in the last case is the picture's run, which has an image but no text. `box:
  // ` with nothing after it is a line shape without paragraphs.
  for (const [body, expected] of [
    [text('Dear') + older, ['Dear', 'box: old']],
    [text('Dear') + rule, ['Dear', 'box: ']],
    [text('Dear') + picture('p1', 'anchor') + textbox('new'), ['Dear', '', 'box: new']],
  ] as const) {
    const block = await firstBlock(paragraph(body))
    // Reduces each run to one string: its boxes if its drawing has any list of them, else its
    // text. A shape read twice would add an entry, and text read twice would show both with and
    // without the prefix.
    const shown = (block as ParagraphBlock).runs.map(run => {
      const boxes = run.drawing?.textboxes?.map(({ paras }) => `box: ${paras.flatMap(para => para.runs.map(one => one.text)).join()}`)
      return boxes?.join() ?? run.text
    })
    expect(shown).toEqual(expected)
  }
})

test('an embedded object beside text has the size that the document gives it, with or without a picture of it', async () => {
  const object = (content: string): string =>
    `<w:r><w:object><v:shape style="width:72pt;height:36pt">${content}</v:shape><o:OLEObject ProgID="X.1"/></w:object></w:r>`
  // The shape's 72pt by 36pt are 96 by 48 px. With a picture the size belongs to the image,
  // without one to the drawing, where the fields have other names.
  for (const [content, expected] of [
    ['<v:imagedata r:id="p1"/>', { image: { dataUrl: PNG_URL, widthPx: 96, heightPx: 48 } }],
    ['', { drawing: { oleProgId: 'X.1', imageWidthPx: 96, imageHeightPx: 48 } }],
  ] as const) {
    expect(await firstBlock(paragraph(text('See') + object(content)))).toMatchObject({ runs: [{ text: 'See' }, expected] })
  }
})
