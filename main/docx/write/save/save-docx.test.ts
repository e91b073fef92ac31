/*
 * Builds small packages from XML strings, saves them with saveDocx and compares what comes out,
 * mostly as exact text. Most tests go through `save`, which parses the bytes, hands the visible
 * blocks to the test for reordering, dropping or replacing, saves, and then opens and parses the
 * result again. Tests that look at byte identity, damaged bytes or several saves of the same
 * document call parseDocx and saveDocx themselves. Blocks are picked by their position in the
 * body, where a bookmark or move marker that stands between paragraphs takes a position as well,
 * so changing a test's body shifts the indexes used further down in it.
 */
import { expect, test } from 'vitest'
import { PAGE_MARK } from '../../../../common'
import { docxBytes } from '../../../../test/fakes/docx'
import { buildChartSpaceXml } from '../../../charts/write'
import { ZipArchive } from '../../../files/zip'
import { xmlFault, xmlParser } from '../../../office-graphics/xml'
import type { ParagraphBlock, ParsedDocx } from '../../model'
import { readSections } from '../../read/document-sections'
import { parseDocx } from '../../read/parse-docx'
import { saveDocx, type DocxSaveOptions, type FinalBlock } from '..'

/**
 * `save` keeps just what follows the last slash of a type, so expectations can say "image" or
 * "header" instead of the whole type.
 */
const R = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
/**
 * `rest` is pasted in as raw attribute text and has to bring its own leading space, as in '
 * TargetMode="External"'. Nothing here is escaped either.
 */
const rel = (id: string, type: string, target: string, rest = ''): string =>
  `<Relationship Id="${id}" Type="${R}/${type}" Target="${target}"${rest}/>`
const rels = (...all: string[]): string => `<Relationships>${all.join('')}</Relationships>`
/**
 * The text goes in unescaped, and the tests on faults rely on that: p('R&D') is malformed XML on
 * purpose. Paragraphs that the save generates carry xml:space="preserve" on w:t, so this helper
 * cannot serve as their expected form.
 */
const p = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
/**
 * Many tests return paragraphs alone from `edit` and still find this at the end of the saved body,
 * because the save keeps the last section by itself.
 */
const SECTION = '<w:sectPr><w:pgSz/></w:sectPr>'
const PIXEL = 'iVBORw0KGgo='

/**
 * Everything in here is taken from the saved bytes, `document` included; the parsed original is
 * seen by `edit` alone.
 */
interface Saved {
  zip: ZipArchive
  document: ParsedDocx
  main: string
  text: (path: string) => Promise<string | undefined>
  /**
   * The relationships of the main document as "id type target", in file order. The target is the
   * raw attribute, so an ampersand shows as &amp;amp; in its escaped form, and a package without
   * that part gives an empty list.
   */
  relationships: string[]
  /**
   * Paths that the opened package lacked, in the order of the saved entries. Replaced or removed
   * parts do not show here, so tests check those on their own.
   */
  newPaths: string[]
}

