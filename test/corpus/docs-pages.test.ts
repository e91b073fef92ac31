// The docs editor's pages in a real browser.

import { afterAll, expect, test } from 'vitest'
import { pictureParagraphXml } from '../../main/docx/write/drawing/picture'
import { pageBrowser } from '../fakes/browser-page'
import { docxBytes } from '../fakes/docx'
import { linesOfPdf, testPdfium } from '../fakes/pdfium'
import { corpusFiles, readCorpusFile } from './files'

const { inPage, inDocsPage, end } = pageBrowser()
afterAll(end)

const DOCUMENTS =
  /^(?:everything-in-one|fields-toc|headers-sections|numbering-multi|right-to-left-long|table-merged|sections-page).*\.docx$/

/** Listed here, since without the documents a test takes their place. */
const VARIED = corpusFiles('docx', DOCUMENTS)
const PRINTED = corpusFiles('docx', /^(?!encrypted|broken|table-huge).*\.docx$/)

const CLAUSE = `<w:p><w:r><w:t>${'The lessor lets the premises to the lessee for the agreed rent. '.repeat(9)}</w:t></w:r></w:p>`

/** Two columns below a title, which end alike where the text goes on in one, and two more up to the end. */
const section = (columns: number): string => `<w:sectPr><w:type w:val="continuous"/><w:cols w:num="${columns}" w:space="400"/></w:sectPr>`
const sectionEnd = (columns: number): string => `<w:p><w:pPr>${section(columns)}</w:pPr></w:p>`
const IN_COLUMNS = [
  CLAUSE,
  sectionEnd(1),
  CLAUSE.repeat(9),
  sectionEnd(2),
  CLAUSE.repeat(30),
  sectionEnd(1),
  CLAUSE.repeat(40),
  section(2),
].join('')

/** One column is twice as wide as the other. */
const IN_UNEVEN_COLUMNS = `${CLAUSE.repeat(30)}<w:sectPr><w:cols w:num="2" w:equalWidth="0"><w:col w:w="3000" w:space="360"/><w:col w:w="6000"/></w:cols></w:sectPr>`

