/*
 * Runs the page operations on small PDFs that are built from strings, and checks the files that
 * come out. Results are read back in three ways: as text through pdfium, as objects through
 * pdf-lib, and as raw bytes where something must be gone from the file altogether. The pdfium
 * instance and the sample files are made once and shared by the tests, so an operation must leave
 * the bytes that it is given as they are. Operations that insert pages put them at the end, and
 * `arranged` then applies the order that a save would bring.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { PDFArray, PDFDict, PDFDocument, PDFName, degrees, type PDFTextField } from '@pdfme/pdf-lib'
import { expect, test } from 'vitest'
import { pdfBytes, pdfStream, text } from '../../../../test/fakes/pdf'
import { linesOfPdf, testPdfTools, testPdfium } from '../../../../test/fakes/pdfium'
import {
  applySaveRequest,
  cropPages,
  extractPages,
  insertBlankPage,
  insertPdf,
  mergePdfs,
  placeOnSheets,
  replacePages,
  setPageSize,
  splitIntoTiles,
  splitPdf,
} from '..'
import { readUtf16, withAlloc, withPdfDocument } from '../../pdfium'
import { readText } from '../annotations'
import { readStaticFormFills } from '../form-fills'
import { drawWholePage } from '../page-pictures'
import { readBookmarks, type Bookmark } from './bookmarks'
import { annotationsOf } from './form-tree'
import { pageLabels } from './page-labels'

const pdfium = await testPdfium()
const pagesOf = (...names: string[]): Uint8Array => pdfBytes(names.map(name => text(60, 700, name)))
const linesOf = (bytes: Uint8Array): string => linesOfPdf(pdfium, bytes).join('')
/**
 * Without this option, loading would itself write new metadata into the document.
 */
const open = (bytes: Uint8Array): Promise<PDFDocument> => PDFDocument.load(bytes, { updateMetadata: false })
const FIVE = pagesOf('A', 'B', 'C', 'D', 'E')
const OTHER = pagesOf('x', 'y')

/**
 * The steps are as large as the cell, 600 by 800, so one cell fills a whole page of that size.
 */
const PATTERN = '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 600 800]/XStep 600/YStep 800/Resources<<>>'

/** As a save leaves the document. */
async function arranged(bytes: Uint8Array, pageOrder: number[]): Promise<Uint8Array> {
  // Whatever the order leaves out is deleted. The list ends at 6, so this serves documents of up
  // to seven pages, and shorter ones are asked to delete pages that they don't have.
  const deletedPages = [0, 1, 2, 3, 4, 5, 6].filter(page => !pageOrder.includes(page))
  const request = { path: '', formValues: [], markups: [], deletedPages, pageOrder }
  return (await applySaveRequest(bytes, request, { nowMs: 0 }, await testPdfTools())).bytes
}

test('pages go to other files in the order that was asked for', async () => {
  // There is no page 9, so it is passed over, while page 3 is asked for twice and comes twice.
  // Only when nothing at all is left, as in the next check, is it an error.
  expect(linesOf(await extractPages(pdfium, FIVE, [3, 0, 9, 3]))).toBe('DAD')
  await expect(extractPages(pdfium, FIVE, [9])).rejects.toMatchObject({ code: 'no-pages' })
  // Parts of 2.7 pages are parts of 2, and the last part takes what remains.
  expect((await splitPdf(pdfium, FIVE, 2.7)).map(linesOf)).toEqual(['AB', 'CD', 'E'])
  const other = { name: 'Other', bytes: OTHER }
  const merged = await mergePdfs(pdfium, { name: 'Five', bytes: FIVE }, [other, other])
  // The count covers the pages of all files that were added: two files of two pages.
  expect([linesOf(merged.bytes), merged.inserted]).toEqual(['ABCDExyxy', 4])
  // The changes of whoever has the document open count its pages, so new ones stand behind them until the save.
  const inserted = (await insertPdf(pdfium, FIVE, OTHER, 1)).bytes
  expect(linesOf(inserted)).toBe('ABCDExy')
  // The new pages have the numbers 5 and 6 and move to second place. Page 1 is not in the order,
  // so B goes.
  expect(linesOf(await arranged(inserted, [0, 5, 6, 2, 3, 4]))).toBe('AxyCDE')
})