/** Saves with every block unchanged, unless `edit` says otherwise, and reads all XML of the result. */
async function save(
  body: string,
  parts: Record<string, string>,
  options: DocxSaveOptions,
  edit: (blocks: FinalBlock[], document: ParsedDocx) => FinalBlock[] = blocks => blocks,
): Promise<Saved> {
  const bytes = await docxBytes(body, parts)
  const old = await parseDocx(bytes)
  // Hidden blocks are left out before `edit` runs. A position in its list equals the docxIndex
  // just as long as no hidden block stands before it, which holds for bodies whose section comes
  // last.
  const blocks = old.blocks.flatMap((block): FinalBlock[] => (block.hidden ? [] : [{ kind: 'original', docxIndex: block.docxIndex }]))
  // A fixed time keeps the output the same on every run. The options are spread after it, so that
  // a test may set a time of its own.
  const saved = await saveDocx(old, edit(blocks, old), { savedAt: '2024-05-01T12:34:56.789Z', ...options })
  const zip = ZipArchive.open(saved)
  // Every XML part of the result goes through the parser, also those that the test does not look
  // at, so a part that makes it throw fails the test whatever it was written for.
  for (const { path } of zip.entries()) if (/\.(?:xml|rels)$/.test(path)) xmlParser.parse((await zip.text(path))!)
  const relsXml = (await zip.text('word/_rels/document.xml.rels')) ?? ''
  return {
    zip,
    document: await parseDocx(saved),
    main: (await zip.text('word/document.xml'))!,
    // Gives undefined for a path that is not in the saved package, which is why several callers
    // add an exclamation mark.
    text: path => zip.text(path),
    relationships: Array.from(relsXml.matchAll(/Id="(.*?)" Type="[^"]*\/(.*?)" Target="(.*?)"/g), ([, ...fields]) => fields.join(' ')),
    newPaths: zip.entries().flatMap(({ path }) => (ZipArchive.open(bytes).has(path) ? [] : [path])),
  }
}

/**
 * With docxIndex -1 and no original XML, the block belongs to no paragraph of the opened document.
 * `fields` comes last and may replace any of this; the test on bound controls passes the fields of
 * an old block that way. Blocks without an id of their own share 'b'.
 */
const generated = (fields: Partial<ParagraphBlock>): FinalBlock => ({
  kind: 'generated',
  block: { id: 'b', docxIndex: -1, originalXml: '', type: 'paragraph', runs: [], ...fields },
})

test('the number of a new note has the style by which other programs raise it, once and under a free id', async () => {
  // The two styles are crossed on purpose: one has the expected id under a foreign name, the other
  // the expected name, in other case, under a foreign id.
  const style = (id: string, name: string): string => `<w:style w:type="character" w:styleId="${id}"><w:name w:val="${name}"/></w:style>`
  const parts = {
    'word/styles.xml': `<w:styles xmlns:w="W">${style('FootnoteReference', 'My marks')}${style('Fim', 'Endnote Reference')}</w:styles>`,
    'word/_rels/document.xml.rels': rels(rel('rId1', 'styles', 'styles.xml')),
  }
  const note = [generated({ runs: [{ text: 'Note' }] })]
  const { text } = await save(p('a') + SECTION, parts, { stories: { 'footnote:1': note, 'endnote:1': note } })
  const raised = '<w:name w:val="footnote reference"/><w:rPr><w:vertAlign w:val="superscript"/></w:rPr></w:style>'
  const added = `<w:style w:type="character" w:styleId="FootnoteReference1">${raised}`
  // One style is added for two notes. The endnote is served by 'Fim', found by its name whatever
  // the case. No style is named "footnote reference", and the id FootnoteReference is taken by 'My
  // marks', so the new one becomes FootnoteReference1. The rest of the part must stay as it was.
  expect(await text('word/styles.xml')).toBe(parts['word/styles.xml'].replace('</w:styles>', `${added}</w:styles>`))
})

test('notes have their ids in the order of the text, and keep them when nobody has put one between others', async () => {
  const named = (id: number): string => `<w:p><w:r><w:footnoteReference w:id="${id}"/></w:r></w:p>`
  const note = (id: number, text: string): string => `<w:footnote w:id="${id}">${p(text)}</w:footnote>`
  // The ids fall, 7 before 2, so that a save which renumbers without need would be noticed.
  const parts = {
    'word/footnotes.xml': `<w:footnotes xmlns:w="W">${note(7, 'first')}${note(2, 'second')}</w:footnotes>`,
    'word/_rels/document.xml.rels': rels(rel('rId1', 'footnotes', 'footnotes.xml')),
  }
  // Joins the id in each paragraph with the text of the note that has it. A save that changed ids
  // in the body but not in the notes, or the other way round, would pair the wrong texts or give
  // undefined.
  const notes = ({ document }: Saved): (string | undefined)[] =>
    document.blocks.flatMap(({ originalXml }) => {
      const id = /Reference w:id="(\d+)"/.exec(originalXml)?.[1]
      return id === undefined ? [] : `${id} ${document.footnotes.find(found => found.id === id)?.text}`
    })
  const body = named(7) + named(2) + SECTION
  // The added paragraph has no note in it, so the order of the notes is unchanged and 7 stays in
  // front of 2.
  expect(notes(await save(body, parts, {}, blocks => [generated({ runs: [{ text: 'New' }] }), ...blocks]))).toEqual(['7 first', '2 second'])

  // The id '8' ties this run to the story 'footnote:8' for the length of the save; the file may
  // end up with another one.
  const added = generated({ runs: [{ text: '1', noteRef: { kind: 'footnote', id: '8' } }] })
  const stories = { 'footnote:8': [generated({ runs: [{ text: 'new' }] })] }
  const saved = await save(body, parts, { stories }, blocks => [added, ...blocks])
  // The ids 2, 7 and 8 are dealt out again in rising order along the text: the new note comes
  // first and gets 2, 'first' keeps 7, and 'second' moves from 2 to 8.
  expect(notes(saved)).toEqual(['2 new', '7 first', '8 second'])
})

test('no note has the id of a separator, which other programs would show in its place', async () => {
  const separators = '<w:footnote w:type="separator" w:id="0"/><w:footnote w:type="continuationSeparator" w:id="1"/>'
  const parts = {
    'word/footnotes.xml': `<w:footnotes xmlns:w="W">${separators}</w:footnotes>`,
    'word/_rels/document.xml.rels': rels(rel('rId1', 'footnotes', 'footnotes.xml')),
  }
  const named = (id: string): FinalBlock => generated({ runs: [{ text: id, noteRef: { kind: 'footnote', id } }] })
  // 'footnote:1' asks for the very id that the continuation separator has in the part.
  const stories = { 'footnote:1': [generated({ runs: [{ text: 'first' }] })], 'footnote:2': [generated({ runs: [{ text: 'second' }] })] }
  const { main, document, text } = await save(p('a') + SECTION, parts, { stories }, blocks => [named('1'), named('2'), ...blocks])
  const ids = Array.from(main.matchAll(/Reference w:id="(\d+)"/g), ([, id]) => id!)
  expect(await text('word/footnotes.xml')).toContain(separators)
  // Two ids from the body together with 0 and 1 make four different values just if neither note
  // took a separator's id and the two differ from each other. Which numbers they get is left open,
  // so the next check finds the notes by their text.
  expect(new Set([...ids, '0', '1']).size).toBe(4)
  expect(ids.map(id => document.footnotes.find(note => note.id === id)?.text)).toEqual(['first', 'second'])
})

test('a copied drawing gets a number of its own, and that of the first stays', async () => {
  const drawing = (id: number): string =>
    `<w:p><w:r><w:drawing><wp:inline><wp:docPr id="${id}" name="Seal"/></wp:inline></w:drawing></w:r></w:p>`
  const copy: FinalBlock = { kind: 'xml', xml: drawing(7) }
  const ids = ({ main }: Saved): (string | undefined)[] => Array.from(main.matchAll(/<wp:docPr id="(\d+)"/g), ([, id]) => id)
  const both = ids(await save(drawing(7) + SECTION, {}, {}, blocks => [copy, ...blocks, copy]))
  // The list is copy, original, copy. The original in the middle keeps 7 although a copy stands
  // before it, so what counts is where the block comes from and not its place in the text.
  expect([both[1], new Set(both).size]).toEqual(['7', 3])
  // Here the drawing's own paragraph is dropped and a copy comes after the text. Nothing else has
  // the number 7 then, so the copy may keep it.
  expect(ids(await save(drawing(7) + p('a') + SECTION, {}, {}, ([, text]) => [text!, copy]))).toEqual(['7'])
})

test('copied content controls and embedded objects get ids of their own, too', async () => {
  const control = '<w:sdt><w:sdtPr><w:id w:val="-5"/></w:sdtPr><w:sdtContent><w:r><w:t>Name</w:t></w:r></w:sdtContent></w:sdt>'
  // ShapeID names the id of the v:shape next to it. If a copy got a new shape id without this one
  // following, its object would point to the shape of the first.
  const object =
    '<w:r><w:object><v:shape id="_x0000_i7"/><o:OLEObject Type="Embed" ShapeID="_x0000_i7" ObjectID="_1" r:id="rId4"/></w:object></w:r>'
  const xml = `<w:p>${control}${object}</w:p>`
  const { main } = await save(xml + SECTION, {}, {}, blocks => [...blocks, { kind: 'xml', xml }])
  // The first occurrence must come out unchanged, so new ids are given to the copy.
  expect(main).toContain(xml)
  const all = (pattern: RegExp): string[] => Array.from(main.matchAll(pattern), ([, id]) => id!)
  const [controls, shapes, shown, objects] = [
    /<w:id w:val="([^"]*)/g,
    /<v:shape id="([^"]*)/g,
    /ShapeID="([^"]*)/g,
    /ObjectID="([^"]*)/g,
  ].map(all)
  for (const ids of [controls, shapes, objects]) expect(new Set(ids).size).toBe(2)
  // Both lists are in document order, so being equal means that each object names the shape that
  // it stands with.
  expect(shown).toEqual(shapes)
})

test('a control with new words stays bound where its data can take them over', async () => {
  const control = (id: number, xpath: string, text: string): string =>
    `<w:p><w:sdt><w:sdtPr><w:id w:val="${id}"/><w:dataBinding w:xpath="${xpath}" w:storeItemID="{AB}"/><w:text/></w:sdtPr>` +
    `<w:sdtContent><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:sdtContent></w:sdt></w:p>`
  // The first two name the second client, 'Ana', and can be written to. The third names an element
  // that the data does not have, and the fourth one that holds other elements.
  const paths = ['/n:case[1]/n:client[2]', '/n:case[1]/n:client[2]', '/n:case[1]/n:court[1]', '/n:case[1]']
  // The item's id is written {ab} here and {AB} in the binding, so the two must be matched without
  // regard to case.
  const parts = {
    'customXml/item3.xml': '<n:case xmlns:n="n"><n:client>Eva</n:client><n:client>Ana</n:client></n:case>',
    'customXml/itemProps3.xml': '<ds:datastoreItem ds:itemID="{ab}" xmlns:ds="ds"/>',
  }
  // The paragraphs of another one have looks of their own.
  const look = '<w:pPr><w:jc w:val="center"/><w:rPr><w:b/></w:rPr></w:pPr>'
  const title = `<w:sdt><w:sdtPr><w:id w:val="9"/></w:sdtPr><w:sdtContent><w:p>${look}<w:r><w:t>Title</w:t></w:r></w:p></w:sdtContent></w:sdt>`
  const body = paths.map((path, index) => control(index + 1, path, 'Ana')).join('') + title
  // Replaces the words of the paragraphs at `places` and hands on the others as originals, so that
  // a control which nobody touched can be told from one whose new words could not be stored.
  const change = (places: readonly number[]) =>
    save(body + SECTION, parts, {}, (blocks, { blocks: old }) =>
      blocks.map((block, index) => {
        const { runs, ...fields } = old[index] as ParagraphBlock
        return places.includes(index) ? generated({ ...fields, runs: runs.map(run => ({ ...run, text: 'R & C' })) }) : block
      }),
    )
  const { main, text } = await change([0, 1, 2, 3])
  // Both controls that are bound to this element changed to the same words, so the data takes them
  // over, escaped, and the rest of the item stays as it was.
  expect(await text('customXml/item3.xml')).toBe(parts['customXml/item3.xml'].replace('Ana', 'R &amp; C'))
  // The others name nothing, or more than words: other programs would show the old ones.
  expect(Array.from(main.matchAll(/<w:id w:val="(\d)"\/><w:dataBinding/g), ([, id]) => id)).toEqual(['1', '2'])
  // One that is bound to the same data still says something else.
  const { main: half, text: kept } = await change([0])
  // Three of the four bindings are left. The unchanged controls keep theirs, also the two whose
  // paths were of no use above, while the changed one cannot write to data that control 2 still
  // shows as 'Ana'.
  expect(half.match(/<w:dataBinding/g)).toHaveLength(3)
  expect(await kept('customXml/item3.xml')).toBe(parts['customXml/item3.xml'])
})