/** Rows in pairs: one cell is merged, and its text may go on where the second row begins the next page, or below all other text. */
const IN_MERGED_CELLS = ((): string => {
  const cell = (text: string, merge = ''): string => `<w:tc><w:tcPr>${merge}</w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const row = (...cells: string[]): string => `<w:tr><w:trPr><w:trHeight w:val="500"/></w:trPr>${cells.join('')}</w:tr>`
  const pairs = Array.from({ length: 40 }, (_, index) => {
    const long = `The rent of floor ${index} is paid in advance. `
    return (
      row(cell(`Item ${index}`), cell(long.repeat(1 + 3 * (index % 4)), '<w:vMerge w:val="restart"/>'), cell(long.repeat(index % 3))) +
      row(cell(`Sum ${index}`), cell('', '<w:vMerge/>'), cell(long.repeat(1 + (index % 5))))
    )
  })
  return `<w:tbl><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(3)}</w:tblGrid>${pairs.join('')}</w:tbl><w:p/>`
})()

/** Some rows cut their text off, also in tables inside cells. */
const IN_EXACT_ROWS = ((): string => {
  const text = (words: string): string => `<w:p><w:r><w:t>${words}</w:t></w:r></w:p>`
  const table = (width: number, ...rows: [height: string, ...cells: string[]][]): string =>
    `<w:tbl><w:tblGrid>${`<w:gridCol w:w="${width}"/>`.repeat(2)}</w:tblGrid>${rows
      .map(
        ([height, ...cells]) =>
          `<w:tr><w:trPr><w:trHeight ${height}/></w:trPr>${cells.map(cell => `<w:tc>${cell}</w:tc>`).join('')}</w:tr>`,
      )
      .join('')}</w:tbl>`
  const long = text('The lessee pays the rent in advance. '.repeat(6))
  const exact = 'w:val="600" w:hRule="exact"'
  const inner = table(1500, [exact, long, text('x')]) + text('')
  return (
    table(
      4500,
      ...Array.from({ length: 60 }, (_, index): [string, string, string] => [
        index % 3 ? exact : 'w:val="300"',
        long,
        index % 4 ? text(`Item ${index}`) : inner,
      ]),
    ) + '<w:p/>'
  )
})()

const linesOfText = (count: number, end = '</w:t></w:r></w:p><w:p><w:r><w:t>'): string =>
  `<w:p><w:r><w:t>${Array.from({ length: count }, (_, line) => `Line ${line}`).join(end)}</w:t></w:r></w:p>`

/** Mails and web pages are built so: all of their text stands in one cell, or beside others. */
const inCells = (depth: number, text = linesOfText(120), beside = ''): string =>
  Array(depth)
    .fill(0)
    .reduce<string>(inside => `<w:tbl><w:tr><w:tc>${inside}<w:p/></w:tc>${beside}</w:tr></w:tbl>`, text)

/** Headings in the line of their clause. */
const HEADED = `<w:p><w:pPr><w:rPr><w:vanish/><w:specVanish/></w:rPr></w:pPr><w:r><w:t>Rent.</w:t></w:r></w:p>${CLAUSE}`

test('pages after any edits are those of a document that was just opened', async () => {
  const documents = VARIED.map(name => [name, readCorpusFile('docx', name)] as const)
  await inDocsPage(async page => {
    const clauses = await docxBytes(CLAUSE.repeat(120))
    const headed = await docxBytes(HEADED.repeat(80))
    const columns = await docxBytes(IN_COLUMNS)
    const uneven = await docxBytes(IN_UNEVEN_COLUMNS)
    const notes = await withLongNotes()
    const made = [
      ['clauses', clauses],
      ['headed clauses', headed],
      ['columns', columns],
      ['uneven columns', uneven],
      ['long notes', notes],
      ['a paragraph of many pages', await docxBytes(`<w:p><w:r><w:t>${'The lessee pays the rent. '.repeat(1500)}</w:t></w:r></w:p>`)],
      ['merged cells', await docxBytes(IN_MERGED_CELLS)],
      ['rows of an exact height', await docxBytes(IN_EXACT_ROWS)],
      ['tables in tables', await docxBytes(`${inCells(3)}<w:p/>`)],
      ['cells beside each other in tables', await docxBytes(`${inCells(3, linesOfText(120), `<w:tc>${linesOfText(150)}</w:tc>`)}<w:p/>`)],
    ] as const
    for (const [name, bytes] of [...made, ...documents]) {
      for (const seed of [1]) {
        const [edited, fresh] = await page.evaluate(editAtRandom, { base64: Buffer.from(bytes).toString('base64'), seed })
        expect(edited, `${name}, ${seed}`).toEqual(fresh)
      }
    }
  })
})

test('lines end alike on the screen, in print and in the PDF', async () => {
  const files = [
    ['uneven columns', await docxBytes(IN_UNEVEN_COLUMNS)] as const,
    ['merged cells', await docxBytes(IN_MERGED_CELLS)] as const,
    ...PRINTED.map(name => [name, readCorpusFile('docx', name)] as const),
  ]
  const shown = await inDocsPage(async page => {
    const documents: { name: string; screen: string[]; html: string }[] = []
    for (const [name, bytes] of files) {
      const html = await page.evaluate(printed, Buffer.from(bytes).toString('base64'))
      documents.push({ name, html, screen: await page.evaluate(linesOnPage) })
    }
    return documents
  })
  await inPage(undefined, async page => {
    for (const { name, screen, html } of shown) {
      await page.setContent(html)
      const paper = await page.evaluate(linesOnPage)
      expect(paper, name).toEqual(screen)
      // Letters from the right stand in another order in the file.
      if (name.startsWith('right-to-left')) continue
      const inFile = linesOfPdf(await testPdfium(), await page.pdf({ preferCSSPageSize: true }))
      const others = paper.filter(line => /^[\u0020-\u024f]+$/.test(line) && !inFile.some(drawn => isWithin(line, drawn)))
      expect(others, name).toEqual([])
    }
  })
})

test('pages end alike on every screen, however many dots it has', async () => {
  const line = '<w:p><w:r><w:t>a</w:t></w:r></w:p>'
  // On one of these pages hardly any room is left for another line.
  const bodies = [16000, 16060, 16120, 16180, 16240].map(
    height => `${line.repeat(150)}<w:sectPr><w:pgSz w:w="12000" w:h="${height}"/></w:sectPr>`,
  )
  const lines = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(side => `<w:${side} w:val="single" w:sz="6"/>`).join('')
  const look = `<w:tblPr><w:tblCellSpacing w:w="15" w:type="dxa"/><w:tblBorders>${lines}</w:tblBorders></w:tblPr>`
  bodies.push(`<w:tbl>${look}${`<w:tr><w:tc>${line}</w:tc></w:tr>`.repeat(150)}</w:tbl>${line}`)
  const texts = await Promise.all(bodies.map(async body => Buffer.from(await docxBytes(body)).toString('base64')))
  const startsOn = (scale: number): Promise<string[][]> => {
    const browser = pageBrowser(scale)
    const shown = browser.inDocsPage(async page => {
      expect(await page.evaluate(() => devicePixelRatio)).toBe(scale)
      const starts: string[][] = []
      for (const text of texts) {
        starts.push(await page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text))
      }
      return starts
    })
    return shown.finally(browser.end)
  }
  const [plain, scaled] = await Promise.all([startsOn(1), startsOn(1.25)])
  expect(scaled).toEqual(plain)
})

test('what is drawn only to be measured is gone before anybody could meet its words, also while a long text is laid out', async () => {
  const base64 = Buffer.from(await withLongNotes()).toString('base64')
  const found = await inDocsPage(page =>
    page.evaluate(async given => {
      const { editor } = await globalThis.showDocument(given)
      const left = new Set<string>()
      let isWhole = false
      void editor.paged.whole().then(() => (isWhole = true))
      for (;;) {
        left.add(document.querySelector('.sheet-room')!.textContent)
        if (isWhole) return [...left]
        await new Promise(resolve => setTimeout(resolve))
      }
    }, base64),
  )
  expect(found).toEqual([''])
})

test('a page ends where the document breaks it, also inside formatted text', async () => {
  const p = (content: string, properties = ''): string => `<w:p><w:pPr>${properties}</w:pPr><w:r>${content}</w:r></w:p>`
  const end = '<w:br w:type="page"/>'
  const [a, b] = ['<w:t>a</w:t>', '<w:t>b</w:t>']
  const starts = await inDocsPage(async page => {
    const found: string[] = []
    for (const body of [
      p(a) + p(end + b),
      p(a, '<w:keepNext/>') + p(`<w:rPr><w:b/></w:rPr>${end}${b}`, '<w:keepLines/>'),
      p(a + end) + p(b),
      p(a) + p(b, '<w:pageBreakBefore/>'),
    ]) {
      const text = Buffer.from(await docxBytes(body)).toString('base64')
      found.push((await page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text))[1]!)
    }
    return found
  })
  expect(starts).toEqual(['5,forced', '5,forced', '4,forced', '3,forced'])
})

test('nothing of the next page stands below the last line of a page', async () => {
  const body =
    CLAUSE.repeat(2) +
    Array.from({ length: 8 }, (_, page) => `<w:p><w:r><w:br w:type="page"/><w:t>Page ${page + 2}</w:t></w:r></w:p>${CLAUSE}`).join('')
  const text = Buffer.from(await docxBytes(body)).toString('base64')
  const found = await inDocsPage(page =>
    page.evaluate(async file => {
      const { canvas, view, paged } = (await globalThis.showDocument(file)).editor
      await paged.whole()
      const misplaced: string[] = []
      for (let at = 0; at < canvas.scrollHeight; at += 300) {
        canvas.scrollTop = at
        await new Promise(requestAnimationFrame)
        await new Promise(requestAnimationFrame)
        const [{ top: first }, { top: second }] = Array.from(document.querySelectorAll('[data-part="papers"] > *'), paper =>
          paper.getBoundingClientRect(),
        ) as [DOMRect, DOMRect]
        for (const paragraph of view.dom.querySelectorAll('p')) {
          const words = /^Page \d+/.exec(paragraph.textContent)?.[0]
          const range = document.createRange()
          range.selectNodeContents(paragraph.lastChild ?? paragraph)
          const { top, height } = range.getBoundingClientRect()
          const fromTop = (top - first + 100 * (second - first)) % (second - first)
          // Below a margin of an inch.
          if (words && height > 0 && Math.abs(fromTop - 96) > 8) misplaced.push(words)
        }
      }
      return misplaced
    }, text),
  )
  expect(found).toEqual([])
})

test('tabs reach to their stops in sections with any margins, and to the end of the line without a new one', async () => {
  const section = (left: number, type = 'nextPage'): string =>
    `<w:sectPr><w:type w:val="${type}"/><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:left="${left}" w:right="1440" w:top="1440" w:bottom="1440"/></w:sectPr>`
  const tabs = '<w:tabs><w:tab w:val="left" w:pos="2000"/></w:tabs>'
  const line = (end = ''): string => `<w:p><w:pPr>${tabs}${end}</w:pPr><w:r><w:t>a</w:t><w:tab/><w:t>b</w:t></w:r></w:p>`
  const toEnd = '<w:p><w:r><w:t>a</w:t><w:ptab w:relativeTo="margin" w:alignment="right" w:leader="none"/><w:t>far</w:t></w:r></w:p>'
  const text = Buffer.from(
    await docxBytes(line(section(2880)) + line(section(800, 'continuous')) + line() + toEnd + section(1440)),
  ).toString('base64')
  const [stops, heights] = await inDocsPage(page =>
    page.evaluate(async file => {
      const { view } = (await globalThis.showAllPages(file)).editor
      const paragraphs = [...view.dom.querySelectorAll('p')]
      return [
        paragraphs
          .slice(0, 3)
          .map(one => Math.round(one.querySelector('.tab')!.getBoundingClientRect().right - one.getBoundingClientRect().left)),
        paragraphs.slice(2).map(one => one.getBoundingClientRect().height),
      ]
    }, text),
  )
  expect(stops).toEqual([133, 133, 133])
  expect(heights![1]).toBe(heights![0])
})

test('Page Down and Page Up reach the ends, also over contents of several pages', async () => {
  const line = '<w:p><w:pPr><w:pStyle w:val="TOC1"/></w:pPr><w:r><w:t>Rent</w:t><w:tab/><w:t>9</w:t></w:r></w:p>'
  const text = Buffer.from(await docxBytes(CLAUSE + line.repeat(200) + CLAUSE.repeat(60))).toString('base64')
  await inDocsPage(async page => {
    await page.evaluate(async file => {
      const { editor } = await globalThis.showDocument(file)
      await editor.paged.whole()
      editor.view.focus()
    }, text)
    const turned = async (key: string): Promise<number[]> => {
      const places: number[] = []
      while (places.length < 60 && (places.length < 2 || places.at(-1) !== places.at(-2))) {
        await page.keyboard.press(key)
        places.push(await page.evaluate(() => Math.round(document.querySelector('.docs-canvas')!.scrollTop)))
      }
      return places
    }
    const most = await page.evaluate(() => {
      const canvas = document.querySelector('.docs-canvas')!
      return Math.round(canvas.scrollHeight - canvas.clientHeight)
    })
    const down = await turned('PageDown')
    expect(down).toEqual(down.toSorted((a, b) => a - b))
    expect(down.at(-1)).toBe(most)
    const up = await turned('PageUp')
    expect(up).toEqual(up.toSorted((a, b) => b - a))
    expect(up.at(-1)).toBe(0)
  })
})

test('text that goes on in another section on the same page fills its pages as if there were one', async () => {
  const line = (pPr = ''): string => `<w:p><w:pPr>${pPr}</w:pPr><w:r><w:t>a</w:t></w:r></w:p>`
  const startsOf = (end: string): Promise<string[]> =>
    inDocsPage(async page => {
      const body = line().repeat(8) + line(end) + line().repeat(250) + sectPr('continuous')
      const text = Buffer.from(await docxBytes(body)).toString('base64')
      return page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text)
    })
  const sectPr = (type: string): string => `<w:sectPr><w:type w:val="${type}"/></w:sectPr>`
  const [joined, whole] = [await startsOf(sectPr('nextPage')), await startsOf('')]
  expect(whole.length).toBeGreaterThan(3)
  expect(joined).toEqual(whole)
})

test('text that gives way to the same text over the end of a page leaves all pages as they are', async () => {
  const text = Buffer.from(await docxBytes(CLAUSE.repeat(40))).toString('base64')
  const [before, after, fresh] = await inDocsPage(page =>
    page.evaluate(async file => {
      const { editor } = await globalThis.showDocument(file)
      const starts = await globalThis.pageStarts(editor)
      const { tr, doc } = editor.view.state
      const second = doc.resolve(Number(starts[1]!.split(',')[0])).index(0)
      const [from, to] = [second - 2, second + 2].map(block => doc.resolve(0).posAtIndex(block)) as [number, number]
      editor.view.dispatch(tr.replaceWith(from, to, doc.slice(from, to).content))
      return [starts, await globalThis.pageStarts(editor), await globalThis.pageStarts(editor, true)]
    }, text),
  )
  expect(after).toEqual(before)
  expect(fresh).toEqual(before)
})

test('lines without text are as high as text on them, and a page break in a cell ends no page', async () => {
  const run = (content: string, rPr = ''): string => `<w:r><w:rPr>${rPr}</w:rPr>${content}</w:r>`
  const lines = (rPr: string): string => `<w:p>${run('<w:t>a</w:t><w:br/><w:br/><w:br/><w:t>b</w:t><w:br/>', rPr)}</w:p>`
  const raised = `<w:p>${run('<w:t>a</w:t><w:br/>')}${run('<w:t>1</w:t>', '<w:vertAlign w:val="superscript"/>')}</w:p>`
  const mark = '<w:p><w:pPr><w:rPr><w:sz w:val="12"/></w:rPr></w:pPr></w:p>'
  const small = '<w:p><w:r><w:rPr><w:sz w:val="12"/></w:rPr><w:t>a</w:t></w:r></w:p>'
  const cell = `<w:tbl><w:tr><w:tc><w:p>${run('<w:t>a</w:t><w:br w:type="page"/><w:t>b</w:t>')}</w:p></w:tc></w:tr></w:tbl>`
  const text = Buffer.from(
    await docxBytes(`<w:p>${run('<w:t>a</w:t>')}</w:p>${lines('')}${lines('<w:b/>')}${raised}${mark}${small}${cell}`),
  ).toString('base64')
  const [screen, paper, pages] = await inDocsPage(page =>
    page.evaluate(async file => {
      const { editor } = await globalThis.showDocument(file)
      const heights = (root: ParentNode): number[] => {
        const [line, ...others] = Array.from(root.querySelectorAll('p'), paragraph => paragraph.getBoundingClientRect().height)
        return others.slice(0, 4).map(height => Math.round((10 * height) / line!) / 10)
      }
      const shown = heights(editor.view.dom)
      const printed = document.createElement('iframe')
      printed.srcdoc = await globalThis.printedPages(editor)
      document.body.append(printed)
      await new Promise(resolve => (printed.onload = resolve))
      return [shown, heights(printed.contentDocument!), await globalThis.pageStarts(editor)] as const
    }, text),
  )
  expect(screen.slice(0, 3)).toEqual([5, 5, 2])
  // The mark of an empty paragraph may be smaller than its style.
  expect(screen[3]).toBeLessThan(0.8)
  expect(paper).toEqual(screen)
  expect(pages).toHaveLength(1)
})

test('a rule across the page stands in a line that is as high as others, by itself or before words', async () => {
  const rule = '<w:r><w:pict><v:rect style="width:0;height:1.5pt" o:hr="t"/></w:pict></w:r>'
  const word = '<w:r><w:t>x</w:t></w:r>'
  const bytes = await docxBytes(`<w:p>${word}</w:p><w:p>${rule}</w:p><w:p>${rule}<w:r><w:br/></w:r>${word}</w:p>`)
  const heights = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const paper = document.createElement('iframe')
      paper.srcdoc = await globalThis.printedPages(editor)
      document.body.append(paper)
      await new Promise(resolve => (paper.onload = resolve))
      return [editor.view.dom, paper.contentDocument!.querySelector('.sheet')!].map(root => {
        const [line, ...others] = Array.from(root.children, block => block.getBoundingClientRect().height)
        return others.slice(0, 2).map(height => Math.round((10 * height) / line!) / 10)
      })
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(heights).toEqual([
    [1, 2],
    [1, 2],
  ])
})

test('a cell has the space of its paragraphs, but none between those of a style that wants none between its like', async () => {
  const p = (style: string): string => `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t>x</w:t></w:r></w:p>`
  const style = (id: string, close = ''): string =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${id}"/><w:pPr><w:spacing w:after="300"/>${close}</w:pPr></w:style>`
  const rows = [p('Plain') + p('Plain'), p('Close') + p('Close'), p('Close') + p('Plain'), p('Plain') + p('Close')]
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid>${rows.map(cell => `<w:tr><w:tc>${cell}</w:tc></w:tr>`).join('')}</w:tbl><w:p/>`
  const styles = `<w:styles>${style('Plain')}${style('Close', '<w:contextualSpacing/>')}</w:styles>`
  const bytes = await docxBytes(table, { 'word/styles.xml': styles })
  const spaces = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const line = editor.view.dom.querySelector('td p')!.getBoundingClientRect().height
      return Array.from(editor.view.dom.querySelectorAll('tr'), row => Math.round(row.getBoundingClientRect().height - 2 * line))
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(spaces).toEqual([40, 20, 40, 40])
})

test('a cell leaves a line alone on a page in documents of older programs only', async () => {
  const row = `<w:tr><w:tc><w:p><w:r><w:t>one</w:t><w:br/><w:t>two</w:t></w:r></w:p></w:tc></w:tr>`
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid>${row.repeat(60)}</w:tbl><w:p/>`
  const settings = (mode: number): string =>
    `<w:settings><w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="${mode}"/></w:compat></w:settings>`
  const isBroken = async (mode: number): Promise<boolean> => {
    // Below one of them an odd number of lines has room.
    const files = await Promise.all(
      ['', '<w:p/>'].map(async above => {
        const bytes = await docxBytes(above + table, { 'word/settings.xml': settings(mode) })
        return Buffer.from(bytes).toString('base64')
      }),
    )
    const starts = await inDocsPage(page =>
      page.evaluate(async texts => {
        const found: string[] = []
        for (const text of texts) found.push(...(await globalThis.pageStarts((await globalThis.showDocument(text)).editor)))
        return found
      }, files),
    )
    // The places of its cells go with the start of a page that begins within a row.
    return starts.some(start => start.includes(','))
  }
  expect([await isBroken(14), await isBroken(15)]).toEqual([true, false])
})