test('pages from several places are replaced by one block, and what was on them leaves the file', async () => {
  const { bytes, removed, inserted } = await replacePages(pdfium, FIVE, OTHER, [3, 1, 3])
  // Page 3 is named twice but removed once, so two pages go, B and D. The block stands where the
  // first of them was.
  expect([linesOf(bytes), removed, inserted]).toEqual(['AxyCE', 2, 2])
  // The text of the pages would not tell of an object that no page uses any more, so the bytes are
  // searched.
  expect(new TextDecoder('latin1').decode(bytes)).not.toContain('(D)')
  await expect(replacePages(pdfium, FIVE, OTHER, [7])).rejects.toMatchObject({ code: 'no-pages' })
})

/** Two pages with a field and a described picture on each, a link from the first to the second, and a bookmark for each. */
const BOUND = pdfBytes(
  [
    { content: text(60, 700, 'A'), entries: '/Annots[6 0 R 8 0 R]' },
    { content: text(60, 700, 'B'), entries: '/Annots[7 0 R]' },
  ],
  {
    objects: [
      '<</Type/Annot/Subtype/Widget/Parent 9 0 R/T(first)/V(open)/Rect[0 0 9 9]/P 13 0 R>>',
      '<</Type/Annot/Subtype/Widget/Parent 9 0 R/T(second)/V(secret)/Rect[0 0 9 9]/P 15 0 R>>',
      '<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(there)>>>>',
      '<</T(form)/FT/Tx/Kids[6 0 R 7 0 R]>>',
      '<</First 11 0 R/Last 12 0 R>>',
      '<</Title(One)/Parent 10 0 R/Dest[13 0 R/Fit]/Next 12 0 R>>',
      '<</Title(Two)/Parent 10 0 R/Dest(there)/Prev 11 0 R>>',
    ],
    catalog:
      '/AcroForm<</Fields[9 0 R]/XFA(secret)>>/Outlines 10 0 R/Names<</Dests<</Kids[<</Names[(secret)[15 0 R/Fit](there)[15 0 R/Fit]]>>]>>>>' +
      '/StructTreeRoot<</K[<</S/Figure/Alt(seal)/Pg 13 0 R/K 0>><</S/Figure/Alt(secret)/K<</S/Span/Pg 15 0 R/K[0]>>>>]>>',
  },
)
/** Bookmarks with their pages, those of lower levels in brackets. */
async function outlineOf(bytes: Uint8Array): Promise<string> {
  // Pages are written as their place in the document, and a bookmark whose page is not in it would
  // show as -1.
  const doc = await open(bytes)
  const pages = doc.getPages().map(({ ref }) => ref)
  const write = (bookmarks: readonly Bookmark[]): string =>
    bookmarks
      .map(({ title, page, children }) => `${title}:${pages.indexOf(page!)}${children.length > 0 ? `(${write(children)})` : ''}`)
      .join(' ')
  return write(readBookmarks(doc))
}
/**
 * Full names are compared, such as form.first, so a new name for the parent shows in every field
 * below it.
 */
async function fieldsOf(bytes: Uint8Array): Promise<string[]> {
  const fields = (await open(bytes)).getForm().getFields()
  return fields.map(field => `${field.getName()}=${(field as PDFTextField).getText()}`)
}

test('files that are put together keep their forms, links and bookmarks', async () => {
  const { bytes } = await mergePdfs(pdfium, { name: 'Claim', bytes: BOUND }, [{ name: 'Defence', bytes: BOUND }])
  // Each file gets a bookmark with its name on its first page, and its own bookmarks move below
  // that.
  expect(await outlineOf(bytes)).toBe('Claim:0(One:0 Two:1) Defence:2(One:2 Two:3)')
  // Both files have a form of the same name. The second becomes form-2, or its fields would share
  // their values with those of the first.
  expect(await fieldsOf(bytes)).toEqual(['form.first=open', 'form.second=secret', 'form-2.first=open', 'form-2.second=secret'])
  const doc = await open(bytes)
  // The link is the second annotation of the first page. Its named target must now be an array
  // that starts with the second page of the same copy, page 3, and not that of the other copy.
  const link = doc.getPage(2).node.Annots()!.lookup(1, PDFDict).lookup(PDFName.of('A'), PDFDict)
  expect(link.lookup(PDFName.of('D'), PDFArray).get(0)).toBe(doc.getPage(3).ref)
  // The inserted pages are 2 and 3, at the end, but their bookmarks already stand between the two
  // that were there.
  expect(await outlineOf((await insertPdf(pdfium, BOUND, BOUND, 1)).bytes)).toBe('One:0 One:2 Two:3 Two:1')
})