test('a save that asks for nothing gives the opened bytes back', async () => {
  const bytes = await docxBytes(p('one') + SECTION)
  const document = await parseDocx(bytes)
  const same: FinalBlock[] = [{ kind: 'original', docxIndex: 0 }]
  // Empty lists, empty maps, undefined values, a time alone and hfAllSections without a header all
  // count as no request.
  for (const options of [{}, { savedAt: 'x', hfAllSections: true, sectionHf: [], styleUpserts: [], partXml: {}, section: undefined }]) {
    // toBe compares identity here: the very array that was opened comes back, not a new package
    // with equal content.
    expect(await saveDocx(document, same, options)).toBe(bytes)
  }
  // Null is a request to remove the watermark, other than leaving the option out, so a package is
  // written even where there is none to remove.
  expect(await saveDocx(document, same, { watermark: null })).not.toBe(bytes)
  await expect(saveDocx(document, [{ kind: 'original', docxIndex: 9 }])).rejects.toThrow('invalid docxIndex 9')
})

test('a document that breaks off ends with its last whole paragraph, says so, and is saved as one that others can read', async () => {
  const table = `<w:tbl><w:tr><w:tc>${p('two')}</w:tc><w:tc>${p('three')}</w:tc></w:tr></w:tbl>`
  // Cuts the document inside the word "three", so that it ends in an open text, run, paragraph,
  // cell, row and table.
  const [begun] = (await ZipArchive.open(await docxBytes(p('one') + table + SECTION)).text('word/document.xml'))!.split('ree')
  const { document, main } = await save('', { 'word/document.xml': begun! }, {}, blocks => [{ kind: 'xml', xml: p('new') }, ...blocks])
  // The torn second cell is gone altogether, "two" is the last paragraph kept, and the row, table,
  // body and document around it are closed again.
  expect(main).toMatch(/two<\/w:t><\/w:r><\/w:p><\/w:tc><\/w:tr><\/w:tbl><\/w:body><\/w:document>$/)
  const isCutOff = async (xml: string): Promise<unknown> => (await parseDocx(await docxBytes('', { 'word/document.xml': xml }))).isCutOff
  const whole = (await ZipArchive.open(await docxBytes(p('one'))).text('word/document.xml'))!
  // Missing the last character of the closing tag is enough to count as cut off. The third value
  // is of the saved document, which is whole again and must not carry the flag on.
  expect([await isCutOff(begun!), await isCutOff(whole.trimEnd().slice(0, -1)), document.isCutOff]).toEqual([true, true, undefined])
  // Cut before the first word, there is not one whole paragraph to keep, so parsing rejects
  // instead of giving an empty document.
  await expect(isCutOff(begun!.split('one')[0]!)).rejects.toThrow('no <w:body>')
})

test('faults for which other programs refuse a document are gone with its first save, and lost tags are told', async () => {
  // A bare ampersand, a bare less-than sign before a digit, and a run that closes while its w:t is
  // still open.
  const faulty = `${p('Smith & Sons, 1 < 2')}<w:p><w:r><w:t>torn</w:r></w:p>${p('the end')}`
  // U+0003 may not occur in XML 1.0 at all, not even escaped, so it can only be dropped. The fault
  // sits in the notes to show that other parts are mended as well as the body.
  const notes = `<w:footnotes xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:footnote w:id="1">${p('R&D\u0003')}</w:footnote></w:footnotes>`
  const { zip, document } = await save(faulty, { 'word/footnotes.xml': notes }, {}, blocks => [{ kind: 'xml', xml: p('new') }, ...blocks])
  for (const { path } of zip.entries()) expect(xmlFault((await zip.text(path))!), path).toBe(undefined)
  const texts = document.blocks.map(block => ('runs' in block ? block.runs.map(({ text }) => text).join('') : ''))
  expect([texts, document.isMended]).toEqual([['new', 'Smith & Sons, 1 < 2', 'torn', 'the end'], undefined])
  // The flag tells of tags that were lost, as in the torn run. The bare ampersand below is put
  // right without it, since no structure had to be guessed.
  expect((await parseDocx(await docxBytes(faulty))).isMended).toBe(true)
  expect((await parseDocx(await docxBytes(p('R&D')))).isMended).toBe(undefined)
})

test('a watermark goes into the header that the same save makes', async () => {
  // A section is named by the index of the block that its properties stand in: 0 is the paragraph,
  // 1 is SECTION.
  const { main, text, newPaths } = await save(
    p('one') + SECTION,
    {},
    {
      watermark: 'DRAFT',
      headerReferences: [{ kind: 'header', type: 'default', lastBlockIndex: 1, story: 'header:new' }],
      stories: { 'header:new': [generated({ runs: [{ text: 'Own header' }] })] },
    },
  )
  expect(main.match(/<w:headerReference /g)).toHaveLength(1)
  // One reference and one part: the watermark uses the header that this save creates and must not
  // bring a second one for the same pages.
  expect(newPaths.filter(path => path.startsWith('word/header'))).toEqual(['word/header1.xml'])
  // The s flag lets the dot run over line breaks. The order in the pattern also demands that the
  // watermark stands before the header's own text.
  expect(await text('word/header1.xml')).toMatch(/string="DRAFT".*Own header/s)
})

test('the body is put together from old and new blocks, and its last section stays', async () => {
  // The line breaks after "one" and "two" do not come along when blocks are rearranged, while the
  // space before the section and the break after it stay with the section. The expected string
  // below has just these two.
  const { main } = await save(`${p('one')}\n${p('two')}\n${p('three')} ${SECTION}\n`, {}, {}, ([one, , three]) => [
    generated({
      runs: [{ text: 'own' }],
      sdtShell: { alias: '', tag: '', controlType: 'text', openXml: '<w:sdt><w:sdtContent>', closeXml: '</w:sdtContent></w:sdt>' },
    }),
    one!,
    { kind: 'xml', xml: p('new') },
    { ...three!, revision: { kind: 'ins', author: 'A' } },
  ])
  // An inserted paragraph is marked twice, on its paragraph mark inside w:rPr and around its run.
  // The run alone would leave the paragraph break untracked.
  const inserted =
    '<w:p><w:pPr><w:rPr><w:ins w:id="1" w:author="A"/></w:rPr></w:pPr><w:ins w:id="0" w:author="A"><w:r><w:t>three</w:t></w:r></w:ins></w:p>'
  // The first id of four or more digits is set to 1 before comparing, so the test does not tie
  // itself to the number that the save picks for it.
  expect(/<w:body>(.*)<\/w:body>/s.exec(main)![1]!.replace(/w:id="\d{4,}"/, 'w:id="1"')).toBe(
    `<w:sdt><w:sdtContent><w:p><w:r><w:t xml:space="preserve">own</w:t></w:r></w:p></w:sdtContent></w:sdt>${p('one')}${p('new')}${inserted} ${SECTION}\n`,
  )
})