test('the end of a paragraph behind its page break is an empty line of the next page in documents of older programs only', async () => {
  const run = (content: string): string => `<w:p><w:r>${content}</w:r></w:p>`
  const pageBreak = '<w:br w:type="page"/>'
  const body = run('<w:t>x</w:t>') + run(pageBreak) + run('<w:t>x</w:t>') + run(`<w:t>x</w:t>${pageBreak}`) + run('<w:t>x</w:t>')
  const linesAbove = async (settings: string): Promise<number[]> => {
    const bytes = await docxBytes(body, { 'word/settings.xml': `<w:settings><w:compat>${settings}</w:compat></w:settings>` })
    return inDocsPage(page =>
      page.evaluate(async text => {
        const { editor } = await globalThis.showAllPages(text)
        const blocks = [...editor.view.dom.children].filter(block => block.textContent === 'x')
        const line = blocks[0]!.getBoundingClientRect().height
        return [1, 3].map(at => Math.round((10 * Number.parseFloat(getComputedStyle(blocks[at]!).marginTop)) / line) / 10)
      }, Buffer.from(bytes).toString('base64')),
    )
  }
  expect([await linesAbove(''), await linesAbove('<w:splitPgBreakAndParaMark/>')]).toEqual([
    [0, 0],
    [1, 1],
  ])
})

test('rows that keep the next one beside them stay whole, and go on together', async () => {
  const line = (keeps: boolean): string =>
    `<w:p><w:pPr>${keeps ? '<w:keepNext/>' : ''}</w:pPr><w:r><w:t>one</w:t><w:br/><w:t>two</w:t></w:r></w:p>`
  const rows = Array.from({ length: 3 }, (_, row) => `<w:tr><w:tc>${line(row < 2)}</w:tc></w:tr>`).join('')
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid>${rows}</w:tbl>`
  const starts = await inDocsPage(async page => {
    const found: string[] = []
    // Wherever in it the page ends.
    for (let above = 0; above < 6; above++) {
      const bytes = await docxBytes('<w:p/>'.repeat(above) + `${table}<w:p/>`.repeat(30))
      found.push(
        ...(await page.evaluate(async text => {
          const { editor } = await globalThis.showDocument(text)
          const begun = await globalThis.pageStarts(editor)
          return begun.map(start => {
            const place = editor.view.state.doc.resolve(Number.parseInt(start, 10) || 0)
            return place.depth === 0 ? 'between tables' : `in row ${place.index(1)}`
          })
        }, Buffer.from(bytes).toString('base64'))),
      )
    }
    return new Set(found)
  })
  // The last one keeps nothing beside it.
  expect(starts).toEqual(new Set(['between tables', 'in row 2']))
})

test('the last line of a page needs no room for what its spacing adds', async () => {
  const line = '<w:p><w:pPr><w:spacing w:line="276" w:lineRule="auto"/></w:pPr><w:r><w:t>a</w:t></w:r></w:p>'
  const found = await inDocsPage(async page => {
    const shown = async (textTwips: number): Promise<[linePx: number, onFirstPage: number]> => {
      const size = `<w:pgSz w:w="12000" w:h="${2880 + Math.round(textTwips)}"/><w:pgMar w:top="1440" w:bottom="1440" w:left="1440" w:right="1440"/>`
      const text = Buffer.from(await docxBytes(`${line.repeat(30)}<w:sectPr>${size}</w:sectPr>`)).toString('base64')
      return page.evaluate(async file => {
        const { editor } = await globalThis.showDocument(file)
        const [, second] = await globalThis.pageStarts(editor)
        return [editor.view.dom.querySelector('p')!.getBoundingClientRect().height, Number(second!.split(',')[0]) / 3]
      }, text)
    }
    const [linePx] = await shown(4000)
    // The sheet is filled with eight paragraphs at a time.
    const ends: number[] = []
    for (const missingPx of [1, 5]) {
      for (const lines of [8, 10, 16]) ends.push((await shown((lines * linePx - missingPx) * 15))[1])
    }
    return ends
  })
  expect(found).toEqual([8, 10, 16, 7, 9, 15])
})

test('notes stand as far from each other as other paragraphs', async () => {
  const note = (spacing: string): string => `<w:p><w:pPr><w:spacing ${spacing}/></w:pPr><w:r><w:t>See there.</w:t></w:r></w:p>`
  const mark = (id: number): string => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`
  const notes = ['w:after="300"', 'w:before="150" w:after="0"', 'w:before="150"'].map(note)
  const bytes = await withNotes(`<w:p>${[1, 2, 3].map(mark).join('')}</w:p>`, notes)
  const gaps = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showAllPages(text)
      const boxes = Array.from(editor.book.querySelectorAll('.notes .story-copy p'), shown => shown.getBoundingClientRect())
      return boxes.slice(1).map(({ top }, index) => Math.round(top - boxes[index]!.bottom))
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(gaps).toEqual([20, 10])
})