test('each copy of a form works out its own sums', async () => {
  // The backslashes make the parentheses of the script plain characters of the PDF string around
  // it.
  const script = (words: string): string => `<</S/JavaScript/JS(${words.replaceAll(/[()]/g, String.raw`\$&`)})>>`
  const field = (name: string, more: string): string => `<</Type/Annot/Subtype/Widget/FT/Tx/T(${name})/Rect[0 0 9 9]${more}>>`
  // This script is kept in a stream and not in a string, and names its fields in one list within a
  // single argument.
  const long = 'AFSimple_Calculate("PRD", "SUM, Total.net");'
  const bytes = pdfBytes([{ content: text(60, 700, 'A'), entries: '/Annots[6 0 R 7 0 R 8 0 R]' }], {
    objects: [
      field('SUM', `/A${script('this.getField("SUM").value = "SUM"')}`),
      field('Total', `/AA<</C${script('AFSimple_Calculate("SUM", new Array("SUM", "Other"));')}>>`),
      field('Tax', '/AA<</C<</S/JavaScript/JS 9 0 R>>>>'),
      `<</Length ${long.length}>>stream\n${long}\nendstream`,
    ],
    catalog: '/AcroForm<</Fields[6 0 R 7 0 R 8 0 R]/CO[7 0 R 8 0 R]>>',
  })
  // The file is inserted into itself, so every field name is taken already and gets -2.
  const doc = await open((await insertPdf(pdfium, bytes, bytes, 1)).bytes)
  const scripts = annotationsOf(doc.getPage(1)).map(ref => {
    const field = doc.context.lookup(ref, PDFDict)
    // The first field has its script in an action of its own, the other two have theirs under the
    // additional actions, as C.
    const action = field.lookup(PDFName.of('A')) ?? field.lookup(PDFName.of('AA'), PDFDict).lookup(PDFName.of('C'))
    return readText((action as PDFDict).lookup(PDFName.of('JS')))
  })
  // Only names of fields change. The value "SUM" and the operation "SUM" look the same as the
  // field but stay, and so does "Other", which is no field of this form. In Total.net only the
  // first part is renamed, as that is the field at the root.
  expect(scripts).toEqual([
    'this.getField("SUM-2").value = "SUM"',
    'AFSimple_Calculate("SUM", new Array("SUM-2", "Other"));',
    'AFSimple_Calculate("PRD", "SUM-2, Total-2.net");',
  ])
  // The order of calculation lists the second and third field of each page, first those that were
  // there, then the inserted ones. SUM was not listed and must not turn up.
  const order = doc.catalog.lookup(PDFName.of('AcroForm'), PDFDict).lookup(PDFName.of('CO'), PDFArray)
  expect(order.asArray()).toEqual(doc.getPages().flatMap(page => annotationsOf(page).slice(1)))
})

test('an open bookmark stays open when a page below it goes', async () => {
  // The extra objects of a sample are numbered from 6, and its pages follow in steps of two. With
  // four objects here the three pages are 10, 12 and 14.
  const entry = (parent: number, page: number, more: string): string => `<</Title(T)/Parent ${parent} 0 R/Dest[${page} 0 R/Fit]${more}>>`
  const bytes = pdfBytes(['', '', ''], {
    objects: [
      '<</First 7 0 R/Last 7 0 R/Count 3>>',
      entry(6, 10, '/First 8 0 R/Last 9 0 R/Count 2'),
      entry(7, 12, '/Next 9 0 R'),
      entry(7, 14, '/Prev 8 0 R'),
    ],
    catalog: '/Outlines 6 0 R',
  })
  const request = { path: '', formValues: [], markups: [], deletedPages: [1] }
  const { catalog } = await open((await applySaveRequest(bytes, request, { nowMs: 0 }, await testPdfTools())).bytes)
  const outline = catalog.lookup(PDFName.of('Outlines'), PDFDict)
  // A positive count means open, and tells how many entries are visible below. Without the
  // bookmark of page 1, the 3 of the outline becomes 2 and the 2 of the open bookmark becomes 1.
  const counts = [outline, outline.lookup(PDFName.of('First'), PDFDict)].map(found => String(found.get(PDFName.of('Count'))))
  expect(counts).toEqual(['2', '1'])
})