test('a bookmark that loses its end ends with its paragraph', async () => {
  const start = '<w:bookmarkStart w:id="1" w:name="rent"/>'
  // The start sits inside a hyperlink. The end is still expected after the hyperlink, right before
  // the paragraph closes, which is where withBookmarkEnds inserts it.
  const [end, link] = ['<w:bookmarkEnd w:id="1"/>', `<w:hyperlink>${start}<w:r><w:t>one</w:t></w:r></w:hyperlink>`]
  // The end stands once between the paragraphs and once in a paragraph of its own. Either way it
  // is the second block, which the edit drops.
  for (const between of [end, `<w:p>${end}</w:p>`]) {
    const { main } = await save(`<w:p>${link}</w:p>${between}${p('two')}${SECTION}`, {}, {}, ([one, , two]) => [one!, two!])
    expect(main).toContain(`<w:body><w:p>${link}${end}</w:p>${p('two')}${SECTION}</w:body>`)
  }
})

test('a bookmark goes along with the paragraph that it stands around', async () => {
  const [start, end] = ['<w:bookmarkStart w:id="1" w:name="rent"/>', '<w:bookmarkEnd w:id="1"/>']
  const body = `${p('one')}${start}${p('two')}${end}${p('three')}${SECTION}`
  // The blocks are 0 "one", 1 the start, 2 "two", 3 the end and 4 "three". In the first order the
  // end comes before its start, and a bookmark that ends before it begins marks nothing.
  for (const order of [
    [0, 3, 4, 1, 2],
    // With a copy of its end.
    [0, 3, 4, 1, 2, 3],
  ]) {
    const { main } = await save(body, {}, {}, blocks => order.map(index => blocks[index]!))
    // Strips all tags but the bookmark ones, which leaves words and markers in their order: a
    // single end, behind "two", and nothing between "one" and "three".
    expect(main.replaceAll(/<(?!w:bookmark)[^<>]*>/g, '')).toBe(`onethree${start}two${end}`)
  }
})

test('nothing tells who had moved a text once that is decided', async () => {
  const ends = (kind: string): string[] => [`<w:${kind}RangeStart w:id="1" w:author="Ana" w:name="m"/>`, `<w:${kind}RangeEnd w:id="1"/>`]
  // join puts the moved paragraph between the two range markers. That makes three blocks: 0 the
  // start, 1 the paragraph, 2 the end.
  const moved = ends('moveTo').join(`<w:p><w:moveTo w:id="2" w:author="Ana"><w:r><w:t>one</w:t></w:r></w:moveTo></w:p>`)
  const accepted = generated({ runs: [{ text: 'one' }] })
  // Puts plain text in the place of the moved paragraph, as accepting the move does, and leaves
  // both markers in the list, so that it is the save which has to drop them.
  const decide = (blocks: FinalBlock[]): FinalBlock[] => blocks.with(1, accepted)
  expect((await save(moved + p('two') + SECTION, {}, {}, decide)).main).not.toContain('Ana')
  // Changing the other paragraph decides nothing about the move, so the range and its author stay
  // as they were.
  expect((await save(moved + p('two') + SECTION, {}, {}, blocks => blocks.with(3, accepted))).main).toContain(moved)
})

test('no half of a range is left when the paragraph of the other half goes', async () => {
  for (const name of ['moveFromRange', 'moveToRange', 'perm']) {
    const [start, end] = ['Start', 'End'].map(side => `<w:${name}${side} w:id="1"/>`) as [string, string]
    const body = `<w:p>${start}<w:r><w:t>one</w:t></w:r></w:p><w:p><w:r><w:t>two</w:t></w:r>${end}</w:p>`
    // Keeping the first paragraph leaves a lone start, keeping the second a lone end. What is
    // expected is the bare paragraph, so both kinds of half must go.
    for (const kept of [0, 1]) {
      const { main } = await save(body + SECTION, {}, {}, blocks => [blocks[kept]!])
      expect(main).toContain(`<w:body>${p(['one', 'two'][kept]!)}${SECTION}</w:body>`)
    }
    // With both halves there, nothing may be cut. The empty paragraph is added to make this a real
    // save, as an unchanged list would just give the opened bytes back.
    expect((await save(body + SECTION, {}, {}, blocks => [...blocks, generated({})])).main).toContain(body)
  }
  const { main } = await save(
    `<w:p><w:bookmarkStart w:id="1" w:name="a"/></w:p>${p('two')}<w:bookmarkEnd w:id="1"/>${SECTION}`,
    {},
    {},
    ([, two]) => [two!],
  )
  expect(main).not.toContain('bookmark')
})

test('a content control around several paragraphs stays around what is left of them', async () => {
  const control = (content: string): string => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const [a, b, c] = ['a', 'b', 'c'].map(p) as [string, string, string]
  // The indexes count the paragraphs and not the controls around them. Dropping the first or last
  // paragraph must not take the control's opening or closing along, and with [1, 2] of a nested
  // control both openings have to be there again before "b". Reversed paragraphs lose the control,
  // and one with nothing left inside goes completely.
  const rows: [body: string, kept: number[], expected: string][] = [
    [control(a + b + c), [0, 2], control(a + c)],
    [control(a + b + c), [1, 2], control(b + c)],
    [control(a + b + c), [0, 1], control(a + b)],
    [control(a + b), [1, 0], b + a],
    [control(a + control(b) + c), [0, 2], control(a + c)],
    [control(a + control(b + c)), [0, 1], control(a + control(b))],
    [control(control(a + b) + c), [1, 2], control(control(b) + c)],
    [control(a + b) + c, [2], c],
  ]
  for (const [body, kept, expected] of rows) {
    const { main } = await save(body, {}, {}, blocks => kept.map(index => blocks[index]!))
    expect(main).toContain(`<w:body>${expected}</w:body>`)
  }
})

test('a field over several paragraphs ends with what is left of it, and is text without its beginning', async () => {
  const char = (type: string): string => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const line = (...content: string[]): string => `<w:p>${content.join('')}</w:p>`
  const [begin, separate, end, text] = [char('begin'), char('separate'), char('end'), (words: string) => `<w:r><w:t>${words}</w:t></w:r>`]
  // The first paragraph holds the beginning, the instruction and the separator, the third one the
  // end, so any choice of paragraphs that parts them leaves half a field.
  const first = line(begin, '<w:r><w:instrText>TOC</w:instrText></w:r>', separate, text('a'))
  const body = first + line(text('b')) + line(text('c'), end) + line(text('d'))
  // Without "c", the end moves to the last paragraph kept of the field: "b" in the first row, "a"
  // itself in the second, but not "d", which stood behind it. In the third row the beginning is
  // gone, so the end mark is taken out of its run and the words stay as plain text.
  const rows: [kept: number[], expected: string][] = [
    [[0, 1, 3], first + line(text('b'), end) + line(text('d'))],
    [[0, 3], first.replace('</w:p>', `${end}</w:p>`) + line(text('d'))],
    [[1, 2, 3], line(text('b')) + line(text('c'), '<w:r></w:r>') + line(text('d'))],
  ]
  for (const [kept, expected] of rows) {
    const { main } = await save(body, {}, {}, blocks => kept.map(index => blocks[index]!))
    expect(main).toContain(`<w:body>${expected}</w:body>`)
  }
  // What was damaged before stays as it was.
  const { main } = await save(first + line(text('b')) + line(text('c')), {}, {}, blocks => blocks.slice(0, 2))
  // This field had no end when it was opened either, so none is added, although its last paragraph
  // is dropped.
  expect(main).toContain(`<w:body>${first + line(text('b'))}</w:body>`)
})