test('notes leave the text all the room that they do not need, and three lines stay together whatever their size', async () => {
  const size = '<w:sectPr><w:pgSz w:w="12000" w:h="6880"/><w:pgMar w:top="1440" w:bottom="1440" w:left="1440" w:right="1440"/></w:sectPr>'
  /** Ten of them fill a page. */
  const line = (content: string): string =>
    `<w:p><w:pPr><w:spacing w:line="400" w:lineRule="exact"/></w:pPr><w:r><w:t>a</w:t>${content}</w:r></w:p>`
  const linesOnFirst = async (noted: number, lines: number): Promise<number> => {
    const body = Array.from({ length: 20 }, (_, index) => line(index === noted ? '<w:footnoteReference w:id="1"/>' : ''))
    const text = Buffer.from(await withNotes(body.join('') + size, [line('<w:br/><w:t>a</w:t>'.repeat(lines - 1))])).toString('base64')
    return inDocsPage(page =>
      page.evaluate(async file => {
        const { editor } = await globalThis.showDocument(file)
        const [, second] = await globalThis.pageStarts(editor)
        return editor.view.state.doc.resolve(Number(second!.split(',')[0])).index(0)
      }, text),
    )
  }
  // The note of the tenth line has no room, and goes to the next page with it alone. That of the eighth begins below it.
  expect([await linesOnFirst(9, 1), await linesOnFirst(7, 5)]).toEqual([9, 8])
  const large = '<w:p><w:r><w:rPr><w:sz w:val="60"/></w:rPr><w:t>a</w:t><w:br/><w:t>b</w:t><w:br/><w:t>c</w:t></w:r></w:p>'
  const text = Buffer.from(await docxBytes(line('').repeat(5) + large + size)).toString('base64')
  const starts = await inDocsPage(page =>
    page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text),
  )
  expect(starts).toEqual(['forced', '15'])
})

test('a paragraph that begins a page stands as far down as it wants itself, whatever the page before ends with', async () => {
  const p = (spacing: string, properties = ''): string =>
    `<w:p><w:pPr>${properties}<w:spacing ${spacing}/></w:pPr><w:r><w:t>a</w:t></w:r></w:p>`
  const topBelow = (after: number, before: number): Promise<number> =>
    inDocsPage(async page => {
      const body = p(`w:after="${after}"`) + p(`w:before="${before}"`, '<w:pageBreakBefore/>')
      const text = Buffer.from(await docxBytes(body)).toString('base64')
      return page.evaluate(async file => {
        const { editor } = await globalThis.showDocument(file)
        const [first, second] = Array.from(editor.view.dom.querySelectorAll('p'), line => line.getBoundingClientRect().top)
        return Math.round(second! - first!)
      }, text)
    })
  const top = await topBelow(0, 0)
  expect(await topBelow(800, 0)).toBe(top)
  expect(await topBelow(800, 300)).toBe(top + 20)
})

test('a section begins below the space of the text before it in all of its columns, and on a new page at the top', async () => {
  const p = (text: string, pPr = ''): string => `<w:p><w:pPr>${pPr}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  const ends = (type: string, columns: number): string => `<w:sectPr><w:type w:val="${type}"/><w:cols w:num="${columns}"/></w:sectPr>`
  const spaced = (after: number): string => p('above', `<w:spacing w:after="${after}"/>${ends('nextPage', 1)}`)
  const tops = (body: string): Promise<number[]> =>
    inDocsPage(async page => {
      const text = Buffer.from(await docxBytes(body)).toString('base64')
      return page.evaluate(async file => {
        const { editor } = await globalThis.showDocument(file)
        const all = Array.from(editor.view.dom.querySelectorAll('p'), line => Math.round(line.getBoundingClientRect().top))
        return all.map(top => top - all[0]!)
      }, text)
    })
  const inColumns = (after: number): Promise<number[]> =>
    tops(`${spaced(after)}${p('left')}${p('right', ends('continuous', 2))}${p('below')}${ends('continuous', 1)}`)
  const [, left, right, below] = await inColumns(0)
  expect(right).toBe(left)
  expect(await inColumns(300)).toEqual([0, left! + 20, left! + 20, below! + 20])
  const onNewPage = (after: number): Promise<number[]> => tops(spaced(after) + p('next') + ends('nextPage', 1))
  expect(await onNewPage(300)).toEqual(await onNewPage(0))
})

test('pages inside a row end alike, however much of it is still to come', async () => {
  const cell = (count: number): string => `<w:tc>${CLAUSE.repeat(count)}</w:tc>`
  const grid = `<w:tblGrid>${'<w:gridCol w:w="4500"/>'.repeat(2)}</w:tblGrid>`
  const startsWith = (...counts: number[]): Promise<string[]> =>
    inDocsPage(async page => {
      const text = Buffer.from(await docxBytes(`<w:tbl>${grid}<w:tr>${counts.map(cell).join('')}</w:tr></w:tbl><w:p/>`)).toString('base64')
      const starts = await page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text)
      return starts.map(start => start.split(',')[0]!)
    })
  const [short, long] = [await startsWith(20, 4), await startsWith(90, 4)]
  expect(short.length).toBeGreaterThan(3)
  expect(long.length).toBeGreaterThan(4 * short.length - 4)
  expect(long.slice(0, short.length)).toEqual(short)
})

test('a table beside text goes to the next page as a whole where its text would run on between the pages', async () => {
  const p = '<w:p><w:r><w:t>a</w:t></w:r></w:p>'
  const place = '<w:tblPr><w:tblpPr w:vertAnchor="text" w:tblpY="1"/><w:tblW w:w="4000" w:type="dxa"/></w:tblPr>'
  const table = `<w:tbl>${place}<w:tblGrid><w:gridCol w:w="4000"/></w:tblGrid>${`<w:tr><w:tc>${p}</w:tc></w:tr>`.repeat(30)}</w:tbl>`
  const second = (beside: number): Promise<number> =>
    inDocsPage(async page => {
      const text = Buffer.from(await docxBytes(p.repeat(40) + table + p.repeat(beside))).toString('base64')
      return Number((await page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text))[1])
    })
  expect(await second(60)).toBe(3 * 40)
  expect(await second(1)).toBeGreaterThan(3 * 40)
})

test('beside a table as wide as the page stands nothing: it goes on on the next page, and an empty line below it has its height', async () => {
  const row = '<w:tr><w:tc><w:tcPr><w:tcW w:w="9000" w:type="dxa"/></w:tcPr><w:p><w:r><w:t>a</w:t></w:r></w:p></w:tc></w:tr>'
  const table = (place: string): string =>
    `<w:tbl><w:tblPr>${place}</w:tblPr><w:tblGrid><w:gridCol w:w="9000"/></w:tblGrid>${row.repeat(30)}</w:tbl><w:p/>`
  const startsOf = (place: string): Promise<string[]> =>
    inDocsPage(async page => {
      const text = Buffer.from(await docxBytes(CLAUSE.repeat(8) + table(place) + CLAUSE.repeat(20))).toString('base64')
      return page.evaluate(async file => globalThis.pageStarts((await globalThis.showDocument(file)).editor), text)
    })
  const floating = await startsOf('<w:tblpPr w:vertAnchor="text" w:tblpY="1"/>')
  expect(floating.length).toBeGreaterThan(2)
  expect(floating).toEqual(await startsOf(''))
})

test('the mark of a changed paragraph makes no line of its own where its text fills the line', async () => {
  const line = (mark: string): string =>
    `<w:p><w:pPr><w:tabs><w:tab w:val="right" w:pos="9020"/></w:tabs><w:rPr>${mark}</w:rPr></w:pPr><w:r><w:t>Rent</w:t><w:tab/><w:t>9</w:t></w:r></w:p>`
  const change = (kind: string): string => `<w:${kind} w:id="1" w:author="Ana" w:date="2026-01-01T00:00:00Z"/>`
  const text = Buffer.from(await docxBytes(line('') + line(change('ins')) + line(change('del')))).toString('base64')
  const heights = await inDocsPage(page =>
    page.evaluate(async file => {
      const { view } = (await globalThis.showAllPages(file)).editor
      return Array.from(view.dom.querySelectorAll('p'), paragraph => paragraph.getBoundingClientRect().height)
    }, text),
  )
  expect(heights).toEqual([heights[0], heights[0], heights[0]])
})

test('tables look as their style says, and those in cells stay inside', async () => {
  const p = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  const table = (width: number, style: string, ...cells: string[]): string =>
    `<w:tbl><w:tblPr>${style}</w:tblPr><w:tblGrid><w:gridCol w:w="${width}"/></w:tblGrid>` +
    cells.map(cell => `<w:tr><w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/></w:tcPr>${cell}</w:tc></w:tr>`).join('') +
    '</w:tbl>'
  const dark = '<w:tcPr><w:shd w:val="clear" w:fill="1F3864"/></w:tcPr>'
  const head = `<w:tblStylePr w:type="firstRow"><w:pPr><w:ind w:right="300"/><w:jc w:val="right"/></w:pPr><w:rPr><w:b/><w:sz w:val="32"/></w:rPr>${dark}</w:tblStylePr>`
  const style = `<w:style w:type="table" w:styleId="T"><w:name w:val="T"/><w:pPr><w:jc w:val="center"/></w:pPr>${head}</w:style>`
  const body = table(3000, '<w:tblStyle w:val="T"/><w:tblLook w:firstRow="1"/>', p('Head'), table(9000, '', p('Inner')) + p('x'))
  const bytes = await docxBytes(body, { 'word/styles.xml': `<w:styles>${style}</w:styles>` })
  const looks = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const [outer, inner] = editor.view.dom.querySelectorAll('table')
      const { color, fontWeight, fontSize, textAlign, marginRight } = getComputedStyle(outer!.querySelector('p')!)
      return { color, fontWeight, fontSize, textAlign, marginRight, isInside: inner!.offsetWidth <= outer!.offsetWidth }
    }, Buffer.from(bytes).toString('base64')),
  )
  const aligned = { textAlign: 'right', marginRight: '20px' }
  expect(looks).toEqual({ color: 'rgb(255, 255, 255)', fontWeight: '700', fontSize: '21.3333px', ...aligned, isInside: true })
})

test('page numbers are written as their section wants, or as they want themselves', async () => {
  const number = (format: string): string => `<w:fldSimple w:instr=" PAGE ${format}"><w:r><w:t>1</w:t></w:r></w:fldSimple>`
  const formats = ['', '\\* MERGEFORMAT ', '\\* ROMAN ', '\\* alphabetic \\* MERGEFORMAT ', '\\* Arabic ']
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rId8"/><w:pgNumType w:fmt="lowerRoman" w:start="4"/></w:sectPr>'
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/header'
  const bytes = await docxBytes(`<w:p/>${section}`, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId8" Type="${type}" Target="header.xml"/></Relationships>`,
    'word/header.xml': `<w:hdr xmlns:w="W"><w:p>${formats.map(number).join('')}</w:p></w:hdr>`,
  })
  const shown = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      await editor.paged.whole()
      const marks = document.querySelectorAll('.header [data-number]')
      return Array.from(marks, mark => getComputedStyle(mark, '::before').content)
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(shown).toEqual(['"iv"', '"iv"', '"IV"', '"d"', '"4"'])
})