test('files that are put together keep what is attached to them', async () => {
  const bytes = pdfBytes(['', ''], {
    objects: ['<</Type/Filespec/F(b.txt)/EF<</F 7 0 R>>>>', pdfStream('Receipt', '/Type/EmbeddedFile')],
    catalog: '/Names<</EmbeddedFiles<</Names[(b.txt)6 0 R]>>>>',
  })
  const { bytes: merged } = await mergePdfs(pdfium, { name: 'One', bytes }, [{ name: 'Two', bytes }])
  const namesIn = (pdf: Uint8Array): string[] =>
    withPdfDocument(pdfium, pdf, doc =>
      Array.from({ length: pdfium.FPDFDoc_GetAttachmentCount(doc) }, (_, at) => {
        const file = pdfium.FPDFDoc_GetAttachment(doc, at)
        // The first seven bytes take the content, which is as long as "Receipt". The length that
        // pdfium reports goes to offset 8, behind them.
        const content = withAlloc(pdfium, 16, place => {
          pdfium.FPDFAttachment_GetFile(file, place, 7, place + 8)
          // slice copies the bytes, so the text does not depend on memory that is given back after
          // the callback.
          return new TextDecoder().decode(pdfium.memory.HEAPU8.slice(place, place + 7))
        })
        return `${readUtf16(pdfium, (buffer, size) => pdfium.FPDFAttachment_GetName(file, buffer, size))}: ${content}`
      }),
    )
  // Both files call their attachment b.txt, and neither may replace the other.
  expect(namesIn(merged)).toEqual(['b.txt: Receipt', 'b.txt: Receipt'])
  // What was inserted and taken out again leaves nothing behind.
  const { bytes: inserted } = await insertPdf(pdfium, FIVE, bytes, 0)
  // Pages 5 and 6 are the inserted ones. The first order keeps neither, and the attachment goes
  // with them; the second keeps page 6, which is enough for it to stay.
  expect([await arranged(inserted, [0, 1]), await arranged(inserted, [0, 6])].map(namesIn)).toEqual([[], ['b.txt: Receipt']])
  // Who gets some of the pages finds nothing else.
  expect(namesIn(await extractPages(pdfium, bytes, [0]))).toEqual([])
})

test('nothing of other pages is in a file that got some of them, or that lost them', async () => {
  const [part] = await splitPdf(pdfium, BOUND, 1)
  const request = { path: '', formValues: [], markups: [], deletedPages: [1] }
  const { bytes: left } = await applySaveRequest(BOUND, request, { nowMs: 0 }, await testPdfTools())
  // Extracting, splitting and deleting must come to the same result for the first page.
  for (const bytes of [await extractPages(pdfium, BOUND, [0]), part!, left]) {
    expect([await outlineOf(bytes), await fieldsOf(bytes)]).toEqual(['One:0', ['form.first=open']])
    const file = new TextDecoder('latin1').decode(bytes)
    // The word is in a field's value, the XFA entry, the name of a target and the description of a
    // picture, so one search covers them all. Two pieces mean one page object; the line break
    // keeps the page tree's /Pages from being counted.
    expect([file.includes('secret'), file.includes('(B)'), file.split('/Type /Page\n').length]).toEqual([false, false, 2])
  }
  // Deleting a page must not cost the others their descriptions: this one belongs to the picture
  // on the page that stays.
  expect(new TextDecoder('latin1').decode(left)).toContain('(seal)')
  // The pictures of scans are no part of what the page says itself.
  const scan = pdfBytes([text(60, 700, 'A'), { content: '/I Do', entries: '/Resources<</XObject<</I 6 0 R>>>>' }], {
    objects: [pdfStream('secret', '/Subtype/Image')],
  })
  // Only the deleted page draws the picture, so the picture has to go with it.
  const { bytes: rest } = await applySaveRequest(scan, request, { nowMs: 0 }, await testPdfTools())
  expect(new TextDecoder('latin1').decode(rest)).not.toContain('secret')
})