test('a package without a body, properties or relationships gets what new content needs', async () => {
  // The body is a self-closing tag, so the save has to open it before anything can go in, and the
  // root declares neither of the prefixes that links and formulas need.
  const main = '<w:document xmlns:w="W"><w:body /></w:document>'
  const { main: saved, relationships } = await save(
    '',
    { 'word/document.xml': main, 'word/_rels/document.xml.rels': '<Relationships/>' },
    { titlePg: true },
    () => [
      generated({
        runs: [
          { text: 'a', link: { href: 'http://x/?a&b' } },
          { text: 'x', math: { omml: '<m:oMath/>' } },
        ],
      }),
      generated({ runs: [{ text: 'b', link: { href: 'http://x/?a&b' } }] }),
    ],
  )
  expect(saved).toMatch(/^<w:document xmlns:m="[^"]*" xmlns:r="[^"]*" xmlns:w="W"><w:body><w:p><w:hyperlink r:id="rId1">/)
  // titlePg needs section properties to stand in, so they are made, after the last paragraph,
  // since w:sectPr has to be the last child of the body.
  expect(saved).toContain('</w:p><w:sectPr><w:titlePg/></w:sectPr></w:body></w:document>')
  // Both runs link to the same address and share one relationship.
  expect(relationships).toEqual(['rId1 hyperlink http://x/?a&amp;b'])
})

const CHART = buildChartSpaceXml({ kind: 'bar', categories: ['a'], series: [{ name: 's', values: [1] }] }, 'rId1')

test('pictures, charts and ink become parts with relationships, types and ids of their own', async () => {
  const image = { mime: 'image/png', base64: PIXEL, widthPx: 1, heightPx: 1 }
  const old = '<w:p><w:r><w:drawing><wp:inline><wp:docPr id="9009"/></wp:inline></w:drawing></w:r></w:p>'
  // The extension is in capitals to show that a type is looked up without regard to case.
  const types = '<Types><Default Extension="PNG" ContentType="image/png"/></Types>'
  const parts = {
    'word/media/qelmar7.jpg': 'x',
    '[Content_Types].xml': types,
    'word/_rels/document.xml.rels': rels(rel('rId12', 'image', 'media/qelmar7.jpg')),
  }
  const { main, relationships, newPaths, text } = await save(
    `<w:p><w:r><w:pict r:id="rId12"/></w:r></w:p>${old}`,
    parts,
    { inks: [{ blockIndex: 0, base64: PIXEL, widthPx: 1, heightPx: 1, offsetXPx: 0, offsetYPx: 0 }] },
    blocks => [
      ...blocks,
      { kind: 'image', image },
      { kind: 'image', image },
      { kind: 'image', image: { ...image, mime: 'image/gif' } },
      { kind: 'image', image: { ...image, mime: 'image/emf' } },
      { kind: 'chart', xml: CHART },
      { kind: 'xml', xml: '<w:p><w:r><w:pict><a:blip xmlns:a="A" r:embed="rId1"/></w:pict></w:r></w:p>', replaceImage: image },
    ],
  )
  // The four pictures count on from 9009, the highest number in the opened document, to 9013. The
  // ink comes first in the list because it is put into block 0.
  expect(Array.from(main.matchAll(/<wp:docPr id="(\d+)"/g), ([, id]) => id)).toEqual([
    '9002',
    '9009',
    '9010',
    '9011',
    '9012',
    '9013',
    '8000',
  ])
  // New ids go on after rId12. The same picture is asked for three times, by two image blocks and
  // by replaceImage, yet has one relationship and one file. File numbers go on from the 7 of the
  // existing picture, whatever its extension: 8, 9, 10.
  expect(relationships).toEqual([
    'rId12 image media/qelmar7.jpg',
    'rId13 theme theme/theme1.xml',
    'rId14 image media/qelmarink1.png',
    'rId15 image media/qelmar8.png',
    'rId16 image media/qelmar9.gif',
    'rId17 image media/qelmar10.emf',
    'rId18 chart charts/chart1.xml',
  ])
  // The block came with rId1, which means nothing in this package, and now names the picture that
  // it was given.
  expect(main).toContain('r:embed="rId15"/></w:pict>')
  expect(newPaths).toEqual([
    'word/media/qelmarink1.png',
    'word/media/qelmar8.png',
    'word/media/qelmar9.gif',
    'word/media/qelmar10.emf',
    'word/charts/chart1.xml',
    'word/charts/_rels/chart1.xml.rels',
    'word/theme/theme1.xml',
    'word/embeddings/workbook1.xlsx',
  ])
  const written = (await text('[Content_Types].xml'))!
  // A second entry that differs in case alone would declare the extension twice, which a package
  // may not do.
  expect(written.match(/Extension="png"/gi)).toHaveLength(1)
  for (const extension of ['gif', 'emf', 'rels']) expect(written).toContain(`Extension="${extension}"`)
  expect(written).toContain('PartName="/word/charts/chart1.xml"')
  // A picture type that the save cannot write makes it reject and name the type, instead of
  // leaving out the picture.
  await expect(save('', {}, {}, () => [{ kind: 'image', image: { ...image, mime: 'image/webp' } }])).rejects.toThrow('image/webp')
})

test('a part with prefixes of its own stays as it is, byte for byte, and is read all the same', async () => {
  const ns = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
  // The prefix x stands for the namespace that is usually bound to w. Code that looks for the text
  // "w:" finds nothing in here, so reading has to go by the namespace.
  const header = `<x:hdr xmlns:x="${ns}"><x:p><x:r><x:t>Lease</x:t></x:r></x:p></x:hdr>`
  const parts = { 'word/header1.xml': header, 'word/_rels/document.xml.rels': rels(rel('rId1', 'header', 'header1.xml')) }
  const body = `${p('old')}<w:sectPr><w:headerReference w:type="default" r:id="rId1"/></w:sectPr>`
  const change = (): FinalBlock[] => [generated({ runs: [{ text: 'new' }] })]
  const { text, document } = await save(body, parts, {}, change)
  // The body did change, so this is a real save, and the header still must not be rewritten with
  // other prefixes.
  expect(await text('word/header1.xml')).toBe(header)
  expect([...document.hfParts.values()].map(part => part.text)).toEqual(['Lease'])
})

test('headers go to the part that the section refers to, or to a new one with its reference', async () => {
  const hdr = (text: string): string => `<w:hdr xmlns:w="W">${p(text)}</w:hdr>`
  const parts = { 'word/header1.xml': hdr('old'), 'word/_rels/document.xml.rels': rels(rel('rId1', 'header', 'header1.xml')) }
  const first = '<w:p><w:pPr><w:sectPr>\n<w:headerReference w:type="default" r:id="rId1"/></w:sectPr></w:pPr></w:p>'
  const middle = '<w:p><w:pPr><w:sectPr/></w:pPr></w:p>'
  // lastBlockIndex names a section by the block that holds its properties: 0 is the first, 1 the
  // middle one and 2 the last.
  const { main, text, document } = await save(first + middle + SECTION, parts, {
    footer: { text: `Page ${PAGE_MARK}` },
    headerFirst: { text: 'First' },
    titlePg: true,
    hfAllSections: true,
    sectionHf: [
      { kind: 'header', lastBlockIndex: 0, hf: { text: 'new' } },
      { kind: 'header', lastBlockIndex: 2, hf: { text: 'last' } },
    ],
  })
  expect(await text('word/header1.xml')).toContain('>new<')
  const references = '<w:footerReference w:type="default" r:id="rId2"/><w:headerReference w:type="first" r:id="rId3"/>'
  const sections = main.match(/<w:sectPr>.*?<\/w:sectPr>/gs)
  // The first section already has a default header, so its new text goes into header1.xml and its
  // properties stay as they are, line break included. The last one has none of its own and gets a
  // new part under rId4, as writing to the inherited header1.xml would change the first section
  // too. References stand before w:pgSz and w:titlePg after it, the order that the schema asks
  // for.
  expect(sections).toEqual([
    '<w:sectPr>\n<w:headerReference w:type="default" r:id="rId1"/></w:sectPr>',
    `<w:sectPr>${references}</w:sectPr>`,
    `<w:sectPr>${references}<w:headerReference w:type="default" r:id="rId4"/><w:pgSz/><w:titlePg/></w:sectPr>`,
  ])
  expect(document.headerFirst?.text).toBe('First')
  expect(document.footerHasPageNumber).toBe(true)
  expect(await text('word/header3.xml')).toContain('>last<')
})