test('rows are as high as their text, or as the file wants, and the widest line above them', async () => {
  const line = (side: string, eighths: number): string => `<w:${side} w:val="${eighths ? 'single' : 'nil'}" w:sz="${eighths}"/>`
  const row = (height: number, ...cells: [above: number, below: number][]): string =>
    `<w:tr><w:trPr><w:trHeight w:val="${height}"/></w:trPr>${cells
      .map(
        ([above, below]) =>
          `<w:tc><w:tcPr><w:tcBorders>${line('top', above)}${line('bottom', below)}</w:tcBorders></w:tcPr><w:p><w:r><w:t>x</w:t></w:r></w:p></w:tc>`,
      )
      .join('')}</w:tr>`
  const rows = [row(0, [4, 4], [4, 4]).repeat(8), row(0, [12, 0], [0, 12]).repeat(8), row(900, [0, 0], [0, 6]).repeat(8)]
  const tables = rows.map(content => `<w:tbl><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(2)}</w:tblGrid>${content}</w:tbl><w:p/>`)
  const bytes = await docxBytes(tables.join(''))
  const heights = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const line = editor.view.dom.querySelector('td p')!.getBoundingClientRect().height
      return Array.from(editor.view.dom.querySelectorAll('table'), ({ rows: [, first, , , , , , last] }) => {
        const height = (last!.getBoundingClientRect().top - first!.getBoundingClientRect().top) / 6
        return Math.round(10 * (height > 60 ? height - 60 : height - line)) / 10
      })
    }, Buffer.from(bytes).toString('base64')),
  )
  // Half a point, one and a half, and three quarters.
  expect(heights).toEqual([0.7, 2, 1])
})

test('a row of a table inside a cell goes on on the next page, at any depth', async () => {
  const firstLines = (depth: number, ...content: [text?: string, beside?: string]): Promise<string[]> =>
    inDocsPage(async page => {
      const text = Buffer.from(await docxBytes(`${inCells(depth, ...content)}<w:p/>`)).toString('base64')
      return page.evaluate(async file => {
        const { editor } = await globalThis.showAllPages(file)
        const papers = Array.from(document.querySelectorAll('[data-part="papers"] > *'), paper => paper.getBoundingClientRect())
        const lines = Array.from(
          editor.view.dom.querySelectorAll('p'),
          line => [line.textContent, line.getBoundingClientRect().top] as const,
        )
        return papers.slice(0, 3).map(({ top }) => lines.find(([words, at]) => words.startsWith('Line') && at > top)![0])
      }, text)
    })
  const plain = await firstLines(1)
  expect(plain[0]).toBe('Line 0')
  expect(await firstLines(3)).toEqual(plain)
  for (const beside of [2, 100, 130]) {
    const cell = `<w:tc>${linesOfText(beside).replaceAll('Line', 'Beside')}</w:tc>`
    expect(await firstLines(3, linesOfText(120), cell), `${beside} lines beside`).toEqual(plain)
  }
})

test('a row of a table inside a cell stays in its columns on the next page, also below a merged cell', async () => {
  const cell = (content: string, merge = ''): string => `<w:tc><w:tcPr>${merge}</w:tcPr>${content}</w:tc>`
  const merged = cell('<w:p/>', '<w:vMerge/>')
  const rows = [
    cell('<w:p/>', '<w:vMerge w:val="restart"/>') + cell(linesOfText(30)),
    merged + cell(linesOfText(40).replaceAll('Line', 'Below')),
  ]
  const inner = `<w:tbl><w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(2)}</w:tblGrid>${rows.map(row => `<w:tr>${row}</w:tr>`).join('')}</w:tbl>`
  const text = Buffer.from(await docxBytes(`<w:tbl><w:tr>${cell(`${inner}<w:p/>`)}</w:tr></w:tbl><w:p/>`)).toString('base64')
  const columns = await inDocsPage(page =>
    page.evaluate(async file => {
      const { editor } = await globalThis.showAllPages(file)
      const printed = new DOMParser().parseFromString(await globalThis.printedPages(editor), 'text/html')
      const last = [...printed.querySelectorAll('.printed')].at(-1)!
      return Array.from(last.querySelectorAll<HTMLTableCellElement>('td td'), ({ cellIndex, textContent }) => [
        cellIndex,
        textContent.slice(0, 5),
      ])
    }, text),
  )
  expect(columns).toEqual([
    [0, ''],
    [1, 'Below'],
  ])
})

test('a paragraph with breaks in a cell goes on where its next line begins', async () => {
  const text = Buffer.from(await docxBytes(`${inCells(2, linesOfText(120, '</w:t><w:br/><w:t>'))}<w:p/>`)).toString('base64')
  const [next, lines] = await inDocsPage(page =>
    page.evaluate(async file => {
      const { editor } = await globalThis.showDocument(file)
      const { doc } = editor.view.state
      const at = Number((await globalThis.pageStarts(editor))[1]!.split(',')[0])
      return [doc.textBetween(at, at + 7), doc.textBetween(0, at).split('Line').length - 1]
    }, text),
  )
  expect(next).toBe(`Line ${lines}`)
  expect(lines).toBeGreaterThan(50)
})