test('pages that share one list of pictures keep those that they draw, and nobody gets the others with them', async () => {
  // A form XObject. It gets a list of resources only if `more` brings one.
  const drawing = (content: string, more = ''): string => pdfStream(content, `/Subtype/Form/BBox[0 0 9 9]${more}`)
  // All pages inherit the list, and so does a drawing. One has none of its own, as in old files.
  const shared = pdfBytes(
    ['/One Do', 'q /Old Do Q', '/Inner Do', '/State gs 0 0 9 9 re f'].map(content => ({ content })),
    {
      objects: [
        '<</XObject<</One 7 0 R/Two 8 0 R/Three 9 0 R/Four 10 0 R/Old 11 0 R/Inner 12 0 R>>/ExtGState<</State 13 0 R>>>>',
        ...['one', 'two', 'three', 'four'].map(name => pdfStream(`seal ${name}`, '/Subtype/Image/Width 1/Height 1')),
        drawing('/Two Do'),
        drawing('(/Four) pop /Three Do', '/Resources 6 0 R'),
        '<</SMask<</S/Alpha/G 14 0 R>>>>',
        drawing('/Four Do', '/Resources 6 0 R'),
      ],
      tree: '/MediaBox[0 0 600 800]/Resources 6 0 R',
    },
  )
  // Spaces of the same length take the place of each page's own entry, so that all offsets in the
  // file still hold and the pages inherit the list from the tree.
  const inherited = Uint8Array.from(
    Buffer.from(Buffer.from(shared).toString('latin1').replaceAll('/Resources 5 0 R', '                '), 'latin1'),
  )
  const sealsIn = (bytes: Uint8Array): string[] =>
    Array.from(new TextDecoder('latin1').decode(bytes).matchAll(/seal (\w+)/g), ([, name]) => name!)
  // Shows that all four are in the file to begin with, as the checks below would prove little
  // otherwise.
  expect(sealsIn(inherited)).toEqual(['one', 'two', 'three', 'four'])
  // Each page reaches its picture by another way: directly, through a drawing without a list,
  // through a drawing with the shared list, and through the soft mask of a graphics state. The
  // /Four within a string on the third page's way is text, and does not count as drawing it.
  for (const [page, seal] of ['one', 'two', 'three', 'four'].entries()) {
    expect(sealsIn(await extractPages(pdfium, inherited, [page]))).toEqual([seal])
    const left = await arranged(
      inherited,
      [0, 1, 2, 3].filter(other => other !== page),
    )
    expect(sealsIn(left)).toEqual(['one', 'two', 'three', 'four'].filter(other => other !== seal))
  }
  // What the list of a drawing lacks, readers look for in those around it.
  const nested = pdfBytes(['/Outer Do'], {
    objects: [
      pdfStream('seal one', '/Subtype/Image/Width 1/Height 1'),
      pdfStream('seal two', '/Subtype/Image/Width 1/Height 1'),
      drawing('/Inner Do', '/Resources<</XObject<</One 6 0 R/Two 7 0 R>>>>'),
      drawing('/One Do', '/Resources<<>>'),
    ],
    resources: '/XObject<</Outer 8 0 R/Inner 9 0 R>>',
  })
  // Outer lacks Inner, which the page's list has, and Inner lacks One, which the list of Outer
  // has. Two is listed beside One but drawn by nothing, so it goes.
  expect(sealsIn(await extractPages(pdfium, nested, [0]))).toEqual(['one'])
})