test('a watermark is on every page, whichever header that has, stays when headers are added, and goes from all of them', async () => {
  const parts = {
    'word/header1.xml': `<w:hdr xmlns:w="W">${p('No. 5')}</w:hdr>`,
    'word/header2.xml': `<w:hdr xmlns:w="W">${p('Annex')}</w:hdr>`,
    'word/_rels/document.xml.rels': rels(rel('rId1', 'header', 'header1.xml') + rel('rId2', 'header', 'header2.xml')),
  }
  // The reference has no w:type, and the check on readSections shows that it is then taken for the
  // default header.
  const section = (id: string, more = ''): string => `<w:sectPr><w:headerReference r:id="${id}"/>${more}</w:sectPr>`
  const body = `<w:p><w:pPr>${section('rId1')}</w:pPr></w:p>${section('rId2', '<w:titlePg/>')}`
  const watermarks = ({ hfParts }: ParsedDocx): unknown[] => Array.from(hfParts.values(), ({ text, watermark }) => [text, watermark])
  const marked = await save(body, parts, { watermark: 'DRAFT', evenAndOddHeaders: true })
  // Two of the four headers are new and empty but for the watermark. Without them, first pages and
  // even pages would show none.
  expect(watermarks(marked.document)).toEqual(['No. 5', 'Annex', '', ''].map(text => [text, 'DRAFT']))
  // The new first and even headers are referred to in the first section alone. A section without a
  // reference of some type takes over that of the section before, so the second one needs no more
  // of its own.
  expect(readSections(marked.document).map(({ headers }) => Object.keys(headers).toSorted())).toEqual([
    ['default', 'even', 'first'],
    ['default'],
  ])

  const same: FinalBlock[] = [{ kind: 'original', docxIndex: 0 }]
  // Asks for no watermark. The new header for first pages replaces an inherited one that had it,
  // so the save must put it in or those pages would lose it.
  const own = await saveDocx(marked.document, same, {
    headerReferences: [{ kind: 'header', type: 'first', lastBlockIndex: 1, story: 'header:new' }],
    stories: { 'header:new': [generated({ runs: [{ text: 'Cover' }] })] },
  })
  expect(watermarks(await parseDocx(own))).toContainEqual(['Cover', 'DRAFT'])
  // Starts again from the same parsed document, not from the result above, which works as long as
  // a save leaves the document that it is given unchanged.
  const plain = await parseDocx(await saveDocx(marked.document, same, { watermark: null }))
  // The watermark is gone from all four parts, but the two that were made for it stay as empty
  // headers.
  expect([plain.watermarkText, ...watermarks(plain)]).toEqual([null, ...['No. 5', 'Annex', '', ''].map(text => [text, null])])
  expect((await save(p('one'), {}, { watermark: 'DRAFT' })).document.watermarkText).toBe('DRAFT')
})

test('comments keep their XML, get ids for replies, and leave no markers behind', async () => {
  const comment = (id: string, text: string, attributes = ''): string =>
    `<w:comment w:id="${id}" w:author="A"><w:p${attributes}><w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">${text}</w:t></w:r></w:p></w:comment>`
  const markers = (id: string): string =>
    `<w:commentRangeStart w:id="${id}"/><w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`
  // Comment 7 is in the part and has markers both in the body and in a footnote, but is missing
  // from the list given below, which is how a comment gets deleted.
  const parts = {
    'word/comments.xml': `<w:comments xmlns:w="W">${comment('0', 'one')}${comment('5', 'two')}${comment('7', 'gone')}</w:comments>`,
    'word/footnotes.xml': `<w:footnotes xmlns:w="W">${markers('7')}</w:footnotes>`,
  }
  const { main, text, document } = await save(`<w:p>${markers('0')}${markers('7')}</w:p>`, parts, {
    comments: [
      { id: '0', author: 'A', text: 'one' },
      { id: '5', author: 'A', text: 'TWO', done: true, parentId: '0' },
      { id: '8', author: 'B & C', initials: 'B', text: 'new\nlines' },
    ],
  })
  const written = (await text('word/comments.xml'))!
  // Just the words of comment 5 change. Its bold run stays, so the text is replaced inside the old
  // XML. Both get a paragraph id, because replies name their parent by that and not by the
  // comment's own id.
  expect(written).toContain(comment('0', 'one', ' w14:paraId="10001111"') + comment('5', 'TWO', ' w14:paraId="10002227"'))
  // The range markers of comment 7 go completely, while the run that held its reference stays as
  // an empty one.
  expect(main).toContain(`<w:p>${markers('0')}<w:r></w:r></w:p>`)
  expect(await text('word/footnotes.xml')).not.toContain('w:comment')
  expect(document.comments).toMatchObject([
    { id: '0', text: 'one' },
    { id: '5', text: 'TWO', done: true, parentId: '0' },
    { id: '8', author: 'B & C', text: 'new\nlines' },
  ])
})

test('tracked changes are settled in notes and headers, too', async () => {
  const story = (name: string, content: string): string => `<w:${name}><w:p>${content}</w:p></w:${name}>`
  const changed = `<w:ins w:author="A">${p('new')}</w:ins><w:del w:author="A"><w:r><w:delText>old</w:delText></w:r></w:del>`
  const parts = {
    'word/footnotes.xml': story('footnotes', changed),
    'word/header1.xml': story('hdr', changed),
    'word/_rels/document.xml.rels': rels(rel('rId1', 'header', 'header1.xml'), rel('rId2', 'footnotes', 'footnotes.xml')),
  }
  const body = `${p('a')}<w:sectPr><w:headerReference w:type="default" r:id="rId1"/></w:sectPr>`
  const { text } = await save(body, parts, { settledRevisions: 'accepted' })
  // Accepting takes away the w:ins tags and keeps what they stood around, and removes w:del with
  // its content. Nothing else in either part may differ.
  expect([await text('word/footnotes.xml'), await text('word/header1.xml')]).toEqual([story('footnotes', p('new')), story('hdr', p('new'))])
})