test('rows of an exact height keep it and cut off their text, on the screen and on paper', async () => {
  const cell = (text: string, properties = ''): string =>
    `<w:tc><w:tcPr>${properties}</w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const [long, middle] = [cell('rent '.repeat(99)), cell('x', '<w:vAlign w:val="center"/>')]
  const row = (rule: string): string => `<w:tr><w:trPr><w:trHeight w:val="900" w:hRule="${rule}"/></w:trPr>${long}${middle}</w:tr>`
  const bytes = await docxBytes(
    `<w:tbl><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(2)}</w:tblGrid>${row('exact') + row('atLeast')}</w:tbl><w:p/>`,
  )
  const found = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const measured = (root: ParentNode) => {
        const [exact, least] = root.querySelector('table')!.rows
        const [cut, middle] = Array.from(exact!.cells, ({ firstElementChild }) => firstElementChild as HTMLElement)
        const above = middle!.getBoundingClientRect().top - exact!.getBoundingClientRect().top
        const below = exact!.getBoundingClientRect().bottom - middle!.getBoundingClientRect().bottom
        return [exact!.offsetHeight, least!.offsetHeight > 100, cut!.offsetHeight, cut!.scrollHeight > 100, Math.round(above - below)]
      }
      const screen = measured(editor.view.dom)
      const paper = document.createElement('iframe')
      paper.srcdoc = await globalThis.printedPages(editor)
      document.body.append(paper)
      await new Promise(resolve => (paper.onload = resolve))
      return [screen, measured(paper.contentDocument!)]
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(found).toEqual(Array(2).fill([60, true, 60, true, 0]))
})

test('a merged cell takes the room that its text needs from its last row, and its line below from there', async () => {
  const cell = (text: string, properties = ''): string =>
    `<w:tc><w:tcPr>${properties}</w:tcPr>${`<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`.repeat(text === 'high' ? 9 : 1)}</w:tc>`
  const open = '<w:vMerge w:val="restart"/><w:tcBorders><w:bottom w:val="nil"/></w:tcBorders>'
  const end = '<w:vMerge/><w:tcBorders><w:bottom w:val="single" w:sz="24"/></w:tcBorders>'
  const rows = `<w:tr>${cell('a') + cell('high', open)}</w:tr><w:tr>${cell('b') + cell('', end)}</w:tr>`
  const bytes = await docxBytes(`<w:tbl><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(2)}</w:tblGrid>${rows}</w:tbl><w:p/>`)
  const found = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const [first, last] = editor.view.dom.querySelector('table')!.rows
      const line = first!.querySelector('p')!.offsetHeight
      const lines = [first!, last!].map(row => Math.round(row.offsetHeight / line))
      return [...lines, getComputedStyle(first!.cells[1]!).borderBottomWidth]
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(found).toEqual([1, 8, '4px'])
})

test('justified lines that end with a manual break are stretched, the last one of the paragraph is not', async () => {
  const text =
    '<w:p><w:pPr><w:jc w:val="both"/></w:pPr><w:r><w:t>The rent is paid</w:t><w:br/><w:t>in advance on the first</w:t></w:r></w:p>'
  const plain = text.replace('<w:br/><w:t>', '</w:r></w:p><w:p><w:r><w:t>')
  const widths = await inDocsPage(async page => {
    const bytes = await docxBytes(text + plain)
    return page.evaluate(async base64 => {
      const { editor } = await globalThis.showDocument(base64)
      const [both, ...alone] = [...editor.view.dom.querySelectorAll('p')]
      const widthOf = (node: Node): number => {
        const range = document.createRange()
        range.selectNodeContents(node)
        return range.getBoundingClientRect().width
      }
      const [broken, last] = [both!.firstChild!, both!.lastChild!].map(widthOf) as [number, number]
      return [Math.round(both!.clientWidth - broken), Math.round((last - widthOf(alone[1]!)) / 10)]
    }, Buffer.from(bytes).toString('base64'))
  })
  expect(widths).toEqual([0, 0])
})

test('text may have none of the lines that its style has, and tabs have those of their text', async () => {
  const styles =
    '<w:styles><w:style w:type="paragraph" w:styleId="U"><w:name w:val="U"/><w:rPr><w:u w:val="single"/></w:rPr></w:style></w:styles>'
  const body = `<w:p><w:pPr><w:pStyle w:val="U"/></w:pPr><w:r><w:t>Rent.</w:t><w:tab/></w:r><w:r><w:rPr><w:u w:val="none"/></w:rPr><w:t>Monthly</w:t><w:tab/></w:r></w:p>`
  const text = Buffer.from(await docxBytes(body, { 'word/styles.xml': styles })).toString('base64')
  const seen = await inDocsPage(page =>
    page.evaluate(async file => {
      const { editor } = await globalThis.showAllPages(file)
      const paper = document.createElement('iframe')
      paper.srcdoc = await globalThis.printedPages(editor)
      document.body.append(paper)
      await new Promise(resolve => (paper.onload = resolve))
      return [editor.view.dom, paper.contentDocument!].map(root => {
        const paragraph = root.querySelector('p')!
        const walker = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT)
        const found: string[] = []
        for (let node = walker.nextNode(); node; node = walker.nextNode()) {
          const isLined = (element: Element): boolean =>
            getComputedStyle(element).textDecorationLine === 'underline' || (element !== paragraph && isLined(element.parentElement!))
          const { parentElement: around } = node
          const isTab = around!.matches('.tab')
          const hasLine = isTab ? parseFloat(getComputedStyle(around!).borderBottomWidth) > 0 : isLined(around!)
          found.push(`${isTab ? 'tab' : node.textContent} ${hasLine}`)
        }
        return found.join()
      })
    }, text),
  )
  expect(seen).toEqual(Array(2).fill('Rent. true,tab true,Monthly false,tab false'))
})

test('titles in the middle of the page are all as far from their numbers', async () => {
  const title = (words: string): string =>
    `<w:p><w:pPr><w:tabs><w:tab w:val="left" w:pos="567"/></w:tabs><w:jc w:val="center"/></w:pPr><w:r><w:t>1.</w:t><w:tab/><w:t>${words}</w:t></w:r></w:p>`
  const bytes = await docxBytes(['RENT', 'TERM AND TERMINATION', 'PLACE OF JURISDICTION AND APPLICABLE LAW'].map(title).join(''))
  const widths = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      return Array.from(editor.view.dom.querySelectorAll<HTMLElement>('.tab'), tab => Math.round(parseFloat(tab.style.width)))
    }, Buffer.from(bytes).toString('base64')),
  )
  // The stop is at 38 pixels.
  expect(widths).toEqual(Array(3).fill(widths[0]))
  expect(widths[0]).toBeGreaterThan(20)
  expect(widths[0]).toBeLessThan(38)
})

test('lines of contents stand as their style wants', async () => {
  const line = '<w:r><w:t>1.</w:t><w:tab/><w:t>Rent</w:t><w:tab/><w:t>2</w:t></w:r>'
  const [hanging, stop] = ['<w:ind w:left="720" w:hanging="720" w:right="720"/>', '<w:tabs><w:tab w:val="left" w:pos="720"/></w:tabs>']
  const style = (level: number, properties: string): string =>
    `<w:style w:type="paragraph" w:styleId="TOC${level}"><w:name w:val="toc ${level}"/><w:pPr>${properties}</w:pPr></w:style>`
  const body = [1, 2].map(level => `<w:p><w:pPr><w:pStyle w:val="TOC${level}"/></w:pPr>${line}</w:p>`).join('')
  const bytes = await docxBytes(body, { 'word/styles.xml': `<w:styles>${style(1, hanging)}${style(2, stop)}</w:styles>` })
  const places = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const { left } = editor.view.dom.getBoundingClientRect()
      const startOf = (element: Element): number => Math.round(element.getBoundingClientRect().left - left)
      return Array.from(editor.view.dom.querySelectorAll('.toc-line'), shown => Array.from(shown.children, startOf).slice(0, 2))
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(places).toEqual(Array(2).fill([places[0]![0], places[0]![0]! + 48]))
})

test('a picture that is alone in its paragraph stands where that begins, or in its middle', async () => {
  const picture = pictureParagraphXml({ mime: 'image/png', base64: '', widthPx: 100, heightPx: 20 }, 'rId1', 1)
  const like = (properties: string): string => picture.replace(/<w:p>(?:<w:pPr>.*?<\/w:pPr>)?/, `<w:p><w:pPr>${properties}</w:pPr>`)
  const styles = `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:pPr><w:ind w:left="600"/></w:pPr></w:style><w:style w:type="paragraph" w:styleId="Figure"><w:pPr><w:ind w:left="0"/><w:jc w:val="center"/></w:pPr></w:style>`
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  const formats = [
    '',
    '<w:ind w:left="1500" w:hanging="300"/>',
    '<w:pStyle w:val="Figure"/>',
    '<w:pStyle w:val="Figure"/><w:jc w:val="left"/>',
  ]
  const bytes = await docxBytes(formats.map(like).join('') + CLAUSE, {
    'word/styles.xml': `<w:styles>${styles}</w:styles>`,
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}/image" Target="media/a.png"/><Relationship Id="rId2" Type="${type}/styles" Target="styles.xml"/></Relationships>`,
    'word/media/a.png': Buffer.from('iVBORw0KGgo=', 'base64'),
  })
  const [room, ...places] = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const { left, width } = editor.view.dom.getBoundingClientRect()
      const pictures = editor.view.dom.querySelectorAll('.picture-block img')
      return [width, ...Array.from(pictures, image => Math.round(image.getBoundingClientRect().left - left))]
    }, Buffer.from(bytes).toString('base64')),
  )
  const middle = expect.closeTo((room! - 100) / 2, 0)
  expect(places).toEqual([40, 80, middle, 0])
})