test('a plan of ten thousand small drawings, each with its own look, is saved at once', async () => {
  const marks = Array.from({ length: 10_000 }, (_, at) => at)
  // Every drawing has a resource list of its own, so work that grew with the square of their
  // number would show here as a test that takes too long.
  const objects = marks.map(at =>
    pdfStream(`/G${at} gs 0 0 m 1 1 l S`, `/Subtype/Form/BBox[0 0 9 9]/Resources<</ExtGState<</G${at}<</CA 1>>>>>>`),
  )
  const resources = `/XObject<<${marks.map(at => `/X${at} ${6 + at} 0 R`).join('')}>>`
  const saved = await open(await extractPages(pdfium, pdfBytes([marks.map(at => `/X${at} Do`).join(' ')], { objects, resources }), [0]))
  // All of them are drawn, so none may be dropped.
  expect(saved.getPage(0).node.Resources()!.lookup(PDFName.of('XObject'), PDFDict).keys()).toHaveLength(10_000)
})

test('pages keep the numbers that they have in their document, wherever they go', async () => {
  // The runs stand one level down, under Kids, so the tree has to be walked to find them.
  const book = (labels: string): Uint8Array =>
    pdfBytes(
      ['A', 'B', 'C', 'D'].map(name => text(60, 700, name)),
      { catalog: `/PageLabels<</Kids[<</Nums[${labels}]>>]>>` },
    )
  // The four pages are i, ii, A-7 and A-8.
  const bytes = book('0<</S/r>>2<</S/D/P(A-)/St 7>>')
  // Writes prefix, style and number, so /r2 is the second page in small Roman numerals. A page
  // without a style gives an empty string, which shows as two spaces in a row.
  const labelsOf = async (pdf: Uint8Array): Promise<string | undefined> =>
    pageLabels(await open(pdf))
      ?.map(({ style, prefix, number }) => [prefix, style, style && number].map(part => part ?? '').join(''))
      .join(' ')
  const request = { path: '', formValues: [], markups: [], deletedPages: [0], pageOrder: [3, 2, 1] }
  // Inserted and blank pages come at the end, so the orders given to `arranged` move them into
  // place. A file without labels brings plain numbers from 1 for its pages once it is joined with
  // one that has them.
  for (const [made, labels] of [
    [(await applySaveRequest(bytes, request, { nowMs: 0 }, await testPdfTools())).bytes, '(A-)/D8 (A-)/D7 /r2'],
    [await extractPages(pdfium, bytes, [1, 2]), '/r2 (A-)/D7'],
    [await arranged(await insertBlankPage(pdfium, bytes, 0), [0, 4, 1, 2, 3]), '/r1  /r2 (A-)/D7 (A-)/D8'],
    [await arranged((await insertPdf(pdfium, bytes, OTHER, 1)).bytes, [0, 1, 4, 5, 2, 3]), '/r1 /r2 /D1 /D2 (A-)/D7 (A-)/D8'],
    [await arranged((await insertPdf(pdfium, OTHER, bytes, 0)).bytes, [0, 2, 3, 4, 5, 1]), '/D1 /r1 /r2 (A-)/D7 (A-)/D8 /D2'],
    // These are only counted, and are counted anew.
    [await extractPages(pdfium, book('0<</S/D>>'), [2]), undefined],
  ] as const)
    expect(await labelsOf(made)).toBe(labels)
})