test('lists, styles, notes, sources, theme and settings get parts where the package has none', async () => {
  const options: DocxSaveOptions = {
    numbering: {
      newDefs: [{ numId: '100', kind: 'ordered', levels: [{ numFmt: 'lowerRoman', lvlText: '(%1)', indentLeft: 500, start: 3 }] }],
      restartNums: [{ numId: '101', abstractNumId: '1', startOverrides: { 1: 7, 0: 2 } }],
    },
    styleUpserts: [{ styleId: 'Own', name: 'Own', type: 'paragraph', rPr: { bold: true } }],
    footnotes: [{ id: '1', text: 'Note' }],
    endnotes: [{ id: '2', text: 'End' }],
    sources: [{ tag: 'T', type: 'Book', author: 'A', title: 'B', year: '2020' }],
    themeColors: { accent1: '123456' },
    pageColor: 'ABCDEF',
    protection: { edit: 'readOnly', enforced: true, hash: 'H', salt: 'S' },
    writeProtection: { recommended: true },
    evenAndOddHeaders: true,
    section: {
      pageWidth: 5,
      pageHeight: 6,
      orientation: 'landscape',
      marginTop: 1,
      marginRight: 1,
      marginBottom: 1,
      marginLeft: 1,
      columns: 1,
    },
    sectionStartType: 'continuous',
    pgNumType: { start: 4 },
  }
  const { document, main, newPaths, relationships, text } = await save(p('a') + SECTION, {}, options)
  expect(newPaths).toEqual([
    'word/_rels/document.xml.rels',
    'word/numbering.xml',
    'word/styles.xml',
    'word/settings.xml',
    'word/footnotes.xml',
    'word/endnotes.xml',
    'customXml/item1.xml',
    'customXml/itemProps1.xml',
    'customXml/_rels/item1.xml.rels',
    'word/theme/theme1.xml',
  ])
  // Cuts off the ids, so that the test holds on to the order and targets but not to the numbering.
  expect(relationships.map(fields => fields.split(' ').slice(1).join(' '))).toEqual([
    'numbering numbering.xml',
    'styles styles.xml',
    'footnotes footnotes.xml',
    'endnotes endnotes.xml',
    'customXml ../customXml/item1.xml',
    'theme theme/theme1.xml',
    'settings settings.xml',
  ])
  expect(document).toMatchObject({
    footnotes: [{ text: 'Note' }],
    endnotes: [{ text: 'End' }],
    sources: options.sources,
    evenAndOddHeaders: true,
  })
  expect(document).toMatchObject({
    protection: options.protection,
    writeProtection: options.writeProtection,
    themeColors: { accent1: '123456' },
  })
  expect(document.numbering.get('100')).toMatchObject({
    abstractNumId: '2',
    levels: new Map([[0, { numFmt: 'lowerRoman', lvlText: '(%1)', start: 3, indentLeft: 500 }]]),
  })
  expect(document.numbering.get('101')?.startOverrides).toEqual(
    new Map([
      [0, 2],
      [1, 7],
    ]),
  )
  expect(document.styles.get('Own')?.display).toMatchObject({ bold: true })
  // The page colour is a child of the document and has to stand before the body.
  expect(main).toMatch(/<w:document [^>]*><w:background w:color="ABCDEF"\/><w:body>/)
  expect(main).toContain('<w:sectPr><w:type w:val="continuous"/><w:pgSz w:w="5" w:h="6" w:orient="landscape"/><w:pgMar ')
  // The settings have a fixed order in the schema, which the pattern follows.
  // w:displayBackgroundShape is there because of pageColor: without it, Word keeps the colour in
  // the file but does not show it.
  expect(await text('word/settings.xml')).toMatch(
    /<w:writeProtection .*<w:displayBackgroundShape\/><w:documentProtection .*<w:evenAndOddHeaders\/>/,
  )
  // The slice takes the five parts under word/ from numbering to endnotes and leaves out the
  // relationships, which come first in the list.
  for (const path of newPaths.slice(1, 6)) expect(await text('[Content_Types].xml')).toContain(`PartName="/${path}"`)
})

test('a part that the document was not related to is, once it is used', async () => {
  const parts = {
    '[Content_Types].xml': '<Types><Default Extension="xml" ContentType="application/xml"/></Types>',
    'word/comments.xml': '<w:comments xmlns:w="W"/>',
    'word/numbering.xml': '<w:numbering xmlns:w="W"></w:numbering>',
    'word/_rels/document.xml.rels': rels(rel('rId1', 'numbering', '/word/numbering.xml')),
  }
  const { relationships, text } = await save(p('a'), parts, {
    comments: [{ id: '0', author: 'A', text: 'one' }],
    numbering: { newDefs: [{ numId: '1', kind: 'bullet' }] },
  })
  // An absolute target and a relative one may name the same part, so numbering gets no second
  // relationship. The comments were in the package but neither related nor typed, and need both
  // before other programs find them.
  expect(relationships).toEqual(['rId1 numbering /word/numbering.xml', 'rId2 comments comments.xml'])
  expect(await text('[Content_Types].xml')).toContain('PartName="/word/comments.xml"')
})

test('paragraphs with a tracked change around them keep it, whatever else is saved', async () => {
  const body = `<w:ins w:author="A">${p('new')}${p('more')}</w:ins><w:del w:author="A">${p('old')}</w:del>${p('a')}`
  const { main } = await save(body, {}, { sectionStartType: 'continuous' })
  // Picks opening tags that are not self-closing, which leaves out the marks on paragraph ends,
  // and cuts off their attributes. The one w:ins around two paragraphs has become one inside each
  // of them, and the deleted words stand in w:delText.
  expect(main.match(/<w:(?:ins|del) [^<>]*[^/]>|<w:t>\w+|<w:delText>\w+/g)?.map(tag => tag.replace(/ .*/, ''))).toEqual([
    '<w:ins',
    '<w:t>new',
    '<w:ins',
    '<w:t>more',
    '<w:del',
    '<w:delText>old',
    '<w:t>a',
  ])
})

test('what nothing refers to any more goes with the parts that only it needed', async () => {
  const parts = {
    '[Content_Types].xml': '<Types><Override PartName="/word/charts/chart1.xml"/><Override PartName="/word/media/a.png"/></Types>',
    'word/_rels/document.xml.rels': rels(
      rel('rId1', 'image', 'media/a.png'),
      rel('rId2', 'image', 'media/shared.png'),
      rel('rId3', 'chart', 'charts/chart1.xml'),
      rel('rId4', 'hyperlink', 'http://x', ' TargetMode="External"'),
      rel('rId5', 'header', 'header1.xml'),
      rel('rId6', 'diagramData', 'diagrams/data1.xml'),
      rel('rId7', 'diagramDrawing', 'diagrams/drawing1.xml'),
      rel('rId8', 'image', 'media/older.png'),
      // Nobody knows what the program that left it there wants with it.
      rel('rId9', 'image', 'media/unused.png'),
    ),
    'word/media/a.png': 'a',
    'word/media/shared.png': 'b',
    'word/media/older.png': 'c',
    'word/media/unused.png': 'e',
    'word/charts/chart1.xml': '<c/>',
    'word/charts/_rels/chart1.xml.rels': rels(
      rel('rId1', 'package', '../embeddings/book.xlsx'),
      rel('rId2', 'image', '../media/shared.png'),
    ),
    'word/embeddings/book.xlsx': 'd',
    'word/header1.xml': '<w:hdr/>',
    'word/_rels/header1.xml.rels': rels(rel('rId1', 'image', 'media/shared.png')),
    'word/diagrams/data1.xml': '<dgm:dataModel><dsp:dataModelExt relId="rId7"/></dgm:dataModel>',
    'word/diagrams/drawing1.xml': '<dsp:drawing/>',
  }
  // The second paragraph is the only user of rId1 to rId4 in the body, and the edit drops it.
  const gone = [1, 2, 3, 4].map(id => `<v:x r:id="rId${id}"/>`).join('')
  const { relationships, zip, text } = await save(
    `<w:p><w:r><w:pict><dgm:relIds r:dm="rId6"/><v:x o:relid="rId8"/></w:pict></w:r></w:p><w:p><w:r><w:pict>${gone}</w:pict></w:r></w:p>`,
    parts,
    {},
    blocks => blocks.slice(0, 1),
  )
  // What goes is what was referred to before and no longer is. rId5 and rId9 were not named in the
  // body to begin with, so they stay, and rId7 stays because data1.xml, which is still in use,
  // names it in relId.
  expect(relationships.map(fields => fields.split(' ')[0])).toEqual(['rId5', 'rId6', 'rId7', 'rId8', 'rId9'])
  const paths = zip.entries().map(entry => entry.path)
  for (const path of ['word/media/a.png', 'word/charts/chart1.xml', 'word/charts/_rels/chart1.xml.rels', 'word/embeddings/book.xlsx'])
    expect(paths).not.toContain(path)
  // rId2 is gone, but shared.png is still needed by the header's own relationships. The workbook
  // had just the chart to need it and goes along with it.
  for (const path of ['word/media/shared.png', 'word/media/older.png', 'word/media/unused.png', 'word/diagrams/drawing1.xml'])
    expect(paths).toContain(path)
  expect(await text('[Content_Types].xml')).toBe('<Types></Types>')
})