test('a picture behind the text takes no more room than the line of its paragraph', async () => {
  const image = { mime: 'image/png', base64: '', widthPx: 600, heightPx: 20, wrap: 'behind', posOffsetEmu: { x: 0, y: 0 } } as const
  const picture = (lineTwips?: number): string =>
    pictureParagraphXml({ ...image, ...(lineTwips && { paraSpacing: { afterTwips: 0, lineTwips, lineRule: 'exact' } }) }, 'rId1', 1)
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
  const bytes = await docxBytes(`${picture(20)}${picture()}${CLAUSE}`, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="media/a.png"/></Relationships>`,
    'word/media/a.png': Buffer.from('iVBORw0KGgo=', 'base64'),
  })
  const heights = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      return Array.from(editor.view.dom.querySelectorAll('.picture-block'), block => block.getBoundingClientRect().height)
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(heights).toEqual([expect.closeTo(4 / 3, 1), expect.any(Number)])
  expect(heights[1]).toBeGreaterThan(10)
})

test('a picture beside the text stands where its page says, wherever its paragraph is, and may reach into the upper margin', async () => {
  const picture = (y: number): string =>
    `<w:r><w:drawing><wp:anchor><wp:positionH relativeFrom="margin"><wp:posOffset>0</wp:posOffset></wp:positionH><wp:positionV relativeFrom="margin"><wp:posOffset>${9525 * y}</wp:posOffset></wp:positionV><wp:extent cx="${9525 * 90}" cy="${9525 * 60}"/><wp:wrapSquare wrapText="bothSides"/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="rId1"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`
  const paragraph = (y: number): string => CLAUSE.replace('<w:p>', `<w:p>${picture(y)}`)
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
  const body = `${paragraph(-40)}${CLAUSE.repeat(3)}${paragraph(500)}${CLAUSE.repeat(12)}${paragraph(600)}${CLAUSE.repeat(9)}`
  const bytes = await docxBytes(body, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="media/a.png"/></Relationships>`,
    'word/media/a.png': Buffer.from('iVBORw0KGgo=', 'base64'),
  })
  const places = await inDocsPage(page =>
    page.evaluate(async text => {
      const { view, book } = (await globalThis.showDocument(text)).editor
      const papers = Array.from(book.querySelectorAll('.page'), paper => paper.getBoundingClientRect().top)
      return Array.from(view.dom.querySelectorAll('.picture'), picture => {
        const { top } = picture.getBoundingClientRect()
        const page = papers.findLastIndex(paper => paper <= top)
        return [page, Math.round(top - papers[page]!)]
      })
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(places).toEqual([
    [0, 56],
    [0, 596],
    [1, 696],
  ])
})

test('two pictures with no text beside them stand beside each other, and the second in its own place once the first has gone', async () => {
  const picture = (x: number, y: number, height: number): string =>
    `<w:r><w:drawing><wp:anchor><wp:positionH relativeFrom="column"><wp:posOffset>${9525 * x}</wp:posOffset></wp:positionH><wp:positionV relativeFrom="paragraph"><wp:posOffset>${9525 * y}</wp:posOffset></wp:positionV><wp:extent cx="${9525 * 90}" cy="${9525 * height}"/><wp:wrapTopAndBottom/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="rId1"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
  const bytes = await docxBytes(`${CLAUSE}<w:p>${picture(100, 20, 60)}${picture(0, 30, 40)}<w:r><w:t>Signed</w:t></w:r></w:p>`, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="media/a.png"/></Relationships>`,
    'word/media/a.png': Buffer.from('iVBORw0KGgo=', 'base64'),
  })
  const [both, one] = await inDocsPage(page =>
    page.evaluate(async text => {
      const { view } = (await globalThis.showDocument(text)).editor
      /** Of the pictures and the end of their paragraph, from its top. */
      const places = [0, 1].map(() => {
        const paragraph = view.dom.querySelectorAll('p')[1]!
        const { top, height } = paragraph.getBoundingClientRect()
        const pictures = Array.from(paragraph.querySelectorAll('.picture'), picture => picture.getBoundingClientRect().top - top)
        const start = view.state.doc.firstChild!.nodeSize + 1
        view.dispatch(view.state.tr.delete(start, start + 1))
        return [...pictures, height].map(Math.round)
      })
      return places
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(both!.slice(0, 2)).toEqual([0, 10])
  expect(one![0]).toBe(0)
  expect(both!.at(-1)! - one!.at(-1)!).toBe(20)
})

test('lines around a paragraph stand outside of its text, and the text of clauses begins alike behind Roman numbers', async () => {
  const p = (text: string, properties = ''): string => `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  const line = '<w:pBdr><w:left w:val="single" w:sz="8" w:space="4"/></w:pBdr>'
  const clause = p('x', '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>')
  const level =
    '<w:start w:val="1"/><w:numFmt w:val="lowerRoman"/><w:lvlText w:val="%1."/><w:lvlJc w:val="right"/><w:pPr><w:ind w:left="900" w:hanging="180"/></w:pPr>'
  // Its number is wider than the indent, so the text begins at the stop after that.
  const wide =
    '<w:start w:val="1"/><w:lvlText w:val="Section %1."/><w:pPr><w:ind w:left="720" w:hanging="720"/></w:pPr><w:rPr><w:sz w:val="24"/></w:rPr>'
  const numbering = `<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0">${level}</w:lvl><w:lvl w:ilvl="1">${wide}</w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`
  const section = clause.replace('w:ilvl w:val="0"', 'w:ilvl w:val="1"')
  const bytes = await docxBytes(p('x') + p('x', `${line}<w:ind w:left="720" w:hanging="720"/>`) + clause.repeat(8) + section, {
    'word/numbering.xml': `<w:numbering>${numbering}</w:numbering>`,
  })
  const [plain, ...others] = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const range = document.createRange()
      return Array.from(editor.view.dom.querySelectorAll('p'), paragraph => {
        range.selectNodeContents(paragraph)
        return { text: range.getBoundingClientRect().left, edge: paragraph.getBoundingClientRect().left }
      })
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(others.map(({ text }) => Math.round(text))).toEqual([
    Math.round(plain!.text),
    ...Array(8).fill(Math.round(plain!.text + 60)),
    Math.round(plain!.text + 96),
  ])
  expect(others[0]!.edge).toBeLessThan(plain!.edge)
})

test('each column has the ground of its own lines when a paragraph goes on in the next', async () => {
  const ground = '<w:p><w:pPr><w:shd w:val="clear" w:fill="DDEEFF"/></w:pPr>'
  const shaded = CLAUSE.repeat(9).replaceAll('</w:p><w:p>', '').replace('<w:p>', ground)
  const bytes = await docxBytes(
    CLAUSE.repeat(4) + shaded + CLAUSE + '<w:sectPr><w:pgSz w:w="11906" w:h="8000"/><w:cols w:num="2"/></w:sectPr>',
  )
  const [others, edges] = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showAllPages(text)
      const range = document.createRange()
      const words = document.createTreeWalker(editor.view.dom.querySelector('[data-parted]')!, NodeFilter.SHOW_TEXT)
      const lines: DOMRect[] = []
      while (words.nextNode()) {
        range.selectNodeContents(words.currentNode)
        lines.push(...range.getClientRects())
      }
      const grounds = Array.from(document.querySelectorAll('.ground'), one => one.getBoundingClientRect())
      const linesOn = (one: DOMRect): DOMRect[] =>
        lines.filter(({ left, top }) => left >= one.left - 1 && left < one.right + 4 && top >= one.top - 1 && top < one.bottom)
      const distances = grounds.flatMap(one => [
        Math.min(...linesOn(one).map(({ top }) => top)) - one.top,
        one.bottom - Math.max(...linesOn(one).map(({ bottom }) => bottom)),
      ])
      return [lines.length - grounds.flatMap(linesOn).length, distances.map(px => Math.round(px / 3))]
    }, Buffer.from(bytes).toString('base64')),
  )
  // The font decides how many columns it takes.
  expect(edges.length).toBeGreaterThan(4)
  expect([others, new Set(edges)]).toEqual([0, new Set([0])])
})