test('what a layer hides stays hidden in every file that is made of the pages', async () => {
  const layers = ['notes', 'plan', 'elsewhere'].map(name => `<</Type/OCG/Name(${name})>>`)
  // Each text is marked as part of a layer, by the name that the page's resources give it: N for
  // the notes, which are off, and P for the plan, which is on.
  const drawing = ['N', 'P'].map((layer, at) => `/OC /${layer} BDC ${text(60, 700 - 50 * at, ['Hidden', 'Shown'][at]!)}EMC `).join('')
  // Layer 8 is in all the settings, but no page uses it. Order has a group with a heading, so its
  // lists are nested.
  const looks = '/OFF[6 0 R 8 0 R]/Order[(All)[6 0 R 7 0 R]8 0 R]/AS[<</Event/Print/Category[/Print]/OCGs[6 0 R 8 0 R]>>]'
  const bytes = pdfBytes([drawing], {
    objects: layers,
    resources: '/Properties<</N 6 0 R/P 7 0 R>>',
    catalog: `/OCProperties<</OCGs[6 0 R 7 0 R 8 0 R]/D<<${looks}>>>>`,
  })
  for (const made of [
    await extractPages(pdfium, bytes, [0]),
    (await insertPdf(pdfium, OTHER, bytes, 0)).bytes,
    (await mergePdfs(pdfium, { name: 'One', bytes }, [{ name: 'Two', bytes }])).bytes,
    await splitIntoTiles(pdfium, bytes, 2),
    await placeOnSheets(pdfium, bytes, { perSheet: 2, direction: 'horizontal', separator: false }),
  ]) {
    const { catalog, context } = await open(made)
    const properties = catalog.lookup(PDFName.of('OCProperties'), PDFDict)
    const settings = properties.lookup(PDFName.of('D'), PDFDict)
    // Lists may hold layers, further lists, headings and, under AS, entries with a list of layers
    // of their own. Headings are neither lists nor dictionaries and are left out.
    const namesIn = (list: PDFArray): string[] =>
      list.asArray().flatMap(item => {
        const value = context.lookup(item)
        if (value instanceof PDFArray) return namesIn(value)
        if (!(value instanceof PDFDict)) return []
        return value.has(PDFName.of('Name')) ? String(value.get(PDFName.of('Name'))) : namesIn(value.lookup(PDFName.of('OCGs'), PDFArray))
      })
    // Where the same file is merged twice, each layer is there twice, so names are counted once.
    const namesOf = (name: string): string[] => [...new Set(namesIn(settings.lookup(PDFName.of(name), PDFArray)))]
    // The document into which others are merged keeps all of its own.
    expect(['OFF', 'Order', 'AS'].map(name => namesOf(name).filter(layer => layer !== '(elsewhere)'))).toEqual([
      ['(notes)'],
      ['(notes)', '(plan)'],
      ['(notes)'],
    ])
  }
})

test('entries on a form stay on their page when others come and go', async () => {
  // Each entry is named after the page on which it starts, so the results show both where it was
  // and where it is now.
  const fill = (pageIndex: number) => ({ id: `${pageIndex}`, kind: 'check' as const, pageIndex, rect: [0, 0, 9, 9] as [0, 0, 9, 9] })
  const request = { path: '', formValues: [], markups: [], staticFormFills: [0, 1, 4].map(fill) }
  const { bytes: filled } = await applySaveRequest(FIVE, request, { nowMs: 0 }, await testPdfTools())
  const placesIn = async (bytes: Uint8Array): Promise<string> =>
    readStaticFormFills(await open(bytes))
      .map(({ id, pageIndex }) => `${id}:${pageIndex}`)
      .join(' ')
  // The blank page goes to the end, so no number changes.
  expect(await placesIn(await insertBlankPage(pdfium, filled, 0))).toBe('0:0 1:1 4:4')
  // Two pages go and two come in their place, so the last page is still number 4. The entry of
  // page 1 leaves with its page.
  expect(await placesIn((await replacePages(pdfium, filled, OTHER, [1, 2])).bytes)).toBe('0:0 4:4')
})

test('crops, tiles and blank pages follow the page as it is shown', async () => {
  const turned = await PDFDocument.create()
  turned.addPage([600, 800]).setRotation(degrees(90))
  const bytes = await turned.save()
  // The numbers are x, y, width and height, in the page's own space and not as shown.
  const boxesOf = async (pdf: Uint8Array): Promise<number[][]> =>
    (await open(pdf)).getPages().map(page => Object.values(page.getCropBox()).map(Math.round))
  // Shown, the page is 800 wide and 600 high.
  expect(await boxesOf(await cropPages(pdfium, bytes, [0, 5], [0, 0, 0.5, 1]))).toEqual([[0, 0, 600, 400]])
  // The left half as shown comes first, and that is the lower half of the page's own space.
  expect(await boxesOf(await splitIntoTiles(pdfium, bytes, 2))).toEqual([
    [0, 0, 600, 400],
    [0, 400, 600, 400],
  ])
  // The size is asked for as shown, 400 by 300, so the box of the turned page is 300 by 400.
  expect(await boxesOf(await setPageSize(pdfium, bytes, 400, 300))).toEqual([[0, 0, 300, 400]])
  // The blank page takes over the cropped size and the turn of the page beside it, and not the
  // full 600 by 800.
  const withBlank = await insertBlankPage(pdfium, await cropPages(pdfium, bytes, [0], [0, 0, 0.5, 1]), 0)
  expect(await boxesOf(withBlank)).toEqual([
    [0, 0, 600, 400],
    [0, 0, 600, 400],
  ])
  expect((await open(withBlank)).getPage(1).getRotation().angle).toBe(90)
  await expect(cropPages(pdfium, bytes, [0], [0.5, 0, 0.2, 1])).rejects.toMatchObject({ code: 'empty-crop' })
})