test('names of people go when the document asks for it, texts and dates stay', async () => {
  const people = '<w15:people xmlns:w15="http://schemas.microsoft.com/office/word/2012/wordml">'
  const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  const core = (name: string, revision: number, time: string): string =>
    '<cp:coreProperties xmlns:cp="http://schemas.openxmlformats.org/package/2006/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/">' +
    `<dc:creator>${name}</dc:creator><cp:revision>${revision}</cp:revision><dcterms:modified x="1">${time}</dcterms:modified></cp:coreProperties>`
  // The name is spread over places of different kinds: attributes in both sorts of quotes, a path
  // to a template, the list of people, two parts with core properties, and custom data.
  const parts = {
    'word/settings.xml': `<w:settings ${W}><w:removePersonalInformation/><w:attachedTemplate r:id="rId1"/></w:settings>`,
    'word/_rels/settings.xml.rels': rels(rel('rId1', 'attachedTemplate', 'file:///C:/Users/Ann/Letter.dotm')),
    'word/people.xml': `${people}<w15:person w15:author="Ann"><w15:presenceInfo/></w15:person></w15:people>`,
    'docProps/core.xml': core('Ann', 41, '2020'),
    'package/services/metadata/core-properties/1.psmdcp': core('Ann', 1, '2020'),
    'word/comments.xml': `<w:comments ${W}><w:comment w:id="1" w:author='Ann' w:initials="AB" w:date="D"><w:p/></w:comment></w:comments>`,
    'customXml/item1.xml': `<x ${W} author="Ann"/>`,
  }
  const body = `<w:p><w:ins w:id="1" w:author="Ann" w:date="D"><w:r><w:t>author="Ann"</w:t></w:r></w:ins></w:p>`
  const { main, text, zip } = await save(body, parts, {})
  // The visible text author="Ann" looks just like the attribute and must survive, so the
  // replacement may touch tags alone.
  expect(main).toContain(body.replace('w:author="Ann"', 'w:author="Author"'))
  expect(await text('word/comments.xml')).toContain(`w:author='Author' w:initials="A" w:date="D"`)
  expect(await text('word/people.xml')).toBe(`${people}</w15:people>`)
  // The creator is emptied, the revision goes up by one from 41, and the time is the fixed one
  // from `save` without its milliseconds. The attribute on dcterms:modified stays.
  expect(await text('docProps/core.xml')).toBe(core('', 42, '2024-05-01T12:34:56Z'))
  // What the user has written.
  const texts = await Promise.all(zip.entries().map(async ({ path }) => [path, await text(path)] as const))
  // Searching the whole package also covers the second core properties part and the template's
  // path. Custom data is left alone, as it is content and not a trace of who edited.
  expect(texts.flatMap(([path, content]) => (content?.includes('Ann') ? path : []))).toEqual(['word/document.xml', 'customXml/item1.xml'])
  expect(await text('word/settings.xml')).toBe(`<w:settings ${W}><w:removePersonalInformation/></w:settings>`)
  // An explicit false wins over the setting in the document: names stay, and the setting itself is
  // taken out so that other programs do not remove them later.
  const kept = await save(body, parts, { removePersonalInfo: false })
  expect([kept.main.includes('w:author="Ann"'), await kept.text('word/settings.xml')]).toEqual([
    true,
    parts['word/settings.xml'].replace('<w:removePersonalInformation/>', ''),
  ])
})

test('given parts replace those that the save does not write itself', async () => {
  const relsPath = 'word/_rels/document.xml.rels'
  const parts = { 'word/webSettings.xml': '<a/>', 'word/media/a.bin': 'x', [relsPath]: rels() }
  // Just webSettings.xml is there and not written by the save, so it alone is replaced. The
  // document and its relationships are the save's own work, and word/none.xml does not exist, so
  // these three are passed over.
  const { main, text, newPaths, relationships } = await save(p('a'), parts, {
    evenAndOddHeaders: true,
    partXml: {
      'word/webSettings.xml': '<b/>',
      'word/document.xml': '<c/>',
      'word/none.xml': '<d/>',
      [relsPath]: rels(rel('rId1', 'image', 'x')),
    },
    partBinary: { 'word/media/a.bin': 'eHk=' },
  })
  // partBinary is base64, and 'eHk=' stands for the bytes of "xy". settings.xml is the one new
  // path, made for evenAndOddHeaders.
  expect([await text('word/webSettings.xml'), await text('word/media/a.bin'), newPaths]).toEqual(['<b/>', 'xy', ['word/settings.xml']])
  expect(main).toContain(p('a'))
  expect(relationships).toEqual(['rId1 settings settings.xml'])
})

test('a damaged picture costs nobody the text, and is saved as far as it is there', async () => {
  const picture = '<w:p><w:r><w:drawing><a:blip r:embed="p1"/></w:drawing></w:r></w:p>'
  const bytes = await docxBytes(`${p('Rent')}${picture}${SECTION}`, {
    'word/_rels/document.xml.rels': rels(rel('p1', 'image', 'media/image1.png')),
    'word/media/image1.png': 'a picture',
    'word/media/image2.png': 'a picture that is not shown',
  })
  // Writes into the package itself, since `packed` is a view of `bytes`: the first letter of both
  // pictures becomes a zero byte, and their checksums no longer fit. This has to happen before
  // parseDocx reads the bytes.
  for (const { path, packed } of ZipArchive.open(bytes).entries()) if (path.endsWith('.png')) (packed as Uint8Array).set([0])
  const document = await parseDocx(bytes)
  // image2.png is just as damaged, but no block shows it, so it is not reported.
  expect(document).toMatchObject({
    damagedPictures: ['word/media/image1.png'],
    blocks: [{ runs: [{ text: 'Rent' }] }, { type: 'image' }, {}],
  })
  const [, second] = document.blocks
  const saved = await saveDocx(document, [generated({ runs: [{ text: 'Deposit' }] }), { kind: 'original', docxIndex: second!.docxIndex }])
  const texts = ['image1', 'image2'].map(name => ZipArchive.open(saved).text(`word/media/${name}.png`))
  // Both pictures are written with the bytes that are there, zero byte included, and not dropped
  // or emptied.
  expect(await Promise.all(texts)).toEqual(['\0 picture', '\0 picture that is not shown'])
  // The new package has checksums that fit these bytes, so the damage can no longer be told, and
  // the warning does not come back on the next opening.
  expect((await parseDocx(saved)).damagedPictures).toBe(undefined)
})