/** Each takes more than the half of a page that it may have there. */
function withLongNotes(): Promise<Uint8Array> {
  const ids = Array.from({ length: 9 }, (_, index) => index + 1)
  const noted = ids.map(id => CLAUSE.replace('</w:p>', `<w:r><w:footnoteReference w:id="${id}"/></w:r></w:p>`) + CLAUSE.repeat(id)).join('')
  return withNotes(
    noted,
    ids.map(() => CLAUSE.repeat(5)),
  )
}

/** The first of them has the number 1. */
function withNotes(body: string, notes: readonly string[]): Promise<Uint8Array> {
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/footnotes'
  return docxBytes(body, {
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${type}" Target="footnotes.xml"/></Relationships>`,
    'word/footnotes.xml': `<w:footnotes xmlns:w="W">${notes.map((note, index) => `<w:footnote w:id="${index + 1}">${note}</w:footnote>`).join('')}</w:footnotes>`,
  })
}

/** Numbers of notes and the like may stand between. */
function isWithin(line: string, drawn: string): boolean {
  let at = 0
  for (const letter of drawn) if (letter === line[at]) at++
  return at === line.length
}

/** Runs in the page: shows all pages of a document at once, and answers what goes to the printer. */
async function printed(base64: string): Promise<string> {
  const { editor } = await globalThis.showAllPages(base64)
  return globalThis.printedPages(editor)
}

/** Runs in the page: the letters of each line of its paragraphs, without boxes, which may hide a part of their text. Sorted, because a page draws its cells one after the other. */
function linesOnPage(): string[] {
  const lines: string[] = []
  const range = document.createRange()
  for (const paragraph of document.querySelectorAll('.text p, .printed > .sheet p')) {
    if (paragraph.closest('[data-repeated], tr[contenteditable="false"], .text-box')) continue
    let line = ''
    let bottom = -Infinity
    let top = -Infinity
    const texts = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      if (text.parentElement!.closest('.later, .piece, .note-mark, .page-gap')) continue
      for (const word of text.data.matchAll(/[^\s\u200b]+/g)) {
        for (let at = 0; at < word[0].length; at++) {
          range.setStart(text, word.index + at)
          range.setEnd(text, word.index + at + 1)
          const rect = [...range.getClientRects()].at(-1)
          if (!rect) continue
          // A new line begins below the last one, or in the next column.
          if (rect.top >= bottom - 1 || rect.bottom <= top + 1) {
            if (line) lines.push(line)
            line = ''
          }
          top = line ? Math.min(top, rect.top) : rect.top
          bottom = line ? Math.max(bottom, rect.bottom) : rect.bottom
          line += word[0][at]
        }
      }
    }
    if (line) lines.push(line)
  }
  return lines.toSorted()
}

/** Runs in the page. */
async function editAtRandom({ base64, seed }: { base64: string; seed: number }): Promise<[string[], string[]]> {
  // Time is up after every page, so that edits meet a layout under way.
  let clock = 0
  performance.now = () => (clock += 100)
  let state = seed
  const random = (below: number): number => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  const { editor } = await globalThis.showDocument(base64)
  const { view, schema } = editor
  const edit = (): void => {
    const { doc, tr } = view.state
    const texts: number[] = []
    doc.descendants((node, at) => {
      if (node.isTextblock) texts.push(at)
    })
    const at = texts[random(texts.length)]!
    const size = doc.nodeAt(at)!.content.size
    const inside = at + 1 + random(size + 1)
    const block = doc.child(random(doc.childCount))
    const border = doc.resolve(at).before(1)
    const edits = [
      () => tr.insertText('The lessee returns the premises. '.repeat(1 + random(30)), inside),
      () => tr.delete(inside, at + 1 + size),
      () => tr.split(inside),
      () => tr.insert(border, block),
      () => tr.delete(border, border + doc.nodeAt(border)!.nodeSize),
      () => tr.setNodeMarkup(at, null, { ...doc.nodeAt(at)!.attrs, format: { pageBreakBefore: true } }),
      () => tr.insert(border, schema.node('paragraph', { list: { numId: '1', ilvl: 0 } }, schema.text('An item'))),
      () => {
        const { sections } = editor.shown
        const { lastBlockIndex, settings } = sections[random(sections.length)]!
        const startType = ['continuous', 'nextPage', 'oddPage'][random(3)]!
        const change = { startType, settings: { ...settings, columns: 1 + random(2), marginLeft: 1000 + 500 * random(3) } }
        tr.setDocAttribute('sections', { ...doc.attrs.sections, [lastBlockIndex]: change })
      },
    ]
    edits[random(edits.length)]!()
    if (tr.doc.childCount > 0) view.dispatch(tr)
  }
  for (let count = 0; count < 20; count++) {
    edit()
    await new Promise(resolve => setTimeout(resolve, random(3) * 30))
  }
  return [await globalThis.pageStarts(editor), await globalThis.pageStarts(editor, true)]
}

test('text stands in the middle of its page, beside the binding, and between lines of its columns where the section says so', async () => {
  const line = '<w:p><w:r><w:t>Agreement</w:t></w:r></w:p>'
  const size = '<w:pgSz w:w="12000" w:h="15000"/>'
  const margins = '<w:pgMar w:top="1500" w:bottom="1500" w:left="1500" w:right="1500" w:gutter="750"/>'
  const bytes = await docxBytes(
    `${line}<w:p><w:pPr><w:sectPr>${size}${margins}<w:vAlign w:val="center"/></w:sectPr></w:pPr></w:p>` +
      `${CLAUSE.repeat(9)}<w:sectPr>${size}${margins}<w:cols w:num="2" w:sep="1"/></w:sectPr>`,
  )
  const found = await inDocsPage(page =>
    page.evaluate(async text => {
      const { editor } = await globalThis.showDocument(text)
      const measured = (root: ParentNode, pages: string) => {
        const [paper, title] = [root.querySelector(pages)!, root.querySelector('p')!].map(element => element.getBoundingClientRect())
        const middle = (title!.top + title!.bottom) / 2 - (paper!.top + paper!.bottom) / 2
        return [Math.abs(middle) < 1, Math.round(title!.left - paper!.left)]
      }
      const screen = measured(editor.view.dom.getRootNode() as Document, '.page')
      const paper = document.createElement('iframe')
      paper.srcdoc = await globalThis.printedPages(editor)
      document.body.append(paper)
      await new Promise(resolve => (paper.onload = resolve))
      return [screen, measured(paper.contentDocument!, '.printed'), paper.contentDocument!.querySelectorAll('.column-line').length]
    }, Buffer.from(bytes).toString('base64')),
  )
  expect(found).toEqual([[true, 150], [true, 150], 1])
})

test('lines have their numbers in the margin, which go on over pages where the section says so', async () => {
  const numbers = (restart: string): string => `<w:sectPr><w:lnNumType w:countBy="10" w:restart="${restart}"/></w:sectPr>`
  const table = `<w:tbl><w:tr><w:tc><w:p/></w:tc></w:tr></w:tbl>`
  const line = '<w:p><w:r><w:t>One line</w:t></w:r></w:p>'
  const uncounted = line.replace('<w:p>', '<w:p><w:pPr><w:suppressLineNumbers/></w:pPr>')
  const found = await inDocsPage(async page => {
    const answers: unknown[] = []
    for (const restart of ['newPage', 'continuous']) {
      const bytes = await docxBytes(`${line.repeat(3)}${table}${uncounted}${line.repeat(71)}${numbers(restart)}`)
      answers.push(
        await page.evaluate(async text => {
          const { editor } = await globalThis.showDocument(text)
          const numbersIn = (root: ParentNode) =>
            Array.from(root.querySelectorAll('.line-number'), ({ textContent }) => textContent).join(' ')
          const paper = new DOMParser().parseFromString(await globalThis.printedPages(editor), 'text/html')
          return [numbersIn(document).slice(0, 11), ...Array.from(paper.querySelectorAll('.printed'), numbersIn)]
        }, Buffer.from(bytes).toString('base64')),
      )
    }
    return answers
  })
  expect(found).toEqual([
    ['10 20 30 40', '10 20 30 40 50', '10 20'],
    ['10 20 30 40', '10 20 30 40 50', '60 70'],
  ])
})