test('a page on other paper keeps its patterns, and what was cropped away does not come back in its margins', async () => {
  // Red on the left and blue on the right, once on the whole page.
  const cell = pdfStream('1 0 0 rg 0 0 300 800 re f 0 0 1 rg 300 0 300 800 re f', PATTERN)
  const page = pdfBytes(['/Pattern cs /P scn 0 0 600 800 re f'], { objects: [cell], resources: '/Pattern<</P 6 0 R>>' })
  // Leaves the lower half, 600 by 400. On the new paper it doubles to 1200 by 800, with 400 free
  // above and below.
  const cropped = await cropPages(pdfium, page, [0], [0, 0.5, 1, 1])
  const resized = await setPageSize(pdfium, cropped, 1200, 1600)
  const picture = await loadImage(withPdfDocument(pdfium, resized, doc => drawWholePage({ pdfium, doc }, 0, 0.1)))
  const context = createCanvas(picture.width, picture.height).getContext('2d')
  context.drawImage(picture, 0, 0)
  const colorAt = (x: number, y: number): string => context.getImageData(x, y, 1, 1).data.subarray(0, 3).join(' ')
  expect([picture.width, picture.height]).toEqual([120, 160])
  // At a tenth of the size the margins are 40 pixels high, so rows 10 and 150 lie in them and must
  // be white. Column 30 is 300 units from the left: in a pattern that was not scaled along, blue
  // would begin there.
  expect([colorAt(30, 80), colorAt(90, 80), colorAt(30, 10), colorAt(90, 150)]).toEqual([
    '255 0 0',
    '0 0 255',
    '255 255 255',
    '255 255 255',
  ])
})

test('several pages share a sheet, each the way up in which it is shown', async () => {
  const bytes = await placeOnSheets(pdfium, FIVE, { perSheet: 4, direction: 'vertical', separator: true })
  // Vertical order fills columns first: A and B on the left, C and D on the right. Text is read
  // line by line, hence A, C, B, D, and E is alone on a second sheet.
  expect(linesOf(bytes)).toBe('ACBDE')
  const [sheet] = (await open(await placeOnSheets(pdfium, FIVE, { perSheet: 2, direction: 'horizontal', separator: false }))).getPages()
  // Two upright pages side by side lie on a sheet on its side.
  expect(sheet!.getSize()).toEqual({ width: 800, height: 600 })
  // What lies on the page comes along: entries, marks and signatures.
  const form = await open(FIVE)
  const field = form.getForm().createTextField('name')
  field.addToPage(form.getPage(0), { x: 60, y: 600, width: 100, height: 20 })
  field.setText('Ana')
  const filled = await placeOnSheets(pdfium, await form.save(), { perSheet: 2, direction: 'horizontal', separator: false })
  // The field stands lower on its page than the letter, so its text is read after the A and B of
  // the same sheet.
  expect(linesOf(filled)).toBe('ABAnaCDE')
  // A scan that lies on its side and is shown upright: its words must not lie on their side on the sheet.
  const scan = pdfBytes([
    { content: 'BT /F1 20 Tf 0 1 -1 0 300 100 Tm (up) Tj ET', entries: '/Rotate 90/MediaBox[0 0 600 800]' },
    text(60, 700, 'B'),
  ])
  // The words run upwards in the page's own space, and the turn by 90 sets them upright. Placed
  // without that turn, they would not be read as one line with the B beside them.
  expect(linesOf(await placeOnSheets(pdfium, scan, { perSheet: 2, direction: 'horizontal', separator: false }))).toBe('upB')
})
